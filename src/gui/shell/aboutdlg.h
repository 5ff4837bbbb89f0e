// What this program is, and which release of it.
#pragma once

#include "gui/shell/gdialog.h"

class CAboutDlg : public CGDialog
{
    Q_OBJECT

public:
    // The phrase names the documentation centre behind the name of the program.
    explicit CAboutDlg(const QString& officePhrase, QWidget* parent = nullptr);
};
