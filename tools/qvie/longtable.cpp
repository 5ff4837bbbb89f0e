/*
 * Searches a page for tables with one exact opening tag and cuts out the first that has enough
 * plain rows. Markup is a reading position in the page's text, which TakeRow moves forward cell by
 * cell, while TakeAttributes and TakeStyle fill in the cell. They know only a fixed set of tags,
 * attributes and styles; an empty or false result refuses the row, and TakeFrom then reads no
 * further in that table.
 */
#include "longtable.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr std::size_t fewestRows = 500; // shorter tables are no matter

// Walks the markup that reports are written with.
class Markup
{
public:
    explicit Markup(QStringView text) : text_(text) {}

    bool Skip(QStringView expected)
    {
        const bool isThere = text_.startsWith(expected);
        if (isThere)
            text_ = text_.sliced(expected.size());
        return isThere;
    }
    // Blanks at the far end go, too, so AtEnd holds once nothing but blanks is left.
    void SkipBlanks() { text_ = text_.trimmed(); }
    // What stands before `end`, which is skipped, too.
    std::optional<QStringView> Before(QStringView end)
    {
        // Without `end` the position stays where it was.
        const qsizetype at = text_.indexOf(end);
        if (at < 0)
            return {};
        const QStringView found = text_.first(at);
        text_ = text_.sliced(at + end.size());
        return found;
    }
    bool AtEnd() const { return text_.isEmpty(); }

private:
    // Only a view: the page must outlive it, and a copy moves on by itself.
    QStringView text_;
};

// Nothing for a cell with a tag in it. Entities that are not listed here stay as written.
std::optional<QString> PlainText(QStringView markup)
{
    if (markup.contains(u'<'))
        return {};
    if (!markup.contains(u'&'))
        return markup.toString();
    QString text = markup.toString();
    text.replace("&nbsp;"_L1, QString(QChar::Nbsp))
        .replace("&lt;"_L1, "<"_L1)
        .replace("&gt;"_L1, ">"_L1)
        .replace("&quot;"_L1, "\""_L1)
        .replace("&#39;"_L1, "'"_L1);
    // Must come last: done first, "&amp;lt;" would become "&lt;" and then "<", though the page
    // means the text "&lt;".
    return text.replace("&amp;"_L1, "&"_L1);
}

// An unknown part refuses the style, perhaps with the cell half changed; TakeRow then drops it.
// The colour is cut after 17 characters, so that "background-color:#ff0000" leaves "#ff0000" with
// the sign that QColor needs. rgb() is opaque, which keeps black apart from 0, no colour.
bool TakeStyle(QStringView style, LongTable::Cell& cell)
{
    for (const QStringView part : style.split(u';', Qt::SkipEmptyParts))
        if (part == "border:none"_L1)
            cell.left = cell.right = cell.top = cell.bottom = false;
        else if (part == "border-left:none"_L1)
            cell.left = false;
        else if (part == "border-right:none"_L1)
            cell.right = false;
        else if (part == "border-top:none"_L1)
            cell.top = false;
        else if (part == "border-bottom:none"_L1)
            cell.bottom = false;
        else if (part.startsWith("background-color:#"_L1))
            cell.colour = QColor(part.sliced(17)).rgb();
        else if (part != "border:1px solid black"_L1)
            return false;
    return true;
}

// Whatever is not listed refuses the cell, even align='left' or a rowspan, as a row here has no
// place for joined cells.
bool TakeAttributes(Markup markup, LongTable::Cell& cell)
{
    for (markup.SkipBlanks(); !markup.AtEnd(); markup.SkipBlanks()) {
        const auto name = markup.Before(u"='"), value = markup.Before(u"'");
        if (!name || !value)
            return false;
        if (*name == "align"_L1 && (*value == "right"_L1 || *value == "center"_L1))
            cell.across = *value == "right"_L1 ? Qt::AlignRight : Qt::AlignHCenter;
        else if (*name == "style"_L1 ? !TakeStyle(*value, cell) : *name != "valign"_L1 || *value != "middle"_L1)
            return false;
    }
    return true;
}

std::optional<LongTable::Row> TakeRow(Markup& markup)
{
    markup.SkipBlanks();
    if (!markup.Skip(u"<tr>"))
        return {};
    LongTable::Row row;
    for (markup.SkipBlanks(); !markup.Skip(u"</tr>"); markup.SkipBlanks()) {
        if (!markup.Skip(u"<td"))
            return {};
        // Without a ">" there is no "</td>" either, so `content` is empty as well, and the test of
        // `text` below keeps `attributes` from being read.
        const auto attributes = markup.Before(u">"), content = markup.Before(u"</td>");
        LongTable::Cell cell;
        const auto text = content ? PlainText(*content) : std::nullopt;
        if (!text || !TakeAttributes(Markup(*attributes), cell))
            return {};
        cell.text = *text;
        row.push_back(std::move(cell));
    }
    return row;
}

} // namespace

std::optional<LongTable> LongTable::TakeFrom(const QString& page)
{
    constexpr QLatin1StringView opening(
        "<table cellpadding='1' cellspacing='0' style='border-collapse:collapse;border:1px solid black'>");
    constexpr QLatin1StringView endOfTable("</table>"), endOfHead("</thead>"), body("<body>");
    for (qsizetype start = page.indexOf(opening); start >= 0; start = page.indexOf(opening, start + 1)) {
        const qsizetype end = page.indexOf(endOfTable, start), text = page.indexOf(body) + body.size();
        const qsizetype head = page.indexOf(endOfHead, start);
        // The "</thead>" found may belong to a later table, so it counts only before the end of
        // this one. Without a head the rows begin right after the opening tag.
        const qsizetype firstRow = head >= 0 && head < end ? head + endOfHead.size() : start + opening.size();
        if (end < 0 || text > start)
            return {};
        LongTable table;
        Markup markup(QStringView(page).sliced(firstRow, end - firstRow));
        for (markup.SkipBlanks(); !markup.AtEnd(); markup.SkipBlanks()) {
            auto row = TakeRow(markup);
            if (!row || row->empty() || (!table.rows.empty() && row->size() != table.rows.front().size()))
                break;
            table.rows.push_back(std::move(*row));
        }
        // A table of 499 rows stays in the page, one of 500 is taken. Rows of the head do not
        // count.
        if (!markup.AtEnd() || table.rows.size() < fewestRows)
            continue;
        table.before = page.first(start);
        table.after = page.sliced(end + endOfTable.size());
        // The table stays open here, so that the head can be laid out as a small page of its own.
        table.head = page.first(text) + page.sliced(start, firstRow - start);
        return table;
    }
    return {};
}

QString LongTable::TextOf(std::size_t row) const
{
    QString text;
    // The address tells the first cell, as texts may repeat: "a" and "b" give a, a tab, b.
    for (const Cell& cell : rows[row])
        text += (&cell == &rows[row].front() ? QString() : u"\t"_s) + cell.text;
    return text.replace(QChar::Nbsp, u' ');
}
