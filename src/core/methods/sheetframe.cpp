/*
 * Draws a sheet's frame from the extent that the coordinate system gives for its name, and lists
 * the sheets that a window covers. Sizes on paper are turned into metres on the ground by the
 * scale. Here x grows towards the top of the sheet and y to the right.
 */
#include "core/methods/sheetframe.h"

#include "qvcommon/base/qvscale.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/ucs/sheets/systemsheets.h"

#include <cmath>

namespace {

constexpr double gridStep = 100, halfTick = 5; // millimetres of paper

// At 1:500 a millimetre of paper is 500 / 1000 = 0.5 m.
double MetresPerMillimetre(CQvBaseScale::QvScales scale)
{
    return CQvScale::GetScaleDenom(scale) / 1000.0;
}

} // namespace

// An unknown sheet leaves the extent empty, which MakeSheetFrame takes as the sign to draw
// nothing.
CQvRect qv::GetSheetExtent(const CQvUcs& ucs, const std::string& sheet)
{
    CQvRect extent;
    if (const auto corners = ucs.GetVertex(sheet); !corners.IsError())
        for (const CQvPoint3& corner : corners.value.Rectangle())
            extent.Include(corner);
    return extent;
}

std::vector<JobDrawing::Element> qv::MakeSheetFrame(const CQvUcs& ucs, const std::string& sheet,
                                                    CQvBaseScale::QvScales scale, const SheetFrameStyle& style)
{
    const CQvRect extent = GetSheetExtent(ucs, sheet);
    if (extent.IsEmpty())
        return {};
    std::vector<JobDrawing::Element> elements;
    const auto line = [&](QvPoints3 points) {
        elements.emplace_back(CPrimPolyline{{style.colour}, std::move(points)});
    };
    const double top = extent.maxX, left = extent.minY, paper = MetresPerMillimetre(scale);
    if (style.hasOutline)
        line({{top, left}, {top, extent.maxY}, {extent.minX, extent.maxY}, {extent.minX, left}, {top, left}});

    // At 1:500 the crosses stand 50 m apart and their arms are 2.5 m long.
    const double step = gridStep * paper, half = halfTick * paper;
    // Rounding keeps a tiny error in the corners from losing a row. A height of 250 m at 1:500
    // gives 5 steps, thus crosses in rows 0 to 5.
    const auto rows = static_cast<int>(std::lround((top - extent.minX) / step));
    const auto columns = static_cast<int>(std::lround((extent.maxY - left) / step));
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) {
            const bool isAtTopOrBottom = row == 0 || row == rows, isAtSide = column == 0 || column == columns;
            // The outline already draws the corners.
            if (isAtTopOrBottom && isAtSide && style.hasOutline)
                continue;
            const double x = top - row * step, y = left + column * step;
            // Ticks never leave the sheet.
            line({{row == 0 ? x : x + half, y}, {row == rows ? x : x - half, y}});
            line({{x, column == 0 ? y : y - half}, {x, column == columns ? y : y + half}});
        }
    if (style.hasName) {
        CPrimText name{{style.colour}};
        name.text = sheet;
        // The text stands on its baseline, so starting 25 mm below the middle centres letters 50
        // mm high.
        name.position = {(top + extent.minX) / 2 - 25 * paper, (left + extent.maxY) / 2};
        name.height = 50 * paper;
        name.angle = Pi / 2;
        name.horizontalAlignment = qv::alignments::Centre;
        name.verticalAlignment = qv::alignments::Baseline;
        elements.emplace_back(std::move(name));
    }
    return elements;
}

std::optional<std::vector<std::string>> qv::ListSheets(const CQvUcs& ucs, const CQvRect& window,
                                                       CQvBaseScale::QvScales scale, std::size_t most)
{
    const sheets::SystemSheets sheets(ucs);
    // A window along sheet lines means the sheets in it, not those that it touches from outside.
    constexpr double inside = 0.001;
    // Upper left and lower right corner, each drawn in by a millimetre.
    const QvPoints3 corners{{window.maxX - inside, window.minY + inside}, {window.minX + inside, window.maxY - inside}};
    const auto range = sheets.SheetsAround(corners, scale);
    // Checked before any name is made, and multiplied as doubles because the product of two large
    // counts may not fit an int: 50000 by 50000 is 2.5 billion.
    if (static_cast<double>(range.size.rows) * range.size.columns > static_cast<double>(most))
        return std::nullopt;
    std::vector<std::string> names;
    // Places without a name are skipped, so the list may be shorter than rows times columns, or
    // empty, which is not the same as nothing.
    for (int row = 0; row < range.size.rows; ++row)
        for (int column = 0; column < range.size.columns; ++column)
            if (auto name = sheets.NameOf(range.At({row, column}), scale))
                names.push_back(std::move(*name));
    return names;
}
