/*
 * Draws the lines of an AutoCAD slide into a picture of eight bits. ReadSlideFile checks the
 * header and lays out the paper, then SlideReader goes through the records up to the one that ends
 * them. The upper byte of a record's first word tells its kind. The colour and the last point
 * carry over from one record to the next, so the records must be taken in order, and even those
 * that draw outside the picture count.
 */
#include "core/exchange/rasters/oldformats.h"
#include "qvcommon/files/bytereader.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/data/palettes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace qv {

namespace {

// The length is given because the text holds a zero, at which it would otherwise end.
constexpr std::string_view signature("AutoCAD Slide\r\n\x1A\0V", 18);
constexpr std::size_t slideHeaderSize = 31;
constexpr std::uint8_t paper = 255;

// 24 hues, each in five shades, full and halfway to white.
Colour HueColour(int number)
{
    constexpr std::array shades = {1., 0.65, 0.5, 0.3, 0.15};
    // The tens choose the hue, in sixths of the circle, and the ones the shade. Number 53 has hue
    // 1, yellow, in the second shade and halfway to white: 165, 165, 82.
    const double hue = (number - 10) / 10 * 15 / 60.;
    const int shade = (number - 10) % 10;
    const auto part = [&](double peak) {
        // The shorter way round the circle: hue 5.75 is only 0.25 away from red at 0.
        const double distance = std::abs(std::remainder(hue - peak, 6));
        const double pure = std::clamp(2 - distance, 0., 1.);
        const double light = shade % 2 == 0 ? pure : pure + (1 - pure) / 2;
        // The tiny addition keeps a product just below a whole number from being cut to the one
        // before.
        return static_cast<std::uint8_t>(light * shades[static_cast<std::size_t>(shade / 2)] * 255 + 1e-9);
    };
    return Colour::FromRgb(part(0), part(2), part(4));
}

std::vector<Colour> SlidePalette()
{
    std::vector<Colour> palette = {{0},        {0x0000FF}, {0x00FFFF}, {0x00FF00}, {0xFFFF00},
                                   {0xFF0000}, {0xFF00FF}, White,      White,      White};
    // The place in the list is the number of the colour, so 10 entries, these 240 and the six
    // greys must follow in this order.
    for (int number = 10; number < 250; ++number)
        palette.push_back(HueColour(number));
    for (const int grey : {84, 118, 152, 186, 220, 255})
        palette.push_back({static_cast<std::uint32_t>(grey * 0x10101)});
    return palette;
}

struct SlidePoint
{
    int x = 0;
    int y = 0; // upwards

    SlidePoint Moved(int byX, int byY) const { return {x + byX, y + byY}; }
};

class SlideReader
{
public:
    SlideReader(ByteReader bytes, RasterImage& image)
        : bytes_(bytes), rows_(image.EditRows()), rowSize_(image.RowSize()), width_(image.Width()),
          height_(image.Height())
    {
    }

    // False when the end is missing.
    bool Read();

private:
    int Short() { return bytes_.Read<std::int16_t>(); }
    int Byte() { return bytes_.Read<std::int8_t>(); }
    void ReadOutline();
    void Draw(SlidePoint from, SlidePoint to);
    void Put(std::int64_t x, std::int64_t y)
    {
        // Lines may leave the picture, so each pixel is checked. Row 0 is the top one, while y
        // counts upwards.
        if (x >= 0 && x < width_ && y >= 0 && y < height_)
            rows_[static_cast<std::size_t>(height_ - 1 - y) * rowSize_ + static_cast<std::size_t>(x)] = colour_;
    }

    ByteReader bytes_;
    std::span<std::uint8_t> rows_;
    std::size_t rowSize_;
    int width_;
    int height_;
    std::uint8_t colour_ = 0;
    SlidePoint last_;
};

void SlideReader::Draw(SlidePoint from, SlidePoint to)
{
    const std::int64_t dx = to.x - from.x;
    const std::int64_t dy = to.y - from.y;
    const auto [left, right] = std::minmax(from.x, to.x);
    const auto [bottom, top] = std::minmax(from.y, to.y);
    // Steps along the longer side, so that the line has no gaps: from (0, 0) to (4, 2) y goes 0,
    // 0, 1, 1, 2. A single point comes here too, where dy of 0 is not divided by. The loops are
    // cut to the picture, so far ends cost no time.
    if (std::abs(dx) < std::abs(dy) || (dx == 0 && dy == 0))
        for (std::int64_t y = std::max(bottom, 0); y <= std::min(top, height_ - 1); ++y)
            Put(from.x + (dy == 0 ? 0 : (y - from.y) * dx / dy), y);
    else
        for (std::int64_t x = std::max(left, 0); x <= std::min(right, width_ - 1); ++x)
            Put(x, from.y + (x - from.x) * dy / dx);
}

void SlideReader::ReadOutline()
{
    const int count = Short();
    bytes_.Skip(2);
    if (count <= 0 || !bytes_.CanHold(static_cast<std::uint64_t>(count), 6))
        return;
    std::vector<SlidePoint> outline(static_cast<std::size_t>(count));
    for (SlidePoint& point : outline) {
        bytes_.Skip(2);
        point.x = Short();
        point.y = Short();
    }
    // The last point is joined to the first; the inside stays unfilled.
    for (std::size_t i = 0; i < outline.size(); ++i)
        Draw(outline[i], outline[(i + 1) % outline.size()]);
}

bool SlideReader::Read()
{
    while (bytes_.IsValid()) {
        const int word = bytes_.Read<std::uint16_t>();
        // In short records this byte is already the first offset, with a sign.
        const int low = static_cast<std::int8_t>(word & 0xFF);
        const SlidePoint before = last_;
        switch (word >> 8) {
        case 0xFB: {
            const SlidePoint from = before.Moved(low, Byte());
            // Read on its own, because the order in which the arguments of a call are evaluated is
            // not fixed.
            const int dx = Byte();
            const SlidePoint to = before.Moved(dx, Byte());
            Draw(from, to);
            // The next offsets count from the start of this line, not from its end.
            last_ = from;
            break;
        }
        case 0xFC:
            return bytes_.IsValid();
        case 0xFD:
            ReadOutline();
            break;
        case 0xFE:
            last_ = before.Moved(low, Byte());
            Draw(before, last_);
            break;
        case 0xFF: // white lines would vanish on the paper
            colour_ = (word & 0xFF) == 7 || (word & 0xFF) == 255 ? 0 : static_cast<std::uint8_t>(word);
            break;
        default:
            // Up to 0x7F the word is itself the x of a full line, and three more words follow.
            // Other kinds are passed over as one word.
            if (word >> 8 > 0x7F)
                break;
            // Braces fix the order from left to right, so x is taken before y is read.
            last_ = {word, Short()};
            const int x = Short();
            Draw(last_, {x, Short()});
        }
    }
    return false;
}

} // namespace

Result<RasterImage> ReadSlideFile(std::string_view content)
{
    const CQvError damaged = CQvError("Uszkodzony plik SLD."_pl).SetErrFileAndLine();
    ByteReader bytes(content);
    if (bytes.ReadText(signature.size()) != signature)
        return damaged;
    bytes.Skip(1); // level of the format
    // The header holds the highest coordinate, so 639 means 640 pixels.
    const int width = bytes.Read<std::uint16_t>() + 1;
    const int height = bytes.Read<std::uint16_t>() + 1;
    bytes.Seek(slideHeaderSize);
    constexpr int largestSide = 1 << 14; // screens, not scanned sheets
    if (!bytes.IsValid() || width > largestSide || height > largestSide)
        return damaged;
    RasterImage image(width, height, 8);
    image.SetPalette(SlidePalette());
    std::ranges::fill(image.EditRows(), paper);
    // The reader draws straight into the rows of the image, which is moved away only after Read
    // has ended.
    return SlideReader(bytes, image).Read() ? Result(std::move(image)) : damaged;
}

} // namespace qv
