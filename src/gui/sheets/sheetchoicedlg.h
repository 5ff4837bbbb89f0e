// The part that windows for map sheets share: a sheet is chosen by a place on it or by its name, or all of them.
#pragma once

#include "gui/picks/mapdialog.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/base/result.h"

class QComboBox;
class QLineEdit;
class QPushButton;
class QRadioButton;

class SheetChoiceDlg : public MapDialog
{
    Q_OBJECT

protected:
    using MapDialog::MapDialog;

    // The frame of the choice; `whole` names the way that takes all sheets.
    qv::Form MakeChoice(qv::Form& form, const QString& title, const QString& whole);
    void MakeScale(qv::Form& form);
    virtual void Follow();
    virtual qv::MapSteps Pick();
    void SetPlace(const CQvPoint2& place);

    CQvBaseScale::QvScales Scale() const;
    // The one sheet by its place or name; an error leads to the field.
    qv::Result<std::string> ChosenSheet();

    QRadioButton *byPlace_ = nullptr, *byName_ = nullptr, *whole_ = nullptr;
    QPushButton* pick_ = nullptr;

private:
    void ShowName();
    void ScaleChosen();

    QLineEdit *x_ = nullptr, *y_ = nullptr, *name_ = nullptr;
    QComboBox* scale_ = nullptr;
};
