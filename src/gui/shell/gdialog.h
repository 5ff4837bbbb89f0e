// The base of the main program's dialogs: a dialog whose help page follows from its number.
#pragma once

#include "gui/shell/help.h"
#include "qvcontrols/dialogs/qvdialog.h"

class CGDialog : public CQvDialog
{
    Q_OBJECT

public:
    // A dialog that explains a command may name that command's page instead of its own.
    CGDialog(int number, const char* name, const QString& title, QWidget* parent = nullptr,
             Command explained = Command::None)
        : CQvDialog(name, title, parent)
    {
        SetHelpPage(explained == Command::None ? qv::HelpOfWindow(number) : qv::HelpOfCommand(explained));
    }
};
