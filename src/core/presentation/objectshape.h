// The shape of a line or area as its code wants it drawn, with its two marked edges.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/geometry/lines.h"

#include <span>

namespace qv {

// The places behind vertices, with the marks of the vertices; arcs stay arcs. Vertices without a place are left out.
QvPoints3 VertexPoints(const CGDatabase& database, std::span<const VERTSTC> vertices);

struct ObjectShape
{
    QvPoints3 points;
    GMMarkedEdges edges; // only of codes that have any
    int direction = 0;   // of an area: 1 counter-clockwise, -1 clockwise

    bool HasBothEdges() const { return edges.AreComplete(); }
    bool HasNoEdge() const { return edges.first1 < 0 && edges.first2 < 0; }
    // Empty without that edge.
    QvPoints3 FirstEdge() const { return Part(edges.first1, edges.last1); }
    QvPoints3 SecondEdge() const { return Part(edges.first2, edges.last2); }
    // The segments from the end of one edge to the start of the other.
    std::vector<QvPoints3> Joins() const;

private:
    QvPoints3 Part(std::ptrdiff_t first, std::ptrdiff_t last) const;
};

ObjectShape DrawnShape(const CGDatabase& database, const MapObject& object);

// Everything that the points cover, arcs in full.
CQvRect ExtentOfPoints(std::span<const CQvPoint3> points);

} // namespace qv
