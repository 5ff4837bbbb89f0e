/*
 * Keeps the earlier states of a raster and converts its place, where X goes with the rows and Y
 * with the columns, to and from a georeference.
 */
#include "core/rasters/rasterstc.h"

#include "core/rasters/rasterpicture.h"
#include "qvcommon/files/paths.h"
#include "qvimage/data/geotiff.h"

namespace {

constexpr int mostStates = 3;

std::shared_ptr<const RASTERSTC> WithFewerStates(const RASTERSTC& raster, int states)
{
    auto copy = std::make_shared<RASTERSTC>(raster);
    // Counting down from 3, the copy keeps its previous state and the one before that, and the
    // chain ends there. Earlier states are const and shared, so they are copied to be shortened.
    copy->previous = raster.previous && states > 1 ? WithFewerStates(*raster.previous, states - 1) : nullptr;
    return copy;
}

} // namespace

void RASTERSTC::SavePreviousState()
{
    if (picture)
        previous = WithFewerStates(*this, mostStates);
}

void RASTERSTC::SetImage(qv::RasterImage image)
{
    picture = std::make_shared<qv::RasterPicture>(std::move(image));
}

IMGGeoreference qv::GeoreferenceOf(const RASTERSTC& raster)
{
    // Left comes from y0 and bottom from x0; PlaceRaster must undo the same swap.
    return {raster.y0, raster.x0, raster.pixelSizeY, raster.pixelSizeX};
}

void qv::PlaceRaster(RASTERSTC& raster, const IMGGeoreference& place)
{
    raster.y0 = place.left;
    raster.x0 = place.bottom;
    raster.pixelSizeY = place.pixelWidth;
    raster.pixelSizeX = place.pixelHeight;
}

CQvRect qv::RasterExtent(const RASTERSTC& raster, const RasterImage& image)
{
    return {raster.x0, raster.y0, raster.x0 + image.Height() * raster.pixelSizeX,
            raster.y0 + image.Width() * raster.pixelSizeY};
}

bool qv::IsTiffRaster(const RASTERSTC& raster)
{
    return IsTiffName(PathFromText(raster.name));
}
