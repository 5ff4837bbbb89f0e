/*
 * Prints text whose control characters set alignment, dots and new lines. The parser hands out one
 * part per call, and `PrintTextLine` draws it in the painter's font and remembers where it ended,
 * so that dots can fill the gap before the next part.
 */
#include "qvcontrols/printing/textline.h"

#include <QPainter>

#include <algorithm>
#include <utility>

namespace {

constexpr QChar centred(0x1F);
constexpr QChar toTheRight(0x1E);
constexpr QChar dotLeader(0x1C);
constexpr QChar lineFeed(u'\n');

// Where a part stands between the edges of its line. One without a text gives nothing that dots could begin at.
std::pair<double, double> ExtentOf(const tagPrintTextPart& part, const QRectF& line, const QPainter& painter)
{
    if (part.text.isEmpty())
        return {line.right(), line.right()};
    const double width = std::min<double>(painter.fontMetrics().horizontalAdvance(part.text), line.width());
    // On a line from 0 to 200 a text 60 wide covers 70 to 130 when centred and 140 to 200 on the
    // right.
    const double left = part.alignment == Qt::AlignHCenter ? line.center().x() - width / 2
                        : part.alignment == Qt::AlignRight ? line.right() - width
                                                           : line.left();
    return {left, left + width};
}

} // namespace

std::optional<tagPrintTextPart> GPrintTextLineParser::GetNextPart()
{
    std::optional<tagPrintTextPart> part = std::exchange(next_, std::nullopt);
    tagPrintTextPart next;
    while (part && position_ < text_.size()) {
        const QChar sign = text_[position_++];
        const bool isCode = sign == centred || sign == toTheRight || sign == dotLeader || sign == lineFeed;
        // A doubled sign stands for itself and goes into the text once.
        const bool isDoubled = isCode && position_ < text_.size() && text_[position_] == sign;
        position_ += isDoubled;
        if (!isCode || isDoubled) {
            part->text += sign;
        } else if (sign == dotLeader) {
            // Belongs to the part that the next code begins: "A", 0x1C, 0x1E, "B" gives "A" on the
            // left, then "B" on the right with dots before it.
            next.hasDotLeader = true;
        } else {
            next.alignment = sign == centred ? Qt::AlignHCenter : sign == toTheRight ? Qt::AlignRight : Qt::AlignLeft;
            next.beginsLine = sign == lineFeed;
            next_ = next;
            break;
        }
    }
    return part;
}

void PrintTextLine(QPainter& painter, QRectF line, const QString& text)
{
    GPrintTextLineParser parser(text);
    // At the right edge, so the first part gets no dots. After a line feed a left part comes first
    // and renews this before other parts of that line use it.
    double end = line.right(); // of the part before
    while (const std::optional<tagPrintTextPart> part = parser.GetNextPart()) {
        if (part->beginsLine)
            line.translate(0, line.height());
        painter.drawText(line, int(part->alignment) | Qt::TextSingleLine, part->text);
        const auto [left, right] = ExtentOf(*part, line, painter);
        if (part->hasDotLeader && left > end)
            DrawDots(painter, {end, line.top(), left - end, line.height()});
        end = right;
    }
}

void DrawDots(QPainter& painter, const QRectF& place)
{
    const int width = painter.fontMetrics().horizontalAdvance(u'.');
    // Rounded down to stay inside: a place 100 wide takes 14 dots of width 7.
    if (width > 0 && place.width() > 0)
        painter.drawText(place, Qt::AlignLeft | Qt::TextSingleLine, QString(int(place.width() / width), u'.'));
}
