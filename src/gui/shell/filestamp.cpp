/*
 * Reads a file's change time and size; a folder or missing file gives zeros.
 */
#include "gui/shell/filestamp.h"

#include "qvcommon/files/paths.h"

#include <QDateTime>
#include <QFileInfo>

qv::FileStamp qv::StampOf(const std::filesystem::path& file)
{
    const QFileInfo info(PathToQt(file));
    return info.isFile() ? FileStamp{info.lastModified().toMSecsSinceEpoch(), std::uint64_t(info.size())} : FileStamp();
}
