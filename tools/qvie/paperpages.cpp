/*
 * Lays out a copy of the report in the measures of the printer and draws it page by page. The
 * constructor settles the paper, the pictures and the scale, in this order, since each rests on
 * the one before; Draw only reads the result. Lengths in the layout are larger than on paper by 1
 * / shrink_.
 */
#include "paperpages.h"

#include "reportcontent.h"
#include "tablerows.h"

#include <QAbstractTextDocumentLayout>
#include <QPainter>
#include <QPrinter>
#include <QTextBlock>
#include <QTextBrowser>

#include <algorithm>

using namespace Qt::StringLiterals;

// The document asks its parent for the pictures.
PaperPages::PaperPages(const QTextBrowser& report, const std::shared_ptr<const LongTable>& table, QPrinter& printer)
    : report_(report), document_(const_cast<QTextBrowser*>(&report)),
      paper_(printer.pageRect(QPrinter::DevicePixel).size())
{
    // With lines of 50 on paper 3000 high the foot takes 2950 to 3000 and the text ends at 2900,
    // which leaves one line blank between them.
    const qreal line = QFontMetricsF(report.font(), &printer).height();
    foot_ = {0, paper_.height() - line, paper_.width(), line};
    paper_.rheight() -= 2 * line;
    document_.setUndoRedoEnabled(false);
    document_.setDefaultFont(report.document()->defaultFont());
    document_.setDefaultTextOption(report.document()->defaultTextOption());
    document_.setDocumentMargin(0);
    document_.documentLayout()->setPaintDevice(&printer);
    if (table)
        rows_ = new TableRows(table, document_);
    Enlarge(1);
    CopyContent(*report.document(), document_);
    constexpr qreal dotsOfPictures = 96; // in an inch; the layout enlarges them for the printer
    // At 1200 dots per inch, paper 9600 wide allows pictures 768 wide.
    FitPictures(document_, paper_.width() * dotsOfPictures / printer.logicalDpiX());
    // A document 1250 wide on paper 1000 wide gives 0.8, and the paper then grows by 1.25 to hold
    // it.
    shrink_ = std::min<qreal>(1, paper_.width() / document_.size().width());
    if (shrink_ < 1)
        Enlarge(1 / shrink_);
}

void PaperPages::Enlarge(qreal factor)
{
    paper_ *= factor;
    document_.setPageSize(paper_);
    head_ = rows_ ? rows_->HeadHeight() : 0;
    // Each page gives up the height of the head, even one that does not show it, as the layout
    // knows one page size only.
    document_.setPageSize({paper_.width(), paper_.height() - head_});
}

bool PaperPages::GoesOnInTable(const QPointF& top) const
{
    if (!rows_)
        return false;
    const int first = document_.documentLayout()->hitTest(top + QPointF(1, 1), Qt::FuzzyHit);
    return rows_->RowAt(document_.findBlock(first)).value_or(-1) >= 0;
}

void PaperPages::Draw(QPainter& painter, int page) const
{
    const QRectF part({0, page * document_.pageSize().height()}, document_.pageSize());
    painter.save();
    painter.scale(shrink_, shrink_);
    if (page > 0 && GoesOnInTable(part.topLeft())) {
        rows_->DrawHead(painter, {0, 0});
        painter.translate(0, head_);
    }
    painter.translate(0, -part.top());
    QAbstractTextDocumentLayout::PaintContext context;
    // The layout rounds: what begins on the next page would be drawn here, too, and be found twice in a PDF file.
    context.clip = part.adjusted(0, 1, 0, -1);
    context.palette = report_.palette();
    painter.setClipRect(part);
    document_.documentLayout()->draw(&painter, context);
    painter.restore();
    // Drawn after restore(), as the scale and the clipping of the text would spoil the foot.
    if (Count() > 1) {
        painter.setFont(report_.font());
        painter.drawText(foot_, Qt::AlignRight, u"Strona %1 z %2"_s.arg(page + 1).arg(Count()));
    }
}
