// The map at small scales, on which nobody can read a label or tell a symbol: outlines alone, packed square by square.
// A whole county takes a tenth of the memory and of the time that its display lists would.
#pragma once

#include "core/presentation/displaylist.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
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
    struct Shape
    {
        OBJHANDLE object;
        std::uint32_t firstPoint = 0;
        std::uint32_t pointCount = 0;
        std::uint16_t look = 0;
        bool isFurtherContour = false; // of the area before it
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
    CQvPoint2 PointAt(std::size_t index) const { return {points[index][0] * Unit, points[index][1] * Unit}; }

    std::vector<std::array<std::int32_t, 2>> points;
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

// All squares. Knows objects by the numbers that its owner gives them, and packs a square when it is first seen.
class OverviewSquares
{
public:
    using MakePart = std::function<OverviewPart(std::span<const std::uint32_t> objects)>;

    void Insert(std::uint32_t object, const CQvRect& extent);
    void Erase(std::uint32_t object);
    // Packs about so many objects at most; nothing as long as others are missing.
    std::optional<Overview> Query(const CQvRect& window, std::size_t mostNew, const MakePart& make);

private:
    struct Square
    {
        CQvRect extent; // of all objects that were ever in it
        std::vector<std::uint32_t> objects;
        std::shared_ptr<const OverviewPart> part;
    };
    static constexpr std::uint32_t None = 0xFFFFFFFF;

    std::vector<std::uint32_t> Members(std::uint32_t square) const;

    std::vector<Square> squares_;
    std::unordered_map<std::uint64_t, std::uint32_t> places_;
    std::vector<std::uint32_t> squareOf_; // by object
    std::uint64_t lastKey_ = 0;
    std::uint32_t last_ = None; // objects of a job come village by village
};

} // namespace qv
