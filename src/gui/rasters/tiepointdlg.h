// Both places of one tie point, typed.
#pragma once

#include "core/rasters/tiepoints.h"
#include "gui/shell/gdialog.h"

class CSecondCoordinateDlg : public CGDialog
{
    Q_OBJECT

public:
    // The point changes only with OK.
    CSecondCoordinateDlg(qv::TiePoint& point, int decimals, int heightDecimals, QWidget* parent);

protected:
    CQvError Apply() override;

private:
    qv::TiePoint& point_;
    qv::TiePoint edited_;
};
