// Tells how a raster was fitted: the transformation, its points and how well they agree.
#pragma once

#include "core/rasters/tiepoints.h"
#include "qvcommon/report/qvreport.h"
#include "qvcommon/ucs/qvcommonpointstransformation.h"

namespace qv {

void WriteFittingReport(CQvReport& report, const QvCommonPointsTransformation& transformation,
                        std::span<const TiePoint> points, const QvCommonPointsTransformation::Accuracy& accuracy,
                        int decimals);

} // namespace qv
