#include "gui/map/mapraster.h"

#include "gui/map/mapstyle.h"

#include <QPainter>

#include <cmath>

namespace qv {

namespace {

constexpr int smallestLevel = 64;
// A raster no larger than this shows only its frame.
constexpr double smallestDrawn = 20;

// The colour must vanish before the picture is ever scaled, or it would bleed into the edges.
QImage WithoutColour(const QImage& image, Colour colour)
{
    QImage result = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const QRgb key = qRgb(colour.Red(), colour.Green(), colour.Blue());
    for (int y = 0; y < result.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(result.scanLine(y));
        std::replace(line, line + result.width(), key, QRgb(0));
    }
    return result;
}

} // namespace

MapRaster::MapRaster(QImage image, const Placement& placement, std::optional<Colour> transparent)
    : extent_{placement.bottomX, placement.leftY, placement.bottomX + image.height() * placement.pixelHeight,
              placement.leftY + image.width() * placement.pixelWidth}
{
    levels_.push_back(transparent               ? WithoutColour(image, *transparent)
                      : image.hasAlphaChannel() ? image.convertToFormat(QImage::Format_ARGB32_Premultiplied)
                                                : image.convertToFormat(QImage::Format_RGB32));
    while (levels_.back().width() > smallestLevel && levels_.back().height() > smallestLevel)
        levels_.push_back(
            levels_.back().scaled(levels_.back().size() / 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

void MapRaster::Draw(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapStyle& style) const
{
    const QRectF target(toDevice({extent_.maxX, extent_.minY}), toDevice({extent_.minX, extent_.maxY}));
    const QRectF visible = target.intersected(area);
    if (visible.isEmpty() || levels_.front().isNull())
        return;
    if (target.width() <= smallestDrawn && target.height() <= smallestDrawn) {
        const Colour ground = style.background;
        painter.setPen(QColor(255 - ground.Red(), 255 - ground.Green(), 255 - ground.Blue()));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(target);
        return;
    }
    const double reduction =
        std::min(levels_.front().width() / target.width(), levels_.front().height() / target.height());
    const auto level = static_cast<std::size_t>(std::max(0.0, std::floor(std::log2(reduction))));
    const QImage& image = levels_[std::min(level, levels_.size() - 1)];
    // Whole pixels of the picture, one more around the visible part, so that neighbouring tiles blend alike.
    const double width = target.width() / image.width();
    const double height = target.height() / image.height();
    const QRect source = QRectF((visible.left() - target.left()) / width, (visible.top() - target.top()) / height,
                                visible.width() / width, visible.height() / height)
                             .toAlignedRect()
                             .adjusted(-1, -1, 1, 1)
                             .intersected(image.rect());
    painter.setRenderHint(QPainter::SmoothPixmapTransform, style.smoothRasters || reduction > 1);
    painter.drawImage(QRectF(target.left() + source.left() * width, target.top() + source.top() * height,
                             source.width() * width, source.height() * height),
                      image, source);
}

} // namespace qv
