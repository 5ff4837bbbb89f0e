// The numbered texts of the controls library.
#pragma once

namespace qv {

const char* ControlsText(int number);

} // namespace qv
