// The map at small scales, on which nobody can read a label or tell a symbol: outlines alone, packed square by square.
// A whole county takes a tenth of the memory and of the time that its display lists would.
#pragma once

#include "core/presentation/displaylist.h"

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <span>
#include <vector>

namespace qv {

// The objects of one square of ground. Never changes, so workers may draw it.
struct OverviewPart
{
    enum class Form : std::uint8_t
    {
        Dot,
        Stroke,
        Fill,
        Mask // hides what lies below
    };
    struct Look
    {
        Form form = Form::Dot;
        ItemPen pen;
        std::uint32_t lineStyle = 0;
    };
    using Place = std::array<std::int32_t, 2>; // in units
    struct Shape
    {
        OBJHANDLE object;
        std::uint32_t firstPoint = 0;
        std::uint32_t pointCount = 0;
        std::uint16_t look = 0;
        bool isFurtherContour = false; // of the area before it
        // Of its points, so that most of them need not be read.
        Place lowest{std::numeric_limits<std::int32_t>::max(), std::numeric_limits<std::int32_t>::max()};
        Place highest{std::numeric_limits<std::int32_t>::min(), std::numeric_limits<std::int32_t>::min()};
    };
    // What is drawn before the next layer of any part.
    struct Layer
    {
        std::int32_t order = 0;
        DrawKind kind = DrawKind::Point;
        std::vector<Shape> shapes;
    };

    // Neighbours have their points in common, so these must not depend on the square.
    static constexpr double Unit = 0.1; // metres
    static CQvPoint2 InMetres(const Place& place) { return {place[0] * Unit, place[1] * Unit}; }
    std::span<const Place> PointsOf(const Shape& shape) const
    {
        return std::span(points).subspan(shape.firstPoint, shape.pointCount);
    }

    std::vector<Place> points;
    std::vector<Look> looks;
    std::vector<Layer> layers;
};

using Overview = std::vector<std::shared_ptr<const OverviewPart>>;

class OverviewPartMaker
{
public:
    void AddDot(const DrawKey& key, const CQvPoint2& place, Colour colour);
    // The strokes and fills of the list; a dot when it has none.
    void Add(const DrawKey& key, std::int32_t blankingOrder, const DisplayList& list);
    OverviewPart Take();

private:
    std::uint16_t LookFor(OverviewPart::Form form, const ItemPen& pen, std::uint32_t lineStyle);
    void AddShapes(const DrawKey& key, std::span<const CQvPoint3> line, std::uint16_t look);

    OverviewPart part_;
};

} // namespace qv
