// Where a window stands on the screen, so that it does not cover what it speaks of.
#pragma once

#include <QRect>

class QWidget;

namespace qv {

// Moves the window the shortest way to where it leaves `shown`, a part of the screen, in sight. It stays where it is
// when the screen has no such place.
void LeaveInSight(QWidget& window, const QRect& shown);

} // namespace qv
