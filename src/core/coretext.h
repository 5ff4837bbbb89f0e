// The numbered texts of the main program's core.
#pragma once

namespace qv {

const char* CoreText(int number);

} // namespace qv
