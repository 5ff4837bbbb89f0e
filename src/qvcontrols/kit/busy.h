// Long work on the window's thread. While a Busy lives, windows repaint but take no clicks and keys, so that nothing
// else starts in the middle of the work; a click that began before it ends after it. Esc asks it to stop. Timers and
// answers of workers still arrive: whoever changes data then asks Busy::Active first.
//
//     qv::Busy busy;
//     for (const auto& object : objects) {
//         if (!busy.KeepGoing())
//             return CQvError::Cancelled();
#pragma once

#include "qvcontrols/kit/cursors.h"

#include <QElapsedTimer>
#include <QObject>
#include <QPointer>
#include <QWidget>

#include <functional>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>

namespace qv {

class Busy : public QObject
{
    Q_OBJECT

public:
    // `alive` goes on taking clicks and keys: a window, or a part of one without its menus. So do dialogs that the work
    // itself opens. Without one the wait cursor shows.
    explicit Busy(QWidget* alive = nullptr);
    ~Busy() override;

    static bool Active();

    // Cheap enough for every object of a million. False when the user wants to stop.
    bool KeepGoing();
    // After the user was asked and chose to go on.
    void Resume() { stop_ = false; }

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool MayReact(const QObject* receiver) const;

    QPointer<QWidget> alive_;
    QPointer<QWidget> modalBefore_;
    QElapsedTimer sinceEvents_;
    bool isClicking_; // a button was pressed before the work, which a field that was left has begun, say
    std::unique_ptr<QEvent> release_;
    QPointer<QObject> released_;
    std::optional<CQvWaitCursor> waitCursor_;
    bool stop_ = false;
};

// Nobody has to answer and nothing works: no function of any window waits for an event loop to return to it.
bool IsAtRest();

// Calls work that only reads, and whose length nobody knows, on another thread. The windows stay alive meanwhile.
void RunBeside(const std::function<void()>& work);
// In the same way; gives what the work gives.
template <typename Work>
auto Beside(Work work)
{
    std::optional<std::invoke_result_t<Work>> result;
    RunBeside([&] { result.emplace(work()); });
    return std::move(*result);
}

} // namespace qv
