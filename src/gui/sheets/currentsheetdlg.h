// The cadastral unit, precinct and sheet that new objects get.
#pragma once

#include "gui/shell/gdialog.h"
#include "gui/shell/workplace.h"

class QComboBox;

class CCurrentSheetDlg : public CGDialog
{
    Q_OBJECT

public:
    explicit CCurrentSheetDlg(qv::Workplace& place);

protected:
    CQvError Apply() override;

private:
    class PlaceCombo;

    qv::Workplace& place_;
    PlaceCombo *unit_, *precinct_, *sheet_;
};
