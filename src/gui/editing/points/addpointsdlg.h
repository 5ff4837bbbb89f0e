// Puts new points between two neighbouring vertices, into every line and area that has this side.
#pragma once

#include "gui/editing/points/boundarydlg.h"

class CAddPointsDlg : public BoundaryDlg
{
    Q_OBJECT

public:
    // The new points stand between `from` and `to`.
    CAddPointsDlg(qv::Workplace& place, OBJHANDLE from, OBJHANDLE to, std::vector<OBJHANDLE> objects);

protected:
    CQvError Apply() override;

private:
    qv::MapSteps PickPoints();
    void Insert(const qv::PickedPoint& point);
    void RemoveSelected();
    void ShowPoints(int selected);

    const OBJHANDLE from_, to_;
    std::vector<qv::PickedPoint> added_; // free places become points with OK
    ObjectList* points_;
    QPushButton *remove_, *show_;
};
