// What a settlement works on, read from the job: the chosen parcels and the classification around them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/settlement/settlement.h"
#include "qvcommon/report/qvdescriptionformat.h"

namespace qv {

enum class SettlementKind
{
    LandClasses = 1,     // land uses with classes in parcels
    ContoursAndUses = 2, // classification contours and land uses in parcels
    OldParcels = 3       // former parcels in new and projected ones
};

struct ClassifyingCode
{
    const CODESTC* code;
    CQvDescriptionFormat key;
};
// Codes that the register lacks are named in `missing`.
struct ClassifyingCodes
{
    std::vector<ClassifyingCode> codes;
    std::string missing;
};
ClassifyingCodes GetClassifyingCodes(const CGCodeRegister& codes, SettlementKind kind);

struct SettlementInput
{
    std::vector<ParcelToSettle> parcels;
    std::vector<ClassifiedArea> classified;
    std::vector<OBJHANDLE> faulty; // with an outline that cannot be settled; left out
    std::size_t withoutKey = 0;    // contours whose description failed
    CQvError keyError;             // the first of these
};
// Former parcels count as they were before they were edited here. When the first of the parcels is a line, lines are
// settled, else areas; what is of the other kind is left out. Objects that are `given`
// classify, too, when they have one of the codes.
SettlementInput GatherSettlement(const CGDatabase& database, std::span<const OBJHANDLE> parcels,
                                 const std::vector<ClassifyingCode>& codes, int unit,
                                 std::span<const OBJHANDLE> given = {});

// As the centre has it, or the object itself when it has no such version.
const MapObject& VersionBefore(const CGDatabase& database, const MapObject& object);

} // namespace qv
