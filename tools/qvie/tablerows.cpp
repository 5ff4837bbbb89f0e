/*
 * Shows a long table without giving the document a cell for every value: the head and each row are
 * one object sign in a block of their own, which this class measures and paints. Widths come from
 * a small sample document that holds the head, the widest texts and the longest words, laid out by
 * Qt as a real table. Measure builds the sample and derives columns and row heights from it, and
 * repeats that only when font or width change. The layout asks intrinsicSize first, which measures
 * and notes the block of the head; RowAt and the drawing of rows depend on both.
 */
#include "tablerows.h"

#include "tableborders.h"

#include <QAbstractTextDocumentLayout>
#include <QPainter>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextLayout>
#include <QTextTable>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int rowObject = QTextFormat::UserObject + 1;
// Head and rows have the same object type and so the same handler; this property tells them apart.
constexpr int isHeadOfTable = QTextFormat::UserProperty + 1;

QString CellMarkup(const LongTable::Cell& cell, const QString& text)
{
    const QLatin1StringView across = cell.across == Qt::AlignRight     ? " align='right'"_L1
                                     : cell.across == Qt::AlignHCenter ? " align='center'"_L1
                                                                       : ""_L1;
    // Escaping comes first, or the ampersand of the entity would be escaped as well.
    return u"<td"_s + across + u" valign='middle'>"_s + text.toHtmlEscaped().replace(QChar::Nbsp, u"&nbsp;"_s) +
           u"</td>"_s;
}

QString LongestWord(const QString& text, const QFontMetricsF& letters)
{
    // Only plain blanks part words; non-breaking ones hold them together. An empty text still
    // gives one empty word, so there is a largest element.
    const QStringList words = text.split(u' ');
    return *std::ranges::max_element(words, {}, [&](const QString& word) { return letters.horizontalAdvance(word); });
}

// The lines are handles into the layout, which must outlive them. They get no positions here, so
// callers stack them themselves.
std::vector<QTextLine> Wrap(QTextLayout& layout, qreal width)
{
    std::vector<QTextLine> lines;
    QTextOption option;
    option.setWrapMode(QTextOption::WordWrap);
    layout.setTextOption(option);
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        lines.push_back(line);
    }
    layout.endLayout();
    return lines;
}

} // namespace

TableRows::TableRows(std::shared_ptr<const LongTable> table, QTextDocument& document)
    : QObject(&document), table_(std::move(table)), document_(document)
{
    // The document's layout keeps this pointer; as a child of the document, the object goes when
    // the document does.
    document.documentLayout()->registerHandler(rowObject, this);
}

void TableRows::Insert(QTextCursor& cursor, const LongTable& table)
{
    QTextCharFormat head, row;
    row.setObjectType(rowObject);
    head = row;
    head.setProperty(isHeadOfTable, true);
    // New blocks take over the format of this one, so margins of the paragraph would open gaps
    // between the rows.
    cursor.setBlockFormat({});
    cursor.insertText(QString(QChar::ObjectReplacementCharacter), head);
    QString lines;
    // The separator comes before each sign, as the head already stands in the first block: two
    // rows make three blocks.
    for (std::size_t i = 0; i < table.rows.size(); ++i)
        lines.append(QChar::ParagraphSeparator).append(QChar::ObjectReplacementCharacter);
    cursor.insertText(lines, row);
}

std::optional<int> TableRows::RowAt(const QTextBlock& line) const
{
    // With the head in block 7, block 7 gives -1 and block 8 gives row 0. While firstLine_ is
    // negative no block is a row.
    const int row = line.blockNumber() - firstLine_ - 1;
    return firstLine_ >= 0 && row >= -1 && row < int(table_->rows.size()) ? std::optional(row) : std::nullopt;
}

// --- Measures

// Two rows: the widest texts of all columns, and their longest words. With the head they decide all widths.
QString TableRows::SampleOfWidths(const QFontMetricsF& letters) const
{
    // Needs at least one row, and in every row as many cells as in the first.
    const std::size_t columnCount = table_->rows.front().size();
    struct Widest
    {
        const LongTable::Cell* cell = nullptr;
        QString text;
        // Below any real width, so even a column of empty texts gets a cell to point to.
        qreal width = -1;
    };
    std::vector<Widest> texts(columnCount), words(columnCount);
    for (const LongTable::Row& row : table_->rows)
        for (std::size_t i = 0; i < columnCount; ++i) {
            const LongTable::Cell& cell = row[i];
            const qreal width = letters.horizontalAdvance(cell.text);
            if (width > texts[i].width)
                texts[i] = {&cell, cell.text, width};
            // A text no wider than the longest word so far is not worth splitting.
            if (width <= words[i].width)
                continue;
            const QString word = LongestWord(cell.text, letters);
            if (const qreal wordWidth = letters.horizontalAdvance(word); wordWidth > words[i].width)
                words[i] = {&cell, word, wordWidth};
        }
    QString sample;
    for (const std::vector<Widest>* row : {&texts, &words}) {
        sample += u"<tr>"_s;
        for (const Widest& one : *row)
            sample += CellMarkup(*one.cell, one.text);
        sample += u"</tr>"_s;
    }
    return sample;
}

void TableRows::Measure()
{
    QAbstractTextDocumentLayout& layout = *document_.documentLayout();
    const qreal width = document_.textWidth() - 2 * document_.documentMargin();
    if (font_ == document_.defaultFont() && pageWidth_ == width && sample_)
        return;
    font_ = document_.defaultFont();
    pageWidth_ = width;
    const QFontMetricsF letters =
        layout.paintDevice() ? QFontMetricsF(font_, layout.paintDevice()) : QFontMetricsF(font_);

    sample_ = std::make_unique<QTextDocument>();
    sample_->setUndoRedoEnabled(false);
    // Without a margin, positions in the sample count from its edge and can be added to the place
    // of a row.
    sample_->setDocumentMargin(0);
    sample_->setDefaultFont(font_);
    sample_->setDefaultTextOption(document_.defaultTextOption());
    sample_->setDefaultStyleSheet(u"td[align=right] {white-space:nowrap}"_s);
    sample_->documentLayout()->setPaintDevice(layout.paintDevice());
    const std::size_t columnCount = table_->rows.front().size();
    const QString blank =
        u"<tr>"_s + u"<td valign='middle'>&nbsp;</td>"_s.repeated(qsizetype(columnCount)) + u"</tr>"_s;
    // The head ends with the table still open; the rows and end tags complete it. The blank rows
    // are there to be measured.
    sample_->setHtml(table_->head + blank + SampleOfWidths(letters) + blank + blank + u"</table></body></html>"_s);
    GiveEachLineToOneCell(*sample_);
    sample_->setTextWidth(width);

    auto* const table = qobject_cast<QTextTable*>(sample_->rootFrame()->childFrames().value(0));
    const auto placeOf = [&](int row, std::size_t column) {
        const QTextBlock text = table->cellAt(row, int(column)).firstCursorPosition().block();
        return sample_->documentLayout()->blockBoundingRect(text);
    };
    // With one head row the sample has rows 0 to 5: head, blank, texts, words, blank, blank. Row 5
    // gives the columns and the height of a line, and row 1, last - 4, shows where the head ends.
    const int last = table->rows() - 1;
    columns_.clear();
    for (std::size_t i = 0; i < columnCount; ++i)
        columns_.push_back({placeOf(last, i).left(), placeOf(last, i).width()});
    lineHeight_ = placeOf(last, 0).height();
    // Left of the first text lie the line and three times its width as padding: text that starts
    // at 4 means a line of 1 and a padding of 3.
    line_ = columns_.front().left / 4;
    padding_ = 3 * line_; // as the pages say
    head_ = QRectF(0, 0, columns_.back().left + columns_.back().width + padding_ + line_, placeOf(last - 4, 0).top());
    MeasureRows(letters);
}

void TableRows::MeasureRows(const QFontMetricsF& letters)
{
    heights_.assign(table_->rows.size(), 0);
    for (std::size_t i = 0; i < heights_.size(); ++i) {
        std::size_t lines = 1;
        bool isUnderlined = false;
        for (std::size_t column = 0; column < columns_.size(); ++column) {
            const LongTable::Cell& cell = table_->rows[i][column];
            isUnderlined |= HasLineBelow(i, column);
            // Texts aligned to the right never wrap, and those that fit need one line; only the
            // rest pay for a layout.
            if (cell.across == Qt::AlignRight || letters.horizontalAdvance(cell.text) <= columns_[column].width)
                continue;
            QTextLayout layout(cell.text, font_, document_.documentLayout()->paintDevice());
            lines = std::max(lines, Wrap(layout, columns_[column].width).size());
        }
        // The cell with the most lines decides: three lines of 16 and a line of 1 below make 49.
        // One underlined cell is enough to give the whole row that room.
        heights_[i] = float(double(lines) * lineHeight_ + (isUnderlined ? line_ : 0));
    }
}

// Neighbours share their lines; those around the table are always there.
bool TableRows::HasLineBelow(std::size_t row, std::size_t column) const
{
    const std::vector<LongTable::Row>& rows = table_->rows;
    // The last row is tested first, so the row after it is never read.
    return row + 1 == rows.size() || rows[row][column].bottom || rows[row + 1][column].top;
}

QString TableRows::TextOf(int row)
{
    if (row >= 0)
        return table_->TextOf(std::size_t(row));
    // The head is kept only as markup, so its text is read from the sample, from the lowest head
    // row.
    Measure();
    const auto* const table = qobject_cast<QTextTable*>(sample_->rootFrame()->childFrames().value(0));
    QStringList texts;
    for (int column = 0; column < table->columns(); ++column)
        texts += table->cellAt(table->format().headerRowCount() - 1, column).firstCursorPosition().block().text();
    return texts.join(u'\t');
}

qreal TableRows::HeadHeight()
{
    Measure();
    return head_.height();
}

QSizeF TableRows::intrinsicSize(QTextDocument*, int position, const QTextFormat& format)
{
    Measure();
    if (format.hasProperty(isHeadOfTable)) {
        // The head stands before its rows and is laid out before them, so they find their numbers
        // by this block.
        firstLine_ = document_.findBlock(position).blockNumber();
        return head_.size();
    }
    const auto row = RowAt(document_.findBlock(position));
    return {head_.width(), row && *row >= 0 ? heights_[std::size_t(*row)] : 0};
}

// --- Drawing

void TableRows::DrawHead(QPainter& painter, const QPointF& place)
{
    Measure();
    painter.save();
    painter.translate(place - head_.topLeft());
    // The sample goes on below the head with its measuring rows; the clip hides them.
    painter.setClipRect(head_, Qt::IntersectClip);
    QAbstractTextDocumentLayout::PaintContext context;
    context.clip = head_;
    context.palette.setColor(QPalette::Text, Qt::black);
    sample_->documentLayout()->draw(&painter, context);
    painter.restore();
}

void TableRows::drawObject(QPainter* painter, const QRectF& place, QTextDocument*, int position,
                           const QTextFormat& format)
{
    if (format.hasProperty(isHeadOfTable))
        DrawHead(*painter, place.topLeft());
    else if (const auto row = RowAt(document_.findBlock(position)); row && *row >= 0)
        DrawRow(*painter, place.topLeft(), std::size_t(*row));
}

void TableRows::DrawRow(QPainter& painter, const QPointF& place, std::size_t row)
{
    const LongTable::Row& cells = table_->rows[row];
    // Takes the heights of the last Measure and doesn't measure itself, so the layout must have
    // asked for sizes before.
    const qreal height = heights_[row], lineBelow = place.y() + height - line_;
    const auto drawLine = [&](qreal x, qreal y, qreal width, qreal length) {
        painter.fillRect(QRectF(x, y, width, length), Qt::black);
    };
    painter.save();
    painter.setPen(Qt::black);
    painter.setFont(font_);
    drawLine(place.x(), place.y(), line_, height);
    for (std::size_t i = 0; i < cells.size(); ++i) {
        const Column& column = columns_[i];
        // From line to line: a text at 4, 100 wide, with padding 3 gives a background from 1 to
        // 107, where the right line follows.
        const qreal left = place.x() + column.left - padding_, width = column.width + 2 * padding_;
        const bool isUnderlined = HasLineBelow(row, i);
        if (cells[i].colour)
            painter.fillRect(QRectF(left, place.y(), width, height), QColor(cells[i].colour));
        if (i + 1 == cells.size() || cells[i].right || cells[i + 1].left)
            drawLine(left + width, place.y(), line_, height);
        // Longer by one line width, to fill the corner under the right line.
        if (isUnderlined)
            drawLine(left, lineBelow, width + line_, line_);
        DrawText(painter, {place.x() + column.left, place.y(), column.width, height - (isUnderlined ? line_ : 0)},
                 cells[i]);
    }
    painter.restore();
}

void TableRows::DrawText(QPainter& painter, const QRectF& place, const LongTable::Cell& cell) const
{
    QTextLayout layout(cell.text, font_, document_.documentLayout()->paintDevice());
    const bool isUnbroken = cell.across == Qt::AlignRight;
    // A width that no text reaches keeps texts aligned to the right in one line, as MeasureRows
    // counts them.
    const std::vector<QTextLine> lines = Wrap(layout, isUnbroken ? 1e6 : place.width());
    qreal top = place.top() + (place.height() - double(lines.size()) * lineHeight_) / 2;
    for (const QTextLine& line : lines) {
        // Negative for an unbroken text wider than its column, which then sticks out on the left.
        // With 40 to spare, right-aligned text moves by 40 and centred text by 20.
        const qreal room = place.width() - line.naturalTextWidth();
        const qreal indent = cell.across == Qt::AlignRight ? room : cell.across == Qt::AlignHCenter ? room / 2 : 0;
        // draw() adds the line's own position, so it is taken off here and top alone sets the
        // height.
        line.draw(&painter, QPointF(place.left() + indent, top) - line.position());
        top += lineHeight_;
    }
}
