// Numbers in fields.
#pragma once

#include <QString>

// The number with at least two decimals, and at most the given ones without the zeros at their end.
QString QvDoubleText(double value, int decimals);
