// The base of the main program's dialogs: a dialog whose help page follows from its number.
#pragma once

#include "gui/shell/windownumbers.h"
#include "qvcontrols/dialogs/qvdialog.h"

class CGDialog : public CQvDialog
{
    Q_OBJECT

public:
    CGDialog(WindowNumber number, const char* name, const QString& title, QWidget* parent = nullptr)
        : CQvDialog(name, title, parent)
    {
        SetHelpPage(static_cast<int>(number));
    }
};
