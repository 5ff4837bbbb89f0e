// The place of a raster inside its TIFF file.
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/georeference.h"

#include <filesystem>
#include <optional>

namespace qv {

struct GeoTiffDescription
{
    RasterSize size;
    std::optional<IMGGeoreference> place; // without tags of a place there is none
};

// By the extension.
bool IsTiffName(const std::filesystem::path& path);

// Gives every page of the file the place.
CQvError PlaceTiff(std::string& content, int rows, const IMGGeoreference& place);
// `path` is named in messages.
Result<GeoTiffDescription> ReadGeoTiff(std::string_view content, const std::filesystem::path& path);

} // namespace qv

// Gives every page of an existing TIFF file the place. The picture itself is not touched.
CQvError IMGSaveGeoTifFile(const std::filesystem::path& path, int rows, const IMGGeoreference& place);

// Fails for other files than TIFF, and for a place that cannot be used.
qv::Result<qv::GeoTiffDescription> IMGLoadParameterFromGeoTiffFile(const std::filesystem::path& path);
