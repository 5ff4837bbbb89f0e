/*
 * Gives any part of a scanned picture at a level where one pixel stands for a block of 2^level by
 * 2^level pixels. Levels below the first copy are reduced from the picture at each request; the
 * others are cut from copies that the constructor makes, the first from the picture and each
 * further one from the copy before. Pictures of one bit per pixel stay shares of ink until Part
 * looks up their colours, while all others are averaged as colours. The constructor must fill
 * colours_ before it reduces anything, since Colours reads it.
 */
#include "gui/map/rasterpyramid.h"

#include "qvcommon/base/parallel.h"
#include "qvimage/data/pixelaccess.h"

#include <algorithm>
#include <bit>

namespace qv {

namespace {

constexpr int smallestCopy = 64;
constexpr std::size_t blockOfRows = 32;
constexpr int fullShare = 255;

// Sums of premultiplied colours.
struct ColourSum
{
    // Blocks reduced from the picture have at most 16 pixels here (level 2), so a sum stays below
    // 4081.
    std::array<std::uint32_t, 4> parts{};
    std::uint32_t count = 0;

    void Add(QRgb colour)
    {
        for (std::size_t i = 0; i < parts.size(); ++i)
            parts[i] += colour >> 8 * i & 0xFF;
        ++count;
    }
    // Rounds to the nearest: 0 and 255 give (255 + 1) / 2 = 128. At least one pixel must have been
    // added. Transparent pixels are 0 in all four parts, so they thin the mean without tinting it.
    QRgb Mean() const
    {
        QRgb mean = 0;
        for (std::size_t i = 0; i < parts.size(); ++i)
            mean |= (parts[i] + count / 2) / count << 8 * i;
        return mean;
    }
};

struct ShareSum
{
    std::uint32_t sum = 0;
    std::uint32_t count = 0;

    void Add(uchar share)
    {
        sum += share;
        ++count;
    }
    uchar Mean() const { return static_cast<uchar>((sum + count / 2) / count); }
};

template <typename Pixel, typename Sum>
QImage HalvedAs(const QImage& image)
{
    QImage half((image.width() + 1) / 2, (image.height() + 1) / 2, image.format());
    for (int y = 0; y < half.height(); ++y) {
        auto* target = reinterpret_cast<Pixel*>(half.scanLine(y));
        // With an odd size the last pixel has one row or column to average: a width of 5 gives 3
        // pixels, the last from column 4 alone.
        const int rowsEnd = std::min(2 * y + 2, image.height());
        for (int x = 0; x < half.width(); ++x) {
            Sum sum;
            for (int row = 2 * y; row < rowsEnd; ++row) {
                const auto* source = reinterpret_cast<const Pixel*>(image.constScanLine(row));
                for (int column = 2 * x; column < std::min(2 * x + 2, image.width()); ++column)
                    sum.Add(source[column]);
            }
            target[x] = sum.Mean();
        }
    }
    return half;
}

QImage Halved(const QImage& image)
{
    return image.format() == QImage::Format_Grayscale8 ? HalvedAs<uchar, ShareSum>(image)
                                                       : HalvedAs<QRgb, ColourSum>(image);
}

// How many of `count` pixels from a column on are set; they lie within one byte.
int CountInk(std::span<const std::uint8_t> row, int column, int count)
{
    // The leftmost pixel is the highest bit. Shifting drops the pixels before the column, and the
    // mask keeps the next `count`: for 0x0B, column 4 and count 3, 0xB0 & 0xE0 leaves 0xA0, so 2
    // are set.
    const unsigned byte = row[static_cast<std::size_t>(column / 8)];
    return std::popcount(byte << (column % 8) & 0xFF & 0xFF00 >> count);
}

// Mixes each byte, alpha too, rounded to the nearest; share 0 gives exactly the first colour and
// 255 exactly the second.
QRgb Mixed(QRgb first, QRgb second, int share)
{
    QRgb result = 0;
    for (int shift = 0; shift < 32; shift += 8)
        result |= static_cast<QRgb>((int(first >> shift & 0xFF) * (fullShare - share) +
                                     int(second >> shift & 0xFF) * share + fullShare / 2) /
                                    fullShare)
                  << shift;
    return result;
}

} // namespace

RasterPyramid::RasterPyramid(RasterImage image, std::optional<Colour> transparent)
    : image_(std::move(image)), transparent_(transparent)
{
    for (std::size_t i = 0; i < image_.Palette().size(); ++i) {
        const Colour colour = image_.Palette()[i];
        colours_[i] = transparent_ == colour ? 0 : qRgb(colour.Red(), colour.Green(), colour.Blue());
    }
    if (HasShares()) {
        // Copied first, because the loop overwrites entries 0 and 1: afterwards entry 1 is the mix
        // for a share of 1 in 255, no longer the second colour.
        const QRgb first = colours_[0];
        const QRgb second = colours_[1];
        for (int share = 0; share <= fullShare; ++share)
            colours_[static_cast<std::size_t>(share)] = Mixed(first, second, share);
    }
    const QSize size = Size(FirstCopy());
    copies_.emplace_back(size, HasShares() ? QImage::Format_Grayscale8 : QImage::Format_ARGB32_Premultiplied);
    // Taken once before the blocks start, since bits() may detach the image. Each block then
    // writes its own rows only.
    uchar* const rows = copies_.front().bits();
    const auto rowSize = static_cast<std::size_t>(copies_.front().bytesPerLine());
    ForBlocks(static_cast<std::size_t>(size.height()), blockOfRows, [&](std::size_t begin, std::size_t end) {
        const QImage part =
            Reduced(FirstCopy(), {0, static_cast<int>(begin), size.width(), static_cast<int>(end - begin)});
        std::copy_n(part.constBits(), (end - begin) * rowSize, rows + begin * rowSize);
    });
    // Stops once the shorter side is 64 or less: 1000 x 300 is followed by 500 x 150, 250 x 75 and
    // 125 x 38.
    while (std::min(copies_.back().width(), copies_.back().height()) > smallestCopy)
        copies_.push_back(Halved(copies_.back()));
}

QSize RasterPyramid::Size(int level) const
{
    // Rounds up, as repeated halving in HalvedAs does, so the copies have just these sizes: at
    // level 3, 1000 gives 125 and 1001 gives 126.
    const auto reduced = [level](int size) { return ((size - 1) >> level) + 1; };
    return {reduced(Width()), reduced(Height())};
}

QRgb RasterPyramid::ColourOf(std::uint32_t value) const
{
    if (image_.HasPalette())
        return colours_[value];
    const Colour colour = Colour::FromRgb(value >> 16 & 0xFF, value >> 8 & 0xFF, value & 0xFF);
    return transparent_ == colour ? 0 : 0xFF000000 | (value & 0xFFFFFF);
}

// The area must lie inside the level. Whole pixels of the level stand for blocks of the picture.
QImage RasterPyramid::Shares(int level, const QRect& part) const
{
    const int side = 1 << level;
    QImage shares(part.size(), QImage::Format_Grayscale8);
    std::vector<int> ink(static_cast<std::size_t>(part.width()));
    for (int y = 0; y < part.height(); ++y) {
        std::ranges::fill(ink, 0);
        const int top = (part.top() + y) << level;
        const int bottom = std::min(top + side, Height());
        for (int row = top; row < bottom; ++row) {
            const auto bits = image_.Row(row);
            for (int x = 0; x < part.width(); ++x) {
                const int column = (part.left() + x) << level;
                ink[static_cast<std::size_t>(x)] += CountInk(bits, column, std::min(side, Width() - column));
            }
        }
        uchar* line = shares.scanLine(y);
        for (int x = 0; x < part.width(); ++x) {
            // Blocks at the right and lower edge are measured by the pixels they have, or the
            // border would fade: 12 set pixels in 3 columns of 8 rows give 12 * 255 / 24 = 127.
            const int columns = std::min(side, Width() - ((part.left() + x) << level));
            line[x] = static_cast<uchar>(
                std::min(fullShare, ink[static_cast<std::size_t>(x)] * fullShare / (columns * (bottom - top))));
        }
    }
    return shares;
}

QImage RasterPyramid::Colours(int level, const QRect& part) const
{
    const int side = 1 << level;
    QImage colours(part.size(), QImage::Format_ARGB32_Premultiplied);
    ForDepth(image_.Depth(), [&]<typename Pixels>() {
        std::vector<ColourSum> sums(static_cast<std::size_t>(part.width()));
        for (int y = 0; y < part.height(); ++y) {
            std::ranges::fill(sums, ColourSum());
            const int top = (part.top() + y) << level;
            for (int row = top; row < std::min(top + side, Height()); ++row) {
                const std::uint8_t* source = image_.Row(row).data();
                const int left = part.left() << level;
                const int right = std::min((part.right() + 1) << level, Width());
                for (int column = left; column < right; ++column)
                    sums[static_cast<std::size_t>((column - left) >> level)].Add(
                        ColourOf(Pixels::Get(source, static_cast<std::size_t>(column))));
            }
            std::ranges::transform(sums, reinterpret_cast<QRgb*>(colours.scanLine(y)), &ColourSum::Mean);
        }
    });
    return colours;
}

QImage RasterPyramid::Reduced(int level, const QRect& part) const
{
    return HasShares() ? Shares(level, part) : Colours(level, part);
}

QImage RasterPyramid::Part(int level, const QRect& part) const
{
    const QImage source =
        level < FirstCopy() ? Reduced(level, part) : copies_[static_cast<std::size_t>(level - FirstCopy())].copy(part);
    if (!HasShares())
        return source;
    QImage result(part.size(), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < part.height(); ++y) {
        const uchar* shares = source.constScanLine(y);
        std::transform(shares, shares + part.width(), reinterpret_cast<QRgb*>(result.scanLine(y)),
                       [this](uchar share) { return colours_[share]; });
    }
    return result;
}

} // namespace qv
