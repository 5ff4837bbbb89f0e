#include "gui/map/highlight.h"

#include "core/database/geometry.h"
#include "gui/map/itempainter.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr double markWidth = -3; // pixels
constexpr double leastMargin = 15;
// More would cover one another and be painted for too long at every move of the map.
constexpr std::size_t mostMarks = 5'000;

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
    mark_ = view.AddMark(std::move(items));
}

Highlight::Highlight(CTesseraView& view, const CGDatabase& database, const MapObject& object, Colour colour)
    : view_(&view)
{
    std::vector<DisplayItem> items;
    AddMark(items, database, object, colour);
    mark_ = view.AddMark(std::move(items));
}

void Highlight::AddMark(std::vector<DisplayItem>& items, const CGDatabase& database, const MapObject& object,
                        Colour colour)
{
    if (object.Kind() == ObjectKind::Point && !object.position.IsNull()) {
        items.emplace_back(FigureItem{MarkFigure, object.position, colour, true});
        places_.emplace_back().Include(object.position);
    } else if (object.Kind() >= ObjectKind::Line) {
        StrokeItem outline;
        outline.points = VerticesToPolyline(database, object.Parts().visible, object.Kind(), 0);
        if (outline.points.empty())
            return;
        for (const CQvPoint3& point : outline.points)
            (&point == &outline.points.front() ? places_.emplace_back() : places_.back()).Include(point);
        outline.pen = {colour, markWidth, {}};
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
    const CQvRect window = view_->GetWindow();
    if (!always &&
        std::any_of(places_.begin(), places_.end(), [&](const CQvRect& one) { return one.Overlaps(window); }))
        return;
    CQvRect all;
    for (const CQvRect& place : places_)
        all.Include(place);
    const double north = std::max(leastMargin, (all.maxX - all.minX) / 4);
    const double east = std::max(leastMargin, (all.maxY - all.minY) / 4);
    view_->ZoomToRect({all.minX - north, all.minY - east, all.maxX + north, all.maxY + east});
}

void ShowObjectsAndWait(CTesseraView& view, const CGDatabase& database, std::span<const OBJHANDLE> objects,
                        Colour colour, const QString& prompt)
{
    const auto highlight = std::make_shared<Highlight>(view, database, objects, colour);
    highlight->BringIntoView();
    view.WaitForClick(prompt, &view, [highlight] {}); // the marks live as long as this function
}

} // namespace qv
