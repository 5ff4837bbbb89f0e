// Rounds the areas of the parts of a whole so that the rounded parts add up to the rounded whole.
#pragma once

#include <span>
#include <vector>

// Which parts take a correction: those with the largest rounding error, absolute or relative, or the largest parts.
enum class QvRoundErrType
{
    Absolute = 0,
    Relative = 1,
    BySize = 2
};

enum class GMRoundResult
{
    Done = 0,
    PartsTooLarge = 1, // more units to take off than there are parts
    PartsTooSmall = 2, // more units to add than there are parts
    NegativeWhole = 3,
};

struct GMRoundedAreas
{
    GMRoundResult result = GMRoundResult::Done;
    double whole = 0;
    std::vector<double> parts; // as given when they cannot be made to add up
};

// Rounds to multiples of 10^power. With a `total` above 0 the parts are first scaled so that the whole becomes it.
GMRoundedAreas GMRoundAreasInArea(double whole, std::span<const double> parts, QvRoundErrType type, int power,
                                  double total = 0);
