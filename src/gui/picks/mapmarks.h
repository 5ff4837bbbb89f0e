// What a window draws over the map while it works: measuring lines, computed points, rubber shapes. It is no part of
// the job and goes with its owner.
#pragma once

#include "gui/map/itempainter.h"
#include "gui/map/tesseraview.h"

#include <QPointer>

#include <utility>

namespace qv {

class MapMarks
{
public:
    explicit MapMarks(CTesseraView& view) : view_(&view) {}
    ~MapMarks() { Clear(); }
    MapMarks(const MapMarks&) = delete;
    MapMarks& operator=(const MapMarks&) = delete;

    // In place of what was shown before.
    void Show(std::vector<DisplayItem> items)
    {
        Clear();
        if (view_ && !items.empty())
            mark_ = view_->AddMark(std::move(items));
    }
    void Clear()
    {
        if (const int mark = std::exchange(mark_, 0); view_ && mark)
            view_->RemoveMark(mark);
    }

    static DisplayItem Line(QvPoints3 points, Colour colour, double pixels = 2)
    {
        StrokeItem line;
        line.points = std::move(points);
        line.pen = {colour, -pixels, {}};
        line.onPaper = false;
        return line;
    }
    static DisplayItem Point(const CQvPoint2& place, Colour colour)
    {
        return FigureItem{Figure::Mark, place, colour, false};
    }

private:
    QPointer<CTesseraView> view_; // may go first when the program ends
    int mark_ = 0;                // none
};

} // namespace qv
