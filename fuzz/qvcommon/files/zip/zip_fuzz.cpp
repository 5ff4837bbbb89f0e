// Archives from outside: whatever they hold, nothing may appear outside the folder or grow beyond the limit.

#include "qvcommon/files/folders.h"
#include "qvcommon/files/qvzip.h"
#include "qvcommon/files/qvzipbuffer.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size)
{
    // 65536 bytes, both for a single unpacked item and for the whole buffer below.
    constexpr std::size_t limit = 1 << 16;
    const std::string_view bytes(reinterpret_cast<const char*>(data), size);
    const std::filesystem::path& folder = QvGetExtDBFilesDirectory();
    CQvZip archive;
    if (!archive.OpenInMemory(bytes).IsError())
        for (int i = 0; i < archive.GetNoItems().value && i < 8; ++i) {
            const auto [file, error] = archive.UnzipItemIntoFolder(i, folder, limit);
            // The parent must be the folder itself, so an item in a subfolder of it fails as well.
            if (!error.IsError() && (file.parent_path() != folder || std::filesystem::file_size(file) > limit))
                std::abort();
        }
    // Empties the folder, so that the files of one input do not meet those of the next.
    QvCleanExtDBFilesDirectory();

    CQvZipBuffer buffer;
    if (!buffer.Decompress(bytes, limit).IsError() && buffer.GetResultSize() > limit)
        std::abort();
    return 0;
}
