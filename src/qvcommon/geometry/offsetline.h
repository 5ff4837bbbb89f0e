// The first half of a parallel line: the given line made clean, and the corner that belongs to each of its vertices.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <array>
#include <span>
#include <vector>

namespace qv {

// Vertices nearer than this are one; the coordinates here are relative to the first vertex.
inline constexpr double SameCorner = 1e-6;

struct OffsetVertex
{
    CQvPoint2 at;
    VertexFlags flags;
    int arc = 0; // number of the arc on which the vertex was generated
};

// A line of its own; one that closes repeats its first vertex.
using OffsetPiece = std::vector<OffsetVertex>;

struct OffsetLine
{
    std::vector<OffsetVertex> vertices;
    bool isClosed = false;  // the first vertex is not repeated
    bool hasEdges = false;  // marked edges stop at the sides between them
    bool edgesMeet = false; // the second edge ends where the first one begins
    double noise = 0;       // what rounding in the given coordinates may amount to

    OffsetLine(std::span<const CQvPoint3> line, bool isContour);

    void Clean();
    int Direction() const;
};

// Turns the line round: marked edges change places, and a gap moves to the new start of its segment.
void Reverse(OffsetPiece& vertices);

void RemoveRepeated(OffsetPiece& vertices);

struct Corner
{
    // What leads to the next corner.
    enum class Run
    {
        Parallel,
        Side,  // the outline itself, up to the next marked edge
        Joint, // nothing: two parallels that still have to find their crossing
    };

    OffsetVertex vertex;
    CQvPoint2 at;
    Run run = Run::Parallel;
};

struct Corners
{
    std::vector<Corner> list;
    // At an outer bend the parallels run on until they meet: what lies between them and the bend.
    std::vector<std::array<CQvPoint2, 4>> tips;
};

// One corner for each vertex. With `openJoints` a bend gets two where its neighbours are too short for one: outside
// a corner is then cut off when it would lie very far away, inside the crossing is left to be found.
Corners CornersOf(const OffsetLine& line, double distance, bool openJoints);

} // namespace qv
