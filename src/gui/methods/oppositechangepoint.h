// The part of one point in staking out: station, reference or new point, and the value that goes with it.
#pragma once

#include "gui/shell/gdialog.h"
#include "qvcommon/survey/stakeout.h"

#include <functional>

class QLineEdit;
class QRadioButton;

class COppositeChangePoint : public CGDialog
{
    Q_OBJECT

public:
    struct Rules
    {
        QString code, name; // of the point
        int decimals = 2;
        QString valueLabel;
        bool canBeStation = true;
        bool canBeReference = true;
        bool stationHasValue = false; // the reading of the tape at the start
        double CQvOppositePoint::*value = nullptr;
        std::function<double()> proposal; // for a reference without a value; not set: none
    };

    COppositeChangePoint(CQvOppositePoint& point, const Rules& rules, QWidget* parent);

protected:
    CQvError Apply() override;

private:
    CQvOppositePoint::Kind Kind() const;
    void Follow();

    CQvOppositePoint& point_;
    const Rules rules_;
    QRadioButton *station_, *reference_, *new_;
    QLineEdit* value_;
    QString proposed_; // stands in the field until the user types something else
};
