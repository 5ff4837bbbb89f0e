// The line that measurements refer to: two points of the map or free places, shown in a list and on the map.
#pragma once

#include "gui/picks/mapasker.h"
#include "gui/picks/mapmarks.h"
#include "qvcommon/report/qvreport.h"
#include "qvcontrols/lists/tablelist.h"

#include <optional>

// Named as it is in the program's messages.
class C2PntsListCtrl : public QWidget
{
    Q_OBJECT

public:
    C2PntsListCtrl(qv::Workplace& place, const QString& pickText, QWidget* parent);

    // Asks for both points on the map; one click on a side of an object gives both at once.
    qv::MapSteps StartLinePick();

    // Two ends, and neither was erased meanwhile.
    bool IsComplete() const;
    // Of a complete line, as its points stand now.
    CQvPoint3 GetFirstPoint() const { return PointOf(ends_[0]); }
    CQvPoint3 GetSecondPoint() const { return PointOf(ends_[1]); }
    double Length() const;
    const qv::PickedPoint& GetFirst() const { return ends_[0]; }
    // Rows with code, name and coordinates, for a report.
    void Report(CQvReport& report, std::initializer_list<const char*> titles) const;

signals:
    void linePicked(); // also when it is gone: the user gave up
    void lineMoved();  // with its points on the map, or one of them was erased

private:
    CQvPoint3 PointOf(const qv::PickedPoint& end) const; // the height is not set without one
    std::string CodeOf(const qv::PickedPoint& end) const;
    void Take(std::vector<qv::PickedPoint> ends);
    void Show();
    void FollowMap();
    std::vector<CQvPoint3> Places() const;

    qv::Workplace& place_;
    std::vector<qv::PickedPoint> ends_;
    std::vector<CQvPoint3> shown_; // where the ends stood then
    qv::TableList<qv::PickedPoint>* list_;
    qv::MapMarks marks_;
};
