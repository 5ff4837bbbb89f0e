// Settles areas against each other: which land uses or classes lie in every parcel, and how much of each. The parts of
// a parcel are rounded so that they add up to its rounded area. Lines are settled in the same way by their lengths.
#pragma once

#include "core/database/objecttypes.h"
#include "qvcommon/base/progress.h"
#include "qvcommon/clip/polygonclip.h"
#include "qvcommon/geometry/arearounding.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace qv {

// One contour of a classification.
struct ClassifiedArea
{
    OBJHANDLE object;
    std::string key; // what it says of the land below it
    std::string number;
    QvPoints3 outline;     // without arcs
    std::size_t layer = 0; // classifications are laid over the parcels one after another, in the register's order
};

struct ParcelToSettle
{
    OBJHANDLE object; // the areas of a line are lengths
    std::string code, name, number;
    QvPoints3 outline;        // without arcs
    double planeArea = 0;     // in the chosen unit
    double correctedArea = 0; // less the correction of the projection
};

struct SettlementRules
{
    int decimals = 4;
    double unit = 1e-4; // of one square metre
    bool isCorrected = true;
    QvRoundErrType rounding = QvRoundErrType::BySize;
};

struct ParcelPart
{
    std::string key;
    std::string number;
    OBJHANDLE object; // none where several classifications meet
    double area = 0;  // rounded
    double computedArea = 0;
    PO_POLYGON polygon; // in map coordinates
};

struct SettledParcel
{
    ParcelToSettle parcel;
    double area = 0;           // rounded
    bool isDistributed = true; // the rounded parts add up to the rounded area
    std::vector<ParcelPart> pieces;
    std::vector<ParcelPart> summed; // by key
};

// In the order of the parcels. Nothing when `progress` stopped it.
std::optional<std::vector<SettledParcel>> SettleAreas(std::vector<ParcelToSettle> parcels,
                                                      std::span<const ClassifiedArea> classified,
                                                      const SettlementRules& rules,
                                                      const ProgressFunction& progress = {});

} // namespace qv
