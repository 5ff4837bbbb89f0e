// What is set on the instrument, or read on the tape, to mark points of the map on the ground.
#pragma once

#include "gui/methods/stakeoutdlg.h"

// Measures along a line between two points, and offsets from it.
class COppositeMeasureRectMethod : public StakeOutDlg
{
    Q_OBJECT

public:
    explicit COppositeMeasureRectMethod(qv::Workplace& place);

protected:
    CQvError Compute(Points& points) override;
    void ClearResults(Points& points) override;
    std::vector<qv::DisplayItem> Sketch(const Points& points, double textHeight) const override;
    std::string ReportText() const override;
    double CQvOppositePoint::*GivenValue() const override { return &CQvOppositePoint::distance; }
    bool MayHaveManyReferences() const override { return false; }
    double ProposeValue(const CQvOppositePoint& reference, const CQvOppositePoint& station) const override;

private:
    QComboBox* decimals_;
    QvMeasuringLineCheck check_;
    QLineEdit *permissible_, *obtained_, *computedEnd_, *measuredEnd_;
};

// Directions and distances from a station.
class COppositePoleMethod : public StakeOutDlg
{
    Q_OBJECT

public:
    explicit COppositePoleMethod(qv::Workplace& place);

protected:
    CQvError Compute(Points& points) override;
    void ClearResults(Points& points) override;
    void WarnOfExceeded() override;
    std::vector<qv::DisplayItem> Sketch(const Points& points, double textHeight) const override;
    std::string ReportText() const override;
    double CQvOppositePoint::*GivenValue() const override { return &CQvOppositePoint::across; }
    bool MayHaveManyReferences() const override { return true; }
    double ProposeValue(const CQvOppositePoint& reference, const CQvOppositePoint& station) const override;

private:
    std::string Direction(const CQvOppositePoint& point) const;
    std::string Deviation(const CQvOppositePoint& point) const;

    QComboBox *lengths_, *angles_;
    QLineEdit *tolerance_, *spread_, *meanError_;
    double allowed_ = qv::NotSet; // then every deviation is good
    QvStationOrientation orientation_;
};
