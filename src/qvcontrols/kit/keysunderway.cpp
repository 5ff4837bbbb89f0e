#include "qvcontrols/kit/keysunderway.h"

#include <QGuiApplication>
#include <QWindow>

#include <cstring>

#ifdef QV_XCB
#include <xcb/xcb.h>
#endif

qv::KeysUnderWay::KeysUnderWay()
{
    constexpr int longest = 2000, untilDone = 15; // milliseconds
    longest_.setInterval(longest);
    next_.setInterval(untilDone);
    for (QTimer* timer : {&longest_, &next_})
        timer->setSingleShot(true);
    QObject::connect(&next_, &QTimer::timeout, [this] { HandOn(); });
    QObject::connect(&longest_, &QTimer::timeout, [this] {
        awaited_ = nullptr;
        HandOn();
    });
    qApp->installNativeEventFilter(this);
}

qv::KeysUnderWay::~KeysUnderWay()
{
    if (qApp)
        qApp->removeNativeEventFilter(this);
}

void qv::KeysUnderWay::WaitFor(QWidget* window)
{
    awaited_ = window;
    longest_.start();
}

void qv::KeysUnderWay::KeyboardCame()
{
    if (!IsWaiting())
        awaited_ = nullptr; // whoever leaves it from now on wants to type elsewhere
    HandOn();
}

#ifdef QV_XCB

namespace {

constexpr int sentMark = 0x80;

bool IsPress(const char* event)
{
    return (event[0] & ~sentMark) == XCB_KEY_PRESS;
}

// What is typed behind these has to wait until it is clear where it belongs.
bool MayOpenWindow(const xcb_key_press_event_t& key)
{
    constexpr int enter = 36, enterBesideNumbers = 104;
    return key.detail == enter || key.detail == enterBesideNumbers ||
           (key.state & (XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1)) != 0;
}

} // namespace

// One after the other, since each may open the next window. The server sends them once more.
void qv::KeysUnderWay::HandOn()
{
    const auto* desktop = qApp->nativeInterface<QNativeInterface::QX11Application>();
    const QWindow* const window = QGuiApplication::focusWindow();
    if (held_.empty() || IsWaiting() || next_.isActive())
        return;
    if (!window && longest_.isActive()) // the one before has closed, the next one is not there yet
        return next_.start();
    if (!window || !desktop)
        return held_.clear();
    for (bool isPressed = false; !held_.empty() && !(isPressed && IsPress(held_.front().data())); held_.pop_front()) {
        Key key = held_.front();
        isPressed = isPressed || IsPress(key.data());
        const auto target = static_cast<xcb_window_t>(window->winId());
        reinterpret_cast<xcb_key_press_event_t*>(key.data())->event = target;
        xcb_send_event(desktop->connection(), false, target, XCB_EVENT_MASK_NO_EVENT, key.data());
    }
    xcb_flush(desktop->connection());
    next_.start();
}

bool qv::KeysUnderWay::nativeEventFilter(const QByteArray& kind, void* message, qintptr*)
{
    if (kind != "xcb_generic_event_t")
        return false;
    const auto& key = *static_cast<const xcb_key_press_event_t*>(message);
    if (key.response_type != XCB_KEY_PRESS && key.response_type != XCB_KEY_RELEASE) // nor those sent once more
        return false;
    if (held_.empty() && !IsWaiting() && !next_.isActive()) {
        if (key.response_type == XCB_KEY_PRESS && MayOpenWindow(key))
            next_.start();
        return false;
    }
    if (held_.empty())
        longest_.start();
    std::memcpy(held_.emplace_back().data(), message, sizeof(Key));
    return true;
}

#else

void qv::KeysUnderWay::HandOn() {}

bool qv::KeysUnderWay::nativeEventFilter(const QByteArray&, void*, qintptr*)
{
    return false;
}

#endif
