/*
 * Joins two rasters of one bit per pixel into a new one that covers both. The new picture keeps
 * the pixel grid of the lower raster, grown by whole pixels on the sides where the upper one
 * reaches beyond it. The lower picture is copied unchanged, then the ink of the upper one is laid
 * over it, resampled through one axis for rows and one for columns. Rows are counted from the
 * south here, along x, and columns along y.
 */
#include "core/rasters/merging.h"

#include "core/rasters/rasterpicture.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvimage/data/copypixels.h"
#include "qvimage/data/palettes.h"
#include "qvimage/data/pixelaccess.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr int largestSide = 32767;
constexpr std::size_t rowsAtATime = 32;
// Edges of neighbouring sheets are equal but for the last digits.
constexpr double sameEdge = 1e-6;

// One direction of the picture that is added, measured in pixels of the new one.
struct Axis
{
    double start; // of the first pixel
    double size;  // of a pixel
    int count;

    // Those whose centres lie between the edges.
    int First(double from) const
    {
        // With start 0 and size 0.25, First(0) is 0 and First(1) is ceil(4 - 0.5) = 4, so pixels 0
        // to 3 fall into new pixel 0. The end of one range is the start of the next, and no pixel
        // is counted twice.
        return std::clamp(static_cast<int>(std::ceil((from - start) / size - 0.5 - sameEdge)), 0, count);
    }
    // The pixel over that place, none outside.
    int At(double place) const
    {
        const double index = std::floor((place - start) / size);
        return index >= 0 && index < count ? static_cast<int>(index) : -1;
    }
    // The first new pixel whose centre is not before the start: a start of 2.3 gives 2, and one of
    // 2.6 gives 3. End is exclusive and follows the same rule.
    int Begin() const { return std::max(static_cast<int>(std::ceil(start - 0.5 - sameEdge)), 0); }
    int End(int limit) const
    {
        return std::min(static_cast<int>(std::ceil(start + size * count - 0.5 - sameEdge)), limit);
    }
};

class InkSource
{
public:
    InkSource(const RasterImage& image, const Axis& rows, const Axis& columns)
        : image_(image), rows_(rows), columns_(columns), ink_(1 - PaperOf(image))
    {
        // A fine picture inks a coarse pixel when about half of it is inked.
        const double inPixel = 1 / (rows.size * columns.size);
        // Pixels of half the size lie 4 to a new one, and (4 + 0.5) * 0.5 gives a threshold of 2.
        // When the added pixels are as large as the new ones or larger, 0 makes HasInk look at the
        // single pixel under the centre.
        threshold_ = inPixel > 1 ? std::max(1, static_cast<int>((inPixel + 0.5) * 0.5)) : 0;
    }

    bool HasInk(int row, int column) const
    {
        if (threshold_ == 0) {
            const int y = rows_.At(row + 0.5);
            const int x = columns_.At(column + 0.5);
            return y >= 0 && x >= 0 && IsInk(y, x);
        }
        // Outside the added picture the clamped ranges are empty, and the count of 0 stays below
        // the threshold, which is at least 1 here.
        int count = 0;
        for (int y = rows_.First(row); y < rows_.First(row + 1); ++y)
            for (int x = columns_.First(column); x < columns_.First(column + 1); ++x)
                count += IsInk(y, x);
        return count >= threshold_;
    }

private:
    bool IsInk(int rowFromSouth, int column) const
    {
        return PixelAccess<1>::Get(image_.Row(image_.RowFromSouth(rowFromSouth)).data(),
                                   static_cast<std::size_t>(column)) == ink_;
    }

    const RasterImage& image_;
    Axis rows_;
    Axis columns_;
    std::uint32_t ink_;
    int threshold_ = 0;
};

// Paper of the added picture leaves what is there.
void LayInk(const RasterImage& added, const Axis& rows, const Axis& columns, RasterImage& merged)
{
    const InkSource source(added, rows, columns);
    // Taken from the merged picture, since the two may use opposite bits for paper.
    const std::uint32_t ink = 1 - PaperOf(merged);
    const std::span<std::uint8_t> target = merged.EditRows();
    const int first = rows.Begin();
    const int count = std::max(rows.End(merged.Height()) - first, 0);
    // Blocks consist of whole rows, so two threads do not write bits into the same byte.
    ForBlocks(static_cast<std::size_t>(count), rowsAtATime, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            const int row = first + static_cast<int>(i);
            std::uint8_t* line = target.data() + static_cast<std::size_t>(merged.RowFromSouth(row)) * merged.RowSize();
            for (int column = columns.Begin(); column < columns.End(merged.Width()); ++column)
                if (source.HasInk(row, column))
                    PixelAccess<1>::Set(line, static_cast<std::size_t>(column), ink);
        }
    });
}

std::string JoinedName(const RASTERSTC& lower, const RASTERSTC& upper)
{
    const auto path = PathFromText(lower.name);
    auto name = path.stem();
    name += "+";
    name += PathFromText(upper.name).stem();
    name += path.extension();
    return TextFromPath(path.parent_path() / name).substr(0, 259);
}

} // namespace

Result<RASTERSTC> MergeRasters(const RASTERSTC& lower, const RASTERSTC& upper)
{
    const auto [below, belowError] = lower.picture->GetImage();
    const auto [above, aboveError] = upper.picture->GetImage();
    if (belowError.IsError() || aboveError.IsError())
        return belowError.IsError() ? belowError : aboveError;
    if (below.Depth() != 1 || above.Depth() != 1)
        return CQvError("Można skleić tylko rastry dwubarwne."_pl).SetErrFileAndLine();

    // In pixels of the lower raster, from its corner.
    const Axis rows{(upper.x0 - lower.x0) / lower.pixelSizeX, upper.pixelSizeX / lower.pixelSizeX, above.Height()};
    const Axis columns{(upper.y0 - lower.y0) / lower.pixelSizeY, upper.pixelSizeY / lower.pixelSizeY, above.Width()};
    // An upper raster that starts at -3.2 needs 4 more pixels before the lower one. The tolerance
    // keeps a start of -1e-9 from adding an empty row or column.
    const auto added = [](const Axis& axis) { return std::max(0., std::ceil(-axis.start - sameEdge)); };
    const auto total = [&](const Axis& axis, int old) {
        return added(axis) + std::max<double>(old, std::ceil(axis.start + axis.size * axis.count - sameEdge));
    };
    const double height = total(rows, below.Height());
    const double width = total(columns, below.Width());
    // Tested while the sizes are still doubles, because a value beyond the range of int must not
    // be converted.
    if (!(height <= largestSide && width <= largestSide))
        return CQvError(Format("Zbyt duży rozmiar połączonego rastra (%.0lf x %.0lf).\nDozwolony maksymalny rozmiar to "
                               "32767 x 32767."_pl,
                               width, height))
            .SetErrFileAndLine();

    const int south = static_cast<int>(added(rows));
    const int west = static_cast<int>(added(columns));
    // Picture rows run from the north, so the old ones move down by what was added on that side,
    // not by `south`.
    const int north = static_cast<int>(height) - south - below.Height();
    RasterImage merged = below.Blank(static_cast<int>(width), static_cast<int>(height));
    Fill(merged, PaperOf(below));
    for (int y = 0; y < below.Height(); ++y)
        CopyPixels(below.Row(y), 0, merged.EditRow(y + north), west, below.Width(), 1);

    // The new corner lies `south` and `west` pixels before the old one, and the axes must be
    // measured from it.
    const Axis shiftedRows{rows.start + south, rows.size, rows.count};
    const Axis shiftedColumns{columns.start + west, columns.size, columns.count};
    LayInk(above, shiftedRows, shiftedColumns, merged);

    RASTERSTC result = lower;
    result.previous = nullptr;
    result.shown = true;
    result.name = JoinedName(lower, upper);
    // The corner moves with the added pixels: 4 rows of size 0.5 lower x0 by 2, so the old picture
    // keeps its place on the ground.
    result.x0 -= south * lower.pixelSizeX;
    result.y0 -= west * lower.pixelSizeY;
    result.SetImage(std::move(merged));
    return result;
}

} // namespace qv
