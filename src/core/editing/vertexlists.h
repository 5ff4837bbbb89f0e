// Work on the vertex lists of lines and areas. Lists are values; what a function returns is for the caller to store.
#pragma once

#include "core/database/mapobject.h"

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

class CGDatabase;

namespace qv {

inline constexpr std::size_t FewestInRing = 4; // a triangle and its first point again

using StoredVertices = std::vector<VERTSTC>;

struct Edges
{
    StoredVertices first, second;
};
// The two marked edges of an outline, each with its own mark only; a vertex of both stands in both.
Edges SplitEdges(const StoredVertices& list);

// One list for each contour; all but the first begin at a marked vertex.
std::vector<StoredVertices> SplitContours(const StoredVertices& list);

// The same shape run through the other way; twice gives the list back.
StoredVertices Reversed(const StoredVertices& list);

// An area's list as closed contours, each followed by what lies in it: outer ones marked OuterContour, holes Hole.
// Loops that touch themselves become contours of their own; repeated vertices go.
StoredVertices NormalizedRings(const CGDatabase& database, const StoredVertices& list);
// Both lists of a line or area as its code wants them.
MapObject Normalized(const CGDatabase& database, MapObject object);
// The same for an object that no job has yet.
using VertexPositions = std::function<CQvPoint2(const VERTSTC& vertex)>;
MapObject Normalized(const VertexPositions& positionOf, MapObject object);

struct JoinedVertices
{
    StoredVertices vertices;
    double gap = 0; // between the ends that were joined; an invisible connection bridges it
};
// Joins two open lines at their nearest ends, or two closed outlines along the edge that they share. Lines that do
// not touch are joined only over a gap of at most `maximumGap`. Nothing when they do not fit.
std::optional<JoinedVertices> JoinVertexLists(const CGDatabase& database, const StoredVertices& a,
                                              const StoredVertices& b, std::optional<double> maximumGap = {});
// The same for whole geometries: areas contour by contour, outlines with two edges edge by edge.
std::optional<JoinedVertices> MergeVertexLists(const CGDatabase& database, const StoredVertices& a,
                                               const StoredVertices& b, bool byContours,
                                               std::optional<double> maximumGap = {});

} // namespace qv

// The words of vertex lists; the short ones are for narrow columns.
enum class VertexGeometry
{
    Plain,
    Primary,
    Visible
};
const char* VertexGeometryName(VertexGeometry geometry, const CODESTC& code, bool shortForm);
std::string VertexEdgeFlagsName(VertexFlags flags, bool shortForm);
const char* VertexStarMark(VertexFlags flags);
const char* VertexArrowMark(VertexFlags flags);
