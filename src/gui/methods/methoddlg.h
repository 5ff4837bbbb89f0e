// The base of methods that turn measurements against a line into one new point after another.
#pragma once

#include "core/editing/newobject.h"
#include "gui/methods/codefield.h"
#include "gui/methods/measuringline.h"
#include "gui/picks/mapdialog.h"
#include "gui/shell/services/methodreport.h"
#include "qvcommon/base/result.h"

#include <array>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class MethodDlg : public MapDialog
{
    Q_OBJECT

public:
    // "Zapisz": computes the point, lets the user complete it in its record, and goes on with the next one.
    void accept() override;

protected:
    MethodDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title);

    // A field by its name in messages.
    struct Measure
    {
        QLineEdit* field;
        const char* name;
        bool isNeeded = true;
        bool isPositive = false;
    };
    // Call it last: adds code and buttons below the fields. `fields` can be used while there is a line. Each point
    // begins at `first`.
    void Finish(qv::Form& form, QWidget* fields, QLineEdit* first, std::vector<Measure> measures);

    // A line was picked. What is typed for it begins anew.
    virtual void LinePicked() = 0;
    // Shows what follows from the line, which may have moved on the map.
    virtual void ShowLine() = 0;
    // From the checked fields. The height is not set when there is none.
    virtual qv::Result<CQvPoint3> Compute() = 0;
    // What stands above the points of a line, once as long as it stays true.
    struct LineHead
    {
        const char* title;
        std::array<const char*, 2> ends; // how the points of the line are called
        std::vector<std::pair<const char*, const QLineEdit*>> readings;
        std::vector<const char*> columns; // of the points below
    };
    virtual LineHead HeadOfLine() const = 0;
    // What was measured to the point; code, name and coordinates are written around it.
    virtual void ReportMeasures(CQvReport& report) = 0;
    // The table has a last column for the height.
    virtual bool ReportsHeight() const { return false; }

    C2PntsListCtrl& Line() { return *line_; }

private:
    void Follow();
    static bool IsRight(const Measure& measure); // else the user has been told
    std::string WrittenLine(const LineHead& head) const;
    void ReportLine(const LineHead& head);
    MapObject NewPoint(const CODESTC& code, const CQvPoint3& point);
    void Stored(OBJHANDLE point);

    C2PntsListCtrl* line_;
    CodeField* code_ = nullptr;
    QWidget* fields_ = nullptr;
    QLineEdit* first_ = nullptr;
    std::vector<Measure> measures_;
    const std::shared_ptr<qv::PointSeries> series_ = std::make_shared<qv::PointSeries>();
    CGMethodCommon reports_;
    qv::MapMarks computed_;
    std::string reportedLine_; // none: the next point begins a new entry
};
