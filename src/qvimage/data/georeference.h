// Where a raster lies, and the small files beside it that tell so: the world file (.tfw), the description of cadastral
// rasters (.pqg) and the drawing parameters of another program (.taf).
//
// A reader answers nothing when there is no such file, and an error when the file cannot be used.
#pragma once

#include "qvcommon/base/result.h"
#include "qvcommon/ucs/qvucs.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// x runs along the rows of the picture, y up across them, in metres.
struct IMGGeoreference
{
    double left = 0;
    double bottom = 0;
    double pixelWidth = 1;
    double pixelHeight = 1;

    // A place on earth and pixels of a sensible size.
    bool IsValid() const;
    friend bool operator==(const IMGGeoreference&, const IMGGeoreference&) = default;
};

namespace qv {

struct RasterSize
{
    int rows = 0;
    int columns = 0;
};

// The most trusted first.
enum class GeoreferenceFile
{
    Pqg = 1,
    Tfw,
    Taf,
    GeoTiff // the tags of the picture itself
};

bool HasGeoreferenceFile(const std::filesystem::path& raster, GeoreferenceFile kind);

// The names in the head of a .pqg file.
struct PqgHeader
{
    std::string fileName;
    std::string systemName;
    std::string rasterName;
    std::string description;
};

struct PqgDescription
{
    PqgHeader header;
    IMGGeoreference place;
};

struct TafParameters
{
    int colour = 256;
    bool isMirrored = false; // top to bottom, before it is turned
    int quarterTurns = 0;    // clockwise
    CQvPoint2 insertion;     // the lower left corner
    double scaleX = 1;
    double scaleY = 1;
    double resolutionX = NotSet; // dots per inch
    double resolutionY = NotSet;
};

struct TafPlace
{
    CQvPoint2 insertion;
    double resolutionX = 0;
    double resolutionY = 0;
    double scale = 0;
};

// What such a file names a coordinate system; empty for those that have no name there.
std::string_view PqgSystemName(const CQvUcs& ucs);

} // namespace qv

qv::Result<std::optional<IMGGeoreference>> IMGLoadTFWParameterFile(const std::filesystem::path& raster,
                                                                   const qv::RasterSize& size);
// Under both names: ours, and the one that other programs look for beside such a picture.
CQvError IMGSaveTFWParameterFile(const std::filesystem::path& raster, int rows, const IMGGeoreference& place);
// Changes existing files only.
CQvError IMGUpdateTFWParameterFile(const std::filesystem::path& raster, int rows, const IMGGeoreference& place);

qv::Result<std::optional<qv::PqgHeader>> IMGLoadPQGHeader(const std::filesystem::path& raster);
qv::Result<std::optional<qv::PqgDescription>> IMGLoadPQGParameterFile(const std::filesystem::path& raster,
                                                                      const qv::RasterSize& size);
// The system's name is written for the header, which replaces the old one. Without a header the names in the existing
// file stay, and there must be one.
CQvError IMGSavePQGParameterFile(const std::filesystem::path& raster, const CQvUcs& ucs, const qv::RasterSize& size,
                                 const IMGGeoreference& place, const std::optional<qv::PqgHeader>& header = {});

qv::Result<std::optional<qv::TafParameters>> IMGLoadTAFParameterFile(const std::filesystem::path& raster);
// Changes an existing file only.
CQvError IMGUpdateTAFParameterFile(const std::filesystem::path& raster, const qv::TafPlace& place,
                                   const qv::RasterSize& size);
