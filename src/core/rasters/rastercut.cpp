/*
 * Cuts a raster to a rectangle or an area, or empties an area in it, and returns a new RASTERSTC
 * while the given one stays as it was. X runs with the rows from the lower edge, Y with the
 * columns from the left. The cut by area first cuts by rectangle, then empties what lies outside
 * the area. A result keeps its former state in `previous`.
 */
#include "core/rasters/rastercut.h"

#include "core/rasters/rasterpicture.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/data/copypixels.h"
#include "qvimage/data/editing.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// Pictures count from the left and upwards.
QvPoints3 AlongPicture(std::span<const CQvPoint2> area)
{
    QvPoints3 points;
    for (const CQvPoint2& point : area)
        points.emplace_back(point.y, point.x);
    return points;
}

struct PixelRange
{
    int first;
    int count;
};

// A last pixel that the edge only touches comes along.
PixelRange Covered(double min, double max, double start, double size, int available)
{
    // With start 0, size 1 and edges at 2 and 5, first is 2 and count is ceil(3.5) = 4, so pixel 5
    // comes along unless the raster ends before it.
    const int first = std::clamp(static_cast<int>((min - start) / size), 0, available - 1);
    const int count = static_cast<int>(std::ceil((max - min) / size + 0.5));
    return {first, std::min(count, available - first)};
}

RASTERSTC Changed(const RASTERSTC& raster, RasterImage image)
{
    RASTERSTC result = raster;
    // SavePreviousState copies the picture held now, so it must run before SetImage replaces it.
    result.SavePreviousState();
    result.SetImage(std::move(image));
    return result;
}

} // namespace

Result<RASTERSTC> CutRaster(const RASTERSTC& raster, const CQvRect& rectangle)
{
    const auto [image, damaged] = raster.picture->GetImage();
    if (damaged.IsError())
        return damaged;
    const CQvRect whole = RasterExtent(raster, image);
    const CQvRect part{std::max(rectangle.minX, whole.minX), std::max(rectangle.minY, whole.minY),
                       std::min(rectangle.maxX, whole.maxX), std::min(rectangle.maxY, whole.maxY)};
    if (!(part.minX < part.maxX) || !(part.minY < part.maxY))
        return CQvError("Wskazany obszar leży poza rastrem."_pl).SetErrFileAndLine();
    const PixelRange rows = Covered(part.minX, part.maxX, raster.x0, raster.pixelSizeX, image.Height());
    const PixelRange columns = Covered(part.minY, part.maxY, raster.y0, raster.pixelSizeY, image.Width());
    // Rows were counted from the bottom, the clone counts from the top: of 100 rows, first 10 and
    // count 20 give top 70.
    const int top = image.Height() - rows.first - rows.count;
    RASTERSTC result = Changed(raster, IMGCloneR(image, columns.first, top, columns.count, rows.count));
    result.x0 += rows.first * raster.pixelSizeX;
    result.y0 += columns.first * raster.pixelSizeY;
    return result;
}

Result<RASTERSTC> CutRaster(const RASTERSTC& raster, std::span<const CQvPoint2> area)
{
    CQvRect extent;
    for (const CQvPoint2& point : area)
        extent.Include(point);
    auto cut = CutRaster(raster, extent);
    if (cut.IsError())
        return cut;
    // The cut has already saved the former state. Saving again before SetImage would leave the
    // bare rectangle as a state of its own.
    RasterImage image = cut.value.picture->GetImage().value;
    IMGEmptyInOrOutRegionEx(image, GeoreferenceOf(cut.value), AlongPicture(area), Region::Outside);
    cut.value.SetImage(std::move(image));
    return cut;
}

Result<RASTERSTC> EraseArea(const RASTERSTC& raster, std::span<const CQvPoint2> area)
{
    auto [image, damaged] = raster.picture->GetImage();
    if (damaged.IsError())
        return damaged;
    IMGEmptyInOrOutRegionEx(image, GeoreferenceOf(raster), AlongPicture(area), Region::Inside);
    return Changed(raster, std::move(image));
}

} // namespace qv
