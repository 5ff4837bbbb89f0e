/*
 * Writes points as pairs separated by commas, and reads such text back piece by piece.
 */
#include "qvcommon/geometry/pointstext.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"

std::string QvPoints2String(std::span<const CQvPoint3> points)
{
    std::string text;
    for (const CQvPoint3& point : points) {
        text += text.empty() ? "" : ",";
        text.append(qv::FormatGeneral(point.x)).append(" ").append(qv::FormatGeneral(point.y));
    }
    return text;
}

QvPoints3 String2QvPoints(std::string_view text)
{
    QvPoints3 points;
    qv::Tokenizer pieces(text);
    while (const auto piece = pieces.StrTok(',', true)) {
        // Without white space `north` is the whole piece and `behind` is empty. What follows the
        // second number is ignored: "1 2 3" gives the point 1, 2.
        const std::string_view north = piece->substr(0, piece->find_first_of(qv::WhiteSpace));
        const std::string_view behind = qv::TrimLeft(piece->substr(north.size()));
        const auto x = qv::ParseReal(north);
        const auto y = qv::ParseReal(behind.substr(0, behind.find_first_of(qv::WhiteSpace)));
        if (x && y)
            points.emplace_back(*x, *y);
    }
    return points;
}
