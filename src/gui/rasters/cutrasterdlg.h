// Cuts a raster down to a rectangle or to an area shown on the map.
#pragma once

#include "gui/picks/mapdialog.h"
#include "gui/rasters/maplines.h"

class QRadioButton;

class CCutRasterDlg : public MapDialog
{
    Q_OBJECT

public:
    CCutRasterDlg(qv::Workplace& place, std::size_t raster);

protected:
    CQvError Apply() override;

private:
    void UpdateControls();
    void ShowOutline();
    void Pick();
    qv::MapSteps PickRectangle();

    std::size_t raster_;
    CQvRect whole_;
    CQvRect rectangle_;
    QvPoints2 area_;
    bool isArea_ = false;
    qv::MapLines outline_;
    QRadioButton* byArea_;
    QList<QLineEdit*> edits_;
};
