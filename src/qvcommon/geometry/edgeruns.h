// Outlines of slopes, roads and watercourses mark two of their edges, FirstEdge and SecondEdge; the sides between them
// are unmarked. These functions tell the runs apart and measure across the outline.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

inline constexpr VertexFlags AnyEdge = VertexFlag::FirstEdge | VertexFlag::SecondEdge;

enum class GMEdgeKind
{
    First = 1,
    Second = 2,
    Side = 3
};

// Vertex indexes, both inclusive. The closing side of an open outline ends at vertex 0.
struct CQvEdgeLine
{
    GMEdgeKind kind = GMEdgeKind::Side;
    std::size_t first = 0;
    std::size_t last = 0;

    friend bool operator==(const CQvEdgeLine&, const CQvEdgeLine&) = default;
};

// The marked runs in the order in which they end, then the sides between them.
std::vector<CQvEdgeLine> GMPartition2Edges(std::span<const CQvPoint3> outline);

// The vertex nearest to `point` among those from index `from` to `to` that lie on the inner side of the edge that
// begins at vertex `edge`.
std::optional<CQvPoint3> GMFindPointEdge(std::span<const CQvPoint3> outline, const CQvPoint2& point, std::size_t edge,
                                         std::size_t from, std::size_t to);

struct GMEdgePoints
{
    CQvPoint2 onEdge1;
    CQvPoint2 onEdge2;
};

// The nearest vertex of each marked edge that can be seen from `point`; nothing when an edge shows none.
std::optional<GMEdgePoints> GMNearestPointsEdge(std::span<const CQvPoint3> outline, const CQvPoint2& point);

struct GMWidth : GMEdgePoints
{
    double width = 0;
};

// The width of the outline through `point` along an azimuth, 0 when an edge is not met. `symmetric` counts the nearer
// edge twice, and is content with one.
GMWidth GMDistanceBeetwenEdge(std::span<const CQvPoint3> outline, const CQvPoint2& point, double azimuth,
                              bool arcsAreLines, bool symmetric);
