// Finds the point of the job that says all that another one says, at the same place. Files of other programs name no
// identifiers: read twice, they would put a second point upon each one. Thousands of points on one spot are no matter.
#pragma once

#include "core/exchange/importtarget.h"

#include <unordered_map>
#include <vector>

namespace qv {

class PointTwins
{
public:
    explicit PointTwins(const ImportTarget& job) : job_(job) {}

    const MapObject* Find(const MapObject& point);
    // Of a point that was stored, or got other values, since the search began.
    void Note(const MapObject& point);

private:
    struct Place
    {
        CQvPoint2 position;
        friend bool operator==(const Place&, const Place&) = default;
    };
    struct PlaceHash
    {
        std::size_t operator()(const Place& place) const { return HashOf(place.position); }
    };
    // The points of a crowded place, all of them and by what they say.
    struct Crowd
    {
        std::vector<OBJHANDLE> all;
        std::unordered_map<std::size_t, std::vector<OBJHANDLE>> byValue;
    };

    std::vector<OBJHANDLE> PointsAt(const CQvPoint2& position) const; // lowest index first
    bool SaysTheSame(const MapObject& other, const MapObject& point) const;
    const MapObject* FindAmong(const std::vector<OBJHANDLE>& handles, const MapObject& point) const;
    static void Add(Crowd& crowd, const MapObject& point);

    const ImportTarget& job_;
    std::unordered_map<Place, Crowd, PlaceHash> crowds_;
};

} // namespace qv
