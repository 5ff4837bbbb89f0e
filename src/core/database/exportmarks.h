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

} // namespace qv
