/*
 * Cuts, empties, enlarges, inverts and turns pictures, in memory only. Places on the map count
 * from the lower left corner while rows are stored from the top, so the functions that take a
 * place convert between the two. Areas are emptied row by row: Crossings finds where the contours
 * meet the line through the pixel centres, and FillPixels paints between these points. Larger jobs
 * are split into blocks of rows; the rows are fetched once before the blocks start, and each block
 * writes to its own rows alone.
 */
#include "qvimage/data/editing.h"

#include "qvcommon/base/parallel.h"
#include "qvimage/data/copypixels.h"
#include "qvimage/data/palettes.h"
#include "qvimage/data/pixelaccess.h"

#include <algorithm>
#include <cmath>

using qv::RasterImage;

namespace {

constexpr std::size_t blockOfRows = 64;

// Where the contours cross the line that runs along a row, in their order. A contour that only touches it with a
// corner crosses it twice or not at all.
std::vector<double> Crossings(std::span<const CQvPoint3> area, double y)
{
    std::vector<double> crossings;
    // An end on the line counts as below it, so a corner shared by two edges is not counted
    // wrongly, and a level edge never gets as far as the division. An edge from (0, 0) to (10, 4)
    // crosses y = 1 at x = 2.5.
    const auto addEdge = [&](const CQvPoint3& from, const CQvPoint3& to) {
        if ((from.y <= y) != (to.y <= y))
            crossings.push_back(from.x + (y - from.y) * (to.x - from.x) / (to.y - from.y));
    };
    std::size_t start = 0;
    // A point flagged ContourStart, or the end of the list, closes the contour before it with an
    // edge back to its first point. An empty area has no crossings.
    for (std::size_t i = 1; i <= area.size(); ++i)
        if (i == area.size() || area[i].flags.HasAny(ContourStart)) {
            addEdge(area[i - 1], area[start]); // nothing when the contour is closed already
            start = i;
        } else
            addEdge(area[i - 1], area[i]);
    std::ranges::sort(crossings);
    return crossings;
}

// A column of the target is a row of the source. Clockwise, the source's lower left pixel comes to
// the upper left, so column x reads row Height - 1 - x; the other way, its upper right pixel comes
// there.
template <typename Pixels>
void TurnRows(const RasterImage& source, RasterImage& target, std::span<std::uint8_t> rows, bool isClockwise)
{
    // Columns of the source are read for neighbouring rows together, while they are still in the cache.
    qv::ForBlocks(static_cast<std::size_t>(target.Height()), blockOfRows, [&](std::size_t begin, std::size_t end) {
        for (int x = 0; x < target.Width(); ++x) {
            const std::uint8_t* column = source.Row(isClockwise ? source.Height() - 1 - x : x).data();
            for (std::size_t y = begin; y < end; ++y) {
                const std::size_t from = isClockwise ? y : static_cast<std::size_t>(source.Width()) - 1 - y;
                Pixels::Set(rows.data() + y * target.RowSize(), static_cast<std::size_t>(x), Pixels::Get(column, from));
            }
        }
    });
}

RasterImage QuarterTurned(const RasterImage& source, bool isClockwise)
{
    RasterImage target = source.Blank(source.Height(), source.Width());
    // Width and height trade places, so the two resolutions must as well.
    target.SetResolution(source.ResolutionY(), source.ResolutionX());
    const std::span<std::uint8_t> rows = target.EditRows();
    qv::ForDepth(source.Depth(), [&]<typename Pixels>() { TurnRows<Pixels>(source, target, rows, isClockwise); });
    return target;
}

void MirrorLeftRight(RasterImage& image)
{
    const std::span<std::uint8_t> rows = image.EditRows();
    const auto width = static_cast<std::size_t>(image.Width());
    qv::ForDepth(image.Depth(), [&]<typename Pixels>() {
        qv::ForBlocks(static_cast<std::size_t>(image.Height()), blockOfRows, [&](std::size_t begin, std::size_t end) {
            for (std::size_t y = begin; y < end; ++y) {
                std::uint8_t* row = rows.data() + y * image.RowSize();
                // Pixels are swapped in pairs, and with an odd width the middle one stays: of 5
                // pixels, 0 and 4 change, then 1 and 3.
                for (std::size_t x = 0; x < width / 2; ++x) {
                    const std::uint32_t left = Pixels::Get(row, x);
                    Pixels::Set(row, x, Pixels::Get(row, width - 1 - x));
                    Pixels::Set(row, width - 1 - x, left);
                }
            }
        });
    });
}

void MirrorTopBottom(RasterImage& image)
{
    const std::span<std::uint8_t> rows = image.EditRows();
    const auto rowAt = [&](int y) { return rows.begin() + static_cast<std::ptrdiff_t>(y * image.RowSize()); };
    for (int y = 0; y < image.Height() / 2; ++y)
        std::swap_ranges(rowAt(y), rowAt(y + 1), rowAt(image.Height() - 1 - y));
}

} // namespace

bool IMGCutRectangle(RasterImage& image, IMGGeoreference& place, qv::CutRectangle& rectangle)
{
    // These names refer to the caller's rectangle, so the swaps below reach it even when the
    // answer is false.
    auto& [x1, y1, x2, y2] = rectangle;
    if (x1 > x2)
        std::swap(x1, x2);
    if (y1 > y2)
        std::swap(y1, y2);
    const double left = std::max(x1, place.left);
    const double right = std::min(x2, place.left + image.Width() * place.pixelWidth);
    const double bottom = std::max(y1, place.bottom);
    const double top = std::min(y2, place.bottom + image.Height() * place.pixelHeight);
    // Written with negations, the test also turns away rectangle corners that are not numbers.
    // Edges that merely touch do not count as a meeting.
    if (image.IsNull() || !(left < right) || !(bottom < top))
        return false;
    // Column and row are those that hold the lower left corner of the overlap, the row counted
    // from the south. The limits catch a quotient that rounds up to the full width or height.
    const int column = std::min(static_cast<int>((left - place.left) / place.pixelWidth), image.Width() - 1);
    const int row = std::min(static_cast<int>((bottom - place.bottom) / place.pixelHeight), image.Height() - 1);
    const int columns =
        std::min(static_cast<int>(std::ceil((right - left) / place.pixelWidth)), image.Width() - column);
    const int rows = std::min(static_cast<int>(std::ceil((top - bottom) / place.pixelHeight)), image.Height() - row);
    // IMGCloneR counts from the top: in a picture 100 high, 30 rows from row 10 on begin at 100 -
    // 30 - 10 = 60.
    image = IMGCloneR(image, column, image.Height() - rows - row, columns, rows);
    // The place moves by whole pixels and keeps to the old grid. With pixels 2 wide from 100 on, a
    // cut at 103 starts in column 1, and the new left is 102, not 103.
    place.left += column * place.pixelWidth;
    place.bottom += row * place.pixelHeight;
    return true;
}

void IMGEmptyInOrOutRegionEx(RasterImage& image, const IMGGeoreference& place, std::span<const CQvPoint3> area,
                             qv::Region region, std::optional<std::uint32_t> fill)
{
    const std::uint32_t value = fill.value_or(qv::PaperOf(image));
    const std::span<std::uint8_t> rows = image.EditRows();
    // The first pixel whose centre lies behind the crossing.
    const auto columnBehind = [&](double x) {
        // The half moves from pixel edges to centres. With pixels 2 wide from 100 on, a crossing
        // at 103 gives column 1, whose centre is 103, and one at 104 gives column 2. Clamping
        // comes before the cast, so far crossings neither overflow an int nor leave the row.
        const double column = std::ceil((x - place.left) / place.pixelWidth - 0.5);
        return static_cast<int>(std::clamp(column, 0., static_cast<double>(image.Width())));
    };
    qv::ForBlocks(static_cast<std::size_t>(image.Height()), blockOfRows, [&](std::size_t begin, std::size_t end) {
        for (std::size_t y = begin; y < end; ++y) {
            const int fromSouth = image.RowFromSouth(static_cast<int>(y));
            const auto crossings = Crossings(area, place.bottom + (fromSouth + 0.5) * place.pixelHeight);
            const auto row = rows.subspan(y * image.RowSize(), image.RowSize());
            int column = 0;
            // Each crossing switches between outside and inside, so a contour within another one
            // makes a hole.
            bool isInside = false;
            for (const double crossing : crossings) {
                const int next = columnBehind(crossing);
                if (isInside == (region == qv::Region::Inside))
                    qv::FillPixels(row, column, next, image.Depth(), value);
                column = next;
                isInside = !isInside;
            }
            // Closed contours are crossed an even number of times, so the rest of the row lies
            // outside. Without crossings that is the whole row.
            if (region == qv::Region::Outside)
                qv::FillPixels(row, column, image.Width(), image.Depth(), value);
        }
    });
}

void IMGEmptyInOrOutRegion(RasterImage& image, std::span<const qv::RowSpans> spans)
{
    const std::uint32_t paper = qv::PaperOf(image);
    // A span from 3 to 7 paints columns 4, 5 and 6. Rows beyond the picture are skipped, and spans
    // are clipped to its width.
    for (const auto& [row, columns] : spans)
        if (row >= 0 && row < image.Height())
            for (const auto& [start, end] : columns)
                qv::FillPixels(image.EditRow(row), std::max(start + 1, 0), std::min(end, image.Width()), image.Depth(),
                               paper);
}

RasterImage IMGCreateNewImage(const RasterImage& source, int width, int height,
                              const std::optional<qv::PixelOffset>& offset)
{
    RasterImage image = source.Blank(width, height);
    qv::Fill(image, qv::PaperOf(source));
    if (!offset)
        return image;
    // A negative offset cuts off the source's left side: with x = -3 and a source 10 wide, copying
    // starts at source column 3 and takes at most 7 columns. A source wholly beside the new
    // picture leaves no columns, and the loop does not run.
    const int left = std::clamp(offset->x, 0, width);
    const int columns = std::min(source.Width() - (left - offset->x), width - left);
    for (int y = std::max(offset->y, 0); y < std::min(height, offset->y + source.Height()) && columns > 0; ++y)
        qv::CopyPixels(source.Row(y - offset->y), left - offset->x, image.EditRow(y), left, columns, source.Depth());
    return image;
}

void IMGDoNegative(RasterImage& image)
{
    if (image.Depth() == 1)
        for (std::uint8_t& byte : image.EditRows())
            byte = static_cast<std::uint8_t>(~byte);
}

void IMGRotateFlip(RasterImage& image, bool mirrorLeftRight, bool mirrorTopBottom, int quarterTurns)
{
    // The remainder of a negative number is negative in C++; this brings -1 to 3, a quarter turn
    // the other way.
    quarterTurns = ((quarterTurns % 4) + 4) % 4;
    // Switching both flags saves a turn, and mirrors that were asked for cancel out against it.
    if (quarterTurns == 2) { // the same as both mirrors
        mirrorLeftRight = !mirrorLeftRight;
        mirrorTopBottom = !mirrorTopBottom;
    } else if (quarterTurns != 0)
        image = QuarterTurned(image, quarterTurns == 1);
    if (mirrorLeftRight)
        MirrorLeftRight(image);
    if (mirrorTopBottom)
        MirrorTopBottom(image);
}
