// How the job is shown and stored. A job without a coordinate system also gets its code set, its documentation centre
// and its system here; afterwards they are only shown.
//
// Everything is checked, and the code register loaded, before anything changes.
#pragma once

#include "gui/map/viewsettings.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/tesseradoc.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;

// What the dialog edits beyond the job and its settings; whoever opened it puts these in force.
struct ProgramSettings
{
    qv::ViewSettings view;
    bool canCheckForUpdate = false; // there is an address to ask
    bool checkForUpdate = false;
};

class CConfigDlg : public CGDialog
{
    Q_OBJECT

public:
    CConfigDlg(CTesseraDoc& document, ProgramSettings& program, QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    // What a new job is chosen to stand on.
    struct Foundation
    {
        CQvUcs ucs;
        int officeIndex = 0;
        std::unique_ptr<CGCodeRegister> codeRegister; // none: the job has it already
    };

    QWidget* MakeJobPage();
    QWidget* MakeMapPage();
    QWidget* MakeColourPage();
    QWidget* MakeCoordinatePage();
    void AddFoundation(qv::Form& form);
    void ShowFoundation(qv::Form& form);
    void AddAutoSave(qv::Form& form);
    CQvError CheckAutoSave();
    void AddChangeColours(qv::Form& form);
    void AddPointNames(qv::Form& form);
    void AddFont(qv::Form& form);

    void OfficeChosen();
    void SystemChosen();
    void ChooseFont();
    void ShowFont();

    bool AgreesToRounding();
    qv::Result<Foundation> ChooseFoundation();
    qv::Result<std::unique_ptr<CGCodeRegister>> LoadRegister(int officeIndex);
    CQvError ApplyToJob(Foundation foundation);

    CTesseraDoc& document_;
    ProgramSettings& program_;
    const bool isNew_; // the job has no coordinate system yet
    DocumentSettings settings_;
    ProgramSettings edited_;

    QComboBox* codeSet_ = nullptr;
    QComboBox* office_ = nullptr;
    bool needsOffice_ = true; // not where none is installed, nor for a job that names another one
    QComboBox* system_ = nullptr;
    QComboBox* scale_ = nullptr;
    int wantedScale_ = document_.Database().GetJob().mapScale;
    QLabel* font_ = nullptr;
    QCheckBox* fullPrecision_ = nullptr;
    QCheckBox* autoSave_ = nullptr;
    QLineEdit* minutes_ = nullptr;
    QString lastMinutes_ = QStringLiteral("10"); // which ticking the box brings back
};
