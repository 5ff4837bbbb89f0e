// New points where any number of cutting lines cross one reference line.
#pragma once

#include "core/editing/newobject.h"
#include "core/methods/lineintersection.h"
#include "gui/methods/codefield.h"
#include "gui/methods/measuringline.h"
#include "gui/methods/pointbyname.h"
#include "gui/picks/mapdialog.h"
#include "gui/shell/services/methodreport.h"

class QCheckBox;
class QLineEdit;
class QPushButton;

class CMethodIntersectionDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CMethodIntersectionDlg(qv::Workplace& place);

    // "Zapisz": a point for every crossing, row after row; then the window closes.
    void accept() override;

private:
    using End = qv::ListedPoint;
    struct CLineRec
    {
        End first, second;
        std::optional<CQvPoint2> crossing = {};

        bool IsComplete() const { return first.HasPlace() && second.HasPlace(); }
    };

    void MakeList();
    void AddEndColumns(std::vector<qv::TableList<CLineRec>::Column>& columns, const QString& number,
                       End CLineRec::*end);
    void TakeCode(CLineRec& line, End CLineRec::*end, const std::string& code);
    void TakeName(CLineRec& line, End CLineRec::*end, const std::string& name);
    bool Find(CLineRec& line, End CLineRec::*end, const std::string& code);
    void GoOnBehind(std::size_t row, End CLineRec::*end);
    qv::MapSteps PickLines();
    qv::MapSteps LookAtMap();
    void RemoveRows();
    // After any change: crossings, the empty last row, the lines on the map.
    void Refresh();
    std::optional<qv::Line> Reference() const;
    void ShowMarks();

    bool MayLeaveOut();
    // The rows with a crossing, one after another.
    void SaveNext();
    // The record of the next point was cancelled.
    void GivenUp();
    CQvError Store(const MapObject& object, bool isAuto);
    MapObject Prepared() const;
    void Report(const MapObject& object);
    void StartReport();

    C2PntsListCtrl* reference_;
    qv::TableList<CLineRec>* lines_;
    QLineEdit* move_;
    double offset_ = 0; // to the right
    QCheckBox* extends_;
    CodeField* code_;
    std::vector<CLineRec> saved_; // what is being saved
    std::size_t next_ = 0;
    const std::shared_ptr<qv::PointSeries> series_ = std::make_shared<qv::PointSeries>();
    bool isAuto_ = false;
    bool isNewEntry_ = true;
    CGMethodCommon reports_;
    qv::MapMarks marks_;
    qv::PointByName names_;
};
