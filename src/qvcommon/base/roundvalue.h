#pragma once

// Rounds a computed value to a multiple of 10^exponent, halves upward. The unit of a negative exponent is a product
// of tenths, so 0.125 gives 0.12: stored values were computed that way. For printing GMRound is the rule.
double RoundValue(double value, int exponent);
