// ZIP archives in files and in memory. What is read is never trusted: names, sizes and checksums are tested
// before anything reaches the disk.
#pragma once

#include "qvcommon/base/result.h"

#include <cstdint>
#include <ctime>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

struct zip;
struct zip_source;

class CQvZip
{
public:
    struct EntryStc
    {
        std::string name;             // with its folders, parted by "/"
        std::uint32_t attributes = 0; // as Windows counts them
        std::time_t modificationTime = 0;
        std::uint64_t compressedSize = 0;
        std::uint64_t unpackedSize = 0;
        bool isLink = false;
    };

    // What an entry may grow to; a small archive can hold far more than any disk.
    static constexpr std::uint64_t UnpackedSizeLimit = std::uint64_t(4) << 30;

    CQvZip() = default;
    // Closes the archive; who must know whether that worked calls Close before.
    ~CQvZip();
    CQvZip(const CQvZip&) = delete;
    CQvZip& operator=(const CQvZip&) = delete;

    // An archive with entries takes the place of an older file when it is closed.
    CQvError Create(const std::filesystem::path& file);
    CQvError CreateInMemory();
    CQvError AddFile(std::string_view name, const std::filesystem::path& file);
    // Every file of the folder that matches a pattern with "*" and "?".
    CQvError AddFiles(const std::filesystem::path& folder, std::string_view pattern);
    // The files below folder/subPath, under names that begin with subPath.
    CQvError AddFolderContent(const std::filesystem::path& folder, std::string_view subPath, bool recurse);
    // Closes an archive made in memory and gives its bytes.
    qv::Result<std::string> GetMemoryBuff();
    CQvError Close();

    CQvError Open(const std::filesystem::path& file);
    CQvError OpenInMemory(std::string_view archive);
    qv::Result<int> GetNoItems() const;
    qv::Result<EntryStc> GetZipItemData(int index) const;
    CQvError UnzipItem(int index, const std::filesystem::path& target,
                       std::uint64_t sizeLimit = UnpackedSizeLimit) const;
    // Unpacks under the last part of the entry's name and tells the file. Refuses links and names that lead out of
    // the folder. An older file of that name is replaced, so ask GetZipItemData first when some must stay.
    qv::Result<std::filesystem::path> UnzipItemIntoFolder(int index, const std::filesystem::path& folder,
                                                          std::uint64_t sizeLimit = UnpackedSizeLimit) const;

private:
    CQvError GetError() const;
    CQvError OpenSource(zip_source* source, int flags);

    struct Free
    {
        void operator()(zip* archive) const;
        void operator()(zip_source* source) const;
    };
    std::unique_ptr<zip_source, Free> memory_;
    std::unique_ptr<zip, Free> archive_;
};
