// Rounding of computed values. For printing GMRound is the rule.
#pragma once

// Rounds a computed value to a multiple of 10^exponent, halves upward. The unit of a negative exponent is a product
// of tenths, so 0.125 gives 0.12: stored values were computed that way.
double RoundValue(double value, int exponent);

// Stands for "do not round" as an exponent.
inline constexpr int GMNoRounding = 32767;

// The value less its correction (none when it is not set). Both are rounded first, so that the figures of a printed
// table add up.
double GMValueWithCorrection(double value, double correction, int exponent);
