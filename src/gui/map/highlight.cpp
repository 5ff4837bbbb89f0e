#include "gui/map/highlight.h"

#include "core/database/geometry.h"
#include "gui/map/itempainter.h"

#include <QApplication>

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr double outlineWidth = -3; // pixels
constexpr double widthWithHalo = -7;
constexpr double leastMargin = 15;
constexpr double leastFreeShare = 0.15; // of the map; less would show nothing of use

// The largest part of the map that no other window of the program covers.
QRect FreePart(const QWidget& view)
{
    const QRect whole(view.mapToGlobal(QPoint()), view.size());
    QRect covered;
    for (const QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window != view.window() && window->windowType() != Qt::ToolTip)
            covered |= window->frameGeometry() & whole;
    if (covered.isEmpty())
        return view.rect();
    const QRect parts[] = {{whole.topLeft(), QPoint(covered.left() - 1, whole.bottom())},
                           {QPoint(covered.right() + 1, whole.top()), whole.bottomRight()},
                           {whole.topLeft(), QPoint(whole.right(), covered.top() - 1)},
                           {QPoint(whole.left(), covered.bottom() + 1), whole.bottomRight()}};
    const auto area = [](const QRect& part) { return part.isValid() ? double(part.width()) * part.height() : 0; };
    const QRect& largest = *std::ranges::max_element(parts, {}, area);
    return area(largest) < leastFreeShare * area(whole) ? view.rect() : largest.translated(-whole.topLeft());
}

// The window of the whole view in which `target` fills the free part. A scale that shows it well enough stays.
CQvRect WindowAround(const CQvRect& target, const QRect& free, const QSize& view, double presentMetres)
{
    constexpr double smallest = 8; // times smaller than the free part
    double metres = std::max((target.maxX - target.minX) / free.height(), (target.maxY - target.minY) / free.width());
    if (presentMetres > metres && presentMetres < smallest * metres)
        metres = presentMetres;
    const QPointF centre = QRectF(free).center();
    const double top = (target.minX + target.maxX) / 2 + centre.y() * metres;
    const double left = (target.minY + target.maxY) / 2 - centre.x() * metres;
    return {top - view.height() * metres, left, top, left + view.width() * metres};
}

CQvRect PartOf(const CQvRect& window, const QRect& part, const QSize& view)
{
    const double metres = (window.maxY - window.minY) / view.width();
    const double top = window.maxX - part.top() * metres, left = window.minY + part.left() * metres;
    return {top - part.height() * metres, left, top, left + part.width() * metres};
}

// Wholly, or as the ground below the middle of the window: a corner that looks out tells nothing.
bool IsSeen(const CQvRect& place, const CQvRect& window)
{
    const CQvPoint2 middle{(window.minX + window.maxX) / 2, (window.minY + window.maxY) / 2};
    return place.Contains(middle) ||
           (window.Contains({place.minX, place.minY}) && window.Contains({place.maxX, place.maxY}));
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
        std::erase_if(places_, [](const CQvRect& place) { return place.IsEmpty(); });
        view.SetSelected({objects.begin(), objects.end()});
        return;
    }
    std::vector<DisplayItem> items;
    for (const OBJHANDLE handle : objects)
        if (const MapObject* object = database.GetObjectByHandle(handle))
            AddMark(items, database, *object, colour);
    mark_ = view.AddMark(WithHalos(std::move(items)));
}

Highlight::Highlight(CTesseraView& view, const CGDatabase& database, const MapObject& object, Colour colour)
    : view_(&view)
{
    std::vector<DisplayItem> items;
    AddMark(items, database, object, colour);
    mark_ = view.AddMark(WithHalos(std::move(items)));
}

void Highlight::AddMark(std::vector<DisplayItem>& items, const CGDatabase& database, const MapObject& object,
                        Colour colour)
{
    if (object.Kind() == ObjectKind::Point && !object.position.IsNull()) {
        items.emplace_back(FigureItem{Figure::Mark, object.position, colour, true});
        places_.emplace_back().Include(object.position);
    } else if (object.Kind() >= ObjectKind::Line) {
        StrokeItem outline;
        outline.points = VerticesToPolyline(database, object.Parts().visible, object.Kind(), 0);
        if (outline.points.empty())
            return;
        for (const CQvPoint3& point : outline.points)
            (&point == &outline.points.front() ? places_.emplace_back() : places_.back()).Include(point);
        outline.pen = {colour, outlineWidth, {}};
        items.emplace_back(std::move(outline));
    }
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
    if (!view_ || places_.empty())
        return;
    const QRect free = FreePart(*view_);
    const CQvRect window = PartOf(view_->GetWindow(), free, view_->size());
    if (!always && std::ranges::any_of(places_, [&](const CQvRect& one) { return IsSeen(one, window); }))
        return;
    CQvRect all;
    for (const CQvRect& place : places_)
        all.Include(place);
    const double north = std::max(leastMargin, (all.maxX - all.minX) / 4);
    const double east = std::max(leastMargin, (all.maxY - all.minY) / 4);
    const double present = always ? 0 : (window.maxY - window.minY) / free.width();
    view_->ZoomToRect(WindowAround({all.minX - north, all.minY - east, all.maxX + north, all.maxY + east}, free,
                                   view_->size(), present));
}

void ShowObjectsAndWait(CTesseraView& view, const CGDatabase& database, std::span<const OBJHANDLE> objects,
                        Colour colour, const QString& prompt)
{
    const auto highlight = std::make_shared<Highlight>(view, database, objects, colour);
    highlight->BringIntoView();
    view.WaitForClick(prompt, &view, [highlight] {}); // the marks live as long as this function
}

} // namespace qv
