// The code of the objects that a method makes: typed by name or number, or chosen in the catalogue.
#pragma once

#include "core/register/coderegister.h"

#include <QWidget>

class QLineEdit;

class CodeField : public QWidget
{
    Q_OBJECT

public:
    // Of the given kind (CGSelectCode::Choice), and only codes whose objects may be entered.
    CodeField(CGCodeRegister& codes, int kind, QWidget* parent);

    // Null for an empty or a wrong text.
    const CODESTC* Get() const;
    void Set(const CODESTC& code);
    // Null when the code is missing; the user is told, by `refusal` if there is one, and led to the field.
    const CODESTC* Require(const char* refusal = nullptr);

private:
    void Choose();
    void ShowFault();

    CGCodeRegister& codes_;
    const int kind_;
    QLineEdit* text_;
};
