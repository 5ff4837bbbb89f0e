// What a surveyor types as the code of a new point, and why it may not be used.
#pragma once

#include "qvcommon/base/qverror.h"

#include <string_view>

class CGCodeRegister;

namespace qv {

// By name or number. A centre may issue jobs in which only some codes can be entered.
CQvError CheckPointCode(const CGCodeRegister& codes, std::string_view typed);

} // namespace qv
