/*
 * Turns places on the straight plan into map coordinates by adding waves to them and then rotating
 * about the centre. Four random phases, drawn once, set the waves, and heights share two of them,
 * so one Land must serve a whole village.
 */
#include "land.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double streamAcross = -235;

} // namespace

Land::Land(const CQvPoint2& centre, double bearing, Random& random)
    : centre_(centre), sine_(std::sin(bearing)), cosine_(std::cos(bearing))
{
    const auto phase = [&random] { return random.Between(0, 2 * std::numbers::pi); };
    bend_ = phase();
    ripple_ = phase();
    lean_ = phase();
    meander_ = phase();
}

CQvPoint2 Land::Place(double along, double across) const
{
    constexpr double bendLength = 175, bendWidth = 34;
    const double bend = along / bendLength + bend_;
    const double fromStream = (across - streamAcross) / 42;
    const double shift = bendWidth * std::sin(bend) + 3 * std::sin(along / 61 + ripple_) +
                         9 * std::sin(along / 36 + meander_) * std::exp(-fromStream * fromStream);
    // Side roads leave the main road nearly square, wherever it turns to. Far away that would fold the fields.
    constexpr double farAway = 450;
    // Nearly `across` close to the road, but it never passes 450: at 450 it is 318.
    const double reach = across / std::hypot(1, across / farAway);
    const double turn = -0.75 * reach * bendWidth / bendLength * std::cos(bend);
    // The second term makes the lean zero on the main road.
    const double lean = 11 * std::sin(across / 105 + lean_) - 11 * std::sin(lean_);
    const double east = along + turn + lean;
    const double north = across + shift;
    return {centre_.x + north * cosine_ - east * sine_, centre_.y + north * sine_ + east * cosine_};
}

double Land::Height(const CQvPoint2& place) const
{
    const double north = place.x - centre_.x, east = place.y - centre_.y;
    // Undoes the rotation but not the bends, so the height follows a straight stream line.
    const double across = north * cosine_ + east * sine_;
    const double aboveStream = std::abs(across - streamAcross);
    return 182.4 + 0.021 * aboveStream - 0.000012 * aboveStream * aboveStream + 0.9 * std::sin(east / 140 + bend_) +
           0.5 * std::sin(north / 75 + ripple_);
}
