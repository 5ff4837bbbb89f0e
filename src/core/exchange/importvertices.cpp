/*
 * Turns the vertices of an imported object into references to point objects of the job. Resolve
 * goes through the visible and the primary list and gives each vertex to ResolveOne, which takes a
 * handle that is known already, then looks by name, then by position, and at last makes a point
 * with a code that suits the object. The references keep the order of the file. Plain points made
 * on the way are collected in newPoints, so that the caller can take them back with EraseNewPoints
 * if the object itself does not come.
 */
#include "core/exchange/importvertices.h"

#include "core/attributes/attributes.h"
#include "core/coretext.h"
#include "core/database/exportmarks.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double samePlace = 5e-6; // metres; more than files lose by their decimals
constexpr double sameNamedPoint = 0.01;

constexpr int networkClass = 1;
constexpr int pointMissing = 123;
constexpr int pointElsewhere = 130;

// A vertex without a height fits any point, but one with a height does not fit a point that has
// none. With a tolerance of 0.01, 101.20 fits a stored 101.205 and not 101.22.
bool HasHeight(const MapObject& point, double height, double tolerance)
{
    if (!qv::IsSet(height))
        return true;
    const std::string_view stored = point.ValueOf(SystemField::Height);
    return !stored.empty() && std::abs(qv::LeadingReal(stored) - height) <= tolerance;
}

std::string DescribeVertex(const qv::ImportedVertex& vertex)
{
    return qv::Format("'B,%s,%.15lg,%.15lg,%s,%i'", vertex.point, vertex.position.x, vertex.position.y,
                      qv::IsSet(vertex.height) ? qv::FormatGeneral(vertex.height) : std::string(), vertex.fileBits);
}

// Place of the point's code among the vertex codes of the object, where lower is better. With
// codes {5, 9}, code 9 gives 1, and code 7, which is not listed, gives 2, the length of the list.
std::size_t RankOf(const CODESTC& point, const CODESTC& user)
{
    return static_cast<std::size_t>(std::ranges::find(user.vertexCodes, point.number) - user.vertexCodes.begin());
}

} // namespace

// The ends of such lines are objects of their own, to which others connect. Batch files do not know that.
static bool EndsOnObjects(const MapObject& line)
{
    const std::string_view kind = line.ValueOf("FNP");
    return line.code->type == CodeType::Line && line.code->codeClass == networkClass &&
           (kind.starts_with('g') || kind.starts_with('r'));
}

CQvError qv::ImportVertices::Resolve(ImportedObject& imported)
{
    // The list belongs to one object, so each call starts it anew. After an error it still holds
    // what was made up to the failing vertex, and the object's own lists are filled only so far.
    newPoints.clear();
    const CODESTC& code = *imported.object.code;
    // What the centre sends may not be left out.
    const bool endsOnObjects = !run_.IsUpdate() && run_.policy.format.hasRelations && EndsOnObjects(imported.object);
    for (const auto& [from, to] :
         {std::pair(&imported.visible, &ObjectParts::visible), {&imported.primary, &ObjectParts::primary}}) {
        if (from->empty())
            continue;
        std::vector<VERTSTC>& vertices = imported.object.EditParts().*to;
        vertices.reserve(from->size());
        for (const ImportedVertex& vertex : *from) {
            // Compares addresses and not positions, so an inner vertex in the same place as an end
            // is not taken for one.
            const bool isEnd = &vertex == &from->front() || &vertex == &from->back();
            Result<VERTSTC> found = ResolveOne(vertex, code, !(endsOnObjects && isEnd));
            if (found.IsError())
                return std::move(found.error);
            vertices.push_back(found.value);
            // One vertex is enough to set this: it stands on a point whose identifier is not the
            // one that the file names, for instance because only the position led to it.
            if (run_.IsOfOthers() && run_.policy.format.trustsNames && !vertex.point.empty())
                imported.isOnOtherPoints |= run_.target.GetLiveObject(OBJHANDLE(ObjectKind::Point, found.value.point))
                                                ->ValueOf(SystemField::Identifier) != vertex.point;
        }
    }
    return {};
}

void qv::ImportVertices::EraseNewPoints()
{
    for (const OBJHANDLE point : newPoints)
        run_.target.EraseNewPoint(point);
    newPoints.clear();
}

qv::Result<VERTSTC> qv::ImportVertices::ResolveOne(const ImportedVertex& vertex, const CODESTC& user,
                                                   bool allowsVertexPoints)
{
    if (vertex.found)
        return VERTSTC{vertex.found.Index(), vertex.flags};
    const NamedPoint named = vertex.point.empty() ? NamedPoint() : FindNamedPoint(vertex, user);
    // A name goes before a position. A named point that is among deletedPoints still serves where
    // the position gives no other.
    OBJHANDLE point = named.handle;
    // The centre may have put another one in the place of a point that is gone here.
    if (!point || run_.deletedPoints.contains(point))
        if (const OBJHANDLE there = FindPointAt(vertex, user, allowsVertexPoints))
            point = there;
    if (point) {
        if (run_.IsOfOthers() && !run_.target.GetLiveObject(point)->active)
            run_.touched.push_back(point); // maybe it is needed again
        return VERTSTC{point.Index(), vertex.flags};
    }
    const CODESTC* code = ChooseVertexCode(vertex, user);
    // Where an end must be an object, a plain vertex is not made, but a code of another type may
    // still be.
    if (code && (allowsVertexPoints || code->type != CodeType::Vertex))
        return MakePoint(vertex, *code);
    // Told only now, since a named point that lies elsewhere does no harm as long as another is
    // found at the position or can be made there.
    if (named.liesElsewhere)
        return CQvError(
            Format(" Różne współrzędne punktu oparcia %s i punktu '%s'."_pl, DescribeVertex(vertex), vertex.point), {},
            pointElsewhere);
    return CQvError(Format(" Nie znaleziono punktu oparcia %s."_pl, DescribeVertex(vertex)), {}, pointMissing);
}

qv::ImportVertices::NamedPoint qv::ImportVertices::FindNamedPoint(const ImportedVertex& vertex,
                                                                  const CODESTC& user) const
{
    // Names noted in this run go first. The identifiers of the job are asked only for an update or
    // a colleague's file.
    const NamedObject* named = run_.names.Find(vertex.point);
    const bool mayBeInJob = run_.IsUpdate() || run_.policy.road == ImportRoad::Colleague; // it came earlier
    const MapObject* point = named        ? run_.target.GetLiveObject(named->handle)
                             : mayBeInJob ? run_.target.FindByIdentifier(vertex.point)
                                          : nullptr;
    // A name that leads to nothing, or to something other than a point object, is no error yet:
    // ResolveOne goes on with the position.
    if (!point || point->code->type != CodeType::Point)
        return {};
    // Each axis is measured by itself: a point that is off by 0.008 in x and 0.009 in y is there,
    // though it lies 0.012 away.
    const bool isThere = std::abs(point->position.x - vertex.position.x) <= sameNamedPoint &&
                         std::abs(point->position.y - vertex.position.y) <= sameNamedPoint &&
                         HasHeight(*point, vertex.height, sameNamedPoint);
    // The surveyor may have moved it, or the centre since the other one got his map: no matter of the lines on it.
    const bool mayBeMoved = point->original || point->flags.HasAny(AnyChange | AnyExportedChange) ||
                            run_.policy.road == ImportRoad::Colleague || (named && named->taken == Taken::OursIsNewer);
    // An update takes the named point wherever it lies. In a new job nothing excuses a difference,
    // and on the other roads only a possible move does.
    if (!isThere && !run_.IsUpdate() && (run_.policy.road == ImportRoad::NewJob || !mayBeMoved))
        return {{}, true};
    // An object whose code lists no vertex codes gets no point by its name, only by position.
    return {user.vertexCodes.empty() ? OBJHANDLE() : point->handle, false};
}

OBJHANDLE qv::ImportVertices::FindPointAt(const ImportedVertex& vertex, const CODESTC& user,
                                          bool allowsVertexPoints) const
{
    // Of two equal ones the removed one is no ground to stand on, and the older one goes first.
    std::tuple best(user.vertexCodes.size(), false, OBJHANDLE());
    // The tuple compares the code's rank before the state of the point. With codes {5, 9}, a
    // removed point of code 5 gives (0, true, h) and goes before an active one of code 9 with (1,
    // false, h).
    run_.target.ForEachPointNear(vertex.position, samePlace, [&](const MapObject& point) {
        // Where the names of the format can be relied on, a vertex with a name does not take a
        // plain vertex point, and one without a name takes nothing else. For other formats only
        // allowsVertexPoints matters.
        const bool isWrongSort = point.IsVertexPoint()
                                     ? !allowsVertexPoints || (run_.policy.format.trustsNames && !vertex.point.empty())
                                     : run_.policy.format.trustsNames && vertex.point.empty();
        if (!isWrongSort && !run_.deletedPoints.contains(point.handle) && HasHeight(point, vertex.height, samePlace))
            best = std::min(best, std::tuple(RankOf(*point.code, user), !point.active, point.handle));
    });
    return std::get<OBJHANDLE>(best);
}

const CODESTC* qv::ImportVertices::ChooseVertexCode(const ImportedVertex& vertex, const CODESTC& user)
{
    const CGCodeRegister& codes = run_.database.GetRegister();
    if (run_.policy.format.trustsNames) {
        // A name means a point object that should exist. Making a plain vertex would hide that it
        // is missing, so ResolveOne reports an error instead.
        if (!vertex.point.empty())
            return nullptr;
        if (run_.policy.road == ImportRoad::NewJob || !user.flags.Has(CodeFlag::SingleVertex))
            return codes.GetVertexPointCode(user);
    }
    // The first usable code of the list wins, so a plain vertex code that stands before the point
    // codes spares the user the question.
    for (const int number : user.vertexCodes) {
        const CODESTC* code = codes.GetCodeByNumber(number);
        if (code && code->type == CodeType::Vertex)
            return code;
        if (!code || run_.policy.format.trustsNames || code->type != CodeType::Point ||
            !code->settings.rights.Has(CodeRight::Insert))
            continue;
        // Asked at most once, since the answer is kept for the vertices that follow. A refusal
        // ends the search here, also where more codes are listed.
        if (!makesPoints_)
            makesPoints_ = run_.host.Ask(CoreText(1324), Choices::YesNo, Answer::No) == Answer::Yes;
        return *makesPoints_ ? code : nullptr;
    }
    return nullptr;
}

qv::Result<VERTSTC> qv::ImportVertices::MakePoint(const ImportedVertex& vertex, const CODESTC& code)
{
    MapObject point(code, vertex.position);
    if (!point.IsVertexPoint())
        static_cast<void>(SetAttrNumber(run_.database, point, SystemField::Height, vertex.height));
    const auto refuse = [&vertex](std::string_view reason) {
        return CQvError(Format("Błąd wprowadzania punktu oparcia %s. %s"_pl, DescribeVertex(vertex), reason), {},
                        pointMissing);
    };
    if (const CQvError refused = run_.CheckRight(point, CodeRight::Insert); refused.IsError())
        return refuse(refused.GetMessage());
    // Must be read before the point is moved into the target below.
    const bool isCounted = !point.IsVertexPoint();
    const auto [handle, isNew] = run_.target.AddObject(std::move(point), run_.policy.addMode);
    if (!handle)
        return refuse("Pominięto punkt o błędnych współrzędnych lub powielony."_pl);
    // A point object counts as loaded and is not taken back with its line. A plain one is noted
    // only if it is new, since erasing one that was there before could take the ground from other
    // lines.
    if (isCounted)
        ++run_.report.loaded;
    else if (isNew)
        newPoints.push_back(handle);
    return VERTSTC{handle.Index(), vertex.flags};
}
