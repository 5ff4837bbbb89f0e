#include "qvimage/data/georeference.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvimage/data/georeferencefile.h"

#include <cmath>

namespace fs = std::filesystem;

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

fs::path qv::FindWorldFile(const fs::path& raster)
{
    const fs::path usual = FindBeside(raster, ".tfw");
    std::error_code ignored;
    const std::string extension = raster.extension().string(); // with its dot
    if (fs::is_regular_file(usual, ignored) || extension.size() < 3)
        return usual;
    const std::string initials{'.', extension[1], extension.back(), 'w'};
    for (const std::string& name : {initials, extension + 'w', std::string(".wld")})
        if (fs::path file = FindBeside(raster, name.c_str()); fs::is_regular_file(file, ignored))
            return file;
    return usual;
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
        return fs::is_regular_file(FindWorldFile(raster), ignored);
    case GeoreferenceFile::Taf:
        return fs::is_regular_file(FindBeside(raster, ".taf"), ignored);
    case GeoreferenceFile::Pqg: {
        const auto header = IMGLoadPQGHeader(raster);
        return !header.IsError() && header.value;
    }
    }
    return false;
}
