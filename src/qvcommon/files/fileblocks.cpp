/*
 * Reads files unbuffered, either block by block through a callback or whole into memory with
 * several parts at once. Reading whole checks that the file opens, then its size against the
 * limit, and only then takes memory. Each part opens the file for itself, so no reading position
 * is shared.
 */
#include "qvcommon/files/fileblocks.h"

#include "qvcommon/base/parallel.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"

#include <QFile>

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

CQvError qv::ReadInBlocks(const std::filesystem::path& path, const std::function<void(std::string_view)>& take)
{
    QFile file(qv::PathToQt(path));
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return FileError(3200, path, file.errorString());
    std::vector<char> block(std::size_t(1) << 17); // stays in the cache of the processor
    for (;;) {
        const qint64 count = file.read(block.data(), static_cast<qint64>(block.size()));
        if (count < 0)
            return FileError(3211, path, file.errorString());
        if (count == 0)
            return {};
        // The view holds until the callback returns; the next block overwrites it.
        take(std::string_view(block.data(), static_cast<std::size_t>(count)));
    }
}

namespace {

// A file that became shorter meanwhile is unreadable, too.
CQvError ReadPart(const std::filesystem::path& path, std::size_t begin, std::span<char> target)
{
    QFile file(qv::PathToQt(path));
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return qv::FileError(3200, path, file.errorString());
    bool isRead = file.seek(static_cast<qint64>(begin));
    while (isRead && !target.empty()) {
        const qint64 count = file.read(target.data(), static_cast<qint64>(target.size()));
        // Zero bytes before the target is full means that the file ended early.
        isRead = count > 0;
        target = target.subspan(static_cast<std::size_t>(std::max<qint64>(count, 0)));
    }
    return isRead ? CQvError() : qv::FileError(3211, path, file.errorString());
}

} // namespace

qv::FileBytes::~FileBytes()
{
    constexpr std::size_t manyBytes = std::size_t(16) << 20;
    if (bytes_ && size_ > manyBytes)
        FreeAside(std::move(bytes_));
}

CQvError qv::FileBytes::Read(const std::filesystem::path& path, std::uint64_t sizeLimit)
{
    // Nothing is read here; a file that cannot be opened is reported as such before its size is
    // asked.
    if (CQvError error = ReadPart(path, 0, {}); error.IsError())
        return error;
    std::error_code unknown;
    const std::uintmax_t size = std::filesystem::file_size(path, unknown);
    if (unknown)
        return FileError(3211, path, unknown);
    if (size > sizeLimit)
        return FileError(3212, path);
    // Left without zeros, since reading fills it; View counts only after success.
    bytes_ = std::make_unique_for_overwrite<char[]>(size);
    size_ = size;
    constexpr std::size_t partSize = std::size_t(8) << 20;
    // One more than the whole parts: 20 MiB give 3 elements. An unused one stays without error.
    std::vector<CQvError> errors(size / partSize + 1);
    ForBlocks(size, partSize, [&](std::size_t begin, std::size_t end) {
        errors[begin / partSize] = ReadPart(path, begin, {bytes_.get() + begin, end - begin});
    });
    const auto failure = std::ranges::find_if(errors, &CQvError::IsError);
    return failure == errors.end() ? CQvError() : *failure;
}
