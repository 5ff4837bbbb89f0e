#include "gui/map/mapraster.h"

#include "gui/map/mapstyle.h"

#include <QPainter>

#include <cmath>

namespace qv {

namespace {

// A raster no larger than this shows only its frame.
constexpr double smallestDrawn = 20;
// Paper is printed in parts, so that a large sheet is never unpacked whole.
constexpr int largestPart = 4096;
// Parts that only touched would leave a pale line between them, and a gap in every line of the map there, wherever a
// viewer draws the page smaller than the scan.
constexpr int overlap = 16;

} // namespace

MapRaster::MapRaster(std::shared_ptr<const RasterPyramid> picture, const IMGGeoreference& place)
    : picture_(std::move(picture)), extent_{place.bottom, place.left,
                                            place.bottom + picture_->Height() * place.pixelHeight,
                                            place.left + picture_->Width() * place.pixelWidth}
{
}

void MapRaster::DrawParts(QPainter& painter, const QRectF& target, const QRectF& visible, int level) const
{
    // Whole pixels of the picture, one more around the visible part, so that neighbouring tiles blend alike.
    const double width = target.width() / picture_->Width() * (1 << level);
    const double height = target.height() / picture_->Height() * (1 << level);
    const QRect source = QRectF((visible.left() - target.left()) / width, (visible.top() - target.top()) / height,
                                visible.width() / width, visible.height() / height)
                             .toAlignedRect()
                             .adjusted(-1, -1, 1, 1)
                             .intersected(QRect(QPoint(), picture_->Size(level)));
    for (int top = source.top(); top <= source.bottom(); top += largestPart)
        for (int left = source.left(); left <= source.right(); left += largestPart) {
            const QRect part = QRect(left, top, largestPart + overlap, largestPart + overlap).intersected(source);
            painter.drawImage(QRectF(target.left() + part.left() * width, target.top() + part.top() * height,
                                     part.width() * width, part.height() * height),
                              picture_->Part(level, part));
        }
}

void MapRaster::Draw(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapStyle& style) const
{
    const QRectF target(toDevice({extent_.maxX, extent_.minY}), toDevice({extent_.minX, extent_.maxY}));
    const QRectF visible = target.intersected(area);
    if (visible.isEmpty())
        return;
    if (target.width() <= smallestDrawn && target.height() <= smallestDrawn) {
        const Colour ground = style.background;
        painter.setPen(QColor(255 - ground.Red(), 255 - ground.Green(), 255 - ground.Blue()));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(target);
        return;
    }
    const double reduction = std::min(picture_->Width() / target.width(), picture_->Height() / target.height());
    const int level =
        std::min(static_cast<int>(std::max(0.0, std::floor(std::log2(reduction)))), picture_->LastLevel());
    painter.save();
    painter.setRenderHint(QPainter::SmoothPixmapTransform, style.smoothRasters || reduction > 1);
    painter.setClipRect(target, Qt::IntersectClip); // the last pixels of a reduced copy may reach further
    DrawParts(painter, target, visible, level);
    painter.restore();
}

} // namespace qv
