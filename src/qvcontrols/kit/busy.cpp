#include "qvcontrols/kit/busy.h"

#include "qvcommon/base/parallel.h"
#include "qvcontrols/kit/mainloop.h"
#include "qvcontrols/kit/program.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWindow>

namespace {

// Often enough for a bar that moves smoothly, seldom enough to cost nothing.
constexpr int pauseOfEvents = 30;

bool IsInput(QEvent::Type type)
{
    switch (type) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::ShortcutOverride:
    case QEvent::Shortcut:
    case QEvent::ContextMenu:
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
    case QEvent::TabletPress:
    case QEvent::TabletRelease:
    case QEvent::TabletMove:
    case QEvent::DragEnter:
    case QEvent::Drop:
    case QEvent::Close:
        return true;
    default:
        return false;
    }
}

} // namespace

qv::Busy::Busy(QWidget* alive)
    : alive_(alive), modalBefore_(QApplication::activeModalWidget()),
      isClicking_(QApplication::mouseButtons() != Qt::NoButton)
{
    Program().busy.push_back(this);
    if (!alive)
        waitCursor_.emplace();
    sinceEvents_.start();
    qApp->installEventFilter(this);
}

qv::Busy::~Busy()
{
    // What was clicked during the last moments must not take effect after the work.
    QApplication::processEvents();
    std::erase(Program().busy, this);
    if (released_)
        QCoreApplication::postEvent(released_, release_.release());
}

bool qv::Busy::Active()
{
    return !Program().busy.empty();
}

bool qv::Busy::KeepGoing()
{
    if (sinceEvents_.elapsed() >= pauseOfEvents) {
        QApplication::processEvents();
        sinceEvents_.start();
    }
    return !stop_;
}

bool qv::Busy::MayReact(const QObject* receiver) const
{
    // Qt itself keeps all other windows quiet while such a dialog is open.
    const QWidget* modal = QApplication::activeModalWidget();
    if (modal && modal != modalBefore_)
        return true;
    if (!alive_)
        return false;
    if (const auto* widget = qobject_cast<const QWidget*>(receiver))
        return widget == alive_ || alive_->isAncestorOf(widget);
    return receiver == alive_->window()->windowHandle(); // which hands on to the widgets
}

bool qv::Busy::eventFilter(QObject* receiver, QEvent* event)
{
    // Work inside of other work has a progress window of its own.
    const bool opensMenu = event->type() == QEvent::ContextMenu && alive_ && !alive_->isWindow();
    if (!IsInput(event->type()) || Program().busy.back() != this || (MayReact(receiver) && !opensMenu))
        return false;
    if (const QWidget* closing = Program().closing;
        event->type() == QEvent::Close && closing && (receiver == closing || receiver == closing->windowHandle()))
        return false;
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape)
        stop_ = true;
    if (event->type() == QEvent::MouseButtonRelease && std::exchange(isClicking_, false)) {
        released_ = receiver;
        release_.reset(event->clone());
    }
    // An accepted ShortcutOverride keeps menu shortcuts from firing; a closing window must stay.
    event->setAccepted(event->type() != QEvent::Close);
    return true;
}

bool qv::IsAtRest()
{
    // A question that was just answered is no longer to be seen, but whoever asked still waits in its loop.
    return !Busy::Active() && !QApplication::activeModalWidget() && !QApplication::activePopupWidget() &&
           !IsInnerLoop();
}

void qv::RunBeside(const std::function<void()>& work)
{
    Busy busy;
    RunAside(work, [&busy] {
        (void)busy.KeepGoing(); // nobody could stop it half-way
        return true;
    });
}
