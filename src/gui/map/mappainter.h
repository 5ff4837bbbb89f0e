// Draws the map into any painter: the tiles of the screen, pictures in files, and paper.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/overview.h"
#include "gui/map/mapraster.h"
#include "gui/map/mapstyle.h"

#include <QRectF>

#include <functional>
#include <memory>
#include <vector>

class QPainter;

namespace qv {

// What lies in one part of the map.
struct MapPicture
{
    std::vector<DrawnObject> objects;                      // by rising key
    DrawnElements drawing;                                 // the job's own, the lowest first
    std::vector<std::shared_ptr<const MapRaster>> rasters; // the first lies lowest
    Overview overview;                                     // in place of the objects
};

// Nobody can read labels of this height, in metres, or tell symbols.
bool IsOverview(const MapStyle& style, double scale, double tallestLabel);

// Asked at every object, with the part that is drawn; the painter gives up when it says no.
using PaintProgress = std::function<bool(double part)>;

// `area` is the part of the device that needs drawing. False: given up.
bool PaintMap(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapPicture& picture,
              const MapStyle& style, const PaintProgress& progress = {});

// Items alone, for signs over the map.
void PaintItems(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, std::span<const DisplayItem> items,
                const MapStyle& style);

// Whatever is seen in this part has its extent in the larger one: pens and signs have a size on paper, too. `widestPen`
// is in millimetres.
CQvRect WithReach(const CQvRect& part, const MapStyle& style, double scale, double widestPen);

} // namespace qv
