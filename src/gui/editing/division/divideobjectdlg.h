// Divides a line or an area along lines that the user draws; each part is then completed in its record.
#pragma once

#include "core/editing/objectdivision.h"
#include "core/editing/objectedit.h"
#include "gui/map/viewmark.h"
#include "gui/picks/mapdialog.h"

#include <optional>

class QLabel;

class CDivideObjectDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CDivideObjectDlg(qv::Workplace& place);

    void done(int result) override;

private:
    qv::MapSteps Divide();
    qv::PointAsk NextPoint() const;
    enum class Next
    {
        Point,
        Parts,
        End
    };
    Next TakePoint(const qv::PickedPoint& point);
    void ShowDivision();
    void Instruct(const QString& text);

    qv::MapSteps EnterParts(bool removes);
    // Nothing when the user gave up.
    qv::MapQuestion<std::optional<MapObject>> CompletePart(MapObject part,
                                                           std::function<CQvError(const MapObject&)> store);

    std::optional<qv::ObjectDivision> division_;
    qv::ObjectEdit points_; // keeps those of the parts until they are stored
    qv::ViewMark shape_;
    QLabel* instruction_;
};

namespace qv {

void RegisterObjectDivision(Workplace& place);

} // namespace qv
