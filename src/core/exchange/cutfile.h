// Text files whose end is missing: a transfer or a full disk cut them off, or a program wrote them that ends them in no
// way.
#pragma once

#include "qvcommon/base/qverror.h"

#include <cstddef>
#include <string_view>

namespace qv {

class OperationHost;

// Such a file tells where it ends, so that it cannot be cut unseen. `comment` opens its first line.
bool IsOfThisProgram(std::string_view text, std::string_view comment);

// What stands of the last object may be a part of it. The user says whether it is whole; otherwise the result is the
// reason for leaving it out.
CQvError CheckLastObject(std::size_t line, OperationHost& host);

} // namespace qv
