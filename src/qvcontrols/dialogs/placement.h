// Where a window stands on the screen, so that it does not cover what it speaks of.
#pragma once

#include <QRect>

class QWidget;

namespace qv {

// Moves the window the shortest way to where it leaves `shown`, a part of the screen, in sight. It stays where it is
// when the screen has no such place.
void LeaveInSight(QWidget& window, const QRect& shown);

// The same for all other dialogs that are open.
void LeaveOthersInSight(QWidget& window);

// The least width that shows the whole title between the signs of a usual title bar.
int TitleWidth(const QWidget& window);

} // namespace qv
