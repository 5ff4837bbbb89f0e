// By how much two computations of a parcel's area may differ.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <optional>
#include <span>

// The rule of 2005, from the area in square metres.
double GMDpMaxArea2005(double area);

struct GMSurveyedVertex
{
    CQvPoint3 point;
    int accuracyClass = 0; // 1 or 2; others allow no tolerance
};

// The rule of 2012, from the vertices of an area with closed contours. Nothing for fewer than 4 vertices or one of
// another accuracy class.
std::optional<double> GetDpMaxArea2012(std::span<const GMSurveyedVertex> vertices);
