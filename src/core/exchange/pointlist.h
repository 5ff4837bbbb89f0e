// Point objects as a table of text, for spreadsheets and field instruments.
#pragma once

#include "core/exchange/jobfiles.h"

namespace qv {

CQvError WritePointList(const CGDatabase& database, const std::filesystem::path& path, const SaveOptions& options,
                        OperationHost& host);

} // namespace qv
