// Moves points into a frame with its origin near by, and back. Coordinates that are not set stay so.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <optional>
#include <span>

// A point or an origin without coordinates leaves the point as it is.
CQvPoint2 GMNormalizePoint2(const CQvPoint2& point, double scale, const CQvPoint2& origin);
CQvPoint3 GMNormalizePoint3(const CQvPoint3& point, double scale, const CQvPoint2& origin);
CQvPoint2 GMDeNormalizePoint2(const CQvPoint2& point, double scale, const CQvPoint2& origin);
CQvPoint3 GMDeNormalizePoint(const CQvPoint3& point, double scale, const CQvPoint2& origin);

// Moves `points` so that `origin`, or else their first point, becomes (0, 0). The result is the origin of a second
// call that moves them back.
CQvPoint2 GMNormalizePoly(std::span<CQvPoint2> points, std::optional<CQvPoint2> origin = {});
CQvPoint2 GMNormalizePoly(std::span<CQvPoint3> points, std::optional<CQvPoint2> origin = {});

// The same, dividing by `scale`. GMDeNormalizePoly undoes it when it gets the origin itself.
CQvPoint2 GMNormalizePoly(std::span<CQvPoint3> points, double scale, std::optional<CQvPoint2> origin = {});
void GMDeNormalizePoly(std::span<CQvPoint3> points, double scale, const CQvPoint2& origin);
