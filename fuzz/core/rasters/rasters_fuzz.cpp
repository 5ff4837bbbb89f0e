// Pictures of older programs, fitted rasters and the small files beside rasters. The first byte chooses the reader.
#include "core/exchange/pqf/rasterrecord.h"
#include "core/exchange/rasters/oldformats.h"
#include "core/rasters/rasterpicture.h"
#include "core/transformation/tiepoints.h"
#include "qvcommon/files/safefile.h"
#include "qvimage/data/georeference.h"

#include <cstdlib>
#include <unistd.h>

namespace {

// The process number keeps fuzzers running side by side from overwriting each other's files.
const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("rasters" + std::to_string(getpid()));

// A reader may refuse its input, but one that reports success must deliver a picture.
void Check(const qv::Result<qv::RasterImage>& image)
{
    if (!image.IsError() && image.value.IsNull())
        std::abort();
}

void ReadFitted(std::string_view bytes)
{
    qv::ByteReader records(bytes);
    for (const RASTERSTC& raster : qv::ReadRasters(records, 2).value)
        if (raster.picture)
            Check(raster.picture->GetImage());
}

// Writes the bytes under the given name but hands over the path of raster.tif, which is not
// created here. The readers have to find the small file from the name of the raster.
template <typename Read>
void ReadBeside(const char* name, std::string_view bytes, Read read)
{
    std::filesystem::create_directories(folder);
    // A failed write must stop the run, or the reader would see the file of an earlier input.
    if (qv::WriteWholeFile(folder / name, bytes).IsError())
        std::abort();
    read(folder / "raster.tif");
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    if (size == 0)
        return 0;
    const std::string_view bytes(reinterpret_cast<const char*>(data + 1), size - 1);
    constexpr qv::RasterSize raster{30, 40};
    // Remainders 0 to 6 have their own case, and 7 goes to the tie points.
    switch (data[0] % 8) {
    case 0:
        Check(qv::ReadPcxFile(bytes));
        break;
    case 1:
        Check(qv::ReadRlcFile(bytes));
        break;
    case 2:
        Check(qv::ReadSlideFile(bytes));
        break;
    case 3:
        ReadFitted(bytes);
        break;
    case 4:
        ReadBeside("raster.tfw", bytes, [&](const auto& path) {
            const auto place = IMGLoadTFWParameterFile(path, raster);
            // A missing place is accepted, but one that is returned must be valid. The description
            // below follows the same rule.
            if (place.value && !place.value->IsValid())
                std::abort();
        });
        break;
    case 5:
        ReadBeside("raster.pqg", bytes, [&](const auto& path) {
            const auto description = IMGLoadPQGParameterFile(path, raster);
            if (description.value && !description.value->place.IsValid())
                std::abort();
        });
        break;
    case 6:
        ReadBeside("raster.taf", bytes, [](const auto& path) { (void)IMGLoadTAFParameterFile(path).IsError(); });
        break;
    default:
        (void)qv::ReadTiePoints(bytes);
    }
    return 0;
}
