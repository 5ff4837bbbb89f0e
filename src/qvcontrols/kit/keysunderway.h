// Who types from a notebook does not wait for a window to open. Until the desktop gives it the keyboard, keys still
// come to the window before, which has no use for them or is blocked. They wait here, and go where the keyboard goes.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QPointer>
#include <QTimer>
#include <QWidget>

#include <array>
#include <deque>

namespace qv {

class KeysUnderWay : public QAbstractNativeEventFilter
{
public:
    KeysUnderWay();
    ~KeysUnderWay() override;

    // The window was just shown, and the keyboard is on its way to it.
    void WaitFor(QWidget* window);
    // Some window has got it.
    void KeyboardCame();

    bool nativeEventFilter(const QByteArray& kind, void* message, qintptr* result) override;

private:
    using Key = std::array<char, 32>; // as the desktop told it

    bool IsWaiting() const { return awaited_ && awaited_->isVisible() && !awaited_->isActiveWindow(); }
    void HandOn();

    QPointer<QWidget> awaited_;
    QTimer longest_; // a desktop may leave the keyboard where it is
    QTimer next_;    // until a key has done what it does
    std::deque<Key> held_;
};

} // namespace qv
