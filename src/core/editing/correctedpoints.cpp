/*
 * Moves points to corrected places, along with the vertices, lines, areas and labels that depend
 * on them. Points are entered with their targets through Add, then Move does the work, and
 * GetRefusal tells the outcome for a point. Move adds the vertex points beside them, splits all
 * into groups that depend on each other, and moves each group wholly or not at all. The courses
 * keep old and new places, since the database already holds the new ones when the later checks
 * run. FindMisplaced and FindMovedInPart change nothing and answer questions before a move.
 */
#include "core/editing/correctedpoints.h"

#include "core/attributes/precincts.h"
#include "core/checks/duplicates.h"
#include "core/checks/modification.h"
#include "core/checks/objectanalysis.h"
#include "core/database/positioncheck.h"
#include "core/editing/objectedit.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <numeric>
#include <set>

namespace {

// The centre has it so, and nobody has edited it here.
bool IsUntouched(const CGDatabase& database, const MapObject& object)
{
    return !object.original && !database.IsOfThisJob(object);
}

CQvError CheckFollows(const CGDatabase& database, const MapObject& object)
{
    return IsUntouched(database, object) ? CQvError("To obiekt ośrodka, a w tej robocie nikt go nie zmieniał."_pl)
                                         : qv::CheckRightToFollow(database, object);
}

CQvError FindFault(const CGDatabase& database, OBJHANDLE object)
{
    return CheckObjectDefinition(database, *database.GetLiveObject(object), AnalysisPart::Geometry).error;
}

std::string NameOf(const CGDatabase& database, const MapObject& object)
{
    const std::string name = database.GetObjectName(object);
    return object.code->description + (name.empty() ? "" : " " + name);
}

CQvError KeptBy(const CGDatabase& database, OBJHANDLE object, const CQvError& error)
{
    return CQvError(qv::Format("Punkt pozostał na dawnym miejscu z powodu obiektu: %s.\n%s"_pl,
                               NameOf(database, *database.GetLiveObject(object)), error.GetMessage()));
}

// A line whose code does not take the point turns on a vertex of its own in the same place. Those of the centre stay.
std::vector<OBJHANDLE> FindVerticesBeside(const CGDatabase& database, const CQvPoint2& place)
{
    std::vector<OBJHANDLE> vertices = database.FindPointsNear(place, qv::SamePlace);
    // One such user is enough to hold the vertex. Removed objects and originals are asked, too,
    // for a line edited here may still have its earlier version on the same vertex.
    const auto isOfCentre = [&](OBJHANDLE handle) {
        const MapObject& user = *database.GetObjectByHandle(handle);
        return user.flags.Has(ObjectFlag::Original) || IsUntouched(database, user);
    };
    std::erase_if(vertices, [&](OBJHANDLE point) {
        constexpr bool withOriginals = true;
        const auto users = database.WithRemoved().FindObjectsOnPoint(point, OBJSEL::LinesAndAreas, {}, withOriginals);
        return !database.GetObjectByHandle(point)->IsVertexPoint() || std::ranges::any_of(users, isOfCentre);
    });
    return vertices;
}

std::vector<OBJHANDLE> FindObjectsOn(const CGDatabase& database, std::span<const OBJHANDLE> points)
{
    std::set<OBJHANDLE> objects;
    for (const OBJHANDLE point : points)
        for (const OBJHANDLE object : database.FindObjectsOnPoint(point))
            objects.insert(object);
    return {objects.begin(), objects.end()};
}

} // namespace

const MapObject* qv::FindMisplaced(const CGDatabase& database, const MapObject& computed)
{
    constexpr double same = 0.005; // places are read to the centimetre, and networks adjusted to millimetres
    const bool isPrevious = !computed.ValueOf(SystemField::PreviousNumber).empty();
    const std::string_view field = isPrevious ? SystemField::PreviousNumber : SystemField::Number;
    const std::string_view number = computed.ValueOf(field);
    if (number.empty())
        return nullptr;
    const MapObject *nearest = nullptr, *namesake = nullptr;
    constexpr double none = std::numeric_limits<double>::infinity();
    double least = database.GetSettings().checkPrecision, apart = none, others = none;
    for (const OBJHANDLE handle : database.FindByNumber(*computed.code, number, isPrevious)) {
        const MapObject& point = *database.GetLiveObject(handle);
        if (point.ValueOf(field) != number) // the index takes small and capital letters as one
            continue;
        if (const double distance = GMVectLen(point.position, computed.position); distance <= least) {
            nearest = &point;
            least = distance;
        } else if (MayShareNumbers(database, point, computed)) {
            // Keeps the two smallest distances in one pass, whatever their order. For 8, 3 and 20,
            // `apart` and `others` become 8 and infinite, then 3 and 8, and stay so.
            others = std::min(others, std::max(apart, distance));
            if (distance < apart) {
                namesake = &point;
                apart = distance;
            }
        }
    }
    // A point of that number within checkPrecision settles the matter: it is returned if it is off
    // by more than 5 mm, otherwise it stands right and no namesake further away is considered.
    if (nearest)
        return least > same ? nearest : nullptr;
    // A namesake counts only if it is less than half as far away as the next one: 3 against 8
    // passes, 5 against 8 does not. A single one passes, as `others` is still infinite; with none
    // at all, infinity is not less than infinity and the result is null.
    return apart < others / 2 ? namesake : nullptr;
}

std::vector<std::string> qv::FindMovedInPart(const CGDatabase& database, std::span<const MisplacedPoint> points)
{
    std::vector<OBJHANDLE> moving;
    for (const MisplacedPoint& point : points) {
        moving.push_back(point.point);
        std::ranges::copy(FindVerticesBeside(database, database.GetLiveObject(point.point)->position),
                          std::back_inserter(moving));
    }
    // The binary search in `stays` needs this order.
    std::ranges::sort(moving);
    const auto stays = [&](const VERTSTC& vertex) {
        return !std::ranges::binary_search(moving, OBJHANDLE(ObjectKind::Point, vertex.point));
    };
    std::vector<std::string> names;
    for (const OBJHANDLE handle : FindObjectsOn(database, moving)) {
        const MapObject& object = *database.GetLiveObject(handle);
        if (object.Kind() != ObjectKind::Area || !database.IsOfThisJob(object))
            continue;
        const std::span<const VERTSTC> vertices = object.DrawnVertices();
        if (const auto left = std::ranges::find_if(vertices, stays); left != vertices.end()) {
            const CQvPoint2& place = database.GetVertexPoint(*left)->position;
            names.push_back(Format("%s (X = %.2lf, Y = %.2lf)", NameOf(database, object), place.x, place.y));
        }
    }
    return names;
}

// The first target of a point wins: a second call for it changes nothing and returns false.
bool qv::CorrectedPoints::Add(const MapObject& point, const CQvPoint2& to)
{
    return courses_.try_emplace(point.handle, Course{point.position, to}).second;
}

// An empty error means that the point was moved, but also that it was never entered or that Move
// has not run yet.
CQvError qv::CorrectedPoints::GetRefusal(OBJHANDLE point) const
{
    const auto course = courses_.find(point);
    return course == courses_.end() ? CQvError() : course->second.refusal;
}

void qv::CorrectedPoints::Move(CGDatabase& database)
{
    // Goes over a copy, since the loop adds to courses_ itself and would otherwise visit added
    // vertices, too. A vertex takes the whole course of its point; one that has a course already
    // keeps it.
    for (const auto& [point, course] : std::map(courses_))
        for (const OBJHANDLE vertex : FindVerticesBeside(database, course.from))
            courses_.try_emplace(vertex, course);
    // The groups are formed once, from the places before any move. Each has its own transaction,
    // so a refused one does not undo the others, and its error is noted for each of its points.
    for (const Group& group : FindGroups(database)) {
        CGDatabase::Transaction transaction(database);
        const CQvError error = MoveGroup(database, group);
        if (!error.IsError())
            transaction.Commit();
        for (const OBJHANDLE point : group)
            courses_.at(point).refusal = error;
    }
}

// Joined by what stands on them, or because one comes where another one was.
std::vector<qv::CorrectedPoints::Group> qv::CorrectedPoints::FindGroups(const CGDatabase& database) const
{
    std::map<OBJHANDLE, OBJHANDLE> leaders; // of points and objects, each its own at first
    // Follows the chain to the handle that leads itself, and shortens it on the way by pointing
    // each visited one to the leader of its leader.
    const auto leaderOf = [&](OBJHANDLE one) {
        while (true) {
            OBJHANDLE& next = leaders.try_emplace(one, one).first->second;
            if (next == one)
                return one;
            next = leaders.at(next);
            one = next;
        }
    };
    for (const auto& [point, course] : courses_) {
        const auto join = [&](OBJHANDLE other) { leaders[leaderOf(other)] = leaderOf(point); };
        for (const OBJHANDLE object : database.FindObjectsOnPoint(point))
            join(object);
        // The database still holds the old places here. If A goes to where B stands, B is found
        // near A's target and both share one fate; otherwise A could arrive while a refused B
        // stays.
        for (const CQvPoint2& place : {course.from, course.to})
            for (const OBJHANDLE other : database.FindPointsNear(place, database.GetSettings().checkPrecision))
                if (courses_.contains(other))
                    join(other);
    }
    std::map<OBJHANDLE, Group> groups;
    // Objects only link the points: this loop runs over courses_, so no group contains them.
    for (const auto& [point, course] : courses_)
        groups[leaderOf(point)].push_back(point);
    std::vector<Group> found;
    for (auto& [leader, group] : groups)
        found.push_back(std::move(group));
    return found;
}

// Checks rights and notes old faults before anything moves, then moves all points, checks places
// and shapes, and shifts the labels last. It returns at the first error and undoes nothing itself:
// Move then leaves the transaction without a commit.
CQvError qv::CorrectedPoints::MoveGroup(CGDatabase& database, const Group& group) const
{
    const std::vector<OBJHANDLE> objects = FindObjectsOn(database, group);
    std::set<OBJHANDLE> faultyBefore;
    for (const OBJHANDLE object : objects) {
        if (const CQvError error = CheckFollows(database, *database.GetLiveObject(object)); error.IsError())
            return KeptBy(database, object, error);
        // A fault from before the move must not hold the points back, so such objects are left out
        // of the second test.
        if (FindFault(database, object).IsError())
            faultyBefore.insert(object);
    }
    for (const OBJHANDLE point : group)
        if (CQvError error = MovePoint(database, point); error.IsError())
            return error;
    // Only after all have moved: when two points swap places, the first would otherwise find the
    // second still on its target.
    for (const OBJHANDLE point : group)
        if (CQvError error = CheckPlace(database, point); error.IsError())
            return error;
    for (const OBJHANDLE object : objects)
        if (!faultyBefore.contains(object))
            if (const CQvError error = FindFault(database, object); error.IsError())
                return KeptBy(database, object, error);
    return TakeLabelsAlong(database, objects);
}

CQvError qv::CorrectedPoints::MovePoint(CGDatabase& database, OBJHANDLE point) const
{
    MapObject moved = *database.GetLiveObject(point);
    moved.position = courses_.at(point).to;
    // Vertex points go straight to the database's own move; job, coordinates and rights are
    // checked here for the other points only.
    if (moved.IsVertexPoint())
        return database.MovePoint(point, moved.position);
    if (!database.IsOfThisJob(moved))
        return CQvError("To punkt ośrodka: pozostał na swoim miejscu."_pl);
    CQvError error = CheckObjectCoordinates(database, moved);
    if (!error.IsError())
        error = database.CheckObjectRights(moved, CodeRight::Edit);
    return error.IsError() ? error : StoreChanged(database, std::move(moved));
}

// Whoever stood beside it before may do so again.
CQvError qv::CorrectedPoints::CheckPlace(const CGDatabase& database, OBJHANDLE point) const
{
    const MapObject& moved = *database.GetLiveObject(point);
    MapObject before = moved;
    before.position = courses_.at(point).from;
    // The old distance decides, so a point with a course is measured from its old place, not from
    // the one the database may already hold. With a checkPrecision of 0.05, a neighbour formerly
    // 0.03 away is not new, one formerly 2.00 away is.
    const auto isNew = [&](OBJHANDLE other) {
        const auto course = courses_.find(other);
        const CQvPoint2& place =
            course == courses_.end() ? database.GetObjectByHandle(other)->position : course->second.from;
        return GMVectLen(place, before.position) > database.GetSettings().checkPrecision;
    };
    const FoundDuplicates found = CheckObjectDuplicates(database, moved, isNew, &before);
    // Other kinds of duplicates do not stop the move.
    return found.kinds.Has(Duplicate::Position) ? found.error : CQvError();
}

CQvError qv::CorrectedPoints::TakeLabelsAlong(CGDatabase& database, std::span<const OBJHANDLE> objects) const
{
    for (const OBJHANDLE handle : objects) {
        const MapObject object = *database.GetLiveObject(handle);
        const std::span<const VERTSTC> vertices = object.DrawnVertices();
        const PartsView parts = object.Parts();
        if ((parts.descriptionPlacements.empty() && parts.symbolPlacements.empty()) || !HasMoved(vertices))
            continue;
        std::vector<DESCPLACESTC> labels(parts.descriptionPlacements.begin(), parts.descriptionPlacements.end());
        std::vector<SYMBPLACESTC> symbols(parts.symbolPlacements.begin(), parts.symbolPlacements.end());
        for (DESCPLACESTC& label : labels) {
            MoveAlong(label.position, vertices);
            MoveAlong(label.leader, vertices);
        }
        for (SYMBPLACESTC& symbol : symbols)
            MoveAlong(symbol.position, vertices);
        if (CQvError error = database.CommitPlacements(handle, std::move(labels), std::move(symbols)); error.IsError())
            return error;
    }
    return {};
}

// Its constructed corners may have to follow by hand, the labels come at once.
bool qv::CorrectedPoints::HasMoved(std::span<const VERTSTC> vertices) const
{
    // More than half must have a course: 3 of 4 vertices pass, 2 of 4 do not, and neither does an
    // empty list.
    const auto moved = std::ranges::count_if(vertices, [this](const VERTSTC& vertex) { return CourseOf(vertex); });
    return 2 * static_cast<std::size_t>(moved) > vertices.size();
}

const qv::CorrectedPoints::Course* qv::CorrectedPoints::CourseOf(const VERTSTC& vertex) const
{
    const auto course = courses_.find(OBJHANDLE(ObjectKind::Point, vertex.point));
    return course == courses_.end() ? nullptr : &course->second;
}

// A wrong reference turns everything about the station: each place goes the way of the nearest vertex that moves.
void qv::CorrectedPoints::MoveAlong(CQvPoint2& place, std::span<const VERTSTC> vertices) const
{
    // A shift would make a null place look like one that was set.
    if (place.IsNull())
        return;
    // Distances are taken from the old places of the vertices, for the label still stands by
    // those. Of equally near ones the first wins.
    const Course* nearest = nullptr;
    for (const VERTSTC& vertex : vertices)
        if (const Course* course = CourseOf(vertex);
            course && (!nearest || GMVectLen(course->from, place) < GMVectLen(nearest->from, place)))
            nearest = course;
    // Shifts without turning: with a course from (100, 200) to (103, 198), a label at (110, 205)
    // goes to (113, 203).
    if (nearest)
        place = {place.x + nearest->to.x - nearest->from.x, place.y + nearest->to.y - nearest->from.y};
}
