// The edges of a road, a ditch or a wall from one measured line of its points and the width.
#pragma once

#include "core/editing/newobject.h"
#include "core/methods/outline.h"
#include "gui/methods/codefield.h"
#include "gui/picks/mapdialog.h"
#include "gui/picks/mapmarks.h"
#include "gui/shell/services/methodreport.h"
#include "gui/shell/services/objectlist.h"

class QLineEdit;

class COutlineMethodDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit COutlineMethodDlg(qv::Workplace& place);

    // "Zapisz": the first point is completed in its record, and with "Auto" the others follow it.
    void accept() override;

private:
    qv::MapSteps PickLine();
    void ShowLine();
    // Nothing when one of its points was erased meanwhile: the others make a different line.
    QvPoints2 MeasuredLine() const;
    void AddNext();
    void AddRest();
    MapObject Prepared() const; // the next point
    void Report(OBJHANDLE added);
    void StartReport();
    void EndRun();

    std::vector<OBJHANDLE> line_;
    qv::OutlineLine kind_ = qv::OutlineLine::Axis;
    double width_ = 0;
    QvPoints2 outline_;
    std::size_t next_ = 0;
    const std::shared_ptr<qv::PointSeries> series_ = std::make_shared<qv::PointSeries>();
    bool isNewEntry_ = true;
    bool isAuto_ = false;
    ObjectList* list_;
    QLineEdit* widthEdit_;
    CodeField* code_;
    CGMethodCommon reports_;
    qv::MapMarks marks_;
};
