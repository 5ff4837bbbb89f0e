// Leads the user to the field that he is to type into next. Whatever comes from the program, a refusal, a choice or a
// missing value, brings him there in the same way: the field is in sight, has the keyboard, and typing replaces its
// text.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QString>

#include <string_view>

class QAbstractButton;
class QWidget;

namespace qv {

// On whatever page the control lies.
void LeadTo(QWidget* control);

// Says what is wrong with the value of a field and leads back to it.
void Refuse(QWidget* control, const QString& problem);
void Refuse(QWidget* control, const CQvError& problem);
// Leads to a field that must not stay empty, and says so.
CQvError MissingField(QWidget* control, std::string_view name);

// The choice says how the value of a field is meant, or gives it one: whoever made it wants to type there. The Tab key
// passes by when a letter leads to the choice. The rows of a form do this on their own.
void SetChoiceFor(QAbstractButton* choice, QWidget* field);
// Whether something can be typed into it.
bool IsTypedInto(const QWidget* control);

} // namespace qv
