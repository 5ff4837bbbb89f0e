/*
 * Loads picture files as rasters with a place on the ground, and writes such a place back to a
 * picture. A raster starts with the caller's scale and the picture's resolution; a place found
 * beside the picture or in a TIFF replaces this, and a TAF file counts only without one.
 * Throughout, the ground size of a pixel is the scale divided by the dots per metre, so a change
 * to one must be matched in another. X of a raster runs along the height of the picture, which is
 * why X and Y change places between the two.
 */
#include "core/exchange/rasters/rasterfile.h"

#include "core/exchange/rasters/oldformats.h"
#include "core/exchange/rasters/pqrfile.h"
#include "core/rasters/rasterpicture.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/geotiff.h"
#include "qvimage/imagetext.h"

#include <cmath>

namespace fs = std::filesystem;

namespace qv {

namespace {

using OldReader = Result<RasterImage> (*)(std::string_view);

OldReader OldReaderOf(const fs::path& path)
{
    const QString extension = PathToQt(path.extension()).toLower();
    return extension == u".pcx"   ? ReadPcxFile
           : extension == u".rlc" ? ReadRlcFile
           : extension == u".sld" ? ReadSlideFile
                                  : nullptr;
}

void PlaceByScale(RASTERSTC& raster, const RasterImage& image)
{
    // At a scale of 1000, a picture of 200 dots per inch gets pixels of 0.127 m. A resolution of
    // zero means that the picture tells none.
    const auto size = [&](double resolution) {
        return resolution > 0 ? raster.scale / resolution : PixelSize(raster.scale, UsualResolution);
    };
    raster.pixelSizeX = size(image.ResolutionY());
    raster.pixelSizeY = size(image.ResolutionX());
}

// The first that can be used, in the order in which they are trusted; without any, why the first could not.
Result<std::optional<IMGGeoreference>> FindPlace(const fs::path& path, const RasterSize& size)
{
    const auto pqg = IMGLoadPQGParameterFile(path, size);
    if (pqg.value)
        return std::optional(pqg.value->place);
    auto world = IMGLoadTFWParameterFile(path, size);
    if (world.value)
        return world;
    // Without any error here there was simply no place to find, which the caller does not warn
    // about. What the TIFF says counts only when the files beside it gave no error.
    CQvError unusable = pqg.IsError() ? pqg.error : world.error;
    if (IsTiffName(path)) {
        const auto tiff = IMGLoadParameterFromGeoTiffFile(path);
        if (tiff.value.place)
            return tiff.value.place;
        if (!unusable.IsError())
            unusable = tiff.error;
    }
    return {std::nullopt, std::move(unusable)};
}

void TakeTaf(LoadedRaster& loaded, const TafParameters& taf, bool hasResolution)
{
    RASTERSTC& raster = loaded.raster;
    loaded.isMirrored = taf.isMirrored;
    loaded.quarterTurns = taf.quarterTurns;
    if (!taf.insertion.IsNull()) {
        raster.x0 = taf.insertion.x;
        raster.y0 = taf.insertion.y;
        loaded.isPlaced = true;
    }
    // Written with a negation so that NaN ends here as well.
    if (!(taf.scaleX > 0) || !(taf.scaleY > 0))
        return;
    // Takes the assumed scale out and puts the one of the file in: from 1000 to 500 the pixels
    // become half as large.
    raster.pixelSizeX *= taf.scaleY / raster.scale;
    raster.pixelSizeY *= taf.scaleX / raster.scale;
    if (!hasResolution && IsSet(taf.resolutionX) && IsSet(taf.resolutionY) && taf.resolutionX > 0 &&
        taf.resolutionY > 0) {
        // The sizes were made with UsualResolution, which is now replaced too: 600 dots instead of
        // 300 halve them.
        raster.pixelSizeX *= UsualResolution / taf.resolutionY;
        raster.pixelSizeY *= UsualResolution / taf.resolutionX;
    }
    // Comes last, as the sizes above are divided by the old scale.
    raster.scale = taf.scaleY;
}

} // namespace

double PixelSize(double scale, double resolution)
{
    return scale * MetresInInch / resolution;
}

double ResolutionX(const RASTERSTC& raster)
{
    // PixelSize the other way round: a scale of 1000 and pixels of 0.127 m give 200.
    return raster.scale / raster.pixelSizeX * MetresInInch;
}

double ResolutionY(const RASTERSTC& raster)
{
    return raster.scale / raster.pixelSizeY * MetresInInch;
}

Result<RasterImage> LoadRasterImage(const fs::path& path)
{
    const OldReader read = OldReaderOf(path);
    if (!read)
        return IMGLoadImage(path);
    // The old readers see only bytes, so the file is read here and its path is added to their
    // errors.
    std::string content;
    if (const CQvError error = ReadWholeFile(path, content); error.IsError())
        return ImageError(imagetext::CannotLoad, path, error.GetMessage());
    auto image = read(content);
    return image.IsError() ? ImageError(imagetext::CannotLoad, path, image.error.GetMessage()) : std::move(image);
}

Result<LoadedRaster> LoadRasterFile(const fs::path& path, double scale)
{
    LoadedRaster loaded;
    // Such a file brings its own scale and place, so `scale` is not used.
    if (PathToQt(path.extension()).toLower() == u".pqr") {
        auto fitted = ReadPqrFile(path);
        if (fitted.IsError())
            return fitted.error;
        loaded.raster = std::move(fitted.value);
        loaded.isPlaced = true;
        return loaded;
    }
    auto image = LoadRasterImage(path);
    if (image.IsError())
        return image.error;
    RASTERSTC& raster = loaded.raster;
    raster.name = TextFromPath(path);
    raster.scale = scale;
    PlaceByScale(raster, image.value);

    const auto place = FindPlace(path, {image.value.Height(), image.value.Width()});
    if (place.value) {
        // The resolution of the picture is right, so that its scale follows from the size of a pixel on the ground.
        raster.scale *= place.value->pixelHeight / raster.pixelSizeX;
        PlaceRaster(raster, *place.value);
        loaded.isPlaced = true;
    } else if (const auto taf = IMGLoadTAFParameterFile(path); taf.value) {
        TakeTaf(loaded, *taf.value, image.value.ResolutionX() > 0);
    }
    // A picture that was read can still carry a warning, which goes on to the caller.
    CQvError warning = image.error;
    if (place.IsError() && !loaded.isPlaced)
        warning.Merge(CQvError::Warning(place.error.GetMessage(), place.error.GetExplanation()));
    // The picture is given away last, since its size and resolution are needed above.
    raster.SetImage(std::move(image.value));
    return {std::move(loaded), std::move(warning)};
}

CQvError SaveRasterGeoreference(const RASTERSTC& raster, const RasterImage& image, const fs::path& target,
                                const CQvUcs& ucs)
{
    const IMGGeoreference place = GeoreferenceOf(raster);
    const RasterSize size{image.Height(), image.Width()};
    // A picture in another format keeps no place inside.
    if (IsTiffName(target))
        if (CQvError error = IMGSaveGeoTifFile(target, size.rows, place); error.IsError())
            return error.SetErrFileAndLine();
    if (CQvError error = IMGUpdateTFWParameterFile(target, size.rows, place); error.IsError())
        return error.SetErrFileAndLine();
    // Only a file that is there and can be read is written anew, with its old contents handed on.
    if (const auto old = IMGLoadPQGHeader(target); old.value)
        if (CQvError error = IMGSavePQGParameterFile(target, ucs, size, place, old.value); error.IsError())
            return error.SetErrFileAndLine();
    if (!HasGeoreferenceFile(target, GeoreferenceFile::Taf))
        return {};
    // Readers find the size of a pixel by the picture's own resolution.
    const auto inches = [](double ofPicture, double ofRaster) {
        // Rounding undoes the loss from whole dots per metre: 11811 of them are 299.9994 per inch
        // and become 300.
        return std::round((ofPicture > 0 ? ofPicture * MetresInInch : ofRaster) * 100) / 100;
    };
    // The scale below is worked out from this rounded value, so that both together still give the
    // pixel size of the raster.
    const double resolutionY = inches(image.ResolutionX(), ResolutionY(raster));
    return IMGUpdateTAFParameterFile(target,
                                     {{raster.x0, raster.y0},
                                      resolutionY,
                                      inches(image.ResolutionY(), ResolutionX(raster)),
                                      resolutionY / MetresInInch * raster.pixelSizeY},
                                     size)
        .SetErrFileAndLine();
}

} // namespace qv
