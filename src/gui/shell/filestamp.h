// Tells whether another program changed a file meanwhile.
#pragma once

#include <cstdint>
#include <filesystem>

namespace qv {

struct FileStamp
{
    std::filesystem::file_time_type time = {};
    std::uintmax_t size = 0;

    friend bool operator==(const FileStamp&, const FileStamp&) = default;
};

// The same for every file that is not there.
FileStamp StampOf(const std::filesystem::path& file);

} // namespace qv
