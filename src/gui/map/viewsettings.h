// What the user set for the map view. Kept between runs under the names given in the source file.
#pragma once

#include "core/presentation/mapcontent.h"
#include "qvcommon/base/colour.h"
#include "qvcommon/base/flags.h"

#include <QFont>

namespace qv {

class Settings;

enum class ChangeColouring : std::uint32_t
{
    On = 0x1,
    Entered = 0x2,
    Changed = 0x4,
    Removed = 0x8,
    Original = 0x10,
};
QV_FLAG_OPERATORS(ChangeColouring)

struct ViewSettings
{
    Colour background{0};
    QFont font{QStringLiteral("Arial"), 12};
    bool largePickSquare = false;

    // Off, but with every kind of change ready for the key that switches it on.
    Flags<ChangeColouring> changeColouring =
        ChangeColouring::Entered | ChangeColouring::Changed | ChangeColouring::Removed | ChangeColouring::Original;
    Colour entered{0xFF0000};
    Colour changed{0x009600};
    Colour removed{0x0000FF};
    Colour original{0xC0C0C0};

    static ViewSettings Load(const Settings& store);
    // Nothing else: the user may have changed the rest in another running program.
    void SaveChanges(const ViewSettings& before, Settings& store) const;
    void ColourChangesIn(MapOptions& options) const;
};

} // namespace qv
