#include "qvcontrols/keyrules.h"

#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/lists/celleditor.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QShortcutEvent>
#include <QTextEdit>
#include <QThread>
#include <QToolButton>

#include <map>

namespace {

bool IsEnter(const QEvent* event)
{
    const int key = static_cast<const QKeyEvent*>(event)->key();
    return key == Qt::Key_Return || key == Qt::Key_Enter;
}

// In a text of several lines an Enter that is held down makes empty lines.
bool IsHeldDown(QObject* receiver, const QEvent* event)
{
    const auto* widget = qobject_cast<const QWidget*>(receiver);
    return widget && static_cast<const QKeyEvent*>(event)->isAutoRepeat() && qobject_cast<QDialog*>(widget->window()) &&
           !qobject_cast<const QPlainTextEdit*>(widget) && !qobject_cast<const QTextEdit*>(widget);
}

class KeyRules : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        switch (event->type()) {
        case QEvent::ShortcutOverride: // comes before each press of a key
            if (IsEnter(event))
                openedBefore_[QThread::currentThread()->loopLevel()] = qv::Program().openedWindows;
            return IsEnter(event) && IsHeldDown(receiver, event) && UseUp(event);
        case QEvent::KeyPress:
            return IsEnter(event) && (IsHeldDown(receiver, event) || HasOpenedWindow() || PressOk(receiver, event)) &&
                   UseUp(event);
        case QEvent::Shortcut:
            return PressAtOnce(qobject_cast<QAbstractButton*>(receiver), static_cast<const QShortcutEvent&>(*event));
        case QEvent::Show:
            if (qobject_cast<QDialog*>(receiver))
                ++qv::Program().openedWindows;
            return false;
        case QEvent::ReadOnlyChange:
            FollowReadOnly(qobject_cast<QLineEdit*>(receiver));
            return false;
        default:
            return false;
        }
    }

private:
    static bool UseUp(QEvent* event)
    {
        event->accept(); // else Qt offers it to the window around the control
        return true;
    }

    // The Enter that answers a message comes while the one that brought it still waits further out.
    bool HasOpenedWindow() const
    {
        const auto before = openedBefore_.find(QThread::currentThread()->loopLevel());
        return before != openedBefore_.end() && before->second != qv::Program().openedWindows;
    }

    static bool PressOk(QObject* receiver, const QEvent* event)
    {
        const auto* control = qobject_cast<const QWidget*>(receiver);
        const auto* window = control ? qobject_cast<const CQvDialog*>(control->window()) : nullptr;
        if (!window || !window->GetOk() ||
            !static_cast<const QKeyEvent*>(event)->modifiers().testFlag(Qt::ControlModifier))
            return false;
        if (qv::CellEditor::FinishFocused())
            window->GetOk()->click();
        return true;
    }

    static bool PressAtOnce(QAbstractButton* button, const QShortcutEvent& event)
    {
        const auto* withMenu = qobject_cast<QPushButton*>(button);
        if (!button || event.isAmbiguous() || qobject_cast<QToolButton*>(button) || (withMenu && withMenu->menu()))
            return false;
        if (!qv::CellEditor::FinishFocused())
            return true;
        if (button->isCheckable() && (button->focusPolicy() & Qt::ClickFocus) != 0)
            button->setFocus(Qt::ShortcutFocusReason);
        button->click();
        return true;
    }

    static void FollowReadOnly(QLineEdit* field)
    {
        if (!field || field->focusProxy() || qobject_cast<QComboBox*>(field->parentWidget()))
            return;
        const Qt::FocusPolicy usual = Qt::StrongFocus, onlyShown = Qt::ClickFocus;
        if (field->focusPolicy() == (field->isReadOnly() ? usual : onlyShown))
            field->setFocusPolicy(field->isReadOnly() ? onlyShown : usual);
    }

    std::map<int, int> openedBefore_; // by the depth of event loops
};

} // namespace

void qv::InstallKeyRules()
{
    qApp->installEventFilter(new KeyRules(qApp));
}

#include "keyrules.moc"
