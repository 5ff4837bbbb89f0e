// Draws frames of map sheets into the job: around a place, by name, for the whole map or for a window.
#pragma once

#include "core/methods/sheetframe.h"
#include "gui/picks/mapdialog.h"

class CQvColorButton;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;
class QRadioButton;

class CFrameContourDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CFrameContourDlg(qv::Workplace& place);

protected:
    CQvError Apply() override;

private:
    void MakeChoice(qv::Form& form);
    void Follow();
    void ShowName();
    void ScaleChosen();
    qv::MapSteps Pick();
    CQvPoint2 Point() const;
    CQvBaseScale::QvScales Scale() const;
    // What the user asked for; an error leads to the field.
    qv::Result<std::vector<std::string>> Sheets();

    static qv::SheetFrameStyle style; // as the user left it, until the program ends
    QRadioButton *byPlace_, *byName_, *whole_, *byWindow_;
    QLineEdit *x_, *y_, *name_;
    QPushButton* pick_;
    QComboBox* scale_;
    QCheckBox *showsName_, *withoutOutline_;
    qv::Colour colour_;
    CQvRect window_;
};
