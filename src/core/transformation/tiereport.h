// Tells of a transformation by tie points: its parameters, the points and how well they agree.
#pragma once

#include "core/transformation/tiepoints.h"
#include "qvcommon/report/qvreport.h"
#include "qvcommon/ucs/qvcommonpointstransformation.h"

namespace qv {

void WriteTieReport(CQvReport& report, const QvCommonPointsTransformation& transformation,
                    std::span<const TiePoint> points, const QvCommonPointsTransformation::Accuracy& accuracy,
                    int decimals);

} // namespace qv
