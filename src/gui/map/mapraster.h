// A picture under the map. It is prepared once, with reduced copies for small scales, and never changes, so threads
// may draw it.
#pragma once

#include "qvcommon/base/colour.h"
#include "qvcommon/geometry/qvrect.h"

#include <QImage>

#include <optional>
#include <vector>

class QPainter;

namespace qv {

struct MapStyle;
struct MapToDevice;

class MapRaster
{
public:
    struct Placement
    {
        double bottomX = 0; // the lower left corner
        double leftY = 0;
        double pixelHeight = 1; // metres
        double pixelWidth = 1;
    };

    MapRaster(QImage image, const Placement& placement, std::optional<Colour> transparent = {});

    const CQvRect& GetExtent() const { return extent_; }
    void Draw(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapStyle& style) const;

private:
    CQvRect extent_;
    std::vector<QImage> levels_; // each half as large as the one before
};

} // namespace qv
