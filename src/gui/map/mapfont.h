// The letters of the map as outlines. Widths and shapes come from one table, so a text is as wide on paper as on
// screen, and threads may draw and measure at the same time.
#pragma once

#include "core/presentation/objectpresentation.h"

#include <QFont>
#include <QPainterPath>
#include <QPolygonF>

#include <array>

namespace qv {

class MapFont : public TextMeasure
{
public:
    // Only the family and the style count; heights come with each text.
    explicit MapFont(const QFont& font);

    const QFont& Font() const { return font_; }
    // By how much letters of that font are enlarged for a text of this height.
    double Size(double height) const;
    double Width(std::string_view text, double height) const override;

    // The outlines of a text of this height, from its left end on the baseline, to be filled with the winding rule.
    QPainterPath Outline(std::string_view text, double height) const;

private:
    struct Glyph
    {
        QPainterPath outline;
        QList<QPolygonF> corners; // the outline with straight edges only, for small texts
        double advance = 0;
    };
    QFont font_;
    std::array<Glyph, 256> glyphs_; // for an em of 1
    double emPerHeight_ = 1;
};

} // namespace qv
