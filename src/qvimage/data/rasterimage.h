// A picture as it was scanned: with its own depth, its palette and its resolution. Copies share the pixels until one
// of them is changed, so that keeping an earlier state of a map sheet costs nothing.
#pragma once

#include "qvcommon/base/colour.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace qv {

// Of pictures that are read: white paper shows through, or each pixel keeps how opaque it is.
enum class Transparency
{
    OnPaper,
    Kept
};

class RasterImage
{
public:
    // Files count the bytes of a picture in 31 bits.
    static constexpr std::uint64_t MostBytes = (std::uint64_t(1) << 31) - 2048;

    RasterImage() = default; // no picture
    // `depth` is 1, 4 or 8 bits with a palette, 24 or 32 bits without. All pixels are 0. Ask Fits first.
    RasterImage(int width, int height, int depth);
    // An empty picture with all that this one has but its size.
    RasterImage Blank(int width, int height) const;

    static bool IsDepth(int depth) { return depth == 1 || depth == 4 || depth == 8 || depth == 24 || depth == 32; }
    static std::uint64_t RowSizeOf(std::uint64_t width, int depth) { return (width * depth + 31) / 32 * 4; }
    static bool Fits(std::int64_t width, std::int64_t height, int depth);

    bool IsNull() const { return !rows_; }
    int Width() const { return width_; }
    int Height() const { return height_; }
    int Depth() const { return depth_; }
    bool HasPalette() const { return depth_ <= 8; }
    // In bytes; rows are filled up to four of them.
    std::size_t RowSize() const { return rowSize_; }

    // The first row is the northern one. Pixels below 8 bits begin in the highest bits; colours are blue, green, red.
    std::span<const std::uint8_t> Row(int y) const
    {
        return {rows_->data() + static_cast<std::size_t>(y) * rowSize_, rowSize_};
    }
    std::span<const std::uint8_t> Rows() const
    {
        return rows_ ? std::span<const std::uint8_t>(*rows_) : std::span<const std::uint8_t>();
    }
    // From here on this picture no longer shares its pixels.
    std::span<std::uint8_t> EditRows();
    std::span<std::uint8_t> EditRow(int y)
    {
        return EditRows().subspan(static_cast<std::size_t>(y) * rowSize_, rowSize_);
    }
    // Maps count rows from the south.
    int RowFromSouth(int row) const { return height_ - 1 - row; }

    // The index in the palette, or blue, green and red from the lowest byte on.
    std::uint32_t GetPixel(int x, int y) const;
    void SetPixel(int x, int y, std::uint32_t value);
    Colour ColourAt(int x, int y) const;

    // Has as many colours as the depth allows.
    const std::vector<Colour>& Palette() const { return palette_; }
    void SetPalette(std::vector<Colour> palette);

    // Pixels in a metre of paper, along the rows and across them; 0 where the file did not tell.
    double ResolutionX() const { return resolutionX_; }
    double ResolutionY() const { return resolutionY_; }
    void SetResolution(double x, double y);

    // The number by which a TIFF file says what its pixels mean; nothing for other files.
    std::optional<int> Photometric() const { return photometric_; }
    void SetPhotometric(int meaning) { photometric_ = meaning; }

    // Whether the highest of the 32 bits tell how opaque a pixel is; otherwise they mean nothing.
    bool HasAlpha() const { return hasAlpha_; }
    void SetHasAlpha(bool has) { hasAlpha_ = has; }

    // The same picture: size, colours and pixels. What fills up the rows does not count.
    bool HasSamePixels(const RasterImage& other) const;

private:
    int width_ = 0;
    int height_ = 0;
    int depth_ = 0;
    std::size_t rowSize_ = 0;
    std::vector<Colour> palette_;
    double resolutionX_ = 0;
    double resolutionY_ = 0;
    std::optional<int> photometric_;
    bool hasAlpha_ = false;
    std::shared_ptr<std::vector<std::uint8_t>> rows_;
};

// One pixel of a row.
std::uint32_t GetPixel(std::span<const std::uint8_t> row, int depth, int x);
void SetPixel(std::span<std::uint8_t> row, int depth, int x, std::uint32_t value);

inline constexpr double MetresInInch = 0.0254;

} // namespace qv
