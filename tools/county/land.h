// The lie of the land. A village is planned on a straight frame, metres along its main road and across it; this bends
// the frame into curved roads and skew fields, so that whatever fits together on the plan does so on the map.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "random.h"

class Land
{
public:
    // `centre` is the place of `along`, `across` = 0.
    Land(const CQvPoint2& centre, double bearing, Random& random);

    CQvPoint2 Place(double along, double across) const;
    double Height(const CQvPoint2& place) const;

private:
    CQvPoint2 centre_;
    double sine_, cosine_;
    double bend_, ripple_, lean_, meander_; // phases
};
