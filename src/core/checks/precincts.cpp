#include "core/checks/precincts.h"

#include "core/database/geometry.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

struct Precinct
{
    std::string_view unit, name;

    explicit Precinct(const MapObject& object)
        : unit(object.ValueOf("_s.Jednostka_ewidencyjna.n")), name(object.ValueOf("_s.Obręb.n"_pl))
    {
    }
    bool IsSame(const Precinct& other) const
    {
        return name == other.name && (unit == other.unit || unit.empty() || other.unit.empty());
    }
};

// What says nothing itself lies on a parcel that does; a boundary point on several.
std::vector<Precinct> PrecinctsOf(const CGDatabase& database, const MapObject& object)
{
    std::vector<Precinct> found;
    if (const Precinct own(object); !own.name.empty())
        return {own};
    const CQvPoint2 place =
        object.Kind() == ObjectKind::Point ? object.position : GetLabelPoint(database, object).position;
    if (place.IsNull())
        return found;
    constexpr double arcStep = 5 * qv::Degree;
    for (const OBJHANDLE handle : database.FindInExtent({place.x, place.y, place.x, place.y}, OBJSEL::Areas)) {
        const MapObject& area = *database.GetObjectByHandle(handle);
        const Precinct precinct(area);
        if (area.active && !precinct.name.empty() &&
            std::ranges::none_of(found, [&](const Precinct& one) { return one.IsSame(precinct); }) &&
            GMInPoly(VerticesToPolyline(database, area.DrawnVertices(), ObjectKind::Area, arcStep), place) !=
                GMPosition::Outside)
            found.push_back(precinct);
    }
    return found;
}

} // namespace

bool qv::MayShareNumbers(const CGDatabase& database, const MapObject& a, const MapObject& b)
{
    const std::vector<Precinct> first = PrecinctsOf(database, a), second = PrecinctsOf(database, b);
    return first.empty() || second.empty() || std::ranges::any_of(first, [&](const Precinct& one) {
               return std::ranges::any_of(second, [&](const Precinct& other) { return one.IsSame(other); });
           });
}
