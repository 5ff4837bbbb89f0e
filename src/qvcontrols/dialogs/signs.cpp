/*
 * Paints a sign on a grid of 32 by 32 units, which the painter's scale turns into the wanted size.
 * The filled shape comes first and the mark goes over it with the same painter, so that pen widths
 * count in grid units, too. Shape, colour and mark are each chosen from the icon, and one that is
 * neither error nor warning gets the blue disc.
 */
#include "qvcontrols/dialogs/signs.h"

#include <QPainter>
#include <QPainterPath>

namespace {

// On a field of 32 by 32; the thick joins round the corners.
QPainterPath Shape(QvIcon icon)
{
    QPainterPath shape;
    if (icon == QvIcon::Warning)
        shape.addPolygon(QPolygonF{{16, 4}, {29, 27}, {3, 27}, {16, 4}});
    else
        shape.addEllipse(3, 3, 26, 26);
    return shape;
}

QColor ShapeColour(QvIcon icon)
{
    switch (icon) {
    case QvIcon::Error:
        return QColor(0xD0, 0x35, 0x35);
    case QvIcon::Warning:
        return QColor(0xF5, 0xB3, 0x0F);
    default:
        return QColor(0x2F, 0x76, 0xC8);
    }
}

void DrawQuestionMark(QPainter& painter)
{
    QPainterPath hook(QPointF(12, 13));
    // Both curves meet at (20.5, 12.5) with their control points straight above and below it, so
    // the bend has no corner there.
    hook.cubicTo(12, 7, 20.5, 7, 20.5, 12.5);
    hook.cubicTo(20.5, 16, 16, 16, 16, 19.5);
    painter.drawPath(hook);
    painter.drawPoint(QPointF(16, 24));
}

void DrawMark(QPainter& painter, QvIcon icon)
{
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(icon == QvIcon::Warning ? QColor(0x33, 0x2A, 0x10) : QColor(Qt::white), 3, Qt::SolidLine,
                        Qt::RoundCap, Qt::RoundJoin));
    switch (icon) {
    case QvIcon::Error:
        painter.drawLine(QPointF(11, 11), QPointF(21, 21));
        painter.drawLine(QPointF(21, 11), QPointF(11, 21));
        break;
    case QvIcon::Warning:
        painter.drawLine(QPointF(16, 12), QPointF(16, 18.5));
        painter.drawPoint(QPointF(16, 23.5));
        break;
    case QvIcon::Question:
        DrawQuestionMark(painter);
        break;
    default:
        painter.drawPoint(QPointF(16, 9));
        painter.drawLine(QPointF(16, 14.5), QPointF(16, 23));
        break;
    }
}

} // namespace

QPixmap qv::SignPicture(QvIcon icon, int size, qreal pixelRatio)
{
    // A size of 32 at a ratio of 1.5 makes 48 pixels a side, while the painter still counts 32,
    // since the ratio is set before it starts.
    QPixmap picture(QSize(size, size) * pixelRatio);
    picture.setDevicePixelRatio(pixelRatio);
    // The pixels of a new pixmap are undefined until they are filled.
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(size / 32.0, size / 32.0);
    const QColor colour = ShapeColour(icon);
    painter.setPen(QPen(colour, 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(colour);
    painter.drawPath(Shape(icon));
    DrawMark(painter, icon);
    return picture;
}
