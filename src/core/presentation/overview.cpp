#include "core/presentation/overview.h"

#include "qvcommon/base/parallel.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <tuple>

namespace qv {

namespace {

using Form = OverviewPart::Form;
using Layer = OverviewPart::Layer;
using Shape = OverviewPart::Shape;

// Metres, as a power of two. Larger objects lie in squares that are as large as they are.
constexpr int FinestLevel = 8;
constexpr int CoarsestLevel = 40;

constexpr std::chrono::milliseconds LongestStep(50);

// Level and place of the square in which the lowest corner lies.
std::uint64_t KeyOf(const CQvRect& extent)
{
    const double size = std::max(extent.maxX - extent.minX, extent.maxY - extent.minY);
    int level = FinestLevel;
    while (level < CoarsestLevel && std::ldexp(1.0, level) < size)
        ++level;
    constexpr int bits = 28;
    const auto cell = [level](double coordinate) {
        const auto number = static_cast<std::int64_t>(std::floor(std::ldexp(coordinate, -level)));
        return static_cast<std::uint64_t>(number) & ((std::uint64_t(1) << bits) - 1);
    };
    return static_cast<std::uint64_t>(level) << 2 * bits | cell(extent.minX) << bits | cell(extent.minY);
}

// Even the farthest place that a job may hold fits in.
std::int32_t InUnits(double coordinate)
{
    return static_cast<std::int32_t>(std::lround(coordinate / OverviewPart::Unit));
}

auto LayerKey(const Layer& layer)
{
    return std::tuple(layer.order, layer.kind);
}

} // namespace

// --- One square

std::uint16_t OverviewPartMaker::LookFor(Form form, const ItemPen& pen, std::uint32_t lineStyle)
{
    const auto isSame = [&](const OverviewPart::Look& look) {
        return look.form == form && look.lineStyle == lineStyle && look.pen.colour == pen.colour &&
               look.pen.width == pen.width && look.pen.dashes == pen.dashes;
    };
    const auto known = std::ranges::find_if(part_.looks, isSame);
    const auto index = static_cast<std::uint16_t>(known - part_.looks.begin());
    if (known == part_.looks.end())
        part_.looks.push_back({form, pen, lineStyle});
    return index;
}

void OverviewPartMaker::AddShapes(const DrawKey& key, std::span<const CQvPoint3> line, std::uint16_t look)
{
    const Form form = part_.looks[look].form;
    const bool isArea = form == Form::Fill || form == Form::Mask;
    auto layer = std::ranges::find_if(
        part_.layers, [&key](const Layer& one) { return one.order == key.order && one.kind == key.kind; });
    if (layer == part_.layers.end())
        layer = part_.layers.insert(layer, {key.order, key.kind, {}});
    const auto begin = [&](bool isFurtherContour) {
        layer->shapes.push_back(
            {key.object, static_cast<std::uint32_t>(part_.points.size()), 0, look, isFurtherContour});
    };
    begin(false);
    for (const CQvPoint3& point : line) {
        if (StartsContour(point) && layer->shapes.back().pointCount > 0)
            begin(isArea);
        part_.points.push_back({InUnits(point.x), InUnits(point.y)});
        ++layer->shapes.back().pointCount;
        if (point.flags.Has(VertexFlag::Gap) && !isArea)
            begin(false);
    }
    if (layer->shapes.back().pointCount == 0)
        layer->shapes.pop_back();
}

void OverviewPartMaker::AddDot(const DrawKey& key, const CQvPoint2& place, Colour colour)
{
    const CQvPoint3 point(place);
    AddShapes(key, {&point, 1}, LookFor(Form::Dot, {colour, 0, {}}, 0));
}

void OverviewPartMaker::Add(const DrawKey& key, std::int32_t blankingOrder, const DisplayList& list)
{
    const auto straight = [](const QvPoints3& line) {
        const auto isArc = [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::ArcStart); };
        return std::ranges::any_of(line, isArc) ? GMArcPoly2Poly(line, UsualArcStep) : line;
    };
    for (const FillItem& mask : list.blanking)
        AddShapes({blankingOrder, DrawKind::Blanking, key.object}, straight(mask.points),
                  LookFor(Form::Mask, {mask.colour, 0, {}}, 0));
    bool isSeen = false;
    for (const DisplayItem& item : list.body)
        if (const auto* stroke = std::get_if<StrokeItem>(&item)) {
            AddShapes(key, straight(stroke->points), LookFor(Form::Stroke, stroke->pen, stroke->lineStyle));
            isSeen = true;
        } else if (const auto* fill = std::get_if<FillItem>(&item)) {
            AddShapes(key, straight(fill->points), LookFor(Form::Fill, {fill->colour, 0, {}}, 0));
            isSeen = true;
        }
    if (!isSeen && !list.extent.IsEmpty())
        AddDot(key, {(list.extent.minX + list.extent.maxX) / 2, (list.extent.minY + list.extent.maxY) / 2}, {});
}

OverviewPart OverviewPartMaker::Take()
{
    std::ranges::sort(part_.layers, {}, LayerKey);
    // The pen changes seldom then.
    for (Layer& layer : part_.layers) {
        const bool hasAreas = std::ranges::any_of(layer.shapes, &Shape::isFurtherContour);
        if (!hasAreas)
            std::ranges::stable_sort(layer.shapes, {}, &Shape::look);
        layer.shapes.shrink_to_fit();
    }
    part_.points.shrink_to_fit();
    return std::move(part_);
}

// --- All squares

void OverviewSquares::Insert(std::uint32_t object, const CQvRect& extent)
{
    if (extent.IsEmpty())
        return;
    if (object >= squareOf_.size())
        squareOf_.resize(std::max<std::size_t>(object + 1, squareOf_.size() * 2), None);
    const std::uint64_t key = KeyOf(extent);
    if (last_ == None || key != lastKey_) {
        const auto [place, isNew] = places_.try_emplace(key, static_cast<std::uint32_t>(squares_.size()));
        if (isNew)
            squares_.emplace_back();
        lastKey_ = key;
        last_ = place->second;
    }
    Square& square = squares_[last_];
    square.extent.Include(extent);
    square.objects.push_back(object);
    square.part = nullptr;
    squareOf_[object] = last_;
}

void OverviewSquares::Erase(std::uint32_t object)
{
    if (object >= squareOf_.size() || squareOf_[object] == None)
        return;
    squares_[squareOf_[object]].part = nullptr;
    squareOf_[object] = None;
}

// An object that left stays in the list until the square is packed anew, and may have come back since.
std::vector<std::uint32_t> OverviewSquares::Members(std::uint32_t square) const
{
    std::vector<std::uint32_t> members;
    std::ranges::copy_if(squares_[square].objects, std::back_inserter(members),
                         [&](std::uint32_t object) { return squareOf_[object] == square; });
    std::ranges::sort(members);
    members.erase(std::ranges::unique(members).begin(), members.end());
    return members;
}

std::optional<Overview> OverviewSquares::Query(const CQvRect& window, std::size_t mostNew, const MakePart& make)
{
    std::vector<std::uint32_t> found, missing;
    std::size_t count = 0;
    bool isComplete = true;
    for (std::uint32_t i = 0; i < squares_.size(); ++i) {
        const Square& square = squares_[i];
        if (!square.extent.Overlaps(window))
            continue;
        found.push_back(i);
        if (square.part)
            continue;
        isComplete = isComplete && count < mostNew;
        if (count < mostNew)
            missing.push_back(i);
        count += square.objects.size();
    }
    const auto pack = [&](std::size_t i, std::size_t) {
        Square& square = squares_[missing[i]];
        square.objects = Members(missing[i]);
        square.part = std::make_shared<const OverviewPart>(make(square.objects));
    };
    // Other programs may keep the processors busy, and the window waits for this.
    constexpr std::size_t packedAtOnce = 10'000;
    ProgressFunction isInTime;
    if (count > packedAtOnce)
        isInTime = [start = std::chrono::steady_clock::now()](double) {
            return std::chrono::steady_clock::now() - start < LongestStep;
        };
    const bool areAllPacked = ForBlocks(missing.size(), 1, pack, isInTime);
    if (!isComplete || !areAllPacked)
        return {};
    Overview overview;
    for (const std::uint32_t i : found)
        if (!squares_[i].part->layers.empty())
            overview.push_back(squares_[i].part);
    return overview;
}

} // namespace qv
