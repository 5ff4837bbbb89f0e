// Values of total stations in metres and grads. Recorders write whole numbers with a unit sign, or decimal texts with
// a unit letter.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The usual number of decimals for the unit.
inline constexpr int UsualDecimals = -1;

// Empty for a unit that is not known.
std::string RegAngle2Grad(std::int64_t value, int decimals, char unit);
std::string RegDist2Metre(std::int64_t value, int decimals, char unit);

// Unit 'D' is degrees, minutes and seconds (DDD.MMSS), 'G' grads, 'M' mils. Also empty for a text that is no such
// angle.
std::string RegAngleText2Grad(std::string_view text, char unit);
// Unit 'M' is metres, 'F' feet.
std::string RegDistText2Metre(std::string_view text, char unit);
