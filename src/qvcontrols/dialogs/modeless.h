// Tool windows that work beside the map.
#pragma once

#include <QWidget>

#include <concepts>
#include <memory>
#include <utility>

namespace qv {

// Puts a new window into the upper right corner of the one that it serves, so that the middle of the map stays free.
// A dialog that was moved once opens where it was.
void PlaceBesideCentre(QWidget& window);

// Deletes the dialogs that were opened from a window, and those that were opened from them. Each is hidden while it is
// still whole, since a field that loses the keyboard tells its window. Nobody may be in the middle of an answer.
void DeleteDialogsOf(const QWidget& window);

// Opens a window that deletes itself when closed. `held` is let go together with the window: the guard, say, that
// counts it as a running command.
template <std::derived_from<QWidget> Window, typename... Arguments>
Window* OpenModeless(std::shared_ptr<const void> held, Arguments&&... arguments)
{
    auto* window = new Window(std::forward<Arguments>(arguments)...);
    window->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(window, &QObject::destroyed, [held] {});
    PlaceBesideCentre(*window);
    window->show();
    return window;
}

} // namespace qv
