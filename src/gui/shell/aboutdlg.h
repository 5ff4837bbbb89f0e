// What this program is, and which release of it.
#pragma once

#include "gui/shell/gdialog.h"

class CAboutDlg : public CGDialog
{
    Q_OBJECT

public:
    explicit CAboutDlg(const QString& programTitle, QWidget* parent = nullptr);
};
