// The small pictures that tell in lists what kind of object a row shows, and whether it is removed.
#pragma once

#include "core/database/mapobject.h"

#include <QIcon>

#include <array>

namespace qv {

class KindIcons
{
public:
    KindIcons();
    // No picture for an object without a code.
    QIcon Get(const MapObject& object) const;

private:
    enum Picture
    {
        Point,
        Line,
        Edges, // a line drawn as an outline with two edges
        LineWithEdges,
        Area,
        Info,
        Text,
        Count
    };
    static Picture PictureOf(const CODESTC& code);

    std::array<QIcon, Count> active_;
    std::array<QIcon, Count> removed_;
};

} // namespace qv
