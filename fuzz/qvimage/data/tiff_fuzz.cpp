// TIFF files from other programs: the picture, its place, and the writing of a place into them.
#include "qvimage/data/geotiff.h"
#include "qvimage/data/tiffimage.h"

#include <cstdlib>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    std::string bytes(reinterpret_cast<const char*>(data), size);
    const auto image = qv::ReadTiff(bytes);
    if (!image.IsError() && image.value.IsNull())
        std::abort();
    const auto place = qv::ReadGeoTiff(bytes, "file.tif");
    if (place.value.place && !place.IsError() && !place.value.place->IsValid())
        std::abort();
    [[maybe_unused]] const CQvError ignored = qv::PlaceTiff(bytes, 10, {0, 0, 1, 1});
    return 0;
}
