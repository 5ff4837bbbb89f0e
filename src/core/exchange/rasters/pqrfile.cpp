/*
 * Keeps a single raster in a file of its own, as the same record that a job file holds, and leaves
 * the layout to ReadRasters and PackRasters.
 */
#include "core/exchange/rasters/pqrfile.h"

#include "core/exchange/pqf/rasterrecord.h"
#include "core/rasters/rasterpicture.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/data/georeference.h"

namespace qv {

Result<RASTERSTC> ReadPqrFile(const std::filesystem::path& path)
{
    std::string content;
    if (CQvError error = ReadWholeFile(path, content); error.IsError())
        return error.SetErrFileAndLine();
    ByteReader bytes(content);
    auto rasters = ReadRasters(bytes, 1);
    if (rasters.IsError())
        return rasters.error;
    RASTERSTC& raster = rasters.value.front();
    if (!GeoreferenceOf(raster).IsValid())
        return CQvError("Plik zawiera błędne położenie rastra."_pl).SetErrFileAndLine();
    // Unpacks the picture now, so that a damaged one fails here and not at some later use. A
    // record without a picture passes, though WritePqrFile refuses to write one.
    if (raster.picture)
        if (const auto image = raster.picture->GetImage(); image.IsError())
            return image.error;
    return std::move(raster);
}

CQvError WritePqrFile(const std::filesystem::path& path, const RASTERSTC& raster)
{
    if (!raster.picture)
        return CQvError("Raster nie ma obrazu."_pl).SetErrFileAndLine();
    const auto content = PackRasters({raster});
    if (content.IsError())
        return content.error;
    return WriteWholeFile(path, content.value).SetErrFileAndLine();
}

} // namespace qv
