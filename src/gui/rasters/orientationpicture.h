// A sheet with a letter on it, turned as a raster will be.
#pragma once

#include <QIcon>

class QWidget;

namespace qv {

struct Orientation
{
    int quarterTurns = 0;    // clockwise
    bool isMirrored = false; // top to bottom, after it is turned

    Orientation Then(const Orientation& next) const;
    friend bool operator==(const Orientation&, const Orientation&) = default;
};

QIcon OrientationPicture(const Orientation& orientation, const QWidget& window);

} // namespace qv
