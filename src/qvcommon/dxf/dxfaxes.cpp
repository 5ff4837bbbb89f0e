/*
 * Swaps the two axes of DXF entities and blocks in place. Entities are mirrored by exchanging x
 * and y, blocks by exchanging and negating them, and the angles follow; doing either twice
 * restores the input.
 */
#include "qvcommon/dxf/dxfaxes.h"

#include "qvcommon/geometry/angles.h"

#include <type_traits>
#include <utility>

namespace qv {

namespace {

void Exchange(CQvPoint2& point)
{
    std::swap(point.x, point.y);
}

void Exchange(QvPoints3& points)
{
    // Order, heights and flags stay, so a mirrored contour turns the other way.
    for (CQvPoint3& point : points)
        Exchange(point);
}

double Exchanged(double angle)
{
    // The mirror line lies at 45 degrees, so 30 degrees becomes 60.
    return GMNormalizeAngle(Pi / 2 - angle);
}

struct Exchanger
{
    void operator()(std::monostate&) const {}
    void operator()(CQvDxfPolylineEntity& line) const { Exchange(line.points); }
    void operator()(CQvDxfAreaEntity& area) const { Exchange(area.points); }
    void operator()(CQvDxfTextEntity& text) const
    {
        Exchange(text.position);
        Exchange(text.secondPoint);
        text.rotation = Exchanged(text.rotation);
    }
    void operator()(CQvDxfBlockInsertEntity& insert) const
    {
        Exchange(insert.position);
        Exchange(insert.columnStep);
        Exchange(insert.rowStep);
        // Each factor belongs to an axis and has to move with it.
        std::swap(insert.xFactor, insert.yFactor);
        insert.rotation = Exchanged(insert.rotation);
    }
    void operator()(CQvDxfHatchEntity& hatch) const
    {
        Exchange(hatch.outline);
        Exchange(hatch.basePoint);
        // Hatch angles are negated, not taken from a right angle as rotations are.
        hatch.angle = GMNormalizeAngle(-hatch.angle);
    }
};

} // namespace

void ExchangeAxes(CQvDxfEntity& entity)
{
    std::visit(Exchanger(), entity);
}

void ExchangeAxes(CQvDxfBlock& block)
{
    // Point (1,2) becomes (-2,-1), and a direction at angle a comes to lie at -90 degrees - a, as
    // the texts below need.
    const auto exchange = [](CQvPoint2& point) { point = {-point.y, -point.x}; };
    for (CQvDxfBlock::Line& line : block.lines)
        for (CQvPoint2& point : line.points)
            exchange(point);
    for (CQvDxfBlock::Solid& solid : block.solids)
        for (QvPoints2& contour : solid.contours)
            for (CQvPoint2& point : contour)
                exchange(point);
    for (CQvDxfBlock::Text& text : block.texts) {
        exchange(text.position);
        text.angle = GMNormalizeAngle(-Pi / 2 - text.angle);
    }
}

} // namespace qv
