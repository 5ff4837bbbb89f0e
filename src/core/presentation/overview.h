// The map at small scales, on which nobody can read a label or tell a symbol: outlines alone, packed square by square.
// A whole county takes a fraction of the memory and of the time that its display lists would.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/packedshapes.h"

#include <cstdint>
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
    // Shapes that look alike. Those of equal order and kind are drawn before the next ones of any part.
    struct Layer
    {
        std::int32_t order = 0;
        DrawKind kind = DrawKind::Point;
        Form form = Form::Dot;
        ItemPen pen;
        std::uint32_t lineStyle = 0;
        PackedShapes shapes;
    };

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
    PackedShapes& ShapesFor(const DrawKey& key, OverviewPart::Form form, const ItemPen& pen, std::uint32_t lineStyle);
    void AddStroke(const DrawKey& key, std::span<const CQvPoint3> line, const ItemPen& pen, std::uint32_t lineStyle);
    void AddArea(const DrawKey& key, OverviewPart::Form form, std::span<const CQvPoint3> outline, Colour colour);

    OverviewPart part_;
};

} // namespace qv
