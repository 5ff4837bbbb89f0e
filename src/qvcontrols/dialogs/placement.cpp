/*
 * Moves a window off a given rectangle by trying the four places that touch its sides and taking
 * the nearest one that fits the screen. Distances and overlaps are measured with the frame, which
 * comes off again before the geometry is set. With several dialogs open the step runs once for
 * each, from where the last one left the window.
 */
#include "qvcontrols/dialogs/placement.h"

#include <QApplication>
#include <QFontMetrics>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <array>
#include <limits>

namespace {

// The desktop puts its frame around a window some time after it was shown. Until then its owner's tells the size.
QMargins FrameOf(const QWidget& window)
{
    for (const QWidget* one = &window; one; one = one->parentWidget())
        if (const QWindow* handle = one->windowHandle(); handle && !handle->frameMargins().isNull())
            return handle->frameMargins();
    return {};
}

} // namespace

void qv::LeaveInSight(QWidget& window, const QRect& shown)
{
    const QMargins frame = FrameOf(window);
    const QRect whole = window.geometry().marginsAdded(frame);
    if (shown.isEmpty() || !whole.intersects(shown))
        return;
    std::array<QRect, 4> places;
    places.fill(whole);
    // The edges of a QRect are its outermost pixels, hence the one pixel more or less: if `shown`
    // begins at 100, the window ends at 99.
    places[0].moveRight(shown.left() - 1);
    places[1].moveLeft(shown.right() + 1);
    places[2].moveBottom(shown.top() - 1);
    places[3].moveTop(shown.bottom() + 1);
    const QRect space = window.screen()->availableGeometry();
    // The greatest int marks a place that does not fit; if all four have it, the window is not
    // moved.
    const auto way = [&](const QRect& to) {
        return space.contains(to) ? (to.topLeft() - whole.topLeft()).manhattanLength()
                                  : std::numeric_limits<int>::max();
    };
    const QRect& nearest = *std::ranges::min_element(places, {}, way);
    if (way(nearest) < std::numeric_limits<int>::max())
        window.setGeometry(nearest.marginsRemoved(frame));
}

void qv::LeaveOthersInSight(QWidget& window)
{
    for (const QWidget* other : QApplication::topLevelWidgets())
        if (other != &window && other->isVisible() && other->windowType() == Qt::Dialog)
            LeaveInSight(window, other->frameGeometry());
}

int qv::TitleWidth(const QWidget& window)
{
    constexpr int signs = 110;
    QFont bold = window.font();
    bold.setBold(true);
    return QFontMetrics(bold).horizontalAdvance(window.windowTitle()) + signs;
}
