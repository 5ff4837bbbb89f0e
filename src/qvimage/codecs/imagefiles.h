// Picture files of every kind that the program reads and writes.
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/rasterimage.h"

#include <filesystem>
#include <string>
#include <string_view>

// The numbers are those that users of the library know.
enum class IMGFileType
{
    None = 0,
    Bmp = 1,
    Gif = 2,
    Jpeg = 3,
    Png = 4,
    Tiff = 5,
    TiffCcitt3 = 6,
    TiffCcitt4 = 7,
    TiffLzw = 8,
    TiffRle = 9,
    TiffPlain = 10
};

// By the extension; a TIFF file of a picture with two colours is packed as fax.
IMGFileType IMGGetFileType(const std::filesystem::path& path, const qv::RasterImage* image = nullptr);
// By the extension as well.
bool IMGIsImageServed(const std::filesystem::path& path);

qv::Result<qv::RasterImage> IMGLoadImage(const std::filesystem::path& path,
                                         qv::Transparency transparency = qv::Transparency::OnPaper);
// The old file stays when the new one cannot be written. Nothing of a place is written into it.
CQvError IMGSaveImage(const std::filesystem::path& path, IMGFileType type, const qv::RasterImage& image);

namespace qv {

// Fails with the reason alone. Of a file that ends too early comes what is there, with a warning.
Result<RasterImage> DecodeImage(std::string_view bytes, Transparency transparency = Transparency::OnPaper);
Result<std::string> EncodeImage(IMGFileType type, const RasterImage& image);

} // namespace qv
