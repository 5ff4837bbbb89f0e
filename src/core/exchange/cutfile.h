// Text files whose end is missing: a transfer or a full disk cut them off, or a program wrote them that ends them in no
// way.
#pragma once

#include "qvcommon/base/qverror.h"

#include <cstddef>

namespace qv {

class OperationHost;

// What stands of the last object may be a part of it. The user says whether it is whole; otherwise the result is the
// reason for leaving it out.
CQvError CheckLastObject(std::size_t line, OperationHost& host);

} // namespace qv
