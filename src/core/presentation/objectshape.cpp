/*
 * Turns the vertices of an object into points, finds its two marked edges among them and measures
 * what points cover. DrawnShape stores the edges as index ranges into the points of the shape,
 * which Part and Joins read back, so points must not change without finding the edges anew. A
 * negative first index means that the edge is absent.
 */
#include "core/presentation/objectshape.h"

#include "core/database/arcextent.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

namespace qv {

QvPoints3 VertexPoints(const CGDatabase& database, std::span<const VERTSTC> vertices)
{
    QvPoints3 points;
    points.reserve(vertices.size());
    for (const VERTSTC& vertex : vertices) {
        const MapObject* point = database.GetVertexPoint(vertex);
        // Leaves fewer points than vertices, so an index into one need not fit the other.
        if (!point || point->position.IsNull())
            continue;
        points.emplace_back(point->position);
        points.back().flags = vertex.flags;
    }
    return points;
}

QvPoints3 ObjectShape::Part(std::ptrdiff_t first, std::ptrdiff_t last) const
{
    if (first < 0)
        return {};
    // The last index is included: 2 and 4 give three points.
    QvPoints3 part(points.begin() + first, points.begin() + last + 1);
    // What would begin at the last vertex belongs to the rest of the outline.
    part.back().flags = part.back().flags.Without(VertexFlag::Gap | VertexFlag::ArcStart);
    return part;
}

std::vector<QvPoints3> ObjectShape::Joins() const
{
    if (!HasBothEdges())
        return {};
    const auto join = [this](std::ptrdiff_t from, std::ptrdiff_t to) {
        const CQvPoint2& start = points[static_cast<std::size_t>(from)];
        const CQvPoint2& end = points[static_cast<std::size_t>(to)];
        return QvPoints3{CQvPoint3(start), CQvPoint3(end)};
    };
    // With edges from 0 to 3 and from 4 to 7, the joins run from 3 to 4 and from 7 to 0.
    return {join(edges.last1, edges.first2), join(edges.last2, edges.first1)};
}

ObjectShape DrawnShape(const CGDatabase& database, const MapObject& object)
{
    ObjectShape shape;
    shape.points = VertexPoints(database, object.DrawnVertices());
    if (object.Kind() == ObjectKind::Area)
        shape.direction = GMPolyDirection(shape.points);
    if (!object.code->flags.HasAny(CodeFlag::EdgesPrimary | CodeFlag::EdgesVisible))
        return shape;
    for (std::ptrdiff_t i = 0; i < std::ssize(shape.points); ++i) {
        const VertexFlags flags = shape.points[static_cast<std::size_t>(i)].flags;
        // An edge runs from its first marked point to its last, whatever lies between: marks at 1,
        // 2 and 5 give 1 to 5.
        const auto extend = [&](VertexFlag mark, std::ptrdiff_t& first, std::ptrdiff_t& last) {
            if (!flags.Has(mark))
                return;
            first = first < 0 ? i : first;
            last = i;
        };
        extend(VertexFlag::FirstEdge, shape.edges.first1, shape.edges.last1);
        extend(VertexFlag::SecondEdge, shape.edges.first2, shape.edges.last2);
    }
    return shape;
}

CQvRect ExtentOfPoints(std::span<const CQvPoint3> points)
{
    CQvRect extent;
    for (std::size_t i = 0; i < points.size(); ++i) {
        extent.Include(points[i]);
        // An arc takes its start and the two points after it; with fewer left, the start counts as
        // a plain point.
        if (!points[i].flags.Has(VertexFlag::ArcStart) || i + 2 >= points.size())
            continue;
        const CQvPoint2& start = points[i];
        const CQvPoint2& middle = points[i + 1];
        // Equal ends mean a full circle with the middle point opposite: from (0, 0) by (10, 0) and
        // back, the centre is (5, 0), the radius 5, and y reaches from -5 to 5.
        if (start == static_cast<const CQvPoint2&>(points[i + 2])) {
            const CQvPoint2 centre = Middle(start, middle);
            const double radius = GMVectLen(start, middle) / 2;
            extent.Include({centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius});
        } else {
            extent.Include(ArcExtent(start, middle, points[i + 2]));
        }
    }
    return extent;
}

} // namespace qv
