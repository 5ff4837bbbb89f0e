#include "qvcontrols/controls/coordinateedit.h"

#include <QFocusEvent>

qv::CoordinateEdit::CoordinateEdit(QWidget* parent) : QLineEdit(parent)
{
    connect(this, &QLineEdit::textChanged, this, [this](const QString& text) {
        if (text.isEmpty() && !isModified() && !beginning_.isEmpty())
            setText(beginning_);
    });
}

bool qv::CoordinateEdit::IsOnlyBegun() const
{
    return !isModified() && !beginning_.isEmpty() && text() == beginning_;
}

void qv::CoordinateEdit::SetBeginning(const QString& digits)
{
    const bool isEmpty = Value().isEmpty();
    beginning_ = digits;
    if (isEmpty)
        setText(digits);
}

QString qv::CoordinateEdit::Value() const
{
    return IsOnlyBegun() ? QString() : text();
}

void qv::CoordinateEdit::GetReadyForTyping()
{
    if (isAppending_ || IsOnlyBegun())
        end(false);
    else
        selectAll();
}

void qv::CoordinateEdit::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    // A click has chosen its place, and another window gives back the place that there was.
    if (event->reason() != Qt::MouseFocusReason && event->reason() != Qt::PopupFocusReason &&
        (event->reason() != Qt::ActiveWindowFocusReason || IsOnlyBegun()))
        GetReadyForTyping();
}
