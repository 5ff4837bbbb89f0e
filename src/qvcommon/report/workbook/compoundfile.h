// The container of older office files: a small file system with sectors of 512 bytes. This writer puts one stream
// into it.
//
// Header, then the sectors: the stream, the allocation table (FAT: for each sector the one that follows it), the list
// of the table's own sectors as far as it does not fit into the header (DIFAT), the directory.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <span>
#include <string>
#include <string_view>

namespace qv {

CQvError WriteCompoundFile(const std::filesystem::path& file, std::u16string_view streamName,
                           std::span<const std::string> streamPieces);

} // namespace qv
