// A raster placed under the map of a job.
#pragma once

#include "qvcommon/geometry/qvrect.h"

#include <cstdint>
#include <memory>
#include <string>

struct IMGGeoreference;

namespace qv {
class RasterImage;
class RasterPicture;
} // namespace qv

struct RASTERSTC
{
    static constexpr std::int32_t Opaque = -1;

    std::string name;      // the path of the picture it was made from, or what the user typed
    double x0 = 0;         // of the lower edge
    double y0 = 0;         // of the left edge
    double pixelSizeX = 1; // metres of ground from row to row
    double pixelSizeY = 1;
    double scale = 0; // of the map for which the resolution of the picture counts
    bool shown = true;
    bool fitted = false;                    // its place and its pixels were computed and are no longer typed
    std::int32_t transparentColor = Opaque; // 0x00BBGGRR
    std::shared_ptr<const qv::RasterPicture> picture;

    // As it was before the last change of its picture.
    std::shared_ptr<const RASTERSTC> previous;

    // To be called before the picture changes. Three states are kept.
    void SavePreviousState();
    void SetImage(qv::RasterImage image);
};

namespace qv {

IMGGeoreference GeoreferenceOf(const RASTERSTC& raster);
void PlaceRaster(RASTERSTC& raster, const IMGGeoreference& place);
CQvRect RasterExtent(const RASTERSTC& raster, const RasterImage& image);
// By the extension of its name.
bool IsTiffRaster(const RASTERSTC& raster);

} // namespace qv
