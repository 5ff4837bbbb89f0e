#include "gui/map/itempainter.h"

#include "gui/map/hittest.h"
#include "gui/map/outlines.h"
#include "qvcommon/text/qttext.h"

#include <QPaintEngine>
#include <QPainter>

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// Logical pixels.
constexpr double leastDash = 3;
constexpr double smallestSymbol = 3;
constexpr double leastStep = 0.5; // of a thin line
// Points of a path on paper. The painter goes through the whole path anew for each strip of a large picture.
constexpr int longestPath = 50;
// Millimetres. Thinner lines and shorter dashes get lost in print.
constexpr double thinnestOnPaper = 0.1;
// Thin lines look better smooth, but in a picture of a whole town nobody can tell, and plain ones take half the time.
constexpr double smoothFromScale = 0.15;

// Widths of the pen. Lines are cut where neither their ends nor their corners can be seen.
constexpr double clipMargin = ItemPainter::CornerReach + 1;
// Device pixels around what is drawn, for areas and dots.
constexpr double areaMargin = 8;
// The raster engine counts in 16 bits; larger outlines are cut before.
constexpr double largestCoordinate = 8000;

// Parts of a code's line that follow the outline. Neighbouring areas share them, so every edge is dashed by itself,
// always from the same end.
constexpr std::uint32_t outlineStyles = 0x1F;

constexpr double markSize = 7; // half a side
constexpr double markWidth = 3;
constexpr double haloWidth = 2; // on each side

// Half sizes of the small signs, millimetres of paper.
constexpr double largeSign = 0.5, mediumSign = 0.25, smallSign = 0.1;
// From the centre of a triangle with sides of twice that size to its corner; half of it to the side.
constexpr double cornerOfTriangle = 1.154700538379;

QPointF Corner(const QPointF& a, double dx, double dy)
{
    return {a.x() + dx, a.y() + dy};
}

// With sides of twice `size`; -1 points down, 1 up.
QPolygonF Triangle(const QPointF& centre, double size, int up)
{
    const double height = up * size * cornerOfTriangle;
    const QPointF top = Corner(centre, 0, -height);
    return {top, Corner(centre, size, height / 2), Corner(centre, -size, height / 2), top};
}

// --- Texts with a size on paper, and what belongs to them

void Grow(CQvPoint2& point, const CQvPoint2& from, double times)
{
    point.x = from.x + (point.x - from.x) * times;
    point.y = from.y + (point.y - from.y) * times;
}

void Grow(TextItem& text, double times)
{
    Grow(text.position, text.growsFrom, times);
    text.height *= times;
}

void Grow(StrokeItem& bar, double times)
{
    const bool hasLeader = bar.points.size() > 2; // which still ends where it did
    for (CQvPoint3& point : std::span(bar.points).subspan(hasLeader))
        Grow(point, bar.growsFrom, times);
}

void Grow(FillItem& mask, double times)
{
    for (CQvPoint3& point : mask.points)
        Grow(point, mask.growsFrom, times);
}

// Has the size now that it is drawn in.
template <typename Item>
Item Grown(Item item, double times)
{
    Grow(item, times);
    item.growsFrom.SetNull();
    return item;
}

} // namespace

Colour AdjustColorToBackground(Colour colour, Colour background)
{
    constexpr int nearness = 10;
    const auto isNear = [](int a, int b) { return std::abs(a - b) <= nearness; };
    if (isNear(colour.Red(), background.Red()) && isNear(colour.Green(), background.Green()) &&
        isNear(colour.Blue(), background.Blue()))
        return {~colour.value & 0xFFFFFF};
    return colour;
}

Colour HaloOf(Colour colour)
{
    constexpr int middle = 128;
    return qGray(colour.Red(), colour.Green(), colour.Blue()) < middle ? Colour{0xFFFFFF} : Colour{0x202020};
}

ItemPainter::ItemPainter(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapStyle& style)
    : painter_(painter), toDevice_(toDevice), style_(style),
      area_(area.adjusted(-areaMargin, -areaMargin, areaMargin, areaMargin)),
      thinWidth_(std::max(1.0, style.pixelRatio)), paperScale_(style.metresPerMillimetre * toDevice.scale)
{
    painter_.setBrush(Qt::NoBrush);
    painter_.setRenderHint(QPainter::Antialiasing,
                           style.onPaper || toDevice.scale >= smoothFromScale * style.pixelRatio);
}

ItemPainter::~ItemPainter()
{
    Flush();
}

void ItemPainter::Begin(OBJHANDLE object)
{
    isArea_ = object.Kind() == ObjectKind::Area;
    isSelected_ = style_.selected && !style_.onPaper && style_.selected->Contains(object);
}

void ItemPainter::Draw(const DisplayItem& item)
{
    std::visit(
        [this](const auto& one) {
            if constexpr (requires { one.growsFrom; })
                if (GrowthOf(one) != 1)
                    return DrawOne(Grown(one, style_.textGrowth));
            DrawOne(one);
        },
        item);
}

bool ItemPainter::IsReadable(const TextItem& text) const
{
    return text.height * GrowthOf(text) * toDevice_.scale > SmallestText * thinWidth_;
}

void ItemPainter::Dot(const CQvPoint2& position, Colour colour)
{
    UsePen(colour, 0);
    const QPointF place = toDevice_(position);
    AddLine(Corner(place, -thinWidth_ / 2, 0), Corner(place, thinWidth_ / 2, 0));
}

// --- Lines

QRgb ItemPainter::Visible(Colour colour) const
{
    if (colour == BackgroundColour)
        colour = style_.background;
    else if (style_.blackAndWhite)
        colour = {};
    else
        colour = AdjustColorToBackground(colour, style_.background);
    return qRgb(colour.Red(), colour.Green(), colour.Blue());
}

double ItemPainter::PenWidth(double width) const
{
    if (width < 0) // dots
        return -width * (style_.onPaper ? thinnestOnPaper * paperScale_ : thinWidth_);
    if (style_.onPaper)
        return std::max(width * style_.lineShare, thinnestOnPaper) * paperScale_;
    return style_.lineWidths ? std::max(thinWidth_, std::round(width * paperScale_)) : thinWidth_;
}

void ItemPainter::UsePen(Colour colour, double width)
{
    const QRgb visible = Visible(colour);
    const double pixels = PenWidth(width);
    if (visible == colour_ && pixels == width_)
        return;
    Flush();
    colour_ = visible;
    width_ = pixels;
    const double margin = clipMargin * width_;
    lineArea_ = area_.adjusted(-margin, -margin, margin, margin);
}

void ItemPainter::Flush()
{
    StrokeLines();
    edges_.Clear();
}

void ItemPainter::StrokeLines()
{
    if (lines_.isEmpty())
        return;
    // The painter is much quicker with a pen that it need not widen, but such a pen has no width on paper.
    const bool isThin = width_ <= 1 && !style_.onPaper;
    QPen pen(QColor(colour_), isThin ? 0 : width_, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
    pen.setMiterLimit(CornerReach);
    painter_.strokePath(lines_, pen);
    lines_.clear();
}

bool ItemPainter::IsOutOfSight(QPointF from, QPointF to) const
{
    return (from.x() < lineArea_.left() && to.x() < lineArea_.left()) ||
           (from.x() > lineArea_.right() && to.x() > lineArea_.right()) ||
           (from.y() < lineArea_.top() && to.y() < lineArea_.top()) ||
           (from.y() > lineArea_.bottom() && to.y() > lineArea_.bottom());
}

void ItemPainter::AddLine(QPointF from, QPointF to)
{
    const auto isInside = [this](const QPointF& point) {
        return point.x() >= lineArea_.left() && point.x() <= lineArea_.right() && point.y() >= lineArea_.top() &&
               point.y() <= lineArea_.bottom();
    };
    if (!isInside(from) || !isInside(to)) {
        const QLineF line(from, to);
        const auto part = ClipSegment(line, lineArea_);
        if (!part || part->from >= part->to)
            return;
        from = line.pointAt(part->from);
        to = line.pointAt(part->to);
    }
    if (lines_.isEmpty() || lines_.currentPosition() != from) {
        LimitPath();
        lines_.moveTo(from);
    }
    lines_.lineTo(to);
}

void ItemPainter::LimitPath()
{
    if (style_.onPaper && lines_.elementCount() > longestPath)
        StrokeLines();
}

void ItemPainter::AddPiece(const QPolygonF& piece)
{
    LimitPath();
    lines_.addPolygon(piece);
    if (piece.size() > 3 && piece.isClosed())
        lines_.closeSubpath();
}

void ItemPainter::AddRun(const QPolygonF& run, const std::vector<double>& dashes)
{
    for (const QPolygonF& piece : dashes.empty() ? ClipLine(run, lineArea_) : DashLine(run, dashes, lineArea_))
        AddPiece(piece);
}

// The usual case, without arcs and dashes: steps that nobody can see are left out.
void ItemPainter::AddThinLine(std::span<const CQvPoint3> points, bool sharesEdges)
{
    QPointF last = toDevice_(points.front());
    bool draws = !points.front().flags.Has(VertexFlag::Gap);
    for (std::size_t i = 1; i < points.size(); ++i) {
        const QPointF next = toDevice_(points[i]);
        const VertexFlags flags = points[i].flags;
        const bool isCorner = i + 1 == points.size() || !flags.IsEmpty();
        if (!isCorner && draws && std::abs(next.x() - last.x()) + std::abs(next.y() - last.y()) < leastStep)
            continue;
        if (draws && !flags.HasAny(ContourStart) && (!sharesEdges || edges_.Insert(last, next)))
            AddLine(last, next);
        last = next;
        draws = !flags.Has(VertexFlag::Gap);
    }
}

void ItemPainter::AddThinLine(std::span<const QPointF> run, bool sharesEdges)
{
    QPointF last = run.front();
    for (std::size_t i = 1; i < run.size(); ++i) {
        const QPointF& next = run[i];
        if (i + 1 < run.size() && std::abs(next.x() - last.x()) + std::abs(next.y() - last.y()) < leastStep)
            continue;
        if (!IsOutOfSight(last, next) && (!sharesEdges || edges_.Insert(last, next)))
            AddLine(last, next);
        last = next;
    }
}

const std::vector<double>& ItemPainter::DashPixels(const std::vector<double>& dashes)
{
    if (dashedWidth_ == width_ && isDotted_ == isSelected_ && dashes_ == dashes)
        return dashPixels_;
    dashedWidth_ = width_;
    isDotted_ = isSelected_;
    dashes_ = dashes;
    dashPixels_.clear();
    const double least = std::max(style_.onPaper ? thinnestOnPaper * paperScale_ : leastDash * thinWidth_, width_);
    for (std::size_t i = 0; i < dashes.size(); ++i) {
        const double length = dashes[i] * toDevice_.scale;
        if (isSelected_ && i % 2 == 0) // dots from end to end keep the rhythm of the line
            dashPixels_.insert(dashPixels_.end(), static_cast<std::size_t>(std::lround(length / least)) | 1, least);
        else
            dashPixels_.push_back(std::max(least, length));
    }
    if (isSelected_ && dashes.empty())
        dashPixels_ = {least, least};
    // An odd pattern changes dashes and gaps with every turn.
    if (const std::vector<double> once = dashPixels_; once.size() % 2 != 0)
        dashPixels_.insert(dashPixels_.end(), once.begin(), once.end());
    return dashPixels_;
}

ItemPainter::LineLook ItemPainter::UsePenFor(const ItemPen& pen, std::uint32_t lineStyle)
{
    UsePen(pen.colour, pen.width);
    const bool sharesEdges = isArea_ && !isSelected_ && (lineStyle & outlineStyles) != 0;
    // A line does not hide behind a dashed one.
    if (sharesEdges && edgeDashes_ != pen.dashes) {
        edges_.Clear();
        edgeDashes_ = pen.dashes;
    }
    return {pen.dashes.empty() && !isSelected_, sharesEdges};
}

// Neighbours may have drawn the same line in full.
void ItemPainter::ClearBelow(std::span<const QPolygonF> runs, double width)
{
    UsePen(BackgroundColour, width);
    for (const QPolygonF& run : runs)
        AddRun(run, {});
}

void ItemPainter::DrawOne(const StrokeItem& item)
{
    if (item.points.empty() || (style_.onPaper && !item.onPaper))
        return;
    if (isSelected_)
        ClearBelow(LineRuns(item.points, toDevice_), item.pen.width);
    const auto [isPlain, sharesEdges] = UsePenFor(item.pen, item.lineStyle);
    const auto isArc = [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::ArcStart); };
    if (isPlain && width_ <= thinWidth_ && std::none_of(item.points.begin(), item.points.end(), isArc)) {
        AddThinLine(item.points, sharesEdges);
        return;
    }
    for (const QPolygonF& run : LineRuns(item.points, toDevice_))
        if (isPlain)
            AddRun(run, {});
        else if (sharesEdges)
            AddSharedEdges(run, DashPixels(item.pen.dashes));
        else
            AddRun(run, DashPixels(item.pen.dashes));
}

void ItemPainter::DrawRun(const ItemPen& pen, std::uint32_t lineStyle, std::span<const QPointF> run)
{
    if (isSelected_)
        ClearBelow(std::array{QPolygonF(run.begin(), run.end())}, pen.width);
    const auto [isPlain, sharesEdges] = UsePenFor(pen, lineStyle);
    if (isPlain && width_ <= thinWidth_)
        AddThinLine(run, sharesEdges);
    else if (!isPlain && sharesEdges)
        AddSharedEdges(run, DashPixels(pen.dashes));
    else if (run.size() > 1)
        AddRun(QPolygonF(run.begin(), run.end()), isPlain ? std::vector<double>() : DashPixels(pen.dashes));
}

void ItemPainter::AddSharedEdges(std::span<const QPointF> run, const std::vector<double>& dashes)
{
    for (std::size_t i = 1; i < run.size(); ++i) {
        const QPointF& a = run[i - 1];
        const QPointF& b = run[i];
        if (IsOutOfSight(a, b) || !edges_.Insert(a, b))
            continue;
        const bool isForward = a.x() != b.x() ? a.x() < b.x() : a.y() < b.y();
        const QLineF edge = isForward ? QLineF(a, b) : QLineF(b, a);
        const auto visible = ClipSegment(edge, lineArea_);
        if (!visible)
            continue;
        const double length = std::sqrt(edge.dx() * edge.dx() + edge.dy() * edge.dy());
        DashPattern pattern(dashes);
        pattern.Find(visible->from * length);
        pattern.Walk(
            edge, length, *visible,
            [this](const QPointF& from, const QPointF& to) {
                LimitPath();
                lines_.moveTo(from);
                lines_.lineTo(to);
            },
            [] {});
    }
}

// --- Areas

// Of selected objects every other dot, so that what lies below shines through.
QBrush ItemPainter::BrushOf(Colour colour) const
{
    const bool isHatched = isSelected_ && colour != BackgroundColour;
    return {QColor(Visible(colour)), isHatched ? Qt::Dense4Pattern : Qt::SolidPattern};
}

void ItemPainter::FillPolygons(std::span<const QPolygonF> contours, Colour colour, bool smooth)
{
    Flush();
    QPainterPath path;
    for (const QPolygonF& contour : contours) {
        const QRectF box = contour.boundingRect();
        const bool isLarge = std::max({-box.left(), -box.top(), box.right(), box.bottom()}) > largestCoordinate;
        path.addPolygon(isLarge && !style_.onPaper ? ClipContour(contour, area_) : contour);
    }
    const bool wasSmooth = painter_.testRenderHint(QPainter::Antialiasing);
    painter_.setRenderHint(QPainter::Antialiasing, smooth);
    painter_.fillPath(path, BrushOf(colour));
    painter_.setRenderHint(QPainter::Antialiasing, wasSmooth);
}

void ItemPainter::Fill(const FillItem& item)
{
    FillPolygons(Contours(item.points, toDevice_), item.colour, true);
}

void ItemPainter::Mask(const FillItem& item)
{
    if (GrowthOf(item) != 1)
        return Mask(Grown(item, style_.textGrowth));
    // Sharp edges, or neighbouring areas would let a hair of what they hide shine through.
    FillPolygons(Contours(item.points, toDevice_), BackgroundColour, style_.onPaper);
}

// --- Signs

void ItemPainter::DrawOne(const SymbolItem& item)
{
    if (!item.symbol)
        return;
    const double pixels = item.symbol->size * std::max(std::abs(item.scaleX), std::abs(item.scaleY)) * toDevice_.scale;
    if (style_.onPaper && pixels <= thinnestOnPaper * paperScale_) {
        Dot(item.position, item.colour);
        return;
    }
    if (!style_.onPaper && pixels <= smallestSymbol * thinWidth_) {
        UsePen(item.colour, 0);
        DrawFigure(Figure::TinyCross, toDevice_(item.position));
        return;
    }
    const auto place = [&](const QvPoints2& points) {
        QPolygonF polygon;
        polygon.reserve(static_cast<qsizetype>(points.size()));
        for (const CQvPoint2& point : points)
            polygon.append(toDevice_(PlaceOfSymbolPoint(item, point)));
        return polygon;
    };
    const auto colourOf = [&item](Colour part) {
        const bool isOwn = part != InheritedColour && (part == MaskingColour || !item.inOneColour);
        return isOwn ? part : item.colour;
    };
    for (const def_symbolsolid& solid : item.symbol->solids) {
        if (solid.colour == MaskingColour && style_.transparentObjects)
            continue;
        std::vector<QPolygonF> contours;
        std::transform(solid.contours.begin(), solid.contours.end(), std::back_inserter(contours), place);
        FillPolygons(contours, colourOf(solid.colour), true);
    }
    for (const def_symbolline& line : item.symbol->lines) {
        UsePen(colourOf(line.colour), line.width == -1 ? item.lineWidth : line.width);
        const QPolygonF points = place(line.points);
        if (points.size() == 1)
            AddLine(Corner(points[0], 0, -width_ / 2), Corner(points[0], 0, width_ / 2));
        else
            AddRun(points, isSelected_ ? DashPixels({}) : std::vector<double>());
    }
}

void ItemPainter::DrawOne(const FigureItem& item)
{
    if (style_.onPaper && (!item.onPaper || item.figure == Figure::TinyCross))
        return;
    if (item.figure == Figure::Mark) {
        UsePen(HaloOf(item.colour), -markWidth - 2 * haloWidth);
        DrawFigure(item.figure, toDevice_(item.position));
    }
    UsePen(item.colour, item.figure == Figure::Mark ? -markWidth : 0);
    DrawFigure(item.figure, toDevice_(item.position));
}

double ItemPainter::HalfSizeOf(Figure figure) const
{
    switch (figure) {
    case Figure::Mark:
        return markSize * thinWidth_;
    case Figure::TinyCross:
        return smallSign * paperScale_;
    case Figure::LargeCircle:
    case Figure::LargeTriangleUp:
    case Figure::LargeTriangleDown:
    case Figure::LargeSquare:
        return largeSign * paperScale_;
    default:
        return mediumSign * paperScale_;
    }
}

void ItemPainter::DrawFigure(Figure figure, QPointF position)
{
    const double size = HalfSizeOf(figure);
    if (size < thinWidth_ / 2) {
        AddLine(Corner(position, -thinWidth_ / 2, 0), Corner(position, thinWidth_ / 2, 0));
        return;
    }
    switch (figure) {
    case Figure::Cross:
    case Figure::TinyCross:
        AddLine(Corner(position, -size, 0), Corner(position, size, 0));
        AddLine(Corner(position, 0, -size), Corner(position, 0, size));
        break;
    case Figure::DiagonalCross:
        AddLine(Corner(position, -size, -size), Corner(position, size, size));
        AddLine(Corner(position, -size, size), Corner(position, size, -size));
        break;
    case Figure::LargeCircle:
    case Figure::Circle: {
        QPainterPath circle;
        circle.addEllipse(position, size, size);
        AddRun(circle.toFillPolygon(), {});
        break;
    }
    case Figure::LargeTriangleUp:
    case Figure::TriangleUp:
        AddRun(Triangle(position, size, 1), {});
        break;
    case Figure::LargeTriangleDown:
    case Figure::TriangleDown:
        AddRun(Triangle(position, size, -1), {});
        break;
    case Figure::LargeSquare:
    case Figure::Square:
    case Figure::Mark:
        AddRun(QPolygonF(QRectF(Corner(position, -size, -size), Corner(position, size, size))), {});
        break;
    }
}

// --- Texts

void ItemPainter::DrawOne(const TextItem& item)
{
    const double height = item.height * toDevice_.scale;
    const QPointF position = toDevice_(item.position);
    if (!IsReadable(item)) {
        Dot(item.position, item.colour);
        return;
    }
    const double width = style_.font->Width(item.text, height);
    const double reach = width + 2 * height;
    if (!area_.adjusted(-reach, -reach, reach, reach).contains(position))
        return;
    const double left = item.horizontal == TextItem::Horizontal::Centre  ? -width / 2
                        : item.horizontal == TextItem::Horizontal::Right ? -width
                                                                         : 0;
    const double down = item.vertical == TextItem::Vertical::Top      ? height
                        : item.vertical == TextItem::Vertical::Middle ? height / 2
                                                                      : 0;
    Flush();
    QTransform place = QTransform::fromTranslate(position.x(), position.y());
    place.rotateRadians(item.angle);
    place.translate(left, down);
    if (style_.onPaper && painter_.paintEngine()->type() != QPaintEngine::Raster) {
        // Real letters can be searched for and copied in the document.
        const double size = style_.font->Size(height);
        place.scale(size, size);
        painter_.save();
        painter_.setPen(QColor(Visible(item.colour)));
        painter_.setFont(style_.font->Font());
        painter_.setTransform(place, true);
        painter_.drawText(QPointF(), ToQt(item.text));
        painter_.restore();
        return;
    }
    const QPainterPath letters = place.map(style_.font->Outline(item.text, height));
    const bool wasSmooth = painter_.testRenderHint(QPainter::Antialiasing);
    painter_.setRenderHint(QPainter::Antialiasing);
    painter_.fillPath(letters, BrushOf(item.colour));
    painter_.setRenderHint(QPainter::Antialiasing, wasSmooth);
}

} // namespace qv
