// How long work tells what it has done.
#pragma once

#include <functional>

namespace qv {

// Told the percentage done, always on the caller's thread; answers false to stop.
using ProgressFunction = std::function<bool(double percent)>;

} // namespace qv
