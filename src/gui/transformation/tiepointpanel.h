// The tie points of a window that transforms by them: their list, their ways over the map, their file, and the
// parameters that follow from them.
#pragma once

#include "core/transformation/tiepoints.h"
#include "gui/picks/mapmarks.h"
#include "gui/picks/pickedpoint.h"
#include "gui/shell/workplace.h"
#include "qvcommon/ucs/qvcommonpointstransformation.h"
#include "qvcontrols/lists/tablelist.h"

#include <QWidget>

class QLineEdit;
class QPushButton;

class TiePointPanel : public QWidget
{
    Q_OBJECT

public:
    using Method = QvCommonPointsTransformation::TransformationType;
    struct Row
    {
        qv::TiePoint point = {{}, {}};
        CQvPoint2 residual = {};
        double error = qv::NotSet;
    };
    // What was computed, until the points or the method change.
    struct Result
    {
        QvCommonPointsTransformation transformation;
        QvCommonPointsTransformation::Accuracy accuracy;
    };

    // With `hasData` the points tell more than their places.
    TiePointPanel(qv::Workplace& place, bool hasData, QWidget* parent);

    qv::TableList<Row>& Table() { return *table_; }
    std::vector<qv::TiePoint> Points() const;
    void AddPoint(qv::TiePoint point);
    // Before the window closes without them: asks once there is more than a minute's work in points that no file holds.
    bool MayDropPoints() const;
    // After a change of the points from outside.
    void Reset();
    // Points of the list that were moved on the map since: the result for their former places goes.
    void FollowMap();
    void SetMethod(Method method, bool useHausbrandt = false);
    const std::optional<Result>& GetResult() const { return result_; }

    // The place of a point, with its height when it is one of the map.
    CQvPoint3 PlaceOf(const qv::PickedPoint& picked) const;

signals:
    void changed(); // the selection, the points, or what follows from them

private:
    void MakeTable(bool hasData);
    QPushButton* AddButton(const char* name, const QString& text, void (TiePointPanel::*action)());
    void Follow();
    void Add();
    void Edit();
    void Remove();
    void Read();
    void Save();
    void Compute();
    bool CheckPoints(const std::vector<qv::TiePoint>& points);

    qv::Workplace& place_;
    bool hasData_;
    Method method_ = Method::Conformal;
    bool useHausbrandt_ = false;
    std::optional<Result> result_;
    int unsavedPoints_ = 0; // entered or corrected
    qv::MapMarks ways_;

    qv::TableList<Row>* table_ = nullptr;
    QPushButton* edit_ = nullptr;
    QPushButton* remove_ = nullptr;
    QPushButton* compute_ = nullptr;
    QLineEdit* pointsError_ = nullptr;
    QLineEdit* transformationError_ = nullptr;
};
