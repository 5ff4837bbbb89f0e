// Lines over the map that help while rasters are placed: outlines, and the way from a point to where it belongs.
#pragma once

#include "gui/picks/mapmarks.h"

namespace qv {

class MapLines
{
public:
    explicit MapLines(CTesseraView& view) : marks_(view), colour_(view.GetDocumentSettings().markColour) {}
    MapLines(CTesseraView& view, std::vector<QvPoints3> lines) : MapLines(view) { Show(std::move(lines)); }

    // In place of those before.
    void Show(std::vector<QvPoints3> lines)
    {
        std::vector<DisplayItem> items;
        for (QvPoints3& line : lines)
            items.push_back(MapMarks::Line(std::move(line), colour_));
        marks_.Show(std::move(items));
    }

private:
    MapMarks marks_;
    Colour colour_;
};

} // namespace qv
