/*
 * Treats the drawing, margins added, as a strip: the shorter side decides the format, the longer
 * side the number of sheets.
 */
#include "qvcommon/geometry/paperformat.h"

#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int uprightText = 6005;
constexpr int lyingText = 6006;

// Rounds up: a length of 420 takes 2 sheets of 210, and 421 takes 3.
int SheetsFor(int length, int sheet)
{
    return (length + sheet - 1) / sheet;
}

std::string Paper(int sheets, int format, const std::string& orientation)
{
    const std::string count = sheets > 1 ? std::to_string(sheets) + "x" : "";
    return count + "A" + std::to_string(format) + " " + orientation;
}

} // namespace

std::string GMPaperFormat(int size1, int size2, int margin)
{
    std::string orientation = qv::CommonText(uprightText);
    std::string crosswise = qv::CommonText(lyingText);
    // Equal sizes are not swapped, so a square keeps the upright text.
    if (size1 < size2)
        std::swap(orientation, crosswise);
    const int margins = 2 * std::max(margin, 0);
    const int width = std::min(size1, size2) + margins;
    const int length = std::max(size1, size2) + margins;

    constexpr int a4Width = 210;
    constexpr int a4Length = 297;
    constexpr int a3Length = 420;
    if (width <= a4Width) {
        const int sheets = SheetsFor(length, a4Length);
        // 200 by 400 would take two A4 sheets but fits one A3; 200 by 500 does not and becomes
        // 2xA4. A length of zero still gets one sheet.
        return sheets == 2 && length <= a3Length ? Paper(1, 3, orientation)
                                                 : Paper(std::max(sheets, 1), 4, orientation);
    }
    // A strip as wide as the format is long; an odd number of sheets of the next smaller format lies across it.
    struct Strip
    {
        int width;
        int sheet;
        int format;
    };
    for (const Strip& strip : {Strip{297, 210, 3}, Strip{420, 297, 2}, Strip{594, 420, 1}, Strip{840, 594, 0}}) {
        if (width > strip.width)
            continue;
        const int sheets = SheetsFor(length, strip.sheet);
        if (sheets < 3)
            return Paper(1, strip.format, orientation);
        // Two such sheets make one of the strip's own format: 250 by 800 takes four of 210 and
        // becomes 2xA3, while 250 by 600 takes three and becomes 3xA4 laid crosswise.
        return sheets % 2 ? Paper(sheets, strip.format + 1, crosswise) : Paper(sheets / 2, strip.format, orientation);
    }
    constexpr int a0Length = 1188;
    constexpr int a0Width = 840;
    return width <= a0Length ? Paper(SheetsFor(length, a0Width), 0, crosswise) : "";
}
