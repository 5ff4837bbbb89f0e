// New points from directions and distances of one station.
#pragma once

#include "gui/methods/methoddlg.h"
#include "qvcommon/survey/fieldmethods.h"

class QGroupBox;
class QRadioButton;

class GPoleMethod : public MethodDlg
{
    Q_OBJECT

public:
    explicit GPoleMethod(qv::Workplace& place);

protected:
    void LinePicked() override;
    void ShowLine() override;
    // Works on a copy of measured_, so blanking the values not in use leaves the stored ones
    // alone.
    qv::Result<CQvPoint3> Compute() override;
    LineHead HeadOfLine() const override;
    void ReportMeasures(CQvReport& report) override;
    bool ReportsHeight() const override { return true; }

private:
    QWidget* MakeHeights();
    void FollowChoices();
    bool IsSlope() const;
    // An empty error means that the sight can be used; otherwise the error concerns one field.
    CQvError CheckSight(const QvPolarMeasurement& measured) const;

    // Bound to the fields, so it may hold values of disabled ones; use it for a calculation only
    // after Compute's blanking.
    QvPolarMeasurement measured_;
    qv::PickedPoint station_; // that the height of the instrument belongs to
    QLineEdit *reference_, *computedLength_, *distance_, *direction_;
    QRadioButton *horizontal_, *slope_;
    QLineEdit *instrument_, *target_, *angle_, *difference_;
    QRadioButton *byAngle_, *byDifference_, *elevation_, *zenith_;
    QGroupBox* heights_;
};
