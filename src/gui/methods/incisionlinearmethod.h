// New points from two distances to the ends of a line.
#pragma once

#include "gui/methods/methoddlg.h"
#include "qvcommon/survey/fieldmethods.h"

class CGIncisionLinearMethod : public MethodDlg
{
    Q_OBJECT

public:
    explicit CGIncisionLinearMethod(qv::Workplace& place);

protected:
    void LinePicked() override;
    void ShowLine() override;
    qv::Result<CQvPoint3> Compute() override;
    LineHead HeadOfLine() const override;
    void ReportMeasures(CQvReport& report) override;

private:
    double fromStart_ = 0, fromEnd_ = 0;
    QvSide side_ = QvSide::Right;
    QLineEdit *length_, *start_, *end_;
};
