// The pattern of a fill: families of parallel dashed lines.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <string>
#include <vector>

struct CQvDxfHatchType
{
    // In a definition the offset lies along and across the line; in a drawing everything is scaled, turned and moved.
    struct Line
    {
        double angle = 0;
        CQvPoint2 basePoint{0, 0};
        CQvPoint2 offset{0, 0};
        std::vector<double> dashes;
    };

    std::string name;
    std::vector<Line> lines;

    // From the definition to what a drawing holds, and back.
    void CalculateHatchDef(double scale, double angle, const CQvPoint2& origin);
    void RecalculateHatchDef(double scale, double angle, const CQvPoint2& origin);
};
