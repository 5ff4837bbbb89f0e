// Counts the commands that run now: a guard lives as long as its command, a modeless tool window as long as it is
// open. Some operations refuse to start while others run.
#pragma once

#include <QWidget>

#include <concepts>
#include <memory>
#include <utility>

namespace qv {

class RunningCommand
{
public:
    RunningCommand();
    ~RunningCommand();
    RunningCommand(const RunningCommand&) = delete;
    RunningCommand& operator=(const RunningCommand&) = delete;

    static int Count();
};

// Opens a tool window that works beside the map: it counts as a running command and deletes itself when closed.
template <std::derived_from<QWidget> Window, typename... Arguments>
Window* OpenModeless(Arguments&&... arguments)
{
    auto command = std::make_shared<RunningCommand>();
    auto* window = new Window(std::forward<Arguments>(arguments)...);
    window->setAttribute(Qt::WA_DeleteOnClose);
    // The connection dies with the window and lets go of the guard.
    QObject::connect(window, &QObject::destroyed, [command] {});
    window->show();
    return window;
}

} // namespace qv
