// How the map is drawn, apart from what is on it. One immutable value serves all threads that draw a picture.
#pragma once

#include "core/database/objectset.h"
#include "gui/map/mapfont.h"
#include "qvcommon/base/colour.h"
#include "qvcommon/base/qvpoint.h"

#include <QPointF>

#include <memory>

namespace qv {

struct MapStyle
{
    Colour background{0xFFFFFF};
    double metresPerMillimetre = 0.5; // of paper, in the scale of the map
    double pixelRatio = 1;            // device pixels in one logical pixel
    bool lineWidths = false;          // as on paper; else all lines are thin
    bool transparentObjects = false;  // areas hide nothing
    bool transparentLabels = false;   // no background behind labels
    bool smoothRasters = false;

    bool onPaper = false;  // exact widths, every symbol in full, no helping signs
    double lineShare = 1;  // of their usual width that lines have on paper
    double textGrowth = 1; // of texts with a size on paper, from that on the map
    bool blackAndWhite = false;

    std::shared_ptr<const MapFont> font;
    std::shared_ptr<const ObjectSet> selected;

    // Metres of ground under a millimetre of a pen on the screen; 0: all lines are thin.
    double PenScale() const { return lineWidths ? metresPerMillimetre : 0; }
};

// Map coordinates are large: the origin is taken away before anything is rounded.
struct MapToDevice
{
    CQvPoint2 origin; // the place at the upper left corner
    double scale = 1; // device pixels per metre

    QPointF operator()(const CQvPoint2& point) const
    {
        return {(point.y - origin.y) * scale, (origin.x - point.x) * scale};
    }
};

} // namespace qv
