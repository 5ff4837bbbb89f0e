// The units in which numeric fields are shown. Objects keep square metres, metres and radians.
#pragma once

#include <string_view>

// By the number that the register gives a field; an unknown number has no name and changes no value.
std::string_view UnitName(int unit);
bool IsAreaUnit(int unit);
double ValueToBaseUnit(int unit, double value);
// Grads run clockwise and are read back as 400, never as 0.
double ValueFromBaseUnit(int unit, double value);
