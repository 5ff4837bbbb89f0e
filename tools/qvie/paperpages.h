// The pages of a report on paper. What is too wide for the paper is made smaller.
#pragma once

#include <QRectF>
#include <QTextDocument>

#include <memory>

class QPainter;
class QPrinter;
class QTextBrowser;
class TableRows;
struct LongTable;

class PaperPages
{
public:
    // `table`: what the document does not hold itself, or none.
    PaperPages(const QTextBrowser& report, const std::shared_ptr<const LongTable>& table, QPrinter& printer);

    int Count() const { return document_.pageCount(); }
    void Draw(QPainter& painter, int page) const;

private:
    void Enlarge(qreal factor);
    bool GoesOnInTable(const QPointF& top) const;

    const QTextBrowser& report_;
    QTextDocument document_;
    TableRows* rows_ = nullptr; // of the document
    QSizeF paper_;
    QRectF foot_;
    qreal head_ = 0; // of a long table; it stands on every page that the table goes on to
    qreal shrink_ = 1;
};
