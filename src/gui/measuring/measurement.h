// A length or an area that is measured point by point, and the sum of such measurements.
#pragma once

#include "qvcommon/geometry/qvrect.h"
#include "qvcommon/ucs/qvucs.h"

namespace qv {

enum class Measured
{
    Length = 1,
    Area = 2,
    Coordinates = 3
};

class Measurement
{
public:
    struct Result
    {
        double value = 0;
        double correction = 0; // of the projection
    };

    Measurement(Measured kind, const CQvUcs& ucs) : kind_(kind), ucs_(ucs) {}

    void AddPoint(const CQvPoint2& point);
    // A whole outline is a measurement of its own.
    void AddOutline(const QvPoints3& outline);
    // What follows is added or taken away.
    void SetSign(int sign);
    void Clear();

    const QvPoints3& Points() const { return points_; }
    Result Total() const;

private:
    Result Measure(QvPoints3 points) const;
    void Commit();

    Measured kind_;
    CQvUcs ucs_;
    int sign_ = 1;
    QvPoints3 points_;
    Result committed_;
};

} // namespace qv
