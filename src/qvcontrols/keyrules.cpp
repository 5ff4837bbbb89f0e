#include "qvcontrols/keyrules.h"

#include "qvcontrols/dialogs/leading.h"
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/keysunderway.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/lists/celleditor.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QElapsedTimer>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QShortcutEvent>
#include <QTextEdit>
#include <QThread>
#include <QToolButton>

#include <map>

namespace {

constexpr const char* waitsForKeyboard = "waitsForKeyboard"; // a window that was opened and has not had it yet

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

// On some systems the Alt key itself writes letters.
bool IsTextWithAlt(const QKeyEvent& key)
{
#ifdef Q_OS_MACOS
    constexpr bool writesLetters = true;
#else
    constexpr bool writesLetters = false;
#endif
    const Qt::KeyboardModifiers held =
        key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::GroupSwitchModifier);
    return !writesLetters && held == Qt::AltModifier && !key.text().isEmpty() && key.text().front().isPrint();
}

// Lists and fields for numbers have a line inside.
bool IsBeingTyped(const QWidget& field)
{
    const auto* line = qobject_cast<const QLineEdit*>(&field);
    if (!line)
        line = field.findChild<const QLineEdit*>();
    return line && line->isModified();
}

// In a closed list Qt finds the item whose name is typed without a pause, but a space opens the list.
class TypedNames
{
public:
    bool TakeSpace(QObject* receiver, const QKeyEvent& key)
    {
        const auto* list = qobject_cast<const QComboBox*>(receiver);
        if (!list || list->isEditable() || key.text().isEmpty() || !key.text().front().isPrint())
            return false;
        const bool isSpace = key.key() == Qt::Key_Space;
        const bool goesOn =
            list == list_ && sinceLetter_.isValid() && !sinceLetter_.hasExpired(QApplication::keyboardInputInterval());
        if (isSpace && !goesOn)
            return false;
        list_ = receiver;
        sinceLetter_.start();
        if (isSpace) {
            QKeyEvent letter(QEvent::KeyPress, Qt::Key_unknown, key.modifiers(), key.text());
            QApplication::sendEvent(receiver, &letter);
        }
        return isSpace;
    }

private:
    QPointer<QObject> list_;
    QElapsedTimer sinceLetter_;
};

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
            if (IsTextWithAlt(static_cast<const QKeyEvent&>(*event)))
                return UseUp(event);
            if (names_.TakeSpace(receiver, static_cast<const QKeyEvent&>(*event)))
                return UseUp(event);
            return IsEnter(event) &&
                   (IsHeldDown(receiver, event) || HasOpenedWindow() || PressOk(receiver, event) ||
                    PressFocused(qobject_cast<QToolButton*>(receiver))) &&
                   UseUp(event);
        case QEvent::Shortcut:
            return PressAtOnce(qobject_cast<QAbstractButton*>(receiver), static_cast<const QShortcutEvent&>(*event)) ||
                   LeadToField(qobject_cast<QLabel*>(receiver), static_cast<const QShortcutEvent&>(*event));
        case QEvent::Show:
            if (qobject_cast<QDialog*>(receiver)) {
                ++qv::Program().openedWindows;
                if (!event->spontaneous())
                    Opened(static_cast<QDialog*>(receiver));
            }
            return false;
        case QEvent::WindowActivate:
            if (const auto* widget = qobject_cast<const QWidget*>(receiver); widget && widget->isWindow())
                underWay_.KeyboardCame();
            return false;
        case QEvent::FocusIn:
            if (auto* control = qobject_cast<QWidget*>(receiver)) { // the system's window gets the event, too
                SelectFirstValue(control);
                LendEnter(control);
            }
            return false;
        case QEvent::MouseButtonPress:
            return !MayPress(qobject_cast<QAbstractButton*>(receiver)) && UseUp(event);
        case QEvent::MouseButtonDblClick:
            SelectNumber(qobject_cast<QLineEdit*>(receiver));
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
        if (qv::CellEditor::FinishBefore(*window->GetOk()) && window->GetOk()->isEnabled())
            Press(*window->GetOk());
        return true;
    }

    // These can't be the default button of a window, to which Qt would give their Enter.
    static bool PressFocused(QToolButton* button)
    {
        if (button)
            button->click();
        return button;
    }

    // Enter presses the button that has the keyboard, and the look says so. Qt does that for those buttons alone that
    // Enter may mean in a field, too.
    void LendEnter(QWidget* control)
    {
        if (control == hasEnter_)
            return;
        SetDefault(hasEnter_, false);
        SetDefault(hadEnter_, true);
        hasEnter_ = hadEnter_ = nullptr;
        const auto* button = qobject_cast<QPushButton*>(control);
        if (!button || button->isDefault() || button->autoDefault() || !qobject_cast<CQvDialog*>(button->window()))
            return;
        const auto buttons = button->window()->findChildren<QPushButton*>();
        if (const auto usual = std::ranges::find_if(buttons, &QPushButton::isDefault); usual != buttons.end())
            hadEnter_ = *usual;
        hasEnter_ = control;
        SetDefault(control, true);
    }

    static void SetDefault(QObject* control, bool isDefault)
    {
        if (auto* button = qobject_cast<QPushButton*>(control)) // none any more while it is being destroyed
            button->setDefault(isDefault);
    }

    void Opened(QDialog* window)
    {
        window->setProperty(waitsForKeyboard, true);
        if (!window->testAttribute(Qt::WA_ShowWithoutActivating))
            underWay_.WaitFor(window);
    }

    // Not all windows have the keyboard as soon as they are there: the desktop gives it to them when it gets to it.
    static void SelectFirstValue(QWidget* control)
    {
        if (control != QApplication::focusWidget() || !control->window()->property(waitsForKeyboard).toBool())
            return;
        control->window()->setProperty(waitsForKeyboard, false);
        if (qv::IsTypedInto(control) && !IsBeingTyped(*control))
            qv::LeadTo(control);
    }

    // To Qt a point ends a word. One half of the number would stay beside what is typed in place of the other.
    // The field still gets the click, so that it knows a third one, which else would take the selection away.
    static void SelectNumber(QLineEdit* field)
    {
        if (field && qv::TypedReal(*field))
            QMetaObject::invokeMethod(field, &QLineEdit::selectAll, Qt::QueuedConnection);
    }

    static bool LeadToField(const QLabel* label, const QShortcutEvent& event)
    {
        QWidget* const field = label ? label->buddy() : nullptr;
        if (!field || event.isAmbiguous() || !field->isEnabled() || qobject_cast<QAbstractButton*>(field))
            return false;
        qv::LeadTo(field);
        return true;
    }

    static bool PressAtOnce(QAbstractButton* button, const QShortcutEvent& event)
    {
        const auto* withMenu = qobject_cast<QPushButton*>(button);
        if (!button || event.isAmbiguous() || qobject_cast<QToolButton*>(button) || (withMenu && withMenu->menu()))
            return false;
        Press(*button);
        return true;
    }

    // What a button does must find the value in its row, and the row where it was typed.
    static bool MayPress(const QAbstractButton* button)
    {
        return !button || !button->isEnabled() || GivesUp(*button) || qv::CellEditor::FinishBefore(*button);
    }

    static bool GivesUp(const QAbstractButton& button) { return button.focusPolicy() == Qt::TabFocus; }

    // The value that is being typed is finished first, and a refused one keeps the button from acting. Afterwards the
    // keyboard is where it was, for the next value.
    static void Press(QAbstractButton& pressed)
    {
        if (GivesUp(pressed))
            return pressed.click();
        if (!qv::CellEditor::FinishBefore(pressed))
            return;
        const QPointer<QAbstractButton> button(&pressed);
        const QPointer<QWidget> field(pressed.window()->focusWidget());
        const bool takesKeyboard = (pressed.focusPolicy() & Qt::ClickFocus) != 0;
        const bool endsTyping = takesKeyboard && field && qv::IsTypedInto(field);
        if (endsTyping || (takesKeyboard && pressed.isCheckable())) {
            const int openedBefore = qv::Program().openedWindows;
            pressed.setFocus(Qt::ShortcutFocusReason);
            if (!button || button->window()->focusWidget() != button || openedBefore != qv::Program().openedWindows)
                return;
        }
        button->click();
        if (endsTyping && button && field && !button->isCheckable() && button->window()->focusWidget() == button)
            qv::LeadTo(field);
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
    qv::KeysUnderWay underWay_;
    TypedNames names_;
    QPointer<QObject> hasEnter_, hadEnter_; // a button that Enter means only now, and the one that it means else
};

} // namespace

void qv::InstallKeyRules()
{
    qApp->installEventFilter(new KeyRules(qApp));
}

#include "keyrules.moc"
#include "qvcontrols/dialogs/binder.h"
