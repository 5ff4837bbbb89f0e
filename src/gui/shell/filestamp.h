// Tells whether another program changed a file meanwhile.
#pragma once

#include <cstdint>
#include <filesystem>

namespace qv {

struct FileStamp
{
    std::int64_t time = 0; // milliseconds since 1970
    std::uint64_t size = 0;

    friend bool operator==(const FileStamp&, const FileStamp&) = default;
};

// The same for every file that is not there.
FileStamp StampOf(const std::filesystem::path& file);

} // namespace qv
