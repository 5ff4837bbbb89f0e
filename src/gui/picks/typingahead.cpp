/*
 * Holds keys back while something else is asked, and replays them later to the window that the
 * caller names. Enter or Tab closes a value: the keys 1, 2, Enter, 5 read "12, 5" in Text().
 */
#include "gui/picks/typingahead.h"

#include <QApplication>

using namespace Qt::StringLiterals;

bool qv::TypingAhead::Key::EndsValue() const
{
    return key == Qt::Key_Tab || key == Qt::Key_Return || key == Qt::Key_Enter;
}

bool qv::TypingAhead::Hold(const QKeyEvent& event)
{
    const Key key{event.key(), event.modifiers(), event.text()};
    // A value is open once it has a character and no closing key. So a second Enter in a row is
    // not held, nor is a Backspace right after an Enter.
    const bool isOpen = !keys_.empty() && !keys_.back().EndsValue();
    if (key.modifiers & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
        return false;
    if (key.key == Qt::Key_Backspace && isOpen) {
        keys_.pop_back();
        return true;
    }
    const bool isText = !key.text.isEmpty() && key.text.front().isPrint();
    if (!isText && !(key.EndsValue() && isOpen))
        return false;
    keys_.push_back(key);
    return true;
}

QString qv::TypingAhead::Text() const
{
    QString text;
    for (const Key& key : keys_)
        text += key.EndsValue() ? u", "_s : key.text;
    return text;
}

void qv::TypingAhead::TypeInto(const std::function<QWidget*()>& receiver) const
{
    for (const Key& key : keys_) {
        QWidget* const window = receiver();
        // Handling one event may delete the control, so the pointer is checked before each of the
        // three.
        const QPointer<QWidget> control = window && window->focusWidget() ? window->focusWidget() : window;
        for (const QEvent::Type type : {QEvent::ShortcutOverride, QEvent::KeyPress, QEvent::KeyRelease})
            if (QKeyEvent event(type, key.key, key.modifiers, key.text); control)
                QApplication::sendEvent(control, &event);
    }
}
