/*
 * Connects picture files on disk with the coding done in memory. Loading reads the whole file and
 * lets DecodeImage recognise the format by content; the extension matters only to IMGGetFileType
 * and IMGIsImageServed. Failures in reading, decoding, encoding and writing are reported together
 * with the path.
 */
#include "qvimage/codecs/imagefiles.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvimage/imagetext.h"

#include <array>
#include <utility>

namespace fs = std::filesystem;

namespace {

// Kept in lower case, because the extension is lowered before it is compared.
constexpr std::pair<const char16_t*, IMGFileType> extensions[] = {
    {u".bmp", IMGFileType::Bmp},   {u".gif", IMGFileType::Gif}, {u".jpg", IMGFileType::Jpeg},
    {u".jpeg", IMGFileType::Jpeg}, {u".png", IMGFileType::Png}, {u".tif", IMGFileType::Tiff},
    {u".tiff", IMGFileType::Tiff},
};

} // namespace

IMGFileType IMGGetFileType(const fs::path& path, const qv::RasterImage* image)
{
    const QString extension = qv::PathToQt(path.extension()).toLower();
    for (const auto& [text, type] : extensions)
        if (extension == text)
            return type == IMGFileType::Tiff && image && image->Depth() == 1 ? IMGFileType::TiffCcitt4 : type;
    return IMGFileType::None;
}

bool IMGIsImageServed(const fs::path& path)
{
    return IMGGetFileType(path) != IMGFileType::None;
}

qv::Result<qv::RasterImage> IMGLoadImage(const fs::path& path, qv::Transparency transparency)
{
    using namespace qv;
    std::string content;
    if (const CQvError error = ReadWholeFile(path, content); error.IsError())
        return ImageError(imagetext::CannotLoad, path, error.GetExplanation());
    auto image = DecodeImage(content, transparency);
    if (image.IsError())
        return ImageError(imagetext::CannotLoad, path, image.error.GetMessage());
    // The picture is still good to use, so the warning stays a warning and merely gains the path
    // on a line of its own.
    if (image.error.IsWarning())
        image.error = CQvError::Warning(image.error.GetMessage() + "\n" + TextFromPath(path));
    return image;
}

CQvError IMGSaveImage(const fs::path& path, IMGFileType type, const qv::RasterImage& image)
{
    using namespace qv;
    // Relies on None being the lowest number and TiffPlain the highest; a type added behind it
    // would be refused here.
    if (type <= IMGFileType::None || type > IMGFileType::TiffPlain)
        return ImageError(imagetext::NotSupported);
    // Encoding finishes before the file is touched, so a failure here leaves the file at this path
    // as it was.
    const auto content = EncodeImage(type, image);
    if (content.IsError())
        return ImageError(imagetext::CannotSave, path, content.error.GetMessage());
    if (const CQvError error = WriteWholeFile(path, content.value); error.IsError())
        return ImageError(imagetext::CannotSave, path, error.GetExplanation());
    return {};
}
