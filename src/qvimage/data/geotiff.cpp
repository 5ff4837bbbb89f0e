/*
 * Writes the place of a raster into the tags of a TIFF and reads it back. The work is done on the
 * file's content in memory: a save reads the whole file, changes the directory of each page and
 * writes the content back only when that succeeded. A read takes the scale with a tie point, or
 * else a matrix, and turns either into the lower left corner and the pixel size. Turned rasters
 * and senseless numbers end in an error, missing tags in a description without a place.
 */
#include "qvimage/data/geotiff.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/data/georeferencefile.h"
#include "qvimage/data/tifffile.h"
#include "qvimage/imagetext.h"

#include <array>
#include <cmath>
#include <geo_normalize.h>
#include <geotiff.h>
#include <geotiffio.h>
#include <memory>
#include <tiffio.h>
#include <xtiffio.h>

namespace fs = std::filesystem;

namespace {

using GeoKeys = std::unique_ptr<GTIF, void (*)(GTIF*)>;

GeoKeys KeysOf(TIFF* tiff)
{
    return {GTIFNew(tiff), GTIFFree};
}

// The tags of the directory that is open now.
bool SetPlace(TIFF* tiff, int rows, const IMGGeoreference& place)
{
    // The tie point is the centre of the upper left pixel, half a pixel below the top edge. With
    // 100 rows, bottom 1000 and pixels 2 high, the edge is at 1200 and the tie at 1199.
    const double top = place.bottom + (rows - 0.5) * place.pixelHeight;
    const std::array<double, 6> tie = {0.5, 0.5, 0, place.left + place.pixelWidth / 2, top, 0};
    const std::array<double, 3> scale = {place.pixelWidth, place.pixelHeight, 0};
    const GeoKeys keys = KeysOf(tiff);
    if (!keys)
        return false;
    TIFFUnsetField(tiff, TIFFTAG_GEOTRANSMATRIX); // would contradict
    // These tags take their count through variable arguments, so it must be an int and not a
    // size_t.
    return TIFFSetField(tiff, TIFFTAG_GEOTIEPOINTS, int(tie.size()), tie.data()) != 0 &&
           TIFFSetField(tiff, TIFFTAG_GEOPIXELSCALE, int(scale.size()), scale.data()) != 0 &&
           GTIFKeySet(keys.get(), GTRasterTypeGeoKey, TYPE_SHORT, 1, RasterPixelIsArea) != 0 &&
           GTIFKeySet(keys.get(), GTCitationGeoKey, TYPE_ASCII, 0, "unnamed") != 0 &&
           GTIFKeySet(keys.get(), GeogAngularUnitsGeoKey, TYPE_SHORT, 1, Angular_Degree) != 0 &&
           GTIFKeySet(keys.get(), ProjLinearUnitsGeoKey, TYPE_SHORT, 1, Linear_Meter) != 0 &&
           GTIFWriteKeys(keys.get()) != 0;
}

// SetPlace changes only the directory in memory; TIFFRewriteDirectory must follow before the next
// page is opened, or the change is lost.
bool PlacePages(TIFF* tiff, int rows, const IMGGeoreference& place)
{
    const tdir_t pages = TIFFNumberOfDirectories(tiff);
    for (tdir_t page = 0; page < pages; ++page)
        if (!TIFFSetDirectory(tiff, page) || !SetPlace(tiff, rows, place) || !TIFFRewriteDirectory(tiff))
            return false;
    return pages > 0;
}

// The numbers belong to the open TIFF: the span must not be used after the file is closed or
// another directory is set. Empty when the tag is absent.
std::span<const double> Numbers(TIFF* tiff, std::uint32_t tag)
{
    std::uint16_t count = 0;
    double* numbers = nullptr;
    return TIFFGetField(tiff, tag, &count, &numbers) ? std::span<const double>(numbers, count)
                                                     : std::span<const double>();
}

// How far the named point of a pixel lies from its upper left corner.
double PointInPixel(TIFF* tiff)
{
    const GeoKeys keys = KeysOf(tiff);
    // Stays in force when the file does not have the key.
    unsigned short rasterType = RasterPixelIsArea;
    if (keys)
        GTIFKeyGetSHORT(keys.get(), GTRasterTypeGeoKey, &rasterType, 0, 1);
    return rasterType == RasterPixelIsPoint ? 0.5 : 0;
}

// Views of numbers that the TIFF owns. IsEmpty() must be asked first, as the other methods index
// the spans without checking their sizes.
struct GeoTiffTags
{
    std::span<const double> scale;
    std::span<const double> ties;
    std::span<const double> matrix;

    bool IsEmpty() const { return matrix.size() != 16 && (scale.size() < 2 || ties.size() < 6); }
    // By half a pixel or more at the corners: programs leave tiny numbers where none should be.
    bool HasTurnedMatrix(const qv::RasterSize& size) const
    {
        // The shift over the whole picture, in pixels: 0.0001 a row over 5000 rows with pixels of
        // 0.5 makes 1, so the raster counts as turned. The comparisons are negated as a group so
        // that a NaN, as from 0 / 0, counts as turned too. The last one demands that y falls as
        // the rows go down.
        return scale.size() < 2 && !(std::abs(matrix[1] * size.rows / matrix[0]) < 0.5 &&
                                     std::abs(matrix[4] * size.columns / matrix[5]) < 0.5 && matrix[5] < 0);
    }

    // Goes from the tie point back to the upper left corner, then down by all rows. For a tie at
    // row 0.5 with y 1199, height 2 and 100 rows: top is 1199 + 0.5 * 2 = 1200 and bottom 1200 -
    // 200 = 1000, which undoes SetPlace().
    IMGGeoreference Place(int rows, double pointInPixel) const
    {
        const bool hasScale = scale.size() >= 2;
        const double width = hasScale ? scale[0] : matrix[0];
        const double height = hasScale ? scale[1] : -matrix[5];
        const double column = (hasScale ? ties[0] : 0) + pointInPixel;
        const double row = (hasScale ? ties[1] : 0) + pointInPixel;
        const double top = (hasScale ? ties[4] : matrix[7]) + row * height;
        return {(hasScale ? ties[3] : matrix[3]) - column * width, top - rows * height, width, height};
    }
};

} // namespace

bool qv::IsTiffName(const fs::path& path)
{
    const QString extension = PathToQt(path.extension()).toLower();
    return extension == u".tif" || extension == u".tiff";
}

CQvError qv::PlaceTiff(std::string& content, int rows, const IMGGeoreference& place)
{
    TiffFile file = TiffFile::Change(content);
    const bool isPlaced = file.IsOpen() && PlacePages(file.Get(), rows, place);
    // Close() stands first so that it runs even when placing failed; its own failure is reported
    // as well.
    if (!file.Close() || !isPlaced)
        return CQvError("Nie można zapisać położenia rastra w pliku TIFF."_pl, file.Problem()).SetErrFileAndLine();
    return {};
}

CQvError IMGSaveGeoTifFile(const fs::path& path, int rows, const IMGGeoreference& place)
{
    std::string content;
    CQvError error = qv::ReadWholeFile(path, content);
    // Nothing is written unless all pages got their place, so a failure up to here leaves the file
    // as it was.
    if (!error.IsError())
        error = qv::PlaceTiff(content, rows, place);
    if (!error.IsError())
        error = qv::WriteWholeFile(path, content);
    return error.IsError() ? qv::ImageError(qv::imagetext::CannotSave, path, error.GetMessage()) : CQvError();
}

qv::Result<qv::GeoTiffDescription> IMGLoadParameterFromGeoTiffFile(const fs::path& path)
{
    std::string content;
    if (!qv::IsTiffName(path))
        return qv::ImageError(qv::imagetext::NotSupported);
    if (const CQvError error = qv::ReadWholeFile(path, content); error.IsError())
        return qv::ImageError(qv::imagetext::CannotLoad, path, error.GetMessage());
    return qv::ReadGeoTiff(content, path);
}

qv::Result<qv::GeoTiffDescription> qv::ReadGeoTiff(std::string_view content, const fs::path& path)
{
    const TiffFile file = TiffFile::Read(content);
    if (!file.IsOpen())
        return ImageError(imagetext::CannotLoad, path, file.Problem());
    TIFF* tiff = file.Get();
    GeoTiffDescription description;
    // Filled before the tags are looked at, so that a picture without a place still tells its
    // size.
    description.size = {static_cast<int>(file.Number(TIFFTAG_IMAGELENGTH)),
                        static_cast<int>(file.Number(TIFFTAG_IMAGEWIDTH))};
    const GeoTiffTags tags{Numbers(tiff, TIFFTAG_GEOPIXELSCALE), Numbers(tiff, TIFFTAG_GEOTIEPOINTS),
                           Numbers(tiff, TIFFTAG_GEOTRANSMATRIX)};
    if (tags.IsEmpty())
        return description;
    // Must come before Place(), which ignores the turning terms of the matrix.
    if (tags.HasTurnedMatrix(description.size))
        return UnusableGeoreference(path, "Raster jest obrócony. Należy go wpasować według punktów łącznych."_pl);
    description.place = tags.Place(description.size.rows, PointInPixel(tiff));
    if (!description.place->IsValid())
        return UnusableGeoreference(path, "Plik zawiera błędne liczby."_pl);
    return description;
}
