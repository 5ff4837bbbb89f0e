// Measures lengths, areas and places on the map. The window shows what was clicked so far.
#pragma once

#include "gui/measuring/measurement.h"
#include "gui/picks/mapdialog.h"

class QLabel;
class QLineEdit;
class QRadioButton;

class CGraphInfo : public MapDialog
{
    Q_OBJECT

public:
    CGraphInfo(qv::Workplace& place, qv::Measured kind);
    ~CGraphInfo() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void LayOut();
    // One of the two asks on the map, until the other takes over, or the user gives up and the window closes.
    void Start();
    qv::MapSteps PickPoints(int round);
    qv::MapSteps PickObjects(int round);

    void AddPoint(const CQvPoint2& point);
    void AddObject(const MapObject& object);
    void SetSign(int sign);
    void Clear();
    void Show();
    // Keeps what was measured on the map until it is cleared.
    void Mark(const QvPoints3& line);
    void RemoveMarks();

    const qv::Measured kind_;
    qv::Measurement measurement_;
    QPointer<CTesseraView> view_;
    int round_ = 0;
    int currentMark_ = 0;
    std::vector<int> marks_;

    QLineEdit *value_, *correction_;
    QRadioButton *byPoints_, *byObjects_;
};

namespace qv {

void RegisterMeasuring(qv::Workplace& place);

} // namespace qv
