/*
 * Brings a control into sight, gives it the keyboard and selects its text; refusals, missing
 * fields and choices beside a field all build on this. LeadTo opens the tab pages and scrolls the
 * areas around the control, sets the focus and passes the last widget in the chain of focus
 * proxies to GetReadyForTyping. Refuse shows its message first and leads afterwards, while
 * MissingField leads and returns the error to its caller.
 */
#include "qvcontrols/dialogs/leading.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcontrols/controls/coordinateedit.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QLineEdit>
#include <QScrollArea>
#include <QTabWidget>

namespace {

QWidget* WithFocusOf(QWidget* control)
{
    while (control->focusProxy())
        control = control->focusProxy();
    return control;
}

void GetReadyForTyping(QWidget* control)
{
    if (auto* coordinate = qobject_cast<qv::CoordinateEdit*>(control))
        coordinate->GetReadyForTyping();
    else if (auto* line = qobject_cast<QLineEdit*>(control))
        line->selectAll();
    else if (auto* number = qobject_cast<QAbstractSpinBox*>(control))
        number->selectAll();
    else if (auto* list = qobject_cast<QComboBox*>(control); list && list->isEditable())
        list->lineEdit()->selectAll();
}

} // namespace

void qv::LeadTo(QWidget* control)
{
    // Climbs to the top, so nested tab widgets are all switched. On the last step the owner is
    // null, and both casts then give null.
    for (QWidget* page = control; page->parentWidget(); page = page->parentWidget()) {
        // The pages of a tab widget lie in a stack of its own, and so does the content of a scroll area.
        QWidget* owner = page->parentWidget()->parentWidget();
        if (auto* tabs = qobject_cast<QTabWidget*>(owner))
            tabs->setCurrentWidget(page);
        if (auto* area = qobject_cast<QScrollArea*>(owner))
            area->ensureWidgetVisible(control);
    }
    // Comes after the pages are switched, since a widget on a hidden page cannot take the keyboard
    // yet.
    control->setFocus(Qt::OtherFocusReason);
    GetReadyForTyping(WithFocusOf(control));
}

void qv::Refuse(QWidget* control, const QString& problem)
{
    QvMessageBox(problem, {.parent = control->window()});
    LeadTo(control);
}

void qv::Refuse(QWidget* control, const CQvError& problem)
{
    DisplayError(problem, {.icon = QvIcon::Warning, .parent = control->window()});
    LeadTo(control);
}

CQvError qv::MissingField(QWidget* control, std::string_view name)
{
    LeadTo(control);
    return CQvError(Format("Nie uzupełniono pola '%s'."_pl, name));
}

// Judges the widget that really takes the keys. A read-only line does not count, nor does a combo
// box without editing; a spin box does.
bool qv::IsTypedInto(const QWidget* control)
{
    while (control->focusProxy())
        control = control->focusProxy();
    const auto* line = qobject_cast<const QLineEdit*>(control);
    const auto* list = qobject_cast<const QComboBox*>(control);
    return (line && !line->isReadOnly()) || (list && list->isEditable()) ||
           qobject_cast<const QAbstractSpinBox*>(control);
}

void qv::SetChoiceFor(QAbstractButton* choice, QWidget* field)
{
    if (!QKeySequence::mnemonic(choice->text()).isEmpty())
        choice->setFocusPolicy(Qt::NoFocus);
    // With the field as context the connection ends when the field is destroyed. A queued call
    // tests again whether the field is enabled, and does nothing if the click has not enabled it.
    QObject::connect(choice, &QAbstractButton::clicked, field, [field] {
        const auto lead = [field] {
            if (field->isEnabled())
                LeadTo(field);
        };
        // The window may enable the field only when it hears of the click after us.
        if (field->isEnabled())
            lead();
        else
            QMetaObject::invokeMethod(field, lead, Qt::QueuedConnection);
    });
}
