// What a report needs for its pictures. The image library supplies it; this library knows no pictures.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>

class CQvImgStamp;

namespace qv {

class ImageTools
{
public:
    virtual ~ImageTools() = default;

    // Whether the file holds a picture that can be stamped.
    virtual bool IsServed(const std::filesystem::path& source) = 0;
    // Writes the picture with the text of the stamp on it, in the format that the target's name tells.
    virtual CQvError Stamp(const std::filesystem::path& source, const std::filesystem::path& target,
                           const CQvImgStamp& stamp) = 0;
    virtual CQvError ConvertToPng(const std::filesystem::path& source, const std::filesystem::path& target) = 0;
};

} // namespace qv
