#include "gui/shell/filestamp.h"

qv::FileStamp qv::StampOf(const std::filesystem::path& file)
{
    std::error_code noTime, noSize;
    const FileStamp stamp{std::filesystem::last_write_time(file, noTime), std::filesystem::file_size(file, noSize)};
    return noTime || noSize ? FileStamp() : stamp;
}
