#include "gui/map/highlight.h"

#include "core/database/geometry.h"
#include "core/presentation/itemextent.h"
#include "gui/map/hittest.h"
#include "gui/map/itempainter.h"

#include <QApplication>

#include <algorithm>

namespace qv {

namespace {

constexpr double outlineWidth = -3; // pixels
constexpr double widthWithHalo = -7;
constexpr double leastMargin = 15;
constexpr double leastFreeShare = 0.15; // of the map; less would show nothing of use

double AreaOf(const QRect& part)
{
    return double(part.width()) * part.height();
}

// What a window leaves of the map: the part on each of its sides, unless that is too small.
std::vector<QRect> PartsBeside(const QRect& window, const std::vector<QRect>& parts, double leastArea)
{
    std::vector<QRect> left;
    for (const QRect& part : parts)
        if (!part.intersects(window))
            left.push_back(part);
        else
            for (const QRect& side : {QRect(part.topLeft(), QPoint(window.left() - 1, part.bottom())),
                                      QRect(QPoint(window.right() + 1, part.top()), part.bottomRight()),
                                      QRect(part.topLeft(), QPoint(part.right(), window.top() - 1)),
                                      QRect(QPoint(part.left(), window.bottom() + 1), part.bottomRight())})
                if (side.isValid() && AreaOf(side) >= leastArea)
                    left.push_back(side);
    return left;
}

// The largest part of the map that no other window of the program covers.
QRect FreePart(const QWidget& view)
{
    const QRect whole(view.mapToGlobal(QPoint()), view.size());
    std::vector<QRect> parts{whole};
    for (const QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window != view.window() && window->windowType() != Qt::ToolTip)
            parts = PartsBeside(window->frameGeometry(), parts, leastFreeShare * AreaOf(whole));
    return parts.empty() ? view.rect() : std::ranges::max_element(parts, {}, AreaOf)->translated(-whole.topLeft());
}

// Of the map, in that part.
CQvRect FreeWindow(const CTesseraView& view)
{
    const CQvRect window = view.GetWindow();
    const QRect part = FreePart(view);
    const double metres = (window.maxY - window.minY) / view.width();
    const double top = window.maxX - part.top() * metres, left = window.minY + part.left() * metres;
    return {top - part.height() * metres, left, top, left + part.width() * metres};
}

// With a margin around it, the place fills the free part.
void MoveTo(CTesseraView& view, const CQvRect& place)
{
    if (place.IsEmpty())
        return;
    const double height = place.maxX - place.minX, width = place.maxY - place.minY;
    const double north = std::max(leastMargin, height / 4), east = std::max(leastMargin, width / 4);
    const QRect free = FreePart(view);
    const double metres = std::max((height + 2 * north) / free.height(), (width + 2 * east) / free.width());
    const QPointF centre = QRectF(free).center();
    const double top = (place.minX + place.maxX) / 2 + centre.y() * metres;
    const double left = (place.minY + place.maxY) / 2 - centre.x() * metres;
    view.ZoomToRect({top - view.height() * metres, left, top, left + view.width() * metres});
}

// More would cover one another and be painted for too long at every move of the map.
constexpr std::size_t mostMarks = 5'000;

// Below all the marks: where lines meet, none of them is cut.
std::vector<DisplayItem> WithHalos(std::vector<DisplayItem> marks)
{
    std::vector<DisplayItem> all;
    for (const DisplayItem& mark : marks)
        if (const auto* line = std::get_if<StrokeItem>(&mark)) {
            StrokeItem halo = *line;
            halo.pen = {HaloOf(line->pen.colour), widthWithHalo, {}};
            all.emplace_back(std::move(halo));
        }
    std::ranges::move(marks, std::back_inserter(all));
    return all;
}

} // namespace

Highlight::Highlight(CTesseraView& view, const CGDatabase& database, std::span<const OBJHANDLE> objects, Colour colour)
    : view_(&view)
{
    if (objects.size() > mostMarks) {
        for (const OBJHANDLE handle : objects)
            if (const MapObject* object = database.GetObjectByHandle(handle))
                places_.push_back(database.GetExtent(*object));
        view.SetSelected({objects.begin(), objects.end()});
        return;
    }
    for (const OBJHANDLE handle : objects)
        if (const MapObject* object = database.GetObjectByHandle(handle))
            AddMark(database, *object, colour);
    mark_ = view.AddMark(WithHalos(marks_));
}

Highlight::Highlight(CTesseraView& view, const CGDatabase& database, const std::vector<Shape>& shapes) : view_(&view)
{
    for (const auto& [object, colour] : shapes)
        AddMark(database, object, colour);
    mark_ = view.AddMark(WithHalos(marks_));
}

void Highlight::AddMark(const CGDatabase& database, const MapObject& object, Colour colour)
{
    QvPoints3 points = VerticesToPolyline(database, object.Parts().visible, object.Kind(), 0);
    if (object.Kind() == ObjectKind::Point && !object.position.IsNull())
        points = {CQvPoint3(object.position)};
    if (points.size() == 1)
        marks_.emplace_back(FigureItem{Figure::Mark, points.front(), colour, true});
    else if (!points.empty())
        marks_.emplace_back(StrokeItem{std::move(points), {colour, outlineWidth, {}}});
}

Highlight::~Highlight()
{
    if (view_ && mark_)
        view_->RemoveMark(mark_);
    else if (view_)
        view_->SetSelected({});
}

void Highlight::BringIntoView(bool always)
{
    if (!view_)
        return;
    if (places_.empty())
        return qv::BringIntoView(*view_, marks_, always);
    const CQvRect window = FreeWindow(*view_);
    if (!always && std::ranges::any_of(places_, [&](const CQvRect& place) { return place.Overlaps(window); }))
        return;
    CQvRect all;
    for (const CQvRect& place : places_)
        all.Include(place);
    MoveTo(*view_, all);
}

void BringIntoView(CTesseraView& view, std::span<const DisplayItem> marks, bool always)
{
    const std::shared_ptr<const TextMeasure> measure = view.GetTextMeasure();
    const HitTest test(FreeWindow(view), *measure);
    if (!always && std::ranges::any_of(marks, [&](const DisplayItem& mark) { return test.Test(mark).found; }))
        return;
    CQvRect all;
    for (const DisplayItem& mark : marks)
        all.Include(ExtentOfItem(mark, *measure));
    MoveTo(view, all);
}

void ShowObjectsAndWait(CTesseraView& view, const CGDatabase& database, std::span<const OBJHANDLE> objects,
                        Colour colour, const QString& prompt)
{
    const auto highlight = std::make_shared<Highlight>(view, database, objects, colour);
    highlight->BringIntoView();
    view.WaitForClick(prompt, &view, [highlight] {}); // the marks live as long as this function
}

} // namespace qv
