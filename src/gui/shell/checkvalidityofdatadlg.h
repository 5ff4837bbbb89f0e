// Tells the user that the map is out of date while running commands keep its update waiting. The update opens and
// closes this window.
#pragma once

#include "gui/shell/gdialog.h"

class CCheckValidityOfDataDlg : public CGDialog
{
    Q_OBJECT

public:
    explicit CCheckValidityOfDataDlg(QWidget* parent = nullptr);
};
