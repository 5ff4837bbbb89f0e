/*
 * Turns the shared borders of tables into lines that belong to one cell each. A cell keeps its
 * bottom and right line, or takes over the one its neighbour has there; top and left lines remain
 * only in the first row and column. For each table all new formats are worked out from the old
 * ones before the first is written, and only then is the collapsing of borders switched off.
 */
#include "tableborders.h"

#include <QTextCursor>
#include <QTextDocument>
#include <QTextTable>

namespace {

using Style = QTextFrameFormat::BorderStyle;

struct Line
{
    qreal width = 0;
    Style style = QTextFrameFormat::BorderStyle_None;
    QBrush brush;

    // A width without a style, or a style without a width, shows nothing and so gives way to the
    // neighbour's line.
    bool IsDrawn() const { return width > 0 && style != QTextFrameFormat::BorderStyle_None; }
};

Line TopOf(const QTextTableCellFormat& cell)
{
    return {cell.topBorder(), cell.topBorderStyle(), cell.topBorderBrush()};
}
Line BottomOf(const QTextTableCellFormat& cell)
{
    return {cell.bottomBorder(), cell.bottomBorderStyle(), cell.bottomBorderBrush()};
}
Line LeftOf(const QTextTableCellFormat& cell)
{
    return {cell.leftBorder(), cell.leftBorderStyle(), cell.leftBorderBrush()};
}
Line RightOf(const QTextTableCellFormat& cell)
{
    return {cell.rightBorder(), cell.rightBorderStyle(), cell.rightBorderBrush()};
}

// The result refers to one of the arguments, which are often temporaries, so callers must copy it
// within the same statement.
const Line& Drawn(const Line& own, const Line& neighbours)
{
    return own.IsDrawn() ? own : neighbours;
}

// The line below and on the right belongs to a cell; those above and on the left only at the edge of the table.
QTextTableCellFormat WithOwnLines(const QTextTable& table, const QTextTableCell& cell)
{
    const QTextFrameFormat frame = table.format();
    const Line edge{frame.border(), frame.borderStyle(), frame.borderBrush()};
    const auto formatAt = [&table](int row, int column) {
        return table.cellAt(row, column).format().toTableCellFormat();
    };
    const QTextTableCellFormat old = cell.format().toTableCellFormat();
    // First row under the cell and first column behind it, spans included: a cell in row 2 over 3
    // rows has row 5 below it. Where the table ends there, its frame takes the neighbour's place.
    const int below = cell.row() + cell.rowSpan();
    const int behind = cell.column() + cell.columnSpan();

    QTextTableCellFormat format = old;
    const auto bottom = Drawn(BottomOf(old), below < table.rows() ? TopOf(formatAt(below, cell.column())) : edge);
    format.setBottomBorder(bottom.width);
    format.setBottomBorderStyle(bottom.style);
    format.setBottomBorderBrush(bottom.brush);
    const auto right = Drawn(RightOf(old), behind < table.columns() ? LeftOf(formatAt(cell.row(), behind)) : edge);
    format.setRightBorder(right.width);
    format.setRightBorderStyle(right.style);
    format.setRightBorderBrush(right.brush);
    // Further down, the cell above has taken this line over as its bottom; kept here too, it would
    // be drawn twice.
    const auto top = cell.row() == 0 ? Drawn(TopOf(old), edge) : Line();
    format.setTopBorder(top.width);
    format.setTopBorderStyle(top.style);
    format.setTopBorderBrush(top.brush);
    const auto left = cell.column() == 0 ? Drawn(LeftOf(old), edge) : Line();
    format.setLeftBorder(left.width);
    format.setLeftBorderStyle(left.style);
    format.setLeftBorderBrush(left.brush);
    return format;
}

void GiveEachLineToOneCell(QTextTable& table)
{
    // Collected first, because a cell over several rows is also the right neighbour of cells in
    // later rows. Written at once, it would have lost its left line before they ask for it.
    std::vector<std::pair<QTextTableCell, QTextTableCellFormat>> changed;
    for (int row = 0; row < table.rows(); ++row)
        for (int column = 0; column < table.columns();) {
            const QTextTableCell cell = table.cellAt(row, column);
            // cellAt gives a cell that spans rows again in each of them; it counts only in its
            // first.
            if (cell.row() == row)
                changed.emplace_back(cell, WithOwnLines(table, cell));
            column = cell.column() + cell.columnSpan();
        }
    for (auto& [cell, format] : changed)
        cell.setFormat(format);
    // The cells at the edge have taken over the frame's line, so the table gives up its own.
    QTextTableFormat format = table.format();
    format.setBorderCollapse(false);
    format.setBorder(0);
    table.setFormat(format);
}

} // namespace

void GiveEachLineToOneCell(QTextDocument& document)
{
    QTextCursor cursor(&document);
    // One block for all changes, so the document reports them together at the end.
    cursor.beginEditBlock();
    for (QTextFrame* frame : document.rootFrame()->childFrames())
        if (auto* table = qobject_cast<QTextTable*>(frame); table && table->format().borderCollapse())
            GiveEachLineToOneCell(*table);
    cursor.endEditBlock();
}
