/*
 * Adds up turns and mirrorings into one orientation and draws the result as an icon. The letter R
 * has no symmetry, so each orientation looks different.
 */
#include "gui/rasters/orientationpicture.h"

#include <QPainter>
#include <QWidget>

// Turns on a mirrored sheet run the other way round.
qv::Orientation qv::Orientation::Then(const Orientation& next) const
{
    const int turns = isMirrored ? quarterTurns - next.quarterTurns : quarterTurns + next.quarterTurns;
    // Adding 4 keeps the remainder from going negative: on a mirrored sheet, 0 - 3 gives 1.
    return {(turns + 4) % 4, isMirrored != next.isMirrored};
}

QIcon qv::OrientationPicture(const Orientation& orientation, const QWidget& window)
{
    constexpr int side = 64;
    constexpr QRectF sheet(-22, -28, 44, 56);
    QPixmap picture(side, side);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(side / 2, side / 2);
    // The painter applies the transformation set last to the sheet first, so the sheet is turned
    // and then mirrored, as Orientation defines it.
    painter.scale(1, orientation.isMirrored ? -1 : 1);
    painter.rotate(90 * orientation.quarterTurns);
    const QPalette& colours = window.palette();
    painter.setPen(QPen(colours.color(QPalette::Text), 3));
    painter.setBrush(colours.color(QPalette::Base));
    painter.drawRect(sheet);
    QFont font = window.font();
    font.setBold(true);
    font.setPixelSize(44);
    painter.setFont(font);
    painter.drawText(sheet, Qt::AlignCenter, QStringLiteral("R"));
    return picture;
}
