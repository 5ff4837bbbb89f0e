/*
 * Prepares a line for a parallel and places the corners of that parallel. The constructor of
 * OffsetLine turns arcs into numbered points relative to the first one, Clean drops vertices that
 * add no shape, and CornersOf has a CornerMaker go through the vertices once. Neighbouring
 * vertices must differ by then, because unit vectors divide by the segment length. Where an
 * outline has two marked edges, those move and the sides between them stay.
 */
#include "qvcommon/geometry/offsetline.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <optional>

namespace qv {

namespace {

// Numbers the points of every arc between its start and its end, so that it can be made again.
std::vector<OffsetVertex> NumberArcs(std::span<const CQvPoint3> line)
{
    // The middle point of an arc carries no OnArc mark, and neither does its end, so the halves
    // must be told apart. The flags ArcStart, OnArc, none, OnArc, none get the numbers 0, 1, 1, 1,
    // 0.
    enum class Part
    {
        Outside,
        FirstHalf,
        SecondHalf
    } part = Part::Outside;
    const CQvPoint2 zero = line[0];
    std::vector<OffsetVertex> vertices;
    int arcs = 0;
    for (const CQvPoint3& point : line) {
        OffsetVertex vertex{Difference(zero, point), point.flags, part == Part::Outside ? 0 : arcs};
        if (point.flags.Has(VertexFlag::ArcStart)) {
            ++arcs;
            vertex.arc = 0;
            part = Part::FirstHalf;
        } else if (!point.flags.Has(VertexFlag::OnArc) && part == Part::FirstHalf) {
            part = Part::SecondHalf;
        } else if (!point.flags.Has(VertexFlag::OnArc)) {
            vertex.arc = 0;
            part = Part::Outside;
        }
        // The arc number replaces the arc marks. Left in, these flags would make Clean keep
        // straight vertices because their flags differ.
        vertex.flags.Set(ContourStart | VertexFlag::ArcStart | VertexFlag::OnArc, false);
        vertices.push_back(vertex);
    }
    return vertices;
}

bool IsSameCorner(const CQvPoint2& a, const CQvPoint2& b)
{
    return GMVectLen(a, b) < SameCorner;
}

CQvPoint2 UnitVector(const CQvPoint2& from, const CQvPoint2& to)
{
    const double length = GMVectLen(from, to);
    return {(to.x - from.x) / length, (to.y - from.y) / length};
}

// `along` metres ahead of a point and `right` metres beside it.
CQvPoint2 Beside(const CQvPoint2& point, const CQvPoint2& unit, double right, double along = 0)
{
    return {point.x - right * unit.y + along * unit.x, point.y + right * unit.x + along * unit.y};
}

// Refers to the line, which must outlive it, and serves for one call of Make, which moves the
// corners out.
class CornerMaker
{
public:
    CornerMaker(const OffsetLine& line, double distance, bool openJoints)
        : line_(line), distance_(distance), openJoints_(openJoints), edges_(EdgesOf(line))
    {
    }

    Corners Make()
    {
        for (std::size_t i = 0; i < line_.vertices.size(); ++i)
            Append(i);
        return std::move(corners_);
    }

private:
    void Append(std::size_t index)
    {
        const std::size_t count = line_.vertices.size();
        const OffsetVertex& vertex = line_.vertices[index];
        const CQvPoint2& before = line_.vertices[(index + count - 1) % count].at;
        const CQvPoint2& after = line_.vertices[(index + 1) % count].at;
        // The marked edges come first: their ends slide along the sides, and the vertices of the
        // sides stay in place. Without a complete pair the first three tests fail, and just open
        // ends and bends remain.
        if (StartsEdge(index))
            Add(vertex, OnSide(vertex.at, UnitVector(vertex.at, after), before));
        else if (EndsEdge(index))
            Add(vertex, OnSide(vertex.at, UnitVector(before, vertex.at), after), Corner::Run::Side);
        else if (edges_.AreComplete() && !vertex.flags.HasAny(AnyEdge))
            Add(vertex, vertex.at, Corner::Run::Side);
        else if (!line_.isClosed && index == 0)
            Add(vertex, Beside(vertex.at, UnitVector(vertex.at, after), distance_));
        else if (!line_.isClosed && index + 1 == count)
            Add(vertex, Beside(vertex.at, UnitVector(before, vertex.at), distance_));
        else
            AddBend(vertex, before, after);
    }

    // The run describes the stretch that leaves the corner, not the one that reaches it.
    void Add(const OffsetVertex& vertex, const CQvPoint2& at, Corner::Run run = Corner::Run::Parallel)
    {
        corners_.list.push_back({vertex, at, run});
    }

    static GMMarkedEdges EdgesOf(const OffsetLine& line)
    {
        QvPoints3 marks;
        for (const OffsetVertex& vertex : line.vertices)
            marks.emplace_back(0, 0, vertex.flags);
        // NumberArcs took the contour mark away, and GMFindEdges gives up at once when the first
        // vertex has no mark.
        marks[0].flags |= VertexFlag::OuterContour;
        const GMMarkedEdges edges = GMFindEdges(marks);
        return line.hasEdges && edges.AreComplete() ? edges : GMMarkedEdges();
    }

    // An edge of one vertex has no direction of its own, and edges that meet leave no side between them.
    bool StartsEdge(std::size_t index) const
    {
        const auto i = static_cast<std::ptrdiff_t>(index);
        return (i == edges_.first1 && i != edges_.last1 && i != edges_.last2 && !line_.edgesMeet) ||
               (i == edges_.first2 && i != edges_.last2 && i != edges_.last1);
    }
    bool EndsEdge(std::size_t index) const
    {
        const auto i = static_cast<std::ptrdiff_t>(index);
        return (i == edges_.last1 && i != edges_.first1 && i != edges_.first2) ||
               (i == edges_.last2 && i != edges_.first2 && i != edges_.first1 && !line_.edgesMeet);
    }

    // Where the parallel of the edge meets the side of the outline, or square to the edge when it misses the side.
    CQvPoint2 OnSide(const CQvPoint2& point, const CQvPoint2& edge, const CQvPoint2& sideEnd) const
    {
        const CQvPoint2 square = Beside(point, edge, distance_);
        const CQvPoint2 side = Difference(point, sideEnd);
        const double across = Cross(edge, side);
        // The divisor is how far the end of the side lies to the right of the edge. With the edge
        // (1, 0), the side (3, 4) and a distance of 2 it is 4, so half the side is taken, (1.5,
        // 2).
        const double share = distance_ / across;
        if (std::abs(across) < SameCorner || share < 0 || share > 1)
            return square;
        return {point.x + share * side.x, point.y + share * side.y};
    }

    void AddBend(const OffsetVertex& vertex, const CQvPoint2& before, const CQvPoint2& after)
    {
        const CQvPoint2 in = UnitVector(before, vertex.at);
        const CQvPoint2 out = UnitVector(vertex.at, after);
        const double opening = 1 + Dot(in, out);
        const CQvPoint2 end = Beside(vertex.at, in, distance_);
        const CQvPoint2 start = Beside(vertex.at, out, distance_);
        const double turn = Cross(in, out);
        const bool isInner = turn * distance_ > 0;
        // On the inner side the parallels meet this far short of their square ends. Up to half the
        // shorter neighbour, the two corners of a segment cannot pass each other. At a right angle
        // with a distance of 2 and neighbours of 10 and 3, the setback 2 exceeds the room of 1.5.
        const double setback = std::abs(distance_ * turn) / opening;
        const double room = std::min(GMVectLen(before, vertex.at), GMVectLen(vertex.at, after)) / 2;
        if (openJoints_ && isInner && !(setback <= room)) {
            Add(vertex, end, Corner::Run::Joint);
            Add(vertex, start);
            return;
        }
        // A corner may lie up to a hundred distances away. In its place, both parallels run on a little.
        constexpr double longestMitre = 100;
        constexpr double overrun = 2;
        CQvPoint2 first;
        CQvPoint2 second;
        // The corner lies sqrt(2 / opening) distances from the vertex, so this is true beyond 100
        // of them, and also when the line turns right back and the opening is 0.
        if (opening * longestMitre * longestMitre < 2) {
            const double beyond = overrun * std::abs(distance_);
            first = Beside(vertex.at, in, distance_, beyond);
            second = Beside(vertex.at, out, distance_, -beyond);
            Add(vertex, first);
        } else {
            first = second = Beside(vertex.at, {in.x + out.x, in.y + out.y}, distance_ / opening);
        }
        Add(vertex, second);
        if (!isInner)
            corners_.tips.push_back({end, first, second, start});
    }

    const OffsetLine& line_;
    double distance_;
    bool openJoints_;
    GMMarkedEdges edges_;
    Corners corners_;
};

} // namespace

// Edge marks and noise are read from the line as given: NumberArcs strips the contour marks, and
// vertices relative to the first point no longer show how large the coordinates were. The line
// needs at least one point.
OffsetLine::OffsetLine(std::span<const CQvPoint3> line, bool isContour)
    : vertices(NumberArcs(GMArcPoly2Poly(line, UsualArcStep))), hasEdges(line[0].flags.HasAny(ContourStart | AnyEdge)),
      noise(CoordinateNoise(line[0]))
{
    const bool repeatsFirst = IsSameCorner(vertices.front().at, vertices.back().at);
    isClosed = repeatsFirst || (isContour && vertices.size() > 2);
    edgesMeet = repeatsFirst && line.back().flags.Has(VertexFlag::SecondEdge);
    // Neighbours wrap round in a closed line, so a repeated end would make a segment without
    // length. The size check keeps one vertex when all of them coincide.
    while (vertices.size() > 1 && isClosed && IsSameCorner(vertices.front().at, vertices.back().at))
        vertices.pop_back();
}

void OffsetLine::Clean()
{
    RemoveRepeated(vertices);
    std::vector<OffsetVertex> kept;
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const bool isEnd = !isClosed && (i == 0 || i + 1 == vertices.size());
        // Measured from the last vertex kept, not the direct neighbour, so that small bends in a
        // row add up instead of all being dropped.
        const OffsetVertex& before = kept.empty() ? vertices.back() : kept.back();
        const CQvPoint2 in = Difference(before.at, vertices[i].at);
        const CQvPoint2 out = Difference(vertices[i].at, vertices[(i + 1) % vertices.size()].at);
        const bool isStraight =
            std::abs(Cross(in, out)) < SameCorner + noise * (Span(in) + Span(out)) && Dot(in, out) > 0;
        // A change of flags or arc number matters on a straight run too, for instance where a gap
        // begins.
        if (isEnd || !isStraight || before.flags != vertices[i].flags || before.arc != vertices[i].arc)
            kept.push_back(vertices[i]);
    }
    vertices = std::move(kept);
}

int OffsetLine::Direction() const
{
    double area = 0;
    for (std::size_t i = 2; i < vertices.size(); ++i)
        area += Cross(Difference(vertices[0].at, vertices[i - 1].at), Difference(vertices[0].at, vertices[i].at));
    // With x to the north a clockwise turn has a positive cross product, so the sign is swapped to
    // agree with GMPolyDirection.
    return area < 0 ? 1 : area > 0 ? -1 : 0;
}

void Reverse(OffsetPiece& vertices)
{
    std::reverse(vertices.begin(), vertices.end());
    const auto isGap = [&vertices](std::size_t i) { return vertices[i].flags.Has(VertexFlag::Gap); };
    // Saved now, as the loop overwrites the mark of vertex 0 first.
    const bool closingGap = !vertices.empty() && isGap(0);
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        VertexFlags& flags = vertices[i].flags;
        const bool first = flags.Has(VertexFlag::FirstEdge);
        const bool second = flags.Has(VertexFlag::SecondEdge);
        // After the reversal, the segment that leaves a vertex is the one that used to leave its
        // new successor. For A, B, C with a gap from A to B, the mark moves to B in C, B, A.
        flags.Set(VertexFlag::Gap, i + 1 < vertices.size() ? isGap(i + 1) : closingGap);
        flags.Set(VertexFlag::FirstEdge, second);
        flags.Set(VertexFlag::SecondEdge, first);
    }
}

void RemoveRepeated(OffsetPiece& vertices)
{
    const auto isSame = [](const OffsetVertex& a, const OffsetVertex& b) { return IsSameCorner(a.at, b.at); };
    // The first vertex of a run stays, with its flags and arc number. The last vertex is not
    // compared with the first.
    vertices.erase(std::unique(vertices.begin(), vertices.end(), isSame), vertices.end());
}

Corners CornersOf(const OffsetLine& line, double distance, bool openJoints)
{
    return CornerMaker(line, distance, openJoints).Make();
}

} // namespace qv
