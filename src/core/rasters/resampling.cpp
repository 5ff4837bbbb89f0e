/*
 * Computes a new raster from an old one under an affine map, which comes from a transformation or
 * a turn. Both entry points express the map relative to the lower left corner of the raster and
 * pass it to Resample. That sizes the new raster by the mapped corners, fills it with white or the
 * nearest palette entry, and has CopyRows look up the old pixel for each new one, in blocks that
 * write only their own rows. The result is put together after the last block, so cancelling leaves
 * no half-made raster.
 */
#include "core/rasters/resampling.h"

#include "core/rasters/rasterpicture.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/data/copypixels.h"
#include "qvimage/data/palettes.h"
#include "qvimage/data/pixelaccess.h"

#include <array>
#include <cmath>

namespace qv {

namespace {

constexpr std::size_t blockOfRows = 32;

// x' = x0 + xx * x + xy * y, and y' likewise.
struct AffineMap
{
    // The order of the fields matters, since maps are filled by position in braces: shift and two
    // factors for x, then the same for y.
    double x0 = 0;
    double xx = 1;
    double xy = 0;
    double y0 = 0;
    double yx = 0;
    double yy = 1;

    CQvPoint2 operator()(const CQvPoint2& point) const
    {
        return {x0 + xx * point.x + xy * point.y, y0 + yx * point.x + yy * point.y};
    }
    double Determinant() const { return xx * yy - xy * yx; }
    AffineMap Inverse() const
    {
        // A zero determinant would divide by zero here; Resample refuses such a map before it asks
        // for the inverse.
        const double d = Determinant();
        AffineMap inverse{0, yy / d, -xy / d, 0, -yx / d, xx / d};
        // The inverse has no shift yet, so this is where it sends the old shift; the negative of
        // that is the shift it needs.
        const CQvPoint2 origin = inverse({x0, y0});
        inverse.x0 = -origin.x;
        inverse.y0 = -origin.y;
        return inverse;
    }
};

// Rows and columns are counted from the lower left corner, in pixels.
struct PixelGrid
{
    CQvPoint2 origin;
    double sizeX;
    double sizeY;
    int rows;
    int columns;
};

template <typename Pixels>
void CopyRows(const RasterImage& source, RasterImage& target, std::span<std::uint8_t> rows, const AffineMap& toSource,
              std::size_t begin, std::size_t end)
{
    for (std::size_t i = begin; i < end; ++i) {
        std::uint8_t* line =
            rows.data() + static_cast<std::size_t>(target.RowFromSouth(static_cast<int>(i))) * target.RowSize();
        for (int j = 0; j < target.Width(); ++j) {
            const CQvPoint2 from = toSource({static_cast<double>(i) + 0.5, j + 0.5});
            // A place outside the old raster leaves the filled paper as it is. The test comes
            // before the casts, which then simply round down.
            if (!(from.x >= 0 && from.x < source.Height() && from.y >= 0 && from.y < source.Width()))
                continue;
            const std::uint8_t* row = source.Row(source.RowFromSouth(static_cast<int>(from.x))).data();
            Pixels::Set(line, static_cast<std::size_t>(j), Pixels::Get(row, static_cast<std::size_t>(from.y)));
        }
    }
}

// The old raster seen from its lower left corner, so that no digits are lost in large coordinates.
// A pixel of the new raster is `stretch` times as large.
Result<RASTERSTC> Resample(const RASTERSTC& raster, const AffineMap& map, double stretch,
                           const ProgressFunction& progress)
{
    const auto [image, damaged] = raster.picture->GetImage();
    if (damaged.IsError())
        return damaged;
    const double height = image.Height() * raster.pixelSizeX;
    const double width = image.Width() * raster.pixelSizeY;
    const double rowHeight = raster.pixelSizeX * stretch, columnWidth = raster.pixelSizeY * stretch;
    CQvRect extent;
    for (const CQvPoint2 corner : {CQvPoint2{0, 0}, {height, 0}, {height, width}, {0, width}})
        extent.Include(map(corner));
    // A plain shift must not add a row for the last digit of a number.
    const double rows = std::ceil((extent.maxX - extent.minX) / rowHeight - 1e-6);
    // A shift of 500 columns may give 500.0000001 through rounding; less 1e-6 that is 499.9999991,
    // and ceil gives 500 instead of 501.
    const double columns = std::ceil((extent.maxY - extent.minY) / columnWidth - 1e-6);
    constexpr double mostPixels = 1 << 30;
    // Checked as doubles, before the casts to int below, where larger values would not fit. The
    // negated comparisons also refuse NaN.
    if (!(std::abs(map.Determinant()) > 1e-12) ||
        !(rows >= 1 && rows < mostPixels && columns >= 1 && columns < mostPixels) ||
        !RasterImage::Fits(static_cast<std::int64_t>(columns), static_cast<std::int64_t>(rows), image.Depth()))
        return CQvError("Wpasowany raster byłby zbyt duży."_pl, "Należy sprawdzić punkty łączne."_pl)
            .SetErrFileAndLine();

    RasterImage fitted = image.Blank(static_cast<int>(columns), static_cast<int>(rows));
    Fill(fitted, image.HasPalette() ? static_cast<std::uint32_t>(FindNearestPaletteIndex(White, image)) : White.value);
    const AffineMap back = map.Inverse();
    const CQvPoint2 start = back({extent.minX, extent.minY});
    // Leads from new pixels straight to old ones: each factor is multiplied by the new pixel size
    // and divided by the old. With pixels of 0.5 m, a map that doubles and a stretch of 2, the
    // first factor is 0.5 * 1 / 0.5 = 1, so rows match one to one.
    const AffineMap toSource{start.x / raster.pixelSizeX,
                             back.xx * rowHeight / raster.pixelSizeX,
                             back.xy * columnWidth / raster.pixelSizeX,
                             start.y / raster.pixelSizeY,
                             back.yx * rowHeight / raster.pixelSizeY,
                             back.yy * columnWidth / raster.pixelSizeY};
    const std::span<std::uint8_t> target = fitted.EditRows();
    const bool isFinished = ForDepth(image.Depth(), [&]<typename Pixels>() {
        return ForBlocks(
            static_cast<std::size_t>(rows), blockOfRows,
            [&](std::size_t begin, std::size_t end) { CopyRows<Pixels>(image, fitted, target, toSource, begin, end); },
            progress);
    });
    if (!isFinished)
        return CQvError::Cancelled();
    RASTERSTC result = raster;
    result.SavePreviousState();
    result.SetImage(std::move(fitted));
    result.x0 = raster.x0 + extent.minX;
    result.y0 = raster.y0 + extent.minY;
    result.pixelSizeX = rowHeight;
    result.pixelSizeY = columnWidth;
    result.scale = raster.scale * stretch;
    result.fitted = true;
    return result;
}

// A scan that was laid under the map in a wrong scale would lose its lines, or take more memory than there is.
double StretchFor(const AffineMap& map)
{
    constexpr double noticeable = 1.2, mostOfAnyMap = 100;
    // The root of the determinant is the mean change of length. A map that doubles gives 2 and one
    // that halves gives 0.5, while 1.1 is not noticeable and gives 1. A determinant of 0 makes the
    // difference infinite and gives 1 too, and Resample then refuses the map.
    const double stretch = std::sqrt(std::abs(map.Determinant())), difference = std::max(stretch, 1 / stretch);
    return difference > noticeable && difference < mostOfAnyMap ? stretch : 1;
}

} // namespace

Result<RASTERSTC> FitRaster(const RASTERSTC& raster, const QvCommonPointsTransformation& transformation,
                            const ProgressFunction& progress)
{
    // The transformation is linear: three points tell all about it.
    const CQvPoint2 origin{raster.x0, raster.y0};
    constexpr double arm = 1000;
    std::array<CQvPoint2, 3> images;
    for (std::size_t i = 0; i < images.size(); ++i) {
        const auto image = transformation.TransXY({origin.x + (i == 1 ? arm : 0), origin.y + (i == 2 ? arm : 0)});
        if (image.IsError())
            return image.error;
        images[i] = {image.value.x - origin.x, image.value.y - origin.y};
    }
    const auto& [start, north, east] = images;
    // If start is (0, 0) and north is (999.9, 10), the factors of x are 0.9999 for x' and 0.01 for
    // y'.
    const AffineMap map{start.x, (north.x - start.x) / arm, (east.x - start.x) / arm,
                        start.y, (north.y - start.y) / arm, (east.y - start.y) / arm};
    return Resample(raster, map, StretchFor(map), progress);
}

Result<RASTERSTC> RotateRaster(const RASTERSTC& raster, const CQvPoint2& centre, double angle,
                               const ProgressFunction& progress)
{
    // Quarter turns have cosines that are nearly, but not quite, zero.
    const auto exact = [](double value) {
        return std::abs(value - std::round(value)) < 1e-12 ? std::round(value) : value;
    };
    const double c = exact(std::cos(angle));
    const double s = exact(std::sin(angle));
    const double x = centre.x - raster.x0;
    const double y = centre.y - raster.y0;
    // The shift keeps the centre in place: for a quarter turn about a centre 10 up and 20 right of
    // the corner it is (30, 10), and 30 - 20 and 10 + 10 give the centre again.
    return Resample(raster, {x - x * c + y * s, c, -s, y - y * c - x * s, s, c}, 1, progress);
}

} // namespace qv
