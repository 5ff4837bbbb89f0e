// Turns the text of a label into lines of text with their bars and a leader, in map coordinates.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/objectpresentation.h"
#include "qvcommon/geometry/angles.h"

namespace qv {

struct LabelLine
{
    std::string text;
    bool underlined = false; // a fraction bar

    friend bool operator==(const LabelLine&, const LabelLine&) = default;
};
// The characters "\n" end an underlined line, "|" a plain one. Of several empty lines in a row one stays.
std::vector<LabelLine> SplitDescriptionText(std::string_view text);

struct LabelLayout
{
    std::vector<TextItem> texts;
    std::vector<QvPoints3> bars; // the leader is part of the bar that it leads to
    QvPoints3 box;               // around all texts, for hiding what lies below; empty without text
};
// Colours and the number of the label are the caller's to fill in.
LabelLayout LayOutLabel(const OBJDESCSTC& label, const TextMeasure& measure);

// The corners around lines of text, the last of which stands on `position`.
QvPoints3 TextBox(const CQvPoint2& position, double angle, TextItem::Horizontal alignment, double width, double height,
                  std::size_t lines);

// Texts run from north towards east, items from east towards south.
inline double ItemAngle(double azimuth)
{
    return azimuth - Pi / 2;
}
TextItem::Horizontal HorizontalOf(int alignment);

} // namespace qv
