// Keeps one window of a kind: asking for it again brings the open one to the front.
#pragma once

#include "gui/shell/workplace.h"
#include "qvcontrols/dialogs/modeless.h"

namespace qv {

// The window deletes itself when closed; `running` counts it as a running command until then.
template <std::derived_from<QWidget> Window, typename... Arguments>
Window* OpenSingle(Workplace& place, RunningToken running, Arguments&&... arguments)
{
    for (Window* open : place.Frame().template findChildren<Window*>())
        if (open->isVisible()) {
            open->raise();
            open->activateWindow();
            return open;
        }
    return OpenModeless<Window>(std::move(running), place, std::forward<Arguments>(arguments)...);
}

} // namespace qv
