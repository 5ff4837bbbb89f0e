// The points of the map that a known point of a field book may be. Recorders know stations by their number alone, and
// a boundary mark, a manhole and a house have the same one.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/places.h"

namespace qv {

struct MapPoint
{
    PointPlace place;
    const CODESTC* code = nullptr;
};

class MapPoints
{
public:
    explicit MapPoints(const CGDatabase& database);

    // Of the record's code; without a code only those of the control network.
    std::vector<MapPoint> Find(const REGISTERDATA_STC& record) const;
    // The same under the number that they had in the field.
    std::vector<MapPoint> FindRenamed(const REGISTERDATA_STC& record) const;
    // Also those of the control network, whatever code the sighting has.
    std::vector<MapPoint> FindAllKnown(const REGISTERDATA_STC& record) const;
    // Of all codes.
    std::vector<MapPoint> FindNamesakes(const REGISTERDATA_STC& record) const;
    // Older code sets do not tell control points from others.
    bool HasControlNetwork() const { return !control_.empty(); }

private:
    using Codes = std::vector<const CODESTC*>;

    Codes CodesOf(const REGISTERDATA_STC& record) const;
    std::vector<MapPoint> Find(const Codes& codes, std::string_view number, bool isRenamed) const;

    const CGDatabase& database_;
    Codes points_;
    Codes control_;
};

} // namespace qv
