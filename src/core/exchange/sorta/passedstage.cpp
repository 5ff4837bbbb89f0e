/*
 * Compares three states of an object: as it was before the surveyor's change, as he handed it in,
 * and as the centre now sends it. FindPassed collects the objects in question. HasWorkOfStage then
 * looks for one own change that has arrived, while LacksWorkOfStage demands that none has and that
 * nothing else was put in its place. Both can be false for one object, for instance when the
 * centre has corrected the very field that was changed here.
 */
#include "core/exchange/sorta/passedstage.h"

#include "core/database/exportmarks.h"
#include "core/database/handedindrawing.h"
#include "core/database/jobbinding.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/versioncomparison.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <cmath>

namespace {

// Rounding to centimetres moves a coordinate by up to 0.005, so 12.345 may come back as 12.35. The
// last digit leaves room for floating-point error at that limit.
constexpr double rounding = 0.00501; // the centre keeps whole centimetres

using Places = std::vector<CQvPoint2>;

Places PlacesOf(const CGDatabase& database, const MapObject& object)
{
    if (object.Kind() == ObjectKind::Point)
        return {object.position};
    Places places;
    // A vertex whose point is not found is left out, which makes the list shorter and so unequal
    // to a complete one.
    for (const VERTSTC& vertex : object.Parts().visible)
        if (const MapObject* point = database.GetVertexPoint(vertex))
            places.push_back(point->position);
    return places;
}

Places PlacesOf(const qv::ImportedObject& received)
{
    if (received.object.Kind() == ObjectKind::Point)
        return {received.object.position};
    Places places;
    for (const qv::ImportedVertex& vertex : received.visible)
        places.push_back(vertex.position);
    return places;
}

bool AreSame(const Places& some, const Places& others)
{
    // Number and order count as well: the same outline begun at another vertex is not the same.
    return std::ranges::equal(some, others, [](const CQvPoint2& a, const CQvPoint2& b) {
        return std::abs(a.x - b.x) <= rounding && std::abs(a.y - b.y) <= rounding;
    });
}

using Differences = std::vector<qv::AttributeDifference>;

// Repeated values are one, as the surveyor is asked about them.
auto IsAmong(const Differences& differences)
{
    // The predicate holds only a reference, so the list must outlive it. Fields of a group match
    // as soon as the group does, whichever of its fields differs.
    return [&differences](const qv::AttributeDifference& one) {
        return std::ranges::any_of(differences, [&](const qv::AttributeDifference& other) {
            return one.group.empty() ? one.field == other.field : one.group == other.group;
        });
    };
}

} // namespace

std::vector<OBJHANDLE> qv::FindPassed(const CGDatabase& database)
{
    std::vector<OBJHANDLE> objects;
    const JobData& job = database.GetJob();
    // Whatever was handed in since then nobody has answered.
    if (!HasPassed(job.state) || !job.lastSubmission.IsNull())
        return objects;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        // Entered here and removed again: there is nothing of it that the centre's map could show
        // or lack.
        const bool isNothing = !object.active && object.flags.Has(ObjectFlag::Entered);
        if (!object.IsVertexPoint() && object.flags.HasAny(AnyExportedChange) && !isNothing)
            objects.push_back(object.handle);
    });
    return objects;
}

bool qv::HasWorkOfStage(const CGDatabase& database, const MapObject& handedIn, const ImportedObject& received)
{
    if (handedIn.flags.Has(ObjectFlag::Entered))
        return true;
    const MapObject* before = database.GetLiveObject(handedIn.original);
    if (!before || received.error.IsError() || received.object.code != handedIn.code)
        return false;
    // The code received equals the one handed in, as checked above, so a code changed here has
    // arrived.
    if (before->code != handedIn.code)
        return true;
    const Places places = PlacesOf(database, handedIn);
    // The outline counts only if it was changed here; otherwise equal places would prove nothing.
    if (!AreSame(PlacesOf(database, *before), places) && AreSame(PlacesOf(received), places))
        return true;
    const Differences own = CompareAttributes(database, *before, handedIn),
                      missing = CompareAttributes(database, received.object, handedIn, rounding);
    // An own change that no longer separates the received version from ours has arrived. With
    // fields A and B changed here and only B still different, A was taken. Without own changes
    // this test finds nothing.
    if (!std::ranges::all_of(own, IsAmong(missing)))
        return true;
    const MapObject drawn = WithDrawingHandedIn(database, handedIn);
    return !HasSameDrawing(*before, drawn) && HoldsDrawingOf(received.object, drawn, *before);
}

bool qv::LacksWorkOfStage(const CGDatabase& database, const MapObject& handedIn, const ImportedObject& received)
{
    if (received.error.IsError() || handedIn.flags.Has(ObjectFlag::Entered))
        return false;
    // A removal has no fields to compare: it is lacking as long as the centre still sends the
    // object as active.
    if (!handedIn.active)
        return received.object.active;
    const MapObject* before = database.GetLiveObject(handedIn.original);
    if (!before || before->code != handedIn.code || received.object.code != handedIn.code || !received.object.active)
        return false;
    const Places former = PlacesOf(database, *before);
    const bool isMoved = !AreSame(former, PlacesOf(database, handedIn));
    // Places that differ from the former ones were either taken or corrected, and neither counts
    // as lacking.
    if (isMoved && !AreSame(former, PlacesOf(received)))
        return false;
    const Differences own = CompareAttributes(database, *before, handedIn),
                      theirs = CompareAttributes(database, *before, received.object, rounding);
    // If a field went from 1 to 2 here and comes back as 3, it is among their differences too, so
    // it is a correction. Without any change of place or field there is nothing that could be
    // lacking.
    return (isMoved || !own.empty()) && std::ranges::none_of(own, IsAmong(theirs));
}

std::string qv::AwaitedText(std::size_t objects)
{
    return objects == 0
               ? std::string()
               : Format("\n\nEtap został oceniony pozytywnie, ale mapa ośrodka nie zawiera jeszcze zmian oddanych "
                        "obiektów (%i): dopóki ich tam nie ma, każdy eksport wydaje je ponownie."_pl,
                        objects);
}
