// Draws frames of map sheets into the job: around a place, by name, for the whole map or for a window.
#pragma once

#include "core/methods/sheetframe.h"
#include "gui/sheets/sheetchoicedlg.h"

class CQvColorButton;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;
class QRadioButton;

class CFrameContourDlg : public SheetChoiceDlg
{
    Q_OBJECT

public:
    explicit CFrameContourDlg(qv::Workplace& place);

protected:
    CQvError Apply() override;

private:
    void Follow() override;
    qv::MapSteps Pick() override;
    // What the user asked for; an error leads to the field.
    qv::Result<std::vector<std::string>> Sheets();

    static qv::SheetFrameStyle style; // as the user left it, until the program ends
    QRadioButton* byWindow_;
    QCheckBox *showsName_, *withoutOutline_;
    qv::Colour colour_;
    CQvRect window_;
};
