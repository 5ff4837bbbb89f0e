// Reads a file of any size, in blocks or as a whole.
#pragma once

#include "qvcommon/base/qverror.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string_view>

namespace qv {

CQvError ReadInBlocks(const std::filesystem::path& path, const std::function<void(std::string_view)>& take);

// A large file in memory, read by all processors.
class FileBytes
{
public:
    FileBytes() = default;
    FileBytes(FileBytes&&) = default;
    FileBytes& operator=(FileBytes&&) = default;
    ~FileBytes(); // the memory of a county's file takes its time to go, and nobody waits for that

    CQvError Read(const std::filesystem::path& path, std::uint64_t sizeLimit = std::uint64_t(4) << 30);
    std::string_view View() const { return {bytes_.get(), size_}; }

private:
    std::unique_ptr<char[]> bytes_;
    std::size_t size_ = 0;
};

} // namespace qv
