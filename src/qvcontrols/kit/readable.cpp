/*
 * Picks a text colour by how dark the ground is, and gives a faulty field red text through its
 * palette.
 */
#include "qvcontrols/kit/readable.h"

#include <QPalette>
#include <QWidget>

QColor qv::Readable(const QColor& colour, const QPalette& ground)
{
    // A value past 255 goes off the saturation instead: the red of MarkFault, 208 * 1.7 = 353,
    // turns into a paler red.
    constexpr int brightened = 170; // per cent
    return colour.isValid() && ground.color(QPalette::Base).lightness() < 128 ? colour.lighter(brightened) : colour;
}

void qv::MarkFault(QWidget& field, bool isFaulty)
{
    // A fresh palette sets no colour itself, so a field that is right takes the inherited ones
    // again.
    QPalette colours;
    if (isFaulty)
        colours.setColor(QPalette::Text, Readable(QColor(208, 0, 0), field.palette()));
    field.setPalette(colours);
}
