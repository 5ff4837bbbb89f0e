// New points from readings of a tape along a line and offsets from it.
#pragma once

#include "gui/methods/methoddlg.h"

class CGMeasureRectangularMethod : public MethodDlg
{
    Q_OBJECT

public:
    explicit CGMeasureRectangularMethod(qv::Workplace& place);

protected:
    void LinePicked() override;
    void ShowLine() override;
    qv::Result<CQvPoint3> Compute() override;
    LineHead HeadOfLine() const override;
    void ReportMeasures(CQvReport& report) override;

private:
    double startReading_ = 0, endReading_ = 0, reading_ = 0, offset_ = 0;
    QLineEdit *start_, *end_, *computed_, *permissible_, *obtained_, *measure_, *side_;
};
