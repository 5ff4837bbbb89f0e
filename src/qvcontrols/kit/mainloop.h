// The event loop of the program. Any further one within it waits for an answer.
#pragma once

namespace qv {

// In place of QApplication::exec.
int RunProgram();
bool IsInnerLoop();

} // namespace qv
