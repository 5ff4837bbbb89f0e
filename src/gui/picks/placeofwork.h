// Where the user works: of several points with one number he means mostly the nearest.
#pragma once

#include "gui/map/tesseraview.h"

namespace qv {

// At the last point that he entered, if there is one, else in the middle of the map.
inline CQvPoint2 PlaceOfWork(const CTesseraView& view, const CQvPoint2& last)
{
    const CQvRect window = view.GetWindow();
    return last.IsNull() ? CQvPoint2{(window.minX + window.maxX) / 2, (window.minY + window.maxY) / 2} : last;
}

} // namespace qv
