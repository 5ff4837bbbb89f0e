// A picture under the map. It never changes, so threads may draw it.
#pragma once

#include "gui/map/rasterpyramid.h"
#include "qvcommon/geometry/qvrect.h"
#include "qvimage/data/georeference.h"

#include <memory>

class QPainter;
class QRectF;

namespace qv {

struct MapStyle;
struct MapToDevice;

class MapRaster
{
public:
    MapRaster(std::shared_ptr<const RasterPyramid> picture, const IMGGeoreference& place);

    const CQvRect& GetExtent() const { return extent_; }
    const std::shared_ptr<const RasterPyramid>& GetPicture() const { return picture_; }
    void Draw(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapStyle& style) const;

private:
    // `target` is the place of the whole picture on the device, `visible` the part of it to draw.
    // A pixel of `level` n covers 2^n original ones each way.
    void DrawParts(QPainter& painter, const QRectF& target, const QRectF& visible, int level) const;

    std::shared_ptr<const RasterPyramid> picture_;
    // Rows run along x: 100 rows of 0.5 m above a bottom of 200 reach from 200 to 250.
    CQvRect extent_;
};

} // namespace qv
