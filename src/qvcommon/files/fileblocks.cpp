#include "qvcommon/files/fileblocks.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"

#include <QFile>

#include <vector>

CQvError qv::ReadInBlocks(const std::filesystem::path& path, const std::function<void(std::string_view)>& take)
{
    QFile file(PathToQt(path));
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return FileError(3200, path, file.errorString());
    std::vector<char> block(std::size_t(1) << 17); // stays in the cache of the processor
    for (;;) {
        const qint64 count = file.read(block.data(), static_cast<qint64>(block.size()));
        if (count < 0)
            return FileError(3211, path, file.errorString());
        if (count == 0)
            return {};
        take(std::string_view(block.data(), static_cast<std::size_t>(count)));
    }
}
