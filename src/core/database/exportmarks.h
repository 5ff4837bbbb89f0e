// What the centre was given already: each kind of change has a mark of its own for that.
#pragma once

#include "core/database/objecttypes.h"

#include <array>

namespace qv {

struct ExportMark
{
    ObjectFlag change;
    ObjectFlag exported;
};

inline constexpr std::array ExportMarks = {ExportMark{ObjectFlag::Changed, ObjectFlag::ChangedExported},
                                           ExportMark{ObjectFlag::RelationChanged, ObjectFlag::RelationChangedExported},
                                           ExportMark{ObjectFlag::Graphic, ObjectFlag::GraphicExported}};

inline constexpr ObjectFlags AnyExportedChange =
    ObjectFlag::ChangedExported | ObjectFlag::RelationChangedExported | ObjectFlag::GraphicExported;

// An object belongs to the stage that was handed in as long as anything of it is changed, whichever change that was.
constexpr ObjectFlags StayInStage(ObjectFlags before, ObjectFlags now)
{
    if (before.HasAny(AnyExportedChange) && !now.HasAny(AnyExportedChange))
        for (const auto& [change, exported] : ExportMarks)
            if (now.Has(change))
                return now | exported;
    return now;
}

} // namespace qv
