// What lies beside a job's file and belongs to that job alone. Whoever opens a file gets what lies beside it, so a file
// that takes the place of another job must not find that one's things there.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>

namespace qv {

// The centre's name of a request that it has not answered yet.
std::filesystem::path RequestFileOf(std::filesystem::path jobFile);

// The job has been written under another name. It keeps what belongs to it at the old one, too. `from` is empty for a
// job that had no file.
CQvError TakeCompanionsAlong(const std::filesystem::path& from, const std::filesystem::path& to);

} // namespace qv
