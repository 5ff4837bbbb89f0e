#include "core/editing/objectdivision.h"

#include "core/attributes/attributes.h"
#include "core/attributes/parcelidentifier.h"
#include "core/database/geometry.h"
#include "core/editing/dividedrelations.h"
#include "core/editing/objectedit.h"
#include "core/editing/objectparts.h"
#include "core/editing/vertexlists.h"
#include "qvcommon/clip/subtraction.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include <span>

namespace {

constexpr double smallestArea = 0.01;                                     // square metres
constexpr VertexFlags sideMarks = VertexFlag::Gap | VertexFlag::ArcStart; // of the side that begins at the vertex

// The program took the identifier of the whole away: each part gets that of its own number, if nobody else has it.
void GiveIdentifiers(const CGDatabase& database, const MapObject& whole, std::vector<MapObject>& parts)
{
    const FIELDDEFSTC* field = FindParcelIdentifierField(whole);
    if (!field || whole.ValueOf(field->name).empty())
        return;
    std::set<std::string> taken;
    for (const OBJHANDLE parcel : database.GetObjectsOfCode(*whole.code))
        taken.emplace(database.GetLiveObject(parcel)->ValueOf(field->name));
    for (const MapObject& part : parts)
        taken.emplace(part.ValueOf(field->name));
    for (MapObject& part : parts)
        if (const std::string identifier = MakeParcelIdentifier(part);
            part.ValueOf(field->name).empty() && taken.insert(identifier).second)
            SetAttrValue(database, part, field->name, identifier);
}

} // namespace

// --- Points and contours

bool qv::ObjectDivision::Coincide(const Vertex& a, const Vertex& b)
{
    return CQvPoint3(a.place).EqualsXY(b.place, SamePlace);
}

std::optional<std::size_t> qv::ObjectDivision::IndexOf(const Contour& contour, const Vertex& vertex)
{
    const auto found =
        std::ranges::find_if(contour.vertices, [&](const Vertex& other) { return Coincide(other, vertex); });
    return found == contour.vertices.end() ? std::nullopt
                                           : std::optional(static_cast<std::size_t>(found - contour.vertices.begin()));
}

// The height carries the point through the subtraction.
QvPoints3 qv::ObjectDivision::ToPoints(const Contour& contour)
{
    QvPoints3 points;
    for (const Vertex& vertex : contour.vertices)
        points.emplace_back(vertex.place.x, vertex.place.y, vertex.point, vertex.flags);
    return points;
}

qv::ObjectDivision::ObjectDivision(const CGDatabase& database, OBJHANDLE divided)
    : database_(database), whole_(*database.GetLiveObject(divided)), kind_(divided.Kind())
{
    const std::span<const VERTSTC> vertices = whole_.TopologyVertices();
    outline_ = VerticesToPolyline(database, vertices, kind_, FineArcStep);
    for (const VERTSTC& vertex : vertices) {
        const MapObject* point = database.GetVertexPoint(vertex);
        // A line that a file gave such marks has a single contour nevertheless.
        if (contours_.empty() || (IsArea() && vertex.flags.HasAny(ContourStart)))
            contours_.emplace_back();
        if (point)
            contours_.back().vertices.push_back(
                {point->position, static_cast<std::int32_t>(vertex.point), vertex.flags});
    }
    std::erase_if(contours_, [](const Contour& contour) { return contour.vertices.empty(); });
    contoursBefore_ = contours_;
}

CQvError qv::ObjectDivision::CheckObject(const MapObject& object)
{
    const PartsView parts = object.Parts();
    const bool hasEdges = !parts.visible.empty() && parts.visible.front().flags.HasAny(AnyEdge);
    if (object.Kind() == ObjectKind::Line && (hasEdges || !parts.primary.empty()))
        return CQvError("Nie można dzielić obiektu liniowego, który ma krawędzie lub jego geometria jest rozbita na "
                        "pierwotną i widoczną!"_pl);
    return {};
}

QvPoints2 qv::ObjectDivision::GetLine() const
{
    QvPoints2 line;
    std::ranges::transform(line_, std::back_inserter(line), &Vertex::place);
    return line;
}

std::vector<QvPoints2> qv::ObjectDivision::GetContours() const
{
    std::vector<QvPoints2> contours;
    for (const Contour& contour : contours_)
        std::ranges::transform(contour.vertices, std::back_inserter(contours.emplace_back()), &Vertex::place);
    return contours;
}

// --- The dividing line

// The side that ends at the vertex.
bool qv::ObjectDivision::IsOnArc(const Contour& contour, std::size_t end)
{
    return contour.vertices[end - 1].flags.Has(VertexFlag::ArcStart) ||
           (end > 1 && contour.vertices[end - 2].flags.Has(VertexFlag::ArcStart));
}

bool qv::ObjectDivision::TakeVertexThere(const std::vector<Contour>& contours, Vertex& vertex)
{
    for (const Contour& contour : contours)
        if (const auto index = IndexOf(contour, vertex)) {
            vertex = contour.vertices[*index];
            vertex.flags = {};
            return true;
        }
    return false;
}

std::optional<qv::ObjectDivision::Side> qv::ObjectDivision::FindSideAt(const std::vector<Contour>& contours,
                                                                       const CQvPoint2& place) const
{
    std::optional<Side> nearest;
    double distance = 0;
    for (const Contour& contour : contours)
        for (std::size_t i = 1; i < contour.vertices.size(); ++i) {
            const Vertex &from = contour.vertices[i - 1], &to = contour.vertices[i];
            if (IsOnArc(contour, i) ||
                !GMCheckPntInLineSect(from.place, to.place, place, database_.GetSettings().checkPrecision))
                continue;
            const CQvPoint2 foot = GMPointProjectionOnSegment(from.place, to.place, place, false).point;
            if (!nearest || GMVectLen(foot, place) < distance) {
                nearest = {from, to, foot};
                distance = GMVectLen(foot, place);
            }
        }
    return nearest;
}

// The vertex becomes the one that stands there, or a new one on the nearest side: in every contour that has it, since
// parts share their sides.
bool qv::ObjectDivision::SnapToBoundary(std::vector<Contour>& contours, Vertex& vertex) const
{
    if (TakeVertexThere(contours, vertex))
        return true;
    const std::optional<Side> side = FindSideAt(contours, vertex.place);
    if (!side)
        return false;
    // A place beside the side would bend it; a point of the job stays where it is. Near a corner it may fall on that.
    if (vertex.point < 0) {
        vertex.place = side->foot;
        if (TakeVertexThere(contours, vertex))
            return true;
    }
    for (Contour& contour : contours) {
        std::vector<Vertex>& vertices = contour.vertices;
        for (std::size_t i = 1; i < vertices.size(); ++i) {
            const Vertex &from = vertices[i - 1], &to = vertices[i];
            const bool isSame = (Coincide(from, side->from) && Coincide(to, side->to)) ||
                                (Coincide(from, side->to) && Coincide(to, side->from));
            if (IsOnArc(contour, i) || !isSame)
                continue;
            Vertex inserted = vertex;
            inserted.flags = (from.flags & VertexFlag::Gap) | (from.flags & to.flags & AnyEdge);
            vertices.insert(vertices.begin() + static_cast<std::ptrdiff_t>(i), inserted);
            break;
        }
    }
    return true;
}

bool qv::ObjectDivision::CrossesContour(const std::vector<Contour>& contours, const std::vector<Vertex>& line) const
{
    const Vertex &from = line[line.size() - 2], &to = line.back();
    const auto isEnd = [&](const CQvPoint3& place) {
        return place.EqualsXY(from.place, SamePlace) || place.EqualsXY(to.place, SamePlace);
    };
    for (const Contour& contour : contours) {
        const QvPoints3 sides = GMArcPoly2Poly(ToPoints(contour), FineArcStep);
        for (std::size_t i = 1; i < sides.size(); ++i)
            if (!isEnd(sides[i - 1]) && !isEnd(sides[i]) &&
                GMInters(from.place, to.place, sides[i - 1], sides[i], GMLineMode::Segments).meeting ==
                    GMMeeting::Crossing)
                return true;
    }
    return false;
}

bool qv::ObjectDivision::IsArcAt(const std::vector<Contour>& contours, const CQvPoint2& place) const
{
    for (const Contour& contour : contours) {
        const QvPoints3 sides = GMArcPoly2Poly(ToPoints(contour), FineArcStep);
        for (std::size_t i = 1; i < sides.size(); ++i)
            if ((sides[i - 1].flags | sides[i].flags).Has(VertexFlag::OnArc) &&
                GMCheckPntInLineSect(sides[i - 1], sides[i], place, database_.GetSettings().checkPrecision))
                return true;
    }
    return false;
}

bool qv::ObjectDivision::AreNeighbours(const std::vector<Contour>& contours, const Vertex& a, const Vertex& b) const
{
    for (const Contour& contour : contours)
        for (std::size_t i = 1; i < contour.vertices.size(); ++i) {
            const Vertex &from = contour.vertices[i - 1], &to = contour.vertices[i];
            if ((Coincide(from, a) && Coincide(to, b)) || (Coincide(from, b) && Coincide(to, a)))
                return true;
        }
    return false;
}

// Along a hole the line may run; left, the hole lies behind it.
bool qv::ObjectDivision::ReturnsToContour(const std::vector<Contour>& contours, const std::vector<Vertex>& line) const
{
    const Vertex& last = line.back();
    const std::span inner(line.begin() + 1, line.end() - 1);
    if (std::ranges::any_of(inner, [&](const Vertex& vertex) { return Coincide(vertex, last); }))
        return true;
    const auto countOn = [&](const Contour& contour) {
        return std::ranges::count_if(inner, [&](const Vertex& vertex) { return IndexOf(contour, vertex).has_value(); });
    };
    if (Coincide(line.front(), last)) // cuts out a piece, which does not run along a hole
        return std::ranges::any_of(contours, [&](const Contour& contour) { return countOn(contour) > 1; });
    if (line.size() == 2 || AreNeighbours(contours, line[line.size() - 2], last))
        return false;
    return std::ranges::any_of(contours,
                               [&](const Contour& contour) { return IndexOf(contour, last) && countOn(contour) > 0; });
}

CQvError qv::ObjectDivision::CheckLine(const std::vector<Contour>& contours, const std::vector<Vertex>& line) const
{
    if (line.size() < 2)
        return {};
    const Vertex &from = line[line.size() - 2], &to = line.back();
    if (CrossesContour(contours, line))
        return CQvError("Krawędź podziału krzyżuje się z krawędzią dzielonego obiektu!"_pl);
    if (Coincide(from, to))
        return CQvError("Powtórzony punkt!"_pl);
    if (line.size() == 2 && AreNeighbours(contours, from, to))
        return CQvError("Zła kolejność punktów!"_pl);
    if (ReturnsToContour(contours, line))
        return CQvError("Błędnie wybrany punkt!"_pl);
    if (GMInPoly(outline_, Middle(from.place, to.place), SamePlace) == GMPosition::Outside)
        return CQvError("Nieprawidłowa linia podziału! Linia poza obszarem obiektu!"_pl);
    return {};
}

std::optional<std::size_t> qv::ObjectDivision::FindCutContour(const std::vector<Contour>& contours,
                                                              const std::vector<Vertex>& line) const
{
    if (!IsArea())
        return 0;
    if (line.size() < 2)
        return {};
    const CQvPoint2 inner =
        line.size() == 2 ? Middle(line.front().place, line.back().place) : line[line.size() - 2].place;
    for (std::size_t i = 0; i < contours.size(); ++i)
        if (IndexOf(contours[i], line.front()) && IndexOf(contours[i], line.back()) &&
            GMInPoly(GMArcPoly2Poly(ToPoints(contours[i]), UsualArcStep), inner, SamePlace) != GMPosition::Outside)
            return i;
    return {};
}

CQvError qv::ObjectDivision::AddPoint(const CQvPoint2& position, OBJHANDLE point)
{
    std::vector<Contour> contours = contours_;
    std::vector<Vertex> line = line_;
    Vertex vertex{position, point ? static_cast<std::int32_t>(point.Index()) : -1, {}};
    const bool isOnBoundary = SnapToBoundary(contours, vertex);
    const CQvError arcStays("Łuku nie można podzielić. Wskaż jego początek lub koniec."_pl);
    if (!isOnBoundary && IsArcAt(contours, position))
        return arcStays;
    if (line.empty() && !isOnBoundary)
        return CQvError("Wskazany punkt znajduje się zbyt daleko od granicy dzielonego obiektu!"_pl,
                        "Aby trafić dokładnie w granicę, wybierz Wskazywanie > Bliski lub Punkt."_pl);
    line.push_back(vertex);
    if (CQvError fault = CheckLine(contours, line); fault.IsError())
        return fault;
    const auto cut = FindCutContour(contours, line);
    if (!cut && line.size() > 1 && Coincide(line.front(), vertex)) // back at the hole where it began
        return CQvError("Błędnie wybrany punkt!"_pl);
    // An arc is held by three points and keeps its form only as a whole.
    for (const Contour& contour : contours) {
        const auto index = line.size() == 1 || cut ? IndexOf(contour, vertex) : std::nullopt;
        if (index && *index > 0 && contour.vertices[*index - 1].flags.Has(VertexFlag::ArcStart))
            return arcStays;
    }
    if (IsArea() && cut && LeavesNothing(contours[*cut], line))
        return CQvError("Linia podziału biegnie po granicy dzielonego obiektu!"_pl);
    if (!IsArea() && (Coincide(vertex, contours[0].vertices.front()) || Coincide(vertex, contours[0].vertices.back())))
        return CQvError("Błędnie wybrany punkt!"_pl);
    contours_ = std::move(contours);
    line_ = std::move(line);
    cutContour_ = cut;
    drawn_.push_back({position, point});
    return {};
}

void qv::ObjectDivision::DropLine()
{
    contours_ = contoursBefore_;
    line_.clear();
    cutContour_.reset();
    while (!drawn_.empty() && !drawn_.back().isCut)
        drawn_.pop_back();
}

bool qv::ObjectDivision::IsOutdated() const
{
    const MapObject* now = database_.GetLiveObject(whole_.handle);
    return !now || !SayTheSame(*now, whole_);
}

std::optional<qv::ObjectDivision> qv::ObjectDivision::DrawnAgain() const
{
    const MapObject* now = database_.GetLiveObject(whole_.handle);
    if (!now || now->active != whole_.active)
        return {};
    ObjectDivision again(database_, whole_.handle);
    for (const Drawn& drawn : drawn_)
        if (again.AddPoint(drawn.place, drawn.point).IsError() || (drawn.isCut && again.Cut().IsError()))
            return {};
    return again;
}

// --- Cutting

struct qv::ObjectDivision::Cutter
{
    std::vector<Vertex> a, b;
    std::vector<Vertex> hole; // in `b`, where `a` was cut out of its middle

    // What begins at the last vertex of a stretch is now the dividing line.
    static void EndStretch(std::vector<Vertex>& vertices)
    {
        vertices.back().flags = vertices.back().flags.Without(sideMarks);
    }

    void CutLine(const std::vector<Vertex>& vertices, std::size_t at)
    {
        a.assign(vertices.begin(), vertices.begin() + static_cast<std::ptrdiff_t>(at) + 1);
        EndStretch(a);
        b.assign(vertices.begin() + static_cast<std::ptrdiff_t>(at), vertices.end());
    }

    // `cut` ends at the vertex where it began. The ring must not be joined to it there: who crosses it a second time
    // would lose the land behind.
    void CutOut(const std::vector<Vertex>& ring, std::size_t at, std::vector<Vertex> cut)
    {
        for (Vertex& vertex : cut)
            vertex.flags = ring[at].flags & AnyEdge;
        a = hole = std::move(cut);
        a.front().flags |= VertexFlag::OuterContour;
        hole.front().flags |= VertexFlag::Hole;
        b = ring;
    }

    // `cut` leads from the ring's vertex `from` to its later vertex `to`.
    void CutRing(const std::vector<Vertex>& ring, std::size_t from, std::size_t to, std::vector<Vertex> cut)
    {
        const auto at = [&](std::size_t index) { return ring.begin() + static_cast<std::ptrdiff_t>(index); };
        const VertexFlags edges = ring[from].flags & ring[to].flags & AnyEdge;
        for (Vertex& vertex : cut)
            vertex.flags = edges;
        a.assign(ring.begin(), at(from) + 1);
        EndStretch(a);
        a.insert(a.end(), cut.begin() + 1, cut.end() - 1);
        a.insert(a.end(), at(to), ring.end());
        b.assign(at(from), at(to) + 1);
        EndStretch(b);
        b.insert(b.end(), cut.rbegin() + 1, cut.rend());
        for (std::vector<Vertex>* part : {&a, &b}) {
            for (Vertex& vertex : *part)
                vertex.flags = vertex.flags.Without(ContourStart);
            part->front().flags |= VertexFlag::OuterContour;
        }
    }
};

qv::ObjectDivision::Cutter qv::ObjectDivision::CutAlong(const Contour& contour, std::vector<Vertex> line) const
{
    Cutter cutter;
    std::size_t from = *IndexOf(contour, line.front()), to = *IndexOf(contour, line.back());
    if (!IsArea()) {
        cutter.CutLine(contour.vertices, from);
        return cutter;
    }
    if (from == to) {
        cutter.CutOut(contour.vertices, from, std::move(line));
        return cutter;
    }
    if (to < from) {
        std::swap(from, to);
        std::ranges::reverse(line);
    }
    cutter.CutRing(contour.vertices, from, to, std::move(line));
    return cutter;
}

// From one point of a straight side to another, past a third.
bool qv::ObjectDivision::LeavesNothing(const Contour& contour, const std::vector<Vertex>& line) const
{
    const Cutter cutter = CutAlong(contour, line);
    return std::ranges::any_of(std::array{&cutter.a, &cutter.b}, [](const std::vector<Vertex>* part) {
        return std::abs(GMPolyArea(GMArcPoly2Poly(ToPoints({*part}), UsualArcStep))) < smallestArea;
    });
}

CQvError qv::ObjectDivision::Cut()
{
    if (!cutContour_)
        return CQvError("Ostatni punkt linii dzielącej musi należeć do obiektu!"_pl);
    std::vector<Contour> contours = contours_;
    const Contour cut = contours[*cutContour_];
    contours.erase(contours.begin() + static_cast<std::ptrdiff_t>(*cutContour_));
    Cutter cutter = CutAlong(cut, line_);
    int nextPart = nextPart_;
    Contour a{std::move(cutter.a), nextPart++}, b{std::move(cutter.b), nextPart++};
    if (IsArea())
        if (CQvError error = PlaceInnerContours(contours, cut.part, a, b); error.IsError())
            return error;
    for (const Contour* part : {&a, &b}) {
        // A hole that was cut out may have left the part in pieces.
        for (const Vertex& vertex : part->vertices) {
            if (&vertex == &part->vertices.front() || (IsArea() && vertex.flags.HasAny(ContourStart)))
                contours.push_back({{}, &vertex == &part->vertices.front() ? part->part : nextPart++});
            contours.back().vertices.push_back(vertex);
        }
    }
    if (!cutter.hole.empty())
        contours.push_back({std::move(cutter.hole), b.part});
    nextPart_ = nextPart;
    contours_ = contoursBefore_ = std::move(contours);
    line_.clear();
    cutContour_.reset();
    drawn_.back().isCut = true;
    return {};
}

// Holes go with the part that they lie in; a piece that was cut out lies within the other part, and comes first. One
// that the dividing line has touched is no hole any more: it is cut out of the outline.
CQvError qv::ObjectDivision::PlaceInnerContours(std::vector<Contour>& contours, int formerPart, Contour& a,
                                                Contour& b) const
{
    for (std::size_t i = contours.size(); i-- > 0;) {
        if (contours[i].part != formerPart)
            continue;
        const QvPoints3 inner = ToPoints(contours[i]);
        for (Contour* part : {&a, &b}) {
            const QvPoints3 outline = ToPoints(*part);
            const QvPoints3 round = GMArcPoly2Poly(outline, UsualArcStep);
            std::size_t inside = 0, outside = 0, shared = 0;
            for (std::size_t vertex = 0; vertex + 1 < inner.size(); ++vertex) {
                const GMPosition position = GMInPoly(round, inner[vertex], SamePlace);
                inside += position == GMPosition::Inside;
                outside += position == GMPosition::Outside;
                shared += position == GMPosition::AtVertex;
            }
            if (inside == 0 && (outside > 0 || GMPolyIntArea(round, inner) <= smallestArea))
                continue;
            if (shared < 2 || HasArcs(inner)) {
                contours[i].part = part->part;
                break;
            }
            const Result<QvPoints3> rest = GMSubStcFromStc(outline, inner);
            if (rest.IsError())
                return rest.error;
            part->vertices.clear();
            for (const CQvPoint3& point : rest.value)
                part->vertices.push_back({point, static_cast<std::int32_t>(std::lround(point.z)), point.flags});
            contours.erase(contours.begin() + static_cast<std::ptrdiff_t>(i));
            break;
        }
    }
    return {};
}

std::optional<std::vector<std::vector<VERTSTC>>> qv::ObjectDivision::MakeParts(const PointMaker& makePoint) const
{
    std::map<int, std::vector<VERTSTC>> parts;
    for (const Contour& contour : contours_)
        for (const Vertex& vertex : contour.vertices) {
            const OBJHANDLE point = vertex.point >= 0
                                        ? OBJHANDLE(ObjectKind::Point, static_cast<std::uint32_t>(vertex.point))
                                        : makePoint(vertex.place);
            if (!point)
                return {};
            parts[contour.part].push_back({point.Index(), vertex.flags});
        }
    std::vector<std::vector<VERTSTC>> result;
    for (auto& [number, vertices] : parts)
        result.push_back(std::move(vertices));
    return result;
}

MapObject qv::MakeDividedPart(CGDatabase& database, const MapObject& source, std::vector<VERTSTC> vertices)
{
    MapObject part = CopyObjectParts(database, MapObject(*source.code), source,
                                     ObjectPart::Values | ObjectPart::Relations | ObjectPart::JobNumber);
    RemoveSystemAttrs(part);
    const bool hasPrimary = !source.Parts().primary.empty();
    (hasPrimary ? part.EditParts().primary : part.EditParts().visible) = std::move(vertices);
    part = Normalized(database, std::move(part));
    RefreshMeasures(database, part);
    return part;
}

CQvError qv::StoreDivision(CGDatabase& database, OBJHANDLE divided, bool removes, std::vector<MapObject> parts)
{
    CGDatabase::Transaction together(database);
    const MapObject* object = database.GetLiveObject(divided);
    if (!object)
        return CQvError("Dzielonego obiektu nie ma już w robocie."_pl);
    const MapObject whole = *object;
    if (removes && whole.active) {
        if (CQvError refusal = database.CheckRemoveObject(whole); refusal.IsError())
            return refusal;
        MapObject rest = WithoutHandedOnRelations(whole, parts);
        if (rest.Parts().relations.size() < whole.Parts().relations.size())
            if (CQvError error = database.CommitObjectChange(std::move(rest)); error.IsError())
                return error;
        if (CQvError error = database.RemoveObject(divided); error.IsError())
            return error;
    }
    GiveIdentifiers(database, whole, parts);
    // An edit brings back the vertex points that went with the record in which the part was completed.
    ObjectEdit edit(database);
    for (const MapObject& part : parts) {
        edit.BeginNew(part);
        if (CQvError error = edit.Commit().error; error.IsError())
            return error;
    }
    together.Commit();
    return {};
}
