// The numbered texts of the main program's windows.
#pragma once

namespace qv {

const char* GuiText(int number);

} // namespace qv
