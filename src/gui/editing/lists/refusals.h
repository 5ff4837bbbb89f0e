// Tells the user which of many objects could not be changed, and why.
#pragma once

#include "core/editing/objectchanges.h"
#include "core/editing/reasoncounts.h"
#include "qvcontrols/dialogs/messagebox.h"

namespace qv {

// Shows each refusal until the user ticks that there were enough. Cancel among the buttons stops the change.
RefusalTold ShowRefusals(std::vector<QvBoxButton> buttons = {QvButton::Ok});

// Says nothing until the end.
RefusalTold Collect(ReasonCounts& reasons);

} // namespace qv
