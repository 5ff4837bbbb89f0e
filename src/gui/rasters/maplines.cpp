/*
 * Draws a set of lines over the map as a single mark, so that a new set replaces the former one as
 * a whole.
 */
#include "gui/rasters/maplines.h"

#include "gui/map/itempainter.h"

namespace {

constexpr double lineWidth = -2; // pixels

} // namespace

void qv::MapLines::Show(std::vector<QvPoints3> lines)
{
    if (!view_)
        return;
    // Setting mark_ to 0 here matters when the new set is empty: no mark is added then, and the
    // old one must not be removed twice.
    if (mark_)
        view_->RemoveMark(std::exchange(mark_, 0));
    std::vector<DisplayItem> items;
    for (QvPoints3& line : lines) {
        StrokeItem item;
        item.points = std::move(line);
        item.pen = {view_->GetDocumentSettings().markColour, lineWidth, {}};
        items.emplace_back(std::move(item));
    }
    if (!items.empty())
        mark_ = view_->AddMark(std::move(items));
}
