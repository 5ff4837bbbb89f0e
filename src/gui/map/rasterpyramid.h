// A scanned map, ready to be drawn at any scale: the picture in its own depth and smaller copies of it. A sheet of two
// colours keeps its bits and, in the copies, how much of each pixel is ink, so that twenty large sheets fit into the
// memory of an office computer.
#pragma once

#include "qvcommon/base/colour.h"
#include "qvimage/data/rasterimage.h"

#include <QImage>

#include <array>
#include <optional>
#include <vector>

namespace qv {

class RasterPyramid
{
public:
    RasterPyramid(RasterImage image, std::optional<Colour> transparent);

    int Width() const { return image_.Width(); }
    int Height() const { return image_.Height(); }
    int LastLevel() const { return FirstCopy() + static_cast<int>(copies_.size()) - 1; }
    // Each level is half as large as the one before; a last pixel may reach beyond the picture.
    QSize Size(int level) const;
    // In colours that can be painted. What is transparent was so before the picture was ever reduced.
    QImage Part(int level, const QRect& part) const;

private:
    bool HasShares() const { return image_.Depth() == 1; }
    int FirstCopy() const { return HasShares() ? 3 : 2; }
    QImage Reduced(int level, const QRect& part) const;
    QImage Shares(int level, const QRect& part) const;
    QImage Colours(int level, const QRect& part) const;
    QRgb ColourOf(std::uint32_t value) const;

    RasterImage image_;
    std::optional<Colour> transparent_;
    // Of the palette; with two colours, of every share that the second one has.
    std::array<QRgb, 256> colours_{};
    std::vector<QImage> copies_;
};

} // namespace qv
