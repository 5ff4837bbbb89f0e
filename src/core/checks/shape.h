// A line or area as the checks of its geometry see it, and what they find.
#pragma once

#include "core/database/faults.h"
#include "core/database/gdatabase.h"
#include "qvcommon/geometry/edgeruns.h"

#include <optional>
#include <span>

namespace qv {

// The numbers are part of the reports.
enum class GeometryFault
{
    None = 0,
    LostPoint = faults::PointIsGone,
    WrongPosition = faults::WrongPosition,
    VertexCount = 205,
    EdgeMarks = 206,
    Outline = 207,
    Arc = 208,
    InnerNode = 211, // only a warning
    EdgeNotAllowed = 217,
    ArcNotAllowed = 218,
    GapNotAllowed = 219,
    PointCode = 220,
    RepeatedPoint = 221,
    EdgesMissing = 224,
    PlainNode = 226,
    WrongSecondPosition = faults::WrongSecondPosition,
    PrimaryNotAllowed = 228,
    RemovedPoint = 229,
    ManyHoles = 230,
    ManyContours = 231,
};

enum class VertexList
{
    Visible,
    Primary
};

struct GeometryFinding
{
    GeometryFault fault = GeometryFault::None;
    VertexList list = VertexList::Visible;
    std::optional<std::size_t> vertex = {}; // in the list

    explicit operator bool() const { return fault != GeometryFault::None; }
};

bool HasEdges(std::span<const VERTSTC> vertices);

struct Shape
{
    const CGDatabase& database;
    const MapObject& object;
    // Stands in for its stored record, so that an edit can be tried before it is made.
    const MapObject* editedPoint = nullptr;
    std::span<const OBJHANDLE> replaced = {}; // go when this one is stored

    std::span<const VERTSTC> Vertices(VertexList list) const
    {
        return list == VertexList::Primary ? object.Parts().primary : object.Parts().visible;
    }
    bool Allows(CodeFlag flag) const { return object.code->flags.Has(flag); }
    // Drawn along a line of its own, beside the outline.
    bool IsDirectional() const { return object.Kind() == ObjectKind::Area && Allows(CodeFlag::Directional); }
    const MapObject* PointOf(const VERTSTC& vertex) const; // null for one that is gone
    // Every point must be there.
    QvPoints3 PointsOf(std::span<const VERTSTC> vertices) const;
    // Whether a line or area may begin there.
    bool IsPlaceRight(const VERTSTC& vertex) const;
};

// The rules, in the order in which they apply.
GeometryFinding CheckVertices(const Shape& shape);
GeometryFinding CheckVertexCount(const Shape& shape);
GeometryFinding CheckAreaOutline(const Shape& area);                // areas whose edges are not marked
GeometryFinding CheckContours(const Shape& shape, VertexList list); // lines, and areas with marked edges
GeometryFinding CheckNodes(const Shape& line);                      // where conduits meet

} // namespace qv
