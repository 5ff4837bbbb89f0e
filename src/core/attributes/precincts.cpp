/*
 * Decides whether two objects may belong to one series of numbers, and moves a new object from the
 * job's precinct to that of the ground under it. Precincts come from an object's own values or,
 * through PrecinctsAround, from the areas that contain or touch its place. Where no precinct is
 * found there is no objection: sharing is allowed, and the new object stays as it is.
 */
#include "core/attributes/precincts.h"

#include "core/attributes/attributes.h"
#include "core/attributes/streets.h"
#include "core/database/geometry.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

constexpr std::string_view precinctUnit = "_s.Jednostka_ewidencyjna.n", precinctName = "_s.Obręb.n"_pl;

struct Precinct
{
    // These views own no text, so what ValueOf handed out must outlive them.
    std::string_view unit, name;

    explicit Precinct(const MapObject& object) : unit(object.ValueOf(precinctUnit)), name(object.ValueOf(precinctName))
    {
    }
    // A missing unit matches any unit, so sameness does not carry over: X in unit A and X in unit
    // B differ, yet both equal an X without a unit.
    bool IsSame(const Precinct& other) const
    {
        return name == other.name && (unit == other.unit || unit.empty() || other.unit.empty());
    }
};

// Of the parcels there; a boundary point has several.
std::vector<Precinct> PrecinctsAround(const CGDatabase& database, const MapObject& object)
{
    std::vector<Precinct> found;
    const CQvPoint2 place =
        object.Kind() == ObjectKind::Point ? object.position : GetLabelPoint(database, object).position;
    if (place.IsNull())
        return found;
    constexpr double arcStep = 5 * qv::Degree;
    // A point computed on a boundary is written in centimetres: half of one off each way.
    constexpr double rounding = 0.0072;
    // Half a centimetre along both axes is 0.005 * sqrt(2), about 0.00707 on the diagonal, which
    // just fits within 0.0072.
    const CQvRect window = CQvRect{place.x, place.y, place.x, place.y}.Enlarged(rounding);
    for (const OBJHANDLE handle : database.FindInExtent(window, OBJSEL::Areas)) {
        const MapObject& area = *database.GetObjectByHandle(handle);
        const Precinct precinct(area);
        // The test against the outline needs the most work and so comes last. Anything but Outside
        // counts, which keeps the parcels that merely meet at a boundary point.
        if (!precinct.name.empty() &&
            std::ranges::none_of(found, [&](const Precinct& one) { return one.IsSame(precinct); }) &&
            GMInPoly(VerticesToPolyline(database, area.DrawnVertices(), ObjectKind::Area, arcStep), place, rounding) !=
                GMPosition::Outside)
            found.push_back(precinct);
    }
    return found;
}

std::vector<Precinct> PrecinctsOf(const CGDatabase& database, const MapObject& object)
{
    const Precinct own(object);
    return own.name.empty() ? PrecinctsAround(database, object) : std::vector{own};
}

} // namespace

bool qv::MayShareNumbers(const CGDatabase& database, const MapObject& a, const MapObject& b)
{
    if (!LieAtOneStreet(database, a, b))
        return false;
    const std::vector<Precinct> first = PrecinctsOf(database, a), second = PrecinctsOf(database, b);
    return first.empty() || second.empty() || std::ranges::any_of(first, [&](const Precinct& one) {
               return std::ranges::any_of(second, [&](const Precinct& other) { return one.IsSame(other); });
           });
}

MapObject qv::InPrecinctOfPlace(const CGDatabase& database, MapObject object)
{
    const Precinct own(object);
    // Only the job's precinct is open to replacement; any other name stays, whatever the map
    // shows.
    if (own.name.empty() || own.name != database.GetJob().cadastralPrecinct)
        return object;
    const std::vector<Precinct> around = PrecinctsAround(database, object);
    if (around.empty() || std::ranges::any_of(around, [&](const Precinct& one) { return one.IsSame(own); }))
        return object;
    SetAttrValue(database, object, precinctName, around.front().name);
    // A parcel that names no unit leaves the object's unit standing.
    if (!around.front().unit.empty())
        SetAttrValue(database, object, precinctUnit, around.front().unit);
    return object;
}
