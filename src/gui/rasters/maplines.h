// Lines over the map that help while rasters are placed: outlines, and the way from a point to where it belongs. They
// are no part of the job and go with this object.
#pragma once

#include "gui/map/tesseraview.h"

#include <QPointer>

namespace qv {

class MapLines
{
public:
    explicit MapLines(CTesseraView& view) : view_(&view) {}
    MapLines(CTesseraView& view, std::vector<QvPoints3> lines) : MapLines(view) { Show(std::move(lines)); }
    ~MapLines() { Show({}); }
    MapLines(const MapLines&) = delete;
    MapLines& operator=(const MapLines&) = delete;

    // In place of those before.
    void Show(std::vector<QvPoints3> lines);

private:
    QPointer<CTesseraView> view_;
    int mark_ = 0;
};

} // namespace qv
