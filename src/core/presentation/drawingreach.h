// How far labels and symbols may stand out from the shape of their object, known without making them.
#pragma once

#include "core/presentation/objectpresentation.h"

#include <unordered_map>

namespace qv {

class DrawingReach
{
public:
    DrawingReach() = default;
    DrawingReach(const CGDatabase& database, const TextMeasure& measure);

    // Everything that the map may show of the object lies in this extent, or nearly everything.
    CQvRect Of(const CGDatabase& database, const MapObject& object) const;
    // Of all codes.
    double GetWidestPen() const { return widestPen_; }       // millimetres of paper
    double GetTallestLabel() const { return tallestLabel_; } // metres

private:
    std::unordered_map<const CODESTC*, double> ofCode_;
    double widestPen_ = 0;
    double tallestLabel_ = 0;
};

} // namespace qv
