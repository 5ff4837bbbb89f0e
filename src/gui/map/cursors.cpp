/*
 * Chooses the mouse pointer for a mode of the map view: a system shape for moving, windows and
 * labels, a drawn one for modes that pick a place or a thing. The drawn pointer is a cross with a
 * gap, around a square that shows how far a click reaches, and some modes add a small sign at the
 * upper right. It is painted anew at each call, for the pixel ratio of the application. CursorFor
 * is the only way in; the helpers build on each other below it.
 */
#include "gui/map/cursors.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPixmap>

namespace qv {

namespace {

// The odd size of 31 leaves one pixel exactly in the middle, at 15, for the tip.
constexpr int middle = 15;
constexpr int size = 2 * middle + 1;

// The sign beside the square that tells what the pointer looks for.
void DrawSign(QPainter& painter, ViewMode mode)
{
    // The sign covers x from 23 to 29 and y from 0 to 6. That is within the picture and clear of
    // the largest square, which ends at 22, and of the right arm, which lies at y 15.
    const QRect place(middle + 8, middle - 15, 7, 7);
    switch (mode) {
    case ViewMode::SnapToPoint:
        painter.drawLine(place.center() - QPoint(3, 0), place.center() + QPoint(3, 0));
        painter.drawLine(place.center() - QPoint(0, 3), place.center() + QPoint(0, 3));
        break;
    case ViewMode::SnapToIntersection:
        painter.drawLine(place.topLeft(), place.bottomRight());
        painter.drawLine(place.topRight(), place.bottomLeft());
        break;
    case ViewMode::SnapToNearest:
        painter.drawPolyline(
            QPolygon{place.topLeft(), place.topRight(), place.bottomLeft(), place.bottomRight(), place.topLeft()});
        break;
    case ViewMode::SnapToVertex:
        painter.drawPolyline(QPolygon{place.bottomLeft(), place.topLeft(), place.topRight()});
        painter.drawRect(QRect(place.topLeft() - QPoint(1, 1), QSize(2, 2)));
        break;
    case ViewMode::SnapToCentre:
        painter.drawEllipse(place);
        painter.drawPoint(place.center());
        break;
    default:
        break;
    }
}

void DrawPointer(QPainter& painter, ViewMode mode, int reach)
{
    const QPoint centre(middle, middle);
    // Each arm begins one pixel outside the square and is 6 pixels long. With a reach of 7 it runs
    // from 8 to 13 pixels off the centre, which still fits into the 15 there are; a reach above 9
    // would be cut off.
    for (const QPoint& direction : {QPoint(1, 0), QPoint(-1, 0), QPoint(0, 1), QPoint(0, -1)})
        painter.drawLine(centre + direction * (reach + 1), centre + direction * (reach + 6));
    // drawRect puts its right and lower lines one pixel beyond the rectangle, hence reach - 1.
    // With a reach of 7 the lines lie at 8 and 22, both 7 away from the centre at 15.
    if (reach > 0)
        painter.drawRect(QRect(centre - QPoint(reach, reach), centre + QPoint(reach - 1, reach - 1)));
    DrawSign(painter, mode);
}

// Black with a white rim, so that it shows on any map.
QCursor MakePointer(ViewMode mode, int reach)
{
    const qreal ratio = qGuiApp->devicePixelRatio();
    // The picture is made in pixels of the screen but drawn in units of the window: with a ratio
    // of 2 it has 62 by 62 pixels, while the drawing still counts to 31.
    QPixmap picture(QSize(size, size) * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    // The wide white pass must come first. The thin black one then covers its middle and leaves a
    // pixel of white on both sides.
    painter.setPen(QPen(Qt::white, 3));
    DrawPointer(painter, mode, reach);
    painter.setPen(Qt::black);
    DrawPointer(painter, mode, reach);
    // Under X11, Qt takes the tip in pixels of the screen; elsewhere in those of the window.
    const int tip = QGuiApplication::platformName() == u"xcb" ? qRound(middle * ratio) : middle;
    return QCursor(picture, tip, tip);
}

} // namespace

QCursor CursorFor(std::optional<ViewMode> mode, bool largeSquare)
{
    // Without a mode a click has no special meaning, so the ordinary arrow is shown.
    if (!mode)
        return Qt::ArrowCursor;
    switch (*mode) {
    case ViewMode::Pan:
        return Qt::OpenHandCursor;
    case ViewMode::Panning:
    case ViewMode::MiddlePan:
        return Qt::ClosedHandCursor;
    case ViewMode::ZoomWindow:
    case ViewMode::ZoomWindowEnd:
    case ViewMode::PickObjectsInWindow:
    case ViewMode::PickObjectsWindowEnd:
    case ViewMode::PickWindow:
    case ViewMode::PickWindowEnd:
        return Qt::CrossCursor;
    case ViewMode::DropLabel:
    case ViewMode::RotateLabel:
    case ViewMode::RotateSymbol:
    case ViewMode::TypedPoint:
        return Qt::ArrowCursor;
    case ViewMode::FreePoint:
        // A free point looks for nothing nearby, so there is no square, only the cross with its
        // middle left open.
        return MakePointer(*mode, 0);
    default:
        // All other modes get the square, with the same reach that PickReach gives for finding
        // things, 4 or 7 pixels. A new mode lands here unless it is listed above.
        return MakePointer(*mode, PickReach(largeSquare));
    }
}

} // namespace qv
