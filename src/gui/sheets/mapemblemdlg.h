// The name of the map sheet, or of the cadastral sheet, that holds a place: picked again and again, or typed.
#pragma once

#include "gui/picks/mapdialog.h"

class QLineEdit;

class CMapEmblemDlg : public MapDialog
{
    Q_OBJECT

public:
    enum class Kind
    {
        MapSheet,
        SegregationUnit
    };
    CMapEmblemDlg(qv::Workplace& place, Kind kind);

private:
    qv::MapSteps PickPlaces();
    void ShowName();

    const Kind kind_;
    QLineEdit *x_, *y_, *name_;
};
