// The grid of a calibration sheet whose nodes are shown on the raster one after another.
#pragma once

#include "gui/shell/gdialog.h"

struct CALIBNETSTC
{
    int columns = 8; // of nodes
    int rows = 5;
    double cellWidth = 100; // metres
    double cellHeight = 100;
    double x = 0; // of the first node
    double y = 0;
};

class CCalibNetParamDlg : public CGDialog
{
    Q_OBJECT

public:
    // The result besides Accepted and Rejected: the first node is to be shown on the map.
    static constexpr int PickFirstNode = 1638;

    // The grid takes over what was typed, unless the user gives up.
    CCalibNetParamDlg(CALIBNETSTC& grid, QWidget* parent);

protected:
    CQvError Apply() override;

private:
    CALIBNETSTC& grid_;
    CALIBNETSTC edited_;
};
