// Draws a long table in a text document: each row is one sign in a line of its own, so that the document has little to
// lay out, and scrolls, prints and copies the table like any text. Columns are as wide as Qt makes them.
#pragma once

#include "longtable.h"

#include <QFont>
#include <QFontMetricsF>
#include <QTextDocument>
#include <QTextObjectInterface>

#include <memory>

class TableRows : public QObject, public QTextObjectInterface
{
    Q_OBJECT
    Q_INTERFACES(QTextObjectInterface)

public:
    TableRows(std::shared_ptr<const LongTable> table, QTextDocument& document);

    // Puts the head and the rows at the place of the cursor.
    static void Insert(QTextCursor& cursor, const LongTable& table);
    // The row on the line, -1 for the head; nothing for other lines.
    std::optional<int> RowAt(const QTextBlock& line) const;
    // As spreadsheets take it.
    QString TextOf(int row);
    // Of the head, which stands on every page.
    qreal HeadHeight();
    void DrawHead(QPainter& painter, const QPointF& place);

    QSizeF intrinsicSize(QTextDocument* document, int position, const QTextFormat& format) override;
    void drawObject(QPainter* painter, const QRectF& place, QTextDocument* document, int position,
                    const QTextFormat& format) override;

private:
    struct Column
    {
        qreal left = 0, width = 0; // of the texts
    };

    void Measure();
    QString SampleOfWidths(const QFontMetricsF& letters) const;
    void MeasureRows(const QFontMetricsF& letters);
    bool HasLineBelow(std::size_t row, std::size_t column) const;
    void DrawRow(QPainter& painter, const QPointF& place, std::size_t row);
    void DrawText(QPainter& painter, const QRectF& place, const LongTable::Cell& cell) const;

    std::shared_ptr<const LongTable> table_;
    QTextDocument& document_;
    int firstLine_ = -1;
    // As measured for this font and width
    QFont font_;
    qreal pageWidth_ = -1;
    std::unique_ptr<QTextDocument> sample_;
    std::vector<Column> columns_;
    std::vector<float> heights_;
    QRectF head_; // in the sample
    qreal line_ = 0, padding_ = 0, lineHeight_ = 0;
};
