#include "qvimage/data/findplace.h"

#include "qvimage/data/geotiff.h"
#include "qvimage/data/rasterimage.h"

std::optional<qv::FoundPlace> qv::FindPlace(const std::filesystem::path& picture, const RasterSize& size)
{
    if (const auto pqg = IMGLoadPQGParameterFile(picture, size); pqg.value)
        return FoundPlace{pqg.value->place};
    if (const auto world = IMGLoadTFWParameterFile(picture, size); world.value)
        return FoundPlace{*world.value};
    if (const auto taf = IMGLoadTAFParameterFile(picture); taf.value) {
        const TafParameters& given = *taf.value;
        const FoundPlace found{{given.insertion.y, given.insertion.x, given.scaleX * MetresInInch / given.resolutionX,
                                given.scaleY * MetresInInch / given.resolutionY},
                               given};
        if (found.place.IsValid())
            return found;
    }
    if (IsTiffName(picture))
        if (const auto tiff = IMGLoadParameterFromGeoTiffFile(picture); tiff.value.place)
            return FoundPlace{*tiff.value.place};
    return {};
}
