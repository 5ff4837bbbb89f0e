// Compression that all processors share: a scanned map or the list of a county's objects takes one of them seconds.
#pragma once

#include "qvcommon/base/result.h"

#include <string>
#include <string_view>

namespace qv {

// One deflated stream without head and checksum, as zlib streams and ZIP archives hold it.
Result<std::string> Deflate(std::string_view data);

// What the library means with a status other than success.
CQvError ZlibError(int status, const char* message = nullptr);

} // namespace qv
