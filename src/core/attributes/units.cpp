/*
 * Converts numbers between the unit in which they are shown and the one that objects keep, by a
 * factor from a table or, for grads and degrees, by their share of a full turn.
 */
#include "core/attributes/units.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr double fullTurn = 2 * std::numbers::pi;

struct Unit
{
    int number;
    std::string_view name;
    double factor; // 0: an angle
};

constexpr int grads = 20;
constexpr int degrees = 21;
constexpr std::array<Unit, 11> units = {{{1, "km2", 1e6},
                                         {2, "ha", 1e4},
                                         {3, "a", 100},
                                         {4, "m2", 1},
                                         {10, "km", 1000},
                                         {11, "m", 1},
                                         {12, "mm", 0.001},
                                         {grads, "g", 0},
                                         {degrees, "deg", 0},
                                         {22, "rad", 1},
                                         {30, "m3", 1}}};

const Unit* FindUnit(int number)
{
    const auto unit = std::ranges::find(units, number, &Unit::number);
    return unit == units.end() ? nullptr : &*unit;
}

} // namespace

std::string_view UnitName(int unit)
{
    const Unit* found = FindUnit(unit);
    return found ? found->name : std::string_view();
}

bool IsAreaUnit(int unit)
{
    // The area units must keep the numbers 1 to 4 without a gap, as the range is tested and not
    // the table.
    constexpr int squareKilometres = 1, squareMetres = 4;
    return unit >= squareKilometres && unit <= squareMetres;
}

double ValueToBaseUnit(int unit, double value)
{
    // Both angles must be dealt with before the lookup, as their factor 0 would make every value
    // 0. 100 grads become 1 - 0.25 of a turn, 1.5 pi.
    if (unit == grads)
        return (1 - std::fmod(value, 400) / 400) * fullTurn;
    if (unit == degrees)
        return std::fmod(value, 360) / 360 * fullTurn;
    const Unit* found = FindUnit(unit);
    return found ? value * found->factor : value;
}

double ValueFromBaseUnit(int unit, double value)
{
    // Here the factor 0 would be a divisor. 1.5 pi is 0.75 of a turn and gives 400 * 0.25 = 100
    // grads.
    if (unit == grads)
        return 400 * (1 - std::fmod(value, fullTurn) / fullTurn);
    if (unit == degrees)
        return 360 * std::fmod(value, fullTurn) / fullTurn;
    const Unit* found = FindUnit(unit);
    return found ? value / found->factor : value;
}
