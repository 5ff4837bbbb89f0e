// The base of the main program's dialogs: a dialog whose help page follows from its number.
#pragma once

#include "qvcontrols/dialogs/qvdialog.h"

class CGDialog : public CQvDialog
{
    Q_OBJECT

public:
    CGDialog(int number, const char* name, const QString& title, QWidget* parent = nullptr)
        : CQvDialog(name, title, parent)
    {
        SetHelpPage(number);
    }
};
