/*
 * Finds the small files beside a raster and answers whether a given kind of them is there. World
 * files are sought under several extensions, and the list of those found decides the answer for
 * that kind. The other kinds are settled by a look for one file or by a reader that must succeed.
 */
#include "qvimage/data/georeference.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"
#include "qvimage/data/georeferencefile.h"
#include "qvimage/data/geotiff.h"

#include <algorithm>
#include <cmath>

namespace fs = std::filesystem;

// A NaN fails each comparison, so a place with a NaN in it is refused without a test of its own.
bool IMGGeoreference::IsValid() const
{
    constexpr double farthest = 1e8;
    const auto isPixel = [](double size) { return std::isfinite(size) && size > 0 && size < farthest; };
    return std::abs(left) < farthest && std::abs(bottom) < farthest && isPixel(pixelWidth) && isPixel(pixelHeight);
}

fs::path qv::FindBeside(const fs::path& raster, const char* extension)
{
    return FindWithoutCase(fs::path(raster).replace_extension(extension));
}

std::string qv::WorldFileExtension(const fs::path& raster)
{
    // ".png" gives ".pgw" and ".tiff" gives ".tfw": first letter, last letter, 'w'.
    const std::string extension = ToLower(raster.extension().string()); // with its dot
    return extension.size() < 3 ? ".tfw" : std::string{'.', extension[1], extension.back(), 'w'};
}

std::vector<fs::path> qv::FindWorldFiles(const fs::path& raster)
{
    std::vector<fs::path> files;
    std::error_code ignored;
    // For "map.tif" the first two names are equal, hence the search for duplicates before a file
    // is added.
    for (const std::string& name :
         {std::string(".tfw"), WorldFileExtension(raster), raster.extension().string() + 'w', std::string(".wld")})
        if (fs::path file = FindBeside(raster, name.c_str());
            fs::is_regular_file(file, ignored) && std::ranges::find(files, file) == files.end())
            files.push_back(std::move(file));
    return files;
}

CQvError qv::UnusableGeoreference(const fs::path& file, std::string_view reason, std::source_location where)
{
    return CQvError(Format("Nie można użyć położenia rastra z pliku:\n%s"_pl, TextFromPath(file)), reason)
        .SetErrFileAndLine(where);
}

bool qv::HasGeoreferenceFile(const fs::path& raster, GeoreferenceFile kind)
{
    std::error_code ignored;
    switch (kind) {
    case GeoreferenceFile::Tfw:
        return !FindWorldFiles(raster).empty();
    case GeoreferenceFile::Taf:
        return fs::is_regular_file(FindBeside(raster, ".taf"), ignored);
    // An unreadable or incomplete head counts as no file; the corners are not looked at.
    case GeoreferenceFile::Pqg: {
        const auto header = IMGLoadPQGHeader(raster);
        return !header.IsError() && header.value;
    }
    case GeoreferenceFile::GeoTiff:
        return IsTiffName(raster) && IMGLoadParameterFromGeoTiffFile(raster).value.place;
    }
    return false;
}
