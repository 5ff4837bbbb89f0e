// A picture file becomes a raster under the map. What lies beside the file tells where.
#pragma once

#include "core/rasters/rasterstc.h"
#include "qvcommon/base/result.h"
#include "qvcommon/ucs/qvucs.h"

#include <filesystem>

namespace qv {

struct LoadedRaster
{
    RASTERSTC raster;
    // How the picture must be turned to lie as its place says.
    int quarterTurns = 0; // clockwise
    bool isMirrored = false;
    // True when the place is known, not assumed.
    bool isPlaced = false;
};

// What a picture is scanned with when its file does not tell.
inline constexpr double UsualResolution = 300; // dots per inch

// `scale` holds unless the file has a place. A place that cannot be used is a warning with its reason, a picture that
// ends too early another.
Result<LoadedRaster> LoadRasterFile(const std::filesystem::path& path, double scale);
Result<RasterImage> LoadRasterImage(const std::filesystem::path& path);

// Gives the picture file `target` the place of the raster: in the file itself when it is a TIFF, and in each file
// beside it that tells the place of the picture that was there before.
CQvError SaveRasterGeoreference(const RASTERSTC& raster, const RasterImage& image, const std::filesystem::path& target,
                                const CQvUcs& ucs);

// Pixels in an inch of paper along X (the height of the picture) and along Y.
double ResolutionX(const RASTERSTC& raster);
double ResolutionY(const RASTERSTC& raster);
// Metres of ground that a pixel covers.
double PixelSize(double scale, double resolution);

} // namespace qv
