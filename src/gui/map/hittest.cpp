#include "gui/map/hittest.h"

#include "core/presentation/itemextent.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace qv {

void Hit::Add(Hit other)
{
    found = found || other.found;
    parts.insert(parts.end(), std::make_move_iterator(other.parts.begin()), std::make_move_iterator(other.parts.end()));
}

CQvPoint2 PlaceOfSymbolPoint(const SymbolItem& item, const CQvPoint2& point)
{
    const double a = point.x * item.scaleX;
    const double b = point.y * item.scaleY;
    const double cosine = std::cos(item.angle);
    const double sine = std::sin(item.angle);
    return {item.position.x + a * cosine - b * sine, item.position.y + a * sine + b * cosine};
}

HitTest::HitTest(const CQvRect& rectangle, const TextMeasure& measure, HitDetail detail, double penScale)
    : rectangle_(rectangle), measure_(measure), detail_(detail), penScale_(penScale)
{
}

Hit HitTest::Test(const DisplayItem& item) const
{
    return std::visit([this](const auto& one) { return TestOne(one); }, item);
}

Hit HitTest::Test(const CQvPoint2& position) const
{
    if (!rectangle_.Contains(position))
        return {};
    return {true, detail_ == HitDetail::Parts ? HitParts{{CQvPoint3(position)}} : HitParts()};
}

bool HitTest::MeetsSegment(const CQvPoint2& from, const CQvPoint2& to, double width) const
{
    if (GMVectCrossRect(from, to, rectangle_))
        return true;
    const double length = GMVectLen(from, to);
    if (width <= 0 || length <= 0 || !GMVectCrossRect(from, to, rectangle_.Enlarged(width / 2)))
        return false;
    const double toSideX = (to.y - from.y) / length * width / 2;
    const double toSideY = (from.x - to.x) / length * width / 2;
    const auto beside = [&](const CQvPoint2& end, int side) {
        return CQvPoint3(end.x + side * toSideX, end.y + side * toSideY);
    };
    return MeetsArea({beside(from, 1), beside(to, 1), beside(to, -1), beside(from, -1), beside(from, 1)});
}

Hit HitTest::TestLine(const QvPoints3& line, double penWidth) const
{
    Hit hit;
    for (std::size_t i = 1; i < line.size(); ++i) {
        if (line[i - 1].flags.Has(VertexFlag::Gap) || line[i].flags.HasAny(ContourStart) ||
            !MeetsSegment(line[i - 1], line[i], penWidth * penScale_))
            continue;
        hit.found = true;
        if (detail_ == HitDetail::YesOrNo)
            break;
        hit.parts.push_back({line[i - 1], line[i]});
    }
    return hit;
}

bool HitTest::MeetsArea(const QvPoints3& outline) const
{
    if (outline.size() < 3)
        return std::any_of(outline.begin(), outline.end(),
                           [this](const auto& one) { return rectangle_.Contains(one); });
    return TestLine(outline).found || GMInPoly(outline, {rectangle_.maxX, rectangle_.minY}) != GMPosition::Outside;
}

// Near enough to the arcs for the size of the rectangle; whoever wants their parts takes places from them.
QvPoints3 HitTest::WithoutArcs(const QvPoints3& line) const
{
    const std::optional<GMRadii> radii = GMArcPoly2MaxMinRadius(line);
    if (!radii)
        return GMArcPoly2Poly(line, UsualArcStep);
    constexpr double exact = 0.0001; // metres
    const double side = std::min(rectangle_.maxX - rectangle_.minX, rectangle_.maxY - rectangle_.minY);
    const double chordHeight = detail_ == HitDetail::Parts ? exact : std::max(exact, side / 20);
    const double step = std::sqrt(8 * chordHeight / radii->max);
    return GMArcPoly2Poly(line, std::clamp(step, MeasuringArcStep, UsualArcStep));
}

Hit HitTest::TestOne(const StrokeItem& item) const
{
    return TestLine(WithoutArcs(item.points), item.pen.width);
}

Hit HitTest::TestOne(const FillItem& item) const
{
    const QvPoints3 outline = WithoutArcs(item.points);
    Hit hit = TestLine(outline);
    hit.found = hit.found || MeetsArea(outline);
    return hit;
}

Hit HitTest::TestOne(const SymbolItem& item) const
{
    if (!item.symbol || !rectangle_.Overlaps(ExtentOfItem(item, measure_))) // a forest has a hundred thousand of them
        return {};
    const auto place = [&item](const QvPoints2& points) {
        QvPoints3 placed;
        for (const CQvPoint2& point : points)
            placed.emplace_back(PlaceOfSymbolPoint(item, point));
        return placed;
    };
    Hit hit;
    for (const def_symbolline& line : item.symbol->lines) {
        hit.Add(TestLine(place(line.points)));
        if (hit.found && detail_ == HitDetail::YesOrNo)
            return hit;
    }
    for (const def_symbolsolid& solid : item.symbol->solids)
        for (const QvPoints2& contour : solid.contours) {
            QvPoints3 outline = place(contour);
            if (!outline.empty())
                outline.push_back(outline.front());
            hit.Add(TestLine(outline));
            hit.found = hit.found || MeetsArea(outline);
        }
    return hit;
}

Hit HitTest::TestOne(const TextItem& item) const
{
    const double width = measure_.Width(item.text, item.height);
    const double left = item.horizontal == TextItem::Horizontal::Centre  ? -width / 2
                        : item.horizontal == TextItem::Horizontal::Right ? -width
                                                                         : 0;
    const double below = item.vertical == TextItem::Vertical::Top      ? item.height
                         : item.vertical == TextItem::Vertical::Middle ? item.height / 2
                                                                       : 0;
    const double cosine = std::cos(item.angle);
    const double sine = std::sin(item.angle);
    // Along the text and down from its line, as places on the map.
    const auto corner = [&](double along, double down) {
        return CQvPoint3(item.position.x - along * sine - down * cosine,
                         item.position.y + along * cosine - down * sine);
    };
    const double above = below - item.height;
    return {MeetsArea({corner(left, below), corner(left + width, below), corner(left + width, above),
                       corner(left, above), corner(left, below)}),
            {}};
}

} // namespace qv
