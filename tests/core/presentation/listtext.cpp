/*
 * Turns a display list into plain text that tests can compare with stored lists. TextOf goes
 * through the blanking, the body, the label masks and the labels in this order and writes one line
 * for each item. ItemText makes the line, with a call operator for each kind of item and small
 * helpers for numbers, places, angles and colours. A change of wording or decimals here changes
 * the stored lists as well, so they have to be written again.
 */
#include "listtext.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <array>

namespace {

std::string Number(double value, int decimals = 2)
{
    std::string text = qv::FormatFixed(value, decimals);
    while (text.find('.') != text.npos && (text.back() == '0' || text.back() == '.')) {
        const bool isPoint = text.back() == '.';
        text.pop_back();
        if (isPoint)
            break;
    }
    return text;
}

std::string Place(const CQvPoint2& point)
{
    return Number(point.x) + "," + Number(point.y);
}

std::string Degrees(double angle)
{
    return Number(angle / qv::Degree, 1) + "°";
}

// The background is asked for first, since it would otherwise be written as an ordinary colour
// value. Other parts give two digits each, the upper four bits first: 18 is written as 12.
std::string Name(qv::Colour colour)
{
    if (colour == qv::BackgroundColour)
        return "paper";
    constexpr std::string_view digits = "0123456789abcdef";
    std::string text = "#";
    for (const std::uint8_t part : {colour.Red(), colour.Green(), colour.Blue()})
        (text += digits[part >> 4]) += digits[part & 15];
    return text;
}

std::string Points(const QvPoints3& points)
{
    // A curve is as good as its ends and its middle.
    constexpr std::size_t most = 12;
    std::string text = points.size() > most ? std::to_string(points.size()) + " points" : "";
    // Up to 12 points are written one by one. Of 25 points the step is 12, which picks those at 0,
    // 12 and 24.
    const std::size_t step = points.size() > most ? (points.size() - 1) / 2 : 1;
    for (std::size_t i = 0; i < points.size(); i += step) {
        text += (text.empty() ? "" : " ") + Place(points[i]);
        for (const auto& [flag, mark] : {std::pair(VertexFlag::Gap, '*'),
                                         {VertexFlag::ArcStart, '('},
                                         {VertexFlag::OuterContour, '+'},
                                         {VertexFlag::Hole, '-'}})
            if (points[i].flags.Has(flag))
                text += mark;
    }
    return text;
}

// Called through std::visit, so a new kind in DisplayItem does not compile until it has an
// operator here.
struct ItemText
{
    std::string operator()(const qv::StrokeItem& item) const
    {
        std::string text = "line " + Number(item.pen.width) + " mm " + Name(item.pen.colour);
        for (std::size_t i = 0; i < item.pen.dashes.size(); ++i)
            text += (i == 0 ? " dashes " : "/") + Number(item.pen.dashes[i]);
        return text + (item.onPaper ? ": " : " screen only: ") + Points(item.points);
    }
    std::string operator()(const qv::FillItem& item) const
    {
        return "fill " + Name(item.colour) + ": " + Points(item.points);
    }
    std::string operator()(const qv::SymbolItem& item) const
    {
        std::string text = "symbol " + item.symbol->name + " " + Name(item.colour) + " at " + Place(item.position);
        if (item.angle != 0)
            text += " turned " + Degrees(item.angle);
        if (item.scaleX != 1 || item.scaleY != 1)
            text += " scaled " + Number(item.scaleX) + "x" + Number(item.scaleY);
        return text;
    }
    std::string operator()(const qv::FigureItem& item) const
    {
        return "figure " + std::to_string(static_cast<int>(item.figure)) + " " + Name(item.colour) + " at " +
               Place(item.position) + (item.onPaper ? "" : " screen only");
    }
    std::string operator()(const qv::TextItem& item) const
    {
        // The alignment is used as an index, so its values must stay 0, 1 and 2 in this order.
        constexpr std::array horizontal = {"left", "centre", "right"};
        return "text '" + ToQt(item.text).toStdString() + "' " + Number(item.height) + " m " + Name(item.colour) + " " +
               horizontal[static_cast<std::size_t>(item.horizontal)] + " at " + Place(item.position) +
               (std::abs(item.angle) < 1e-9 ? "" : " turned " + Degrees(item.angle));
    }
};

} // namespace

std::string TextOf(const qv::DisplayList& list)
{
    std::string text;
    // The prefix tells the parts apart; items of the body have none.
    const auto add = [&](const std::string& prefix, const std::string& item) { text += "  " + prefix + item + "\n"; };
    for (const qv::FillItem& fill : list.blanking)
        add("below: ", ItemText()(fill));
    for (const qv::DisplayItem& item : list.body)
        add("", std::visit(ItemText(), item));
    for (const qv::FillItem& fill : list.labelMasks)
        add("label mask: ", ItemText()(fill));
    for (const qv::DisplayItem& item : list.labels)
        add("label ", std::visit(ItemText(), item));
    return text;
}
