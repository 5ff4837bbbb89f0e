/*
 * Estimates how far labels and symbols stand out, without building them. The constructor works out
 * one reach for each code of the register from the map scale and the label definitions; Of widens
 * an object's extent by it. The reaches hold for that scale and those codes, so a change of either
 * needs a new DrawingReach.
 */
#include "core/presentation/drawingreach.h"

#include "core/presentation/maptexts.h"
#include "core/register/presentation.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr double largestSymbol = 20; // millimetres of paper
// Likewise. A code set without labels has its symbols and crosses all the same.
constexpr double usualLabel = 1.8;

// A label counts with its offsets and the width of the longest text, all in W. With half a metre
// of ground to a millimetre, the symbols alone give 10 metres.
double ReachOf(const CODESTC& code, double ground, const TextMeasure& measure)
{
    double reach = largestSymbol * ground;
    for (const CODEDESCSTC& label : code.presentation.descriptions)
        reach = std::max(reach, std::abs(label.offsetX) + std::abs(label.offsetY) +
                                    measure.Width(std::string(LongestMapText, 'W'), label.height));
    return reach;
}

} // namespace

DrawingReach::DrawingReach(const CGDatabase& database, const TextMeasure& measure)
{
    const double ground = GroundPerMillimetre(database.GetJob().mapScale);
    tallestLabel_ = usualLabel * ground;
    for (const auto& code : database.GetRegister().GetCodes()) {
        ofCode_[code.get()] = ReachOf(*code, ground, measure);
        widestPen_ = std::max(widestPen_, code->width);
        for (const CODELINESTC& line : code->presentation.lines)
            widestPen_ = std::max(widestPen_, line.width);
        for (const CODEDESCSTC& label : code->presentation.descriptions)
            tallestLabel_ = std::max(tallestLabel_, label.height);
    }
}

CQvRect DrawingReach::Of(const CGDatabase& database, const MapObject& object) const
{
    CQvRect extent = database.GetExtent(object);
    const auto known = ofCode_.find(object.code);
    double reach = known == ofCode_.end() ? 0 : known->second;
    const auto include = [&](const CQvPoint2& place) {
        if (!place.IsNull())
            extent.Include(place);
    };
    // Starting at 1, it lets labels enlarge the reach but never shrink it: factors 0.5 and 2 turn
    // 10 metres into 20.
    double largest = 1;
    for (const DESCPLACESTC& placement : object.Parts().descriptionPlacements) {
        include(placement.position);
        include(placement.leader);
        if (IsSet(placement.heightFactor))
            largest = std::max(largest, placement.heightFactor);
    }
    for (const SYMBPLACESTC& placement : object.Parts().symbolPlacements)
        include(placement.position);
    reach *= largest;
    return {extent.minX - reach, extent.minY - reach, extent.maxX + reach, extent.maxY + reach};
}

} // namespace qv
