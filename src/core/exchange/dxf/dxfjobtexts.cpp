#include "core/exchange/dxf/dxfjobtexts.h"

#include "qvcommon/dxf/dxftexts.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace qv {

namespace {

int HorizontalCode(DxfHorJust justification)
{
    constexpr int codes[] = {1, 2, 3, 4, 2, 5};
    return codes[static_cast<int>(justification)];
}

int VerticalCode(const CQvDxfTextEntity& text)
{
    constexpr int middle = 2, codes[] = {4, 1, middle, 3};
    const bool isMiddle = text.horizontal == DxfHorJust::Middle && text.vertical == DxfVertJust::Baseline;
    return isMiddle ? middle : codes[static_cast<int>(text.vertical)];
}

// The map has no mirror writing: the text fills the same place and is read from its other end.
CQvDxfTextEntity Readable(CQvDxfTextEntity text)
{
    text.isMirrored = false;
    text.rotation = GMNormalizeAngle(text.rotation + Pi);
    if (text.horizontal == DxfHorJust::Left || text.horizontal == DxfHorJust::Right)
        text.horizontal = text.horizontal == DxfHorJust::Left ? DxfHorJust::Right : DxfHorJust::Left;
    else if (!text.secondPoint.IsNull())
        std::swap(text.position, text.secondPoint);
    return text;
}

// Letters of another width than in the drawing leave the same room at both ends.
CQvDxfTextEntity Between(CQvDxfTextEntity text)
{
    text.rotation = GMVectAngle(text.position, text.secondPoint);
    text.position.x = (text.position.x + text.secondPoint.x) / 2;
    text.position.y = (text.position.y + text.secondPoint.y) / 2;
    text.secondPoint.SetNull();
    text.horizontal = DxfHorJust::Centre;
    return text;
}

// The job keeps short lines only: a longer one goes on in the next.
std::vector<std::string_view> LinesOf(const CQvDxfTextEntity& text)
{
    constexpr std::size_t longest = 63;
    std::vector<std::string_view> lines;
    std::string_view rest = text.text;
    while (!rest.empty()) {
        std::size_t end = std::min(rest.find(text.lineSpacing > 0 ? '|' : '\n'), rest.size());
        const bool isTooLong = end > longest;
        if (isTooLong)
            end = std::min(rest.rfind(' ', longest), longest);
        lines.push_back(rest.substr(0, end));
        const bool hasDivider = end < rest.size() && (!isTooLong || rest[end] == ' ');
        rest.remove_prefix(end + hasDivider);
    }
    return lines;
}

// How many of the lines, or halves of them, stand above the place of the text.
double LinesAbove(DxfVertJust justification, std::size_t lines)
{
    const auto others = static_cast<double>(lines) - 1;
    return justification == DxfVertJust::Bottom ? others : justification == DxfVertJust::Middle ? others / 2 : 0;
}

} // namespace

std::vector<CPrimText> TextsOfJob(const CQvDxfTextEntity& text)
{
    if (text.isMirrored)
        return TextsOfJob(Readable(text));
    if (!text.secondPoint.IsNull() && CQvPoint2(text.secondPoint) != CQvPoint2(text.position))
        return TextsOfJob(Between(text));
    CPrimText made;
    if (text.height > 0)
        made.height = text.height;
    made.angle = text.rotation;
    made.horizontalAlignment = HorizontalCode(text.horizontal);
    made.verticalAlignment = VerticalCode(text);
    const double spacing = text.lineSpacing > 0 ? text.lineSpacing : DxfLineSpacing * made.height;
    const std::vector<std::string_view> lines = LinesOf(text);
    std::vector<CPrimText> texts;
    double below = -spacing * LinesAbove(text.vertical, lines.size());
    for (const std::string_view line : lines) {
        made.text = line;
        made.position = GMPolar(text.position, text.rotation + Pi / 2, below);
        below += spacing;
        if (!line.empty())
            texts.push_back(made);
    }
    return texts;
}

} // namespace qv
