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
    // Free places become points.
    qv::Result<std::vector<OBJHANDLE>> MakePoints();
    qv::Result<MapObject> WithPoints(const MapObject& object, const std::vector<OBJHANDLE>& points) const;
    // Objects with this side that can take the points as they are now.
    std::vector<OBJHANDLE> FindTakers();
    void Insert(const qv::PickedPoint& point);
    void RemoveSelected();
    void ShowPoints(int selected);

    const OBJHANDLE from_, to_;
    const std::vector<OBJHANDLE> onSide_;
    std::vector<qv::PickedPoint> added_;
    ObjectList* points_;
    QPushButton *remove_, *show_;
};
