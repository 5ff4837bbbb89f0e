// Azimuths, distances and angles along points that are picked on the map or typed.
#pragma once

#include "core/methods/azimuths.h"
#include "gui/methods/pointbyname.h"
#include "gui/picks/mapdialog.h"
#include "gui/picks/mapmarks.h"
#include "qvcontrols/lists/tablelist.h"

class QCheckBox;
class QComboBox;
class QRadioButton;

class CAzimuthDistanceAngleDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CAzimuthDistanceAngleDlg(qv::Workplace& place);

    // "Raport"; the window stays open.
    void accept() override;

private:
    struct CListPoint : qv::ListedPoint
    {
        bool isCodeTyped = false; // else the code is that of the point found by its name
        qv::AzimuthRow measures = {};
    };

    void MakeList();
    static CellPlace CellAfter(CellPlace edited, const CListPoint& typed);
    qv::MapSteps PickPoints();
    void RemoveRows();
    void TakeCode(CListPoint& row, const std::string& code);
    void TakeName(CListPoint& row, const std::string& name);
    bool Find(CListPoint& row, const std::string& code);
    void TakePoint(std::size_t row, const std::string& name, OBJHANDLE point);
    void GoOnBelow(std::size_t row);
    void TakeCoordinate(CListPoint& row, double CQvPoint2::*coordinate, const std::string& typed);
    // After any change: values, the empty last row in which the next point is typed, the lines on the map.
    void Refresh();
    int Decimals() const { return Document().GetSettings().coordinateDecimals; }

    qv::TableList<CListPoint>* list_;
    QComboBox *lengthDecimals_, *angleDecimals_;
    QCheckBox* corrects_;
    QRadioButton* toFile_;
    qv::MapMarks marks_;
    qv::PointByName names_;
};
