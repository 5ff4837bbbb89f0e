// Errors that all data files share, with the numbers under which their logs have always named them.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <functional>
#include <source_location>
#include <string_view>

namespace qv {

class OperationHost;

inline constexpr int ErrorPacking = 103;
inline constexpr int ErrorUnknownCode = 120;
inline constexpr int ErrorCoordinateSystem = 128;
inline constexpr int ErrorDamaged = 304;

// Without a text of its own the message only says that the file is damaged.
CQvError DamagedFile(std::string_view message = {}, std::source_location where = std::source_location::current());
CQvError StoppedByUser();
// Calls work on another thread that waits for the disk. The user sees meanwhile that the program lives, and may stop
// it: that counts when the work is done.
CQvError WaitForDisk(OperationHost& host, double percent, const std::function<CQvError()>& work);
// Name the file to a failure of writing or reading; a stop by the user stays what it is.
CQvError NotSaved(const std::filesystem::path& file, CQvError reason);
CQvError NotRead(const std::filesystem::path& file, CQvError reason);

} // namespace qv
