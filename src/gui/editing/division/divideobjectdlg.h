// Divides a line or an area along lines that the user draws; each part is then completed in its record.
#pragma once

#include "core/editing/objectdivision.h"
#include "gui/editing/division/divisiondlg.h"
#include "gui/picks/mapmarks.h"

#include <optional>

class QLabel;

class CDivideObjectDlg : public DivisionDlg
{
    Q_OBJECT

public:
    explicit CDivideObjectDlg(qv::Workplace& place);

protected:
    bool MayDropWork() override;

private:
    qv::MapSteps Divide();
    qv::PointAsk NextPoint() const;
    enum class Next
    {
        Point,
        Parts,
        End
    };
    CQvPoint2 OnBoundary(const qv::PickedPoint& point) const;
    Next TakePoint(const qv::PickedPoint& point);
    void ShowDivision();
    void Instruct(const QString& text);

    void EnterAll(bool removes);

    std::optional<qv::ObjectDivision> division_;
    // Where free places were pointed at last, no click would meet the boundary.
    const qv::PickWay way_ = qv::BeginningWith(qv::ViewMode::PickObject);
    qv::MapMarks shape_;
    QLabel* instruction_;
};

namespace qv {

void RegisterObjectDivision(Workplace& place);

} // namespace qv
