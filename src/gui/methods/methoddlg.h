// The base of methods that turn measurements against a line into one new point after another.
#pragma once

#include "gui/methods/codefield.h"
#include "gui/methods/measuringline.h"
#include "gui/picks/mapdialog.h"
#include "gui/shell/services/methodreport.h"
#include "qvcommon/base/result.h"

class MethodDlg : public MapDialog
{
    Q_OBJECT

public:
    // "Zapisz": computes the point, lets the user complete it in its record, and goes on with the next one.
    void accept() override;

protected:
    MethodDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title);

    // Call it last: adds code and buttons below the fields. `fields` can be used while there is a line. What is
    // `measured` to each point is empty for the next one, which begins at the first of them.
    void Finish(qv::Form& form, QWidget* fields, std::vector<QLineEdit*> measured);

    // A line was picked. The fields get its values.
    virtual void LinePicked() = 0;
    // From the checked fields. The height is not set when there is none.
    virtual qv::Result<CQvPoint3> Compute() = 0;
    // What stands once above the points of a line, and the head of their table.
    virtual void ReportLine(CQvReport& report) = 0;
    // What was measured to the point; code, name and coordinates are written around it.
    virtual void ReportMeasures(CQvReport& report) = 0;
    // The table has a last column for the height.
    virtual bool ReportsHeight() const { return false; }

    C2PntsListCtrl& Line() { return *line_; }
    static void ReportHead(CQvReport& report, std::initializer_list<const char*> titles);

private:
    void Follow();
    MapObject NewPoint(const CODESTC& code, const CQvPoint3& point);
    void Stored(OBJHANDLE point);
    void ClearMeasured();

    C2PntsListCtrl* line_;
    CodeField* code_ = nullptr;
    QWidget* fields_ = nullptr;
    std::vector<QLineEdit*> measured_;
    MapObject previous_; // the next point takes over what was typed for it
    CGMethodCommon reports_;
    qv::MapMarks computed_;
    bool isNewLine_ = true;
};
