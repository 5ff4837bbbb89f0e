#include "core/checks/geometryrules.h"

#include "core/checks/shape.h"
#include "core/coretext.h"
#include "core/database/positioncheck.h"
#include "qvcommon/text/format.h"

namespace {

using qv::GeometryFinding;
using qv::Shape;
using qv::VertexList;

int TextOf(qv::GeometryFault fault)
{
    using enum qv::GeometryFault;
    switch (fault) {
    case WrongPosition:
        return 1162;
    case VertexCount:
        return 1163;
    case EdgeMarks:
        return 1164;
    case Outline:
        return 1165;
    case Arc:
        return 1166;
    case InnerNode:
        return 1169;
    case EdgeNotAllowed:
        return 1170;
    case ArcNotAllowed:
        return 1172;
    case GapNotAllowed:
        return 1194;
    case PointCode:
        return 1174;
    case RepeatedPoint:
        return 1175;
    case EdgesMissing:
        return 1195;
    case PlainNode:
        return 1197;
    case WrongSecondPosition:
        return 6033;
    case PrimaryNotAllowed:
        return 1350;
    case ManyHoles:
        return 1363;
    case ManyContours:
        return 1364;
    case None:
    case LostPoint:
    case RemovedPoint:
        break;
    }
    return 9345;
}

AnalysisFinding Describe(const Shape& shape, const GeometryFinding& found)
{
    const int head = found.list == VertexList::Primary ? 2001 : shape.IsDirectional() ? 2002 : 2000;
    const int code = static_cast<int>(found.fault);
    const std::string text =
        std::string(qv::CoreText(head)) + "\n" + qv::Format(qv::CoreText(TextOf(found.fault)), code);
    AnalysisFinding finding{CQvError(text, {}, code, found.fault == qv::GeometryFault::InnerNode), found.vertex};
    if (finding.position && found.list == VertexList::Visible)
        *finding.position += shape.Vertices(VertexList::Primary).size();
    return finding;
}

bool HasEdgeShape(const Shape& area)
{
    return area.Allows(CodeFlag::EdgeRules) &&
           (qv::HasEdges(area.Vertices(VertexList::Visible)) || qv::HasEdges(area.Vertices(VertexList::Primary)));
}

GeometryFinding CheckShape(const Shape& shape)
{
    if (const GeometryFinding found = CheckVertices(shape))
        return found;
    if (const GeometryFinding found = CheckVertexCount(shape))
        return found;
    const bool isArea = shape.object.Kind() == ObjectKind::Area;
    if (isArea && !HasEdgeShape(shape))
        return CheckAreaOutline(shape);
    for (const VertexList list : {VertexList::Visible, VertexList::Primary})
        if (const GeometryFinding found = CheckContours(shape, list))
            return found;
    return isArea ? GeometryFinding() : CheckNodes(shape);
}

} // namespace

AnalysisFinding CheckObjectGeometry(const CGDatabase& database, const MapObject& object, const MapObject* editedPoint,
                                    std::span<const OBJHANDLE> replaced)
{
    if (object.Kind() == ObjectKind::Point)
        return {CheckObjectCoordinates(database, object)};
    if (object.Kind() < ObjectKind::Line)
        return {};
    const Shape shape{database, object, editedPoint, replaced};
    const GeometryFinding found = CheckShape(shape);
    return found ? Describe(shape, found) : AnalysisFinding();
}
