// The plain rows of a long table, taken out of a page: Qt needs half a second for a thousand of them.
#pragma once

#include <QColor>
#include <QString>

#include <array>
#include <optional>
#include <vector>

struct LongTable
{
    struct Cell
    {
        QString text;
        Qt::Alignment across = Qt::AlignLeft;
        QRgb colour = 0; // none
        // Lines around the cell.
        bool left = true, right = true, top = true, bottom = true;
    };
    using Row = std::vector<Cell>;

    QString before, after; // the rest of the page
    QString head;          // the page up to its text, the opening of the table, and its head
    std::vector<Row> rows;

    // Nothing when the page has no such table, or when a cell of it is more than a text.
    static std::optional<LongTable> TakeFrom(const QString& page);
    // The texts of the row, as spreadsheets take them.
    QString TextOf(std::size_t row) const;
};
