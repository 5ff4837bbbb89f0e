// Lays a figure onto known places as well as possible.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <optional>
#include <span>

namespace qv {

// Turns, scales and moves: X = shift.x + a x - b y, Y = shift.y + b x + a y.
struct Similarity
{
    double a = 1;
    double b = 0;
    CQvPoint2 shift{0, 0};

    CQvPoint2 Apply(const CQvPoint2& point) const
    {
        return {shift.x + a * point.x - b * point.y, shift.y + b * point.x + a * point.y};
    }
};

struct PointPair
{
    CQvPoint2 from;
    CQvPoint2 to;
};

enum class Scale
{
    Kept,
    NearlyKept // follows the known places, as map scales and worn tapes demand, but no gross errors
};

inline constexpr double MostScale = 0.002;

// Least squares over all pairs. Nothing when the points of one side are one place.
std::optional<Similarity> FitPoints(std::span<const PointPair> pairs, Scale scale);

} // namespace qv
