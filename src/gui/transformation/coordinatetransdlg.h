// Gives points their coordinates in another system, or carries the whole job into it.
#pragma once

#include "core/transformation/jobtransformation.h"
#include "gui/editing/record/record.h"
#include "gui/picks/mapdialog.h"
#include "gui/transformation/tiepointpanel.h"
#include "qvcommon/report/qvreport.h"
#include "qvcommon/ucs/qvglobaltransformation.h"

#include <span>

class QCheckBox;
class QComboBox;
class QLabel;
class QRadioButton;

class CCoordinateTrans : public MapDialog
{
    Q_OBJECT

public:
    explicit CCoordinateTrans(qv::Workplace& place);

protected:
    bool MayDropWork() override { return ties_->MayDropPoints(); }
    CQvError Apply() override;

private:
    enum class Way
    {
        Affine = 1,
        Helmert = 2,
        Heights = 3,
        BuiltIn = 4
    };

    // --- Look
    void MakeMethod(qv::Form& form);
    void MakePurpose(qv::Form& form);
    void MakePoints(qv::Form& form);
    void MakeReport(qv::Form& form);
    Way ChosenWay() const;
    bool UsesTies() const { return ChosenWay() == Way::Affine || ChosenWay() == Way::Helmert; }
    std::string TargetName() const;
    void WayChosen();
    void TargetChosen();
    void Follow();

    // --- Points
    qv::TiePoint TieOf(const MapObject& point) const;
    bool TakeAuxiliary(qv::TiePoint& tie, const MapObject& point) const;
    qv::MapSteps PickTies();
    void ChooseTies();
    void ChoosePoints();
    void ChooseObjects(std::function<void(const std::vector<OBJHANDLE>&)> chosen, CodeRights rights);

    // --- The run
    CQvError Check() const;
    std::string WayWithoutTies() const;
    CQvError Prepare();
    bool Confirm() const;
    bool LeavesCentre() const; // or stays away from its system
    bool KeepsSizes() const;
    bool StaysInSystem(std::span<const OBJHANDLE> points) const;
    bool TakesAuxiliaryAsTheyAre() const;
    CQvError Transform();
    CQvError ChangeSystem(qv::OperationHost& host);
    std::string ReportHead() const;
    std::string Purpose() const;
    void WriteReport(const std::string& head) const;
    std::string Settings() const;
    void ReportHausbrandt(CQvReport& report) const;

    const qv::PickWay primaryWay_ = qv::BeginningWith(qv::ViewMode::PickObject); // of pointing at tie points
    const qv::PickWay secondaryWay_ = qv::BeginningWith(qv::ViewMode::FreePoint);
    qv::JobTransformation transformation_;
    CQvGlobalTransformation global_;
    std::vector<OBJHANDLE> chosen_;
    std::size_t given_ = 0; // how many of them got coordinates
    double heightShift_ = qv::NotSet;
    CQvReport::Style reportStyle_ = CQvReport::Style::Html;
    std::filesystem::path reportFile_;

    QComboBox* way_ = nullptr;
    QCheckBox* shiftsHeights_ = nullptr;
    QLineEdit* shift_ = nullptr;
    QCheckBox* usesHausbrandt_ = nullptr;
    QComboBox* hausbrandtFile_ = nullptr;
    QRadioButton* auxiliary_ = nullptr;
    QRadioButton* wholeJob_ = nullptr;
    QPushButton* choosePoints_ = nullptr;
    QLabel* chosenCount_ = nullptr;
    QComboBox* target_ = nullptr;
    QCheckBox* takesAuxiliary_ = nullptr;
    QCheckBox* replacesAuxiliary_ = nullptr;
    TiePointPanel* ties_ = nullptr;
    QList<QPushButton*> tieButtons_;
    QPushButton* record_ = nullptr;
    qv::RecordBeside shownRecord_; // of the selected tie point
    QCheckBox* hasReport_ = nullptr;
    QLineEdit* reportPath_ = nullptr;
};
