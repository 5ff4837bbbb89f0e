// What both windows for staking out points share: the list of points with their parts in the measurement, the sketch on
// the map and the report.
#pragma once

#include "gui/picks/mapdialog.h"
#include "gui/picks/mapmarks.h"
#include "qvcommon/survey/stakeout.h"
#include "qvcontrols/lists/tablelist.h"

class QComboBox;
class QLineEdit;
class QPushButton;

class StakeOutDlg : public MapDialog
{
    Q_OBJECT

public:
    ~StakeOutDlg() override;

protected:
    using Points = std::vector<CQvOppositePoint>;
    using Column = qv::TableList<CQvOppositePoint>::Column;

    StakeOutDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title);

    // Call it last. The result fields stand below the list.
    void Finish(std::vector<Column> valueColumns,
                const std::function<void(qv::Form& left, qv::Form& right)>& addFields);

    // Fills in the values and shows the results; an error leaves everything as it was.
    virtual CQvError Compute(Points& points) = 0;
    virtual void ClearResults(Points& points) = 0;
    virtual void WarnOfExceeded() {}
    virtual std::vector<qv::DisplayItem> Sketch(const Points& points, double textHeight) const = 0;
    virtual std::string ReportText() const = 0;
    // The value that the user gives for the station or a reference.
    virtual double CQvOppositePoint::*GivenValue() const = 0;
    virtual bool MayHaveManyReferences() const = 0;
    virtual double ProposeValue(const CQvOppositePoint& reference, const CQvOppositePoint& station) const = 0;

    void Run(); // "Oblicz"
    // After a change of what was computed from.
    void Reset();
    void FollowPoints(); // those that were moved or erased on the map
    bool IsComputed() const { return isComputed_; }
    const Points& GetPoints() const { return list_->Rows(); }
    const MapObject* ObjectOf(const CQvOppositePoint& point) const;
    // `usual` is chosen at first.
    QComboBox* MakeDecimals(const char* name, int usual);
    std::string Text(double value, const QComboBox* decimals) const;
    void RefreshList() { list_->Refresh(); }
    // The points for the report: `heads` and `values` follow code, name and coordinates.
    std::string PointTable(std::string_view heads,
                           const std::function<std::string(const CQvOppositePoint&)>& values) const;
    // Writing along a line of the sketch that ends at `place`; nobody reads it upside down.
    static qv::DisplayItem Label(const std::string& text, const CQvPoint2& place, double azimuth, double height,
                                 qv::Colour colour);

private:
    std::vector<Column> PointColumns() const;
    void MakeButtons(qv::Form& form);
    QLineEdit* MakeTextHeight();
    void ChoosePoints();
    void AddPoints(const std::vector<OBJHANDLE>& objects);
    void ChangePoint();
    void RemovePoints();
    qv::MapSteps FindPoint();
    qv::MapSteps ShowSketch();
    void ShowRecord();
    // Of the selected points, or of all when only parts of the measurement itself are selected.
    std::vector<qv::DisplayItem> CurrentSketch() const;
    void KeepSketch();
    void DropSketch();
    void WriteReport();
    void UpdateButtons();
    double TextHeight() const;

    qv::TableList<CQvOppositePoint>* list_ = nullptr;
    QPushButton *remove_, *change_, *find_, *more_, *compute_, *report_, *mark_, *show_;
    double textHeight_;              // millimetres of the map
    std::vector<PRIMHANDLE> sketch_; // "Zaznacz" leaves it in the job's drawing
    std::filesystem::path reportFile_;
    bool isComputed_ = false;
};
