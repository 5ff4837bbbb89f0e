// The one rounding rule of the program.
#pragma once

// Rounds to a multiple of 10^exponent: -2 gives hundredths, 0 whole numbers, 2 hundreds. Halves go up, and
// a fraction just below a half counts as one, since 1.005 is stored as 1.00499999999999989.
double GMRound(double value, int exponent);
