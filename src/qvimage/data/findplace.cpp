/*
 * Looks for the place of a picture on the map in the files beside it and in its own GeoTIFF data.
 * FindPlace tries the kinds one after another through ReadPlace, and the first that yields a place
 * wins. Loader errors are not passed on.
 */
#include "qvimage/data/findplace.h"

#include "qvimage/data/geotiff.h"
#include "qvimage/data/rasterimage.h"

namespace qv {

namespace {

std::optional<FoundPlace> PlaceOf(const TafParameters& taf)
{
    // The insertion point's y comes first, as its axes are swapped against those of the place. A
    // pixel's size is the scale times its size on paper: 1000 at 254 pixels per inch gives 0.1
    // metres.
    const FoundPlace found{{taf.insertion.y, taf.insertion.x, taf.scaleX * MetresInInch / taf.resolutionX,
                            taf.scaleY * MetresInInch / taf.resolutionY},
                           taf};
    return found.place.IsValid() ? std::optional(found) : std::nullopt;
}

} // namespace

std::optional<FoundPlace> ReadPlace(const std::filesystem::path& picture, const RasterSize& size, GeoreferenceFile kind)
{
    const auto found = [](const auto& place) { return place ? std::optional(FoundPlace{*place}) : std::nullopt; };
    switch (kind) {
    case GeoreferenceFile::Pqg: {
        const auto pqg = IMGLoadPQGParameterFile(picture, size);
        return pqg.value ? std::optional(FoundPlace{pqg.value->place}) : std::nullopt;
    }
    case GeoreferenceFile::Tfw:
        return found(IMGLoadTFWParameterFile(picture, size).value);
    case GeoreferenceFile::Taf: {
        const auto taf = IMGLoadTAFParameterFile(picture);
        return taf.value ? PlaceOf(*taf.value) : std::nullopt;
    }
    case GeoreferenceFile::GeoTiff:
        return IsTiffName(picture) ? found(IMGLoadParameterFromGeoTiffFile(picture).value.place) : std::nullopt;
    }
    return {};
}

std::optional<FoundPlace> FindPlace(const std::filesystem::path& picture, const RasterSize& size)
{
    using enum GeoreferenceFile;
    // The order is the ranking: a PQG file hides the others, and GeoTIFF data count last.
    for (const GeoreferenceFile kind : {Pqg, Tfw, Taf, GeoTiff})
        if (const auto found = ReadPlace(picture, size, kind))
            return found;
    return {};
}

} // namespace qv
