/*
 * Keeps the pixels of a picture in one block of bytes that copies share, and gives a copy its own
 * block just before it is changed. Reading goes through Row, changing goes through EditRows, where
 * the sharing ends. The two free functions at the end pick the pixel layout by depth, and the
 * members of the same names pass their rows on to them.
 */
#include "qvimage/data/rasterimage.h"

#include "qvimage/data/pixelaccess.h"

#include <algorithm>

namespace qv {

namespace {

std::vector<Colour> GreyPalette(int depth)
{
    std::vector<Colour> palette(std::size_t(1) << depth);
    for (std::size_t i = 0; i < palette.size(); ++i) {
        // Spreads the greys evenly from 0 to 255: one bit gives 0 and 255, four bits give steps of
        // 17.
        const auto light = static_cast<std::uint8_t>(i * 255 / (palette.size() - 1));
        palette[i] = Colour::FromRgb(light, light, light);
    }
    return palette;
}

} // namespace

// The size of the block comes from rowSize_, so rowSize_ must stay declared before rows_ in the
// class. Ten pixels of 24 bits are 240 bits, which fill up to 32 bytes.
RasterImage::RasterImage(int width, int height, int depth)
    : width_(width), height_(height), depth_(depth),
      rowSize_(static_cast<std::size_t>(RowSizeOf(static_cast<std::uint64_t>(width), depth))),
      rows_(std::make_shared<std::vector<std::uint8_t>>(rowSize_ * static_cast<std::size_t>(height)))
{
    if (HasPalette())
        palette_ = GreyPalette(depth);
}

RasterImage RasterImage::Blank(int width, int height) const
{
    RasterImage blank(width, height, depth_);
    blank.palette_ = palette_;
    blank.resolutionX_ = resolutionX_;
    blank.resolutionY_ = resolutionY_;
    blank.photometric_ = photometric_;
    blank.hasAlpha_ = hasAlpha_;
    return blank;
}

bool RasterImage::Fits(std::int64_t width, std::int64_t height, int depth)
{
    constexpr std::int64_t longest = 1 << 30;
    // Dividing the limit by the height avoids a product that could overflow; the tests before it
    // have already ruled out a height of 0.
    return width > 0 && height > 0 && width < longest && height < longest && IsDepth(depth) &&
           RowSizeOf(static_cast<std::uint64_t>(width), depth) <= MostBytes / static_cast<std::uint64_t>(height);
}

std::span<std::uint8_t> RasterImage::EditRows()
{
    if (!rows_)
        return {};
    // A span taken before this copy still points into the old block, which now belongs to the
    // other pictures.
    if (rows_.use_count() > 1)
        rows_ = std::make_shared<std::vector<std::uint8_t>>(*rows_);
    return *rows_;
}

std::uint32_t RasterImage::GetPixel(int x, int y) const
{
    return qv::GetPixel(Row(y), depth_, x);
}

void RasterImage::SetPixel(int x, int y, std::uint32_t value)
{
    qv::SetPixel(EditRow(y), depth_, x, value);
}

Colour RasterImage::ColourAt(int x, int y) const
{
    const std::uint32_t value = GetPixel(x, y);
    return HasPalette() ? palette_[value] : Colour::FromRgb(value >> 16 & 0xFF, value >> 8 & 0xFF, value & 0xFF);
}

void RasterImage::SetPalette(std::vector<Colour> palette)
{
    palette_ = std::move(palette);
    // A short palette is filled up with default colours and a long one is cut, so that each index
    // the depth allows has an entry. Without a palette the list becomes empty.
    palette_.resize(HasPalette() ? std::size_t(1) << depth_ : 0);
}

void RasterImage::SetResolution(double x, double y)
{
    resolutionX_ = x;
    resolutionY_ = y;
}

bool RasterImage::HasSamePixels(const RasterImage& other) const
{
    if (width_ != other.width_ || height_ != other.height_ || depth_ != other.depth_ || palette_ != other.palette_)
        return false;
    // Bits after the last pixel may differ, so only full bytes are compared at once. Of 13 pixels
    // of one bit, the first 8 go as a byte and pixels 8 to 12 one by one.
    const std::size_t wholeBytes = static_cast<std::size_t>(width_) * depth_ / 8;
    for (int y = 0; y < height_; ++y) {
        if (!std::ranges::equal(Row(y).first(wholeBytes), other.Row(y).first(wholeBytes)))
            return false;
        for (int x = static_cast<int>(wholeBytes * 8 / depth_); x < width_; ++x)
            if (GetPixel(x, y) != other.GetPixel(x, y))
                return false;
    }
    return true;
}

std::uint32_t GetPixel(std::span<const std::uint8_t> row, int depth, int x)
{
    return ForDepth(depth, [&]<typename Pixels>() { return Pixels::Get(row.data(), static_cast<std::size_t>(x)); });
}

void SetPixel(std::span<std::uint8_t> row, int depth, int x, std::uint32_t value)
{
    ForDepth(depth, [&]<typename Pixels>() { Pixels::Set(row.data(), static_cast<std::size_t>(x), value); });
}

} // namespace qv
