// What a process has freed mostly stays its own until it is needed again.
#pragma once

namespace qv {

// Gives it back to the system, where that can be asked for. On any thread; takes some milliseconds.
void ReturnFreeMemory();

} // namespace qv
