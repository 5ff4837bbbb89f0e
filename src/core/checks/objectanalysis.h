// The analysis of objects: whether their geometry, values and relations are as their codes and the map standard want
// them. It changes nothing, and damaged objects are findings, too.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/progress.h"

#include <optional>
#include <span>
#include <vector>

enum class AnalysisPart : std::uint8_t
{
    Attributes = 0x1,
    Geometry = 0x2,
    Relations = 0x4,
    FreePoints = 0x8, // points that no line or area stands on, though their code is there for it
};
QV_FLAG_OPERATORS(AnalysisPart)
using AnalysisParts = qv::Flags<AnalysisPart>;

// What must be right before an object is stored or goes into a file.
inline constexpr AnalysisParts ObjectDefinition =
    AnalysisPart::Attributes | AnalysisPart::Geometry | AnalysisPart::Relations;

struct AnalysisFinding
{
    CQvError error; // or a warning
    // The vertex at fault, those of the primary geometry first, or the relation.
    std::optional<std::size_t> position = {};
};

// An error ends the analysis; of several warnings the last one is given. The object may be an edited copy.
// `editedPoint` stands in for its stored record; objects that the edited one replaces count as gone.
AnalysisFinding CheckObjectDefinition(const CGDatabase& database, const MapObject& object, AnalysisParts parts,
                                      const MapObject* editedPoint = nullptr, std::span<const OBJHANDLE> replaced = {});

namespace qv {

struct FaultyObject
{
    OBJHANDLE object;
    bool isWarning = false;
};
// Those with findings, in the order given; handles of objects that are gone are passed over. Runs on all processors.
// Nothing when `progress` stopped it.
std::optional<std::vector<FaultyObject>> AnalyseObjects(const CGDatabase& database, std::span<const OBJHANDLE> objects,
                                                        AnalysisParts parts, const ProgressFunction& progress = {});

} // namespace qv
