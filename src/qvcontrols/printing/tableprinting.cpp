/*
 * Draws a table with one painter, one group of columns after the other. For each group the columns
 * are placed across the page; then each row is measured, moved to a new page if it does not fit,
 * and drawn. The rows are read again for every group, and page numbers run on through the groups.
 * `cells_` holds where the columns of the present group stand and `top_` where the next row goes,
 * so both must be set before a row is drawn. A refusal by the progress function or a failing page
 * ends the loops, and `Run` turns each into its own error.
 */
#include "qvcontrols/printing/tableprinting.h"

#include "qvcontrols/printing/printjob.h"
#include "qvcontrols/printing/textline.h"

#include <QDateTime>
#include <QFont>
#include <QLocale>
#include <QPainter>
#include <QPrinter>

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace qv {

namespace {

// Columns are usually wider than their texts, so they may be narrowed a little before a group is full.
constexpr double narrowing = 1.25;
constexpr double columnGap = 2; // millimetres
constexpr double headGap = 0.5;

QFont SansFont(double points, bool bold = false)
{
    QFont font(QStringList{u"Arial"_s, u"Liberation Sans"_s, u"DejaVu Sans"_s});
    font.setPointSizeF(points);
    font.setBold(bold);
    return font;
}

QFont SerifFont(double points)
{
    QFont font(QStringList{u"Garamond"_s, u"EB Garamond"_s, u"Times New Roman"_s, u"Liberation Serif"_s});
    font.setStyleHint(QFont::Serif);
    font.setPointSizeF(points);
    return font;
}

class TablePrint
{
public:
    TablePrint(QPrinter& printer, const PrintedTable& table, const ProgressFunction& progress)
        : printer_(printer), table_(table), progress_(progress), painter_(&printer)
    {
    }

    CQvError Run()
    {
        // The painter was started on the printer when it was constructed; it is inactive if that
        // failed.
        if (!painter_.isActive())
            return PrinterNotReady();
        const QRectF page = printer_.pageLayout().paintRect(QPageLayout::Millimeter);
        std::vector<double> widths;
        for (const PrintedColumn& column : table_.columns)
            widths.push_back(column.width);
        // With 190 mm to print on, a group is full once its columns pass 237.5 mm; `PlaceColumns`
        // then squeezes them into the page.
        const std::vector<std::vector<int>> groups = ColumnGroups(widths, page.width() * narrowing);
        rowsOfAll_ = double(groups.size()) * table_.rowCount;
        for (const std::vector<int>& group : groups)
            if (!PrintGroup(group))
                break;
        if (isStopped_) {
            StopPrinting(printer_);
            return CQvError::Cancelled();
        }
        return isPaperLeft_ && painter_.end() ? CQvError() : PrinterNotReady();
    }

private:
    struct Cell
    {
        int column;
        QRectF place; // on the page; its height is not used
    };

    // An inch has 25.4 mm, so at 1200 dots per inch a gap of 2 mm is about 94 pixels.
    double Pixels(double millimetres) const { return millimetres * printer_.resolution() / 25.4; }

    void PlaceColumns(const std::vector<int>& group)
    {
        const double total = std::accumulate(group.begin(), group.end(), 0., [&](double sum, int column) {
            return sum + table_.columns[std::size_t(column)].width;
        });
        cells_.clear();
        double left = 0;
        for (const int column : group) {
            // Widths count only as shares: columns of 20, 30 and 50 on a viewport of 1000 pixels
            // get 200, 300 and 500.
            const double width = painter_.viewport().width() * table_.columns[std::size_t(column)].width / total;
            // The gap is taken from the right of the column; one pixel stays, so that no width
            // turns negative.
            cells_.push_back({column, QRectF(left, 0, std::max(width - Pixels(columnGap), 1.), 0)});
            left += width;
        }
    }

    bool PrintGroup(const std::vector<int>& group)
    {
        PlaceColumns(group);
        if (!StartPage())
            return false;
        for (int row = 0; row < table_.rowCount; ++row) {
            // 100 rows in two groups make 200 steps, so the first row of the second group reports
            // 50 percent.
            isStopped_ = progress_ && !progress_(100 * rowsDone_++ / rowsOfAll_);
            if (isStopped_)
                return false;
            std::vector<QString> texts;
            for (const Cell& cell : cells_)
                texts.push_back(table_.text(row, cell.column));
            const double height = Draw(texts, false);
            // The order of the conditions matters: a page is started only when the row does not
            // fit and is not the first on its page. A row taller than a page stays where it is, as
            // a new page would give it no more room. The measured height still holds after
            // `StartPage`, which leaves the font of the rows set.
            if (top_ + height > bottom_ && top_ > firstRow_ && !StartPage())
                return false;
            top_ += Draw(texts, true);
        }
        return true;
    }

    bool StartPage()
    {
        // The painter begins on a first page, so only later ones are asked for. `page_` is raised
        // in any case and is 1 on the first page.
        isPaperLeft_ = page_++ == 0 || printer_.newPage();
        if (!isPaperLeft_)
            return false;
        const QRectF page = painter_.viewport();
        painter_.setFont(SerifFont(11));
        const double headHeight = painter_.fontMetrics().height();
        // `PrintTextLine` centres what follows 0x1F and moves what follows 0x1E to the right edge:
        // the date stands left, the title in the middle, the page number right.
        PrintTextLine(painter_, QRectF(0, 0, page.width(), headHeight),
                      QLocale().toString(printed_, QLocale::ShortFormat) + QChar(0x1F) + table_.title + QChar(0x1E) +
                          u"Strona %1"_s.arg(page_));

        painter_.setFont(SerifFont(9));
        const double footHeight = painter_.fontMetrics().height();
        PrintTextLine(painter_, QRectF(0, page.height() - footHeight, page.width(), footHeight),
                      QChar(0x1F) + u"BROVIK"_s);
        top_ = 2 * headHeight;
        bottom_ = page.height() - 2 * footHeight;

        painter_.setFont(SansFont(9, true));
        std::vector<QString> titles;
        for (const Cell& cell : cells_)
            titles.push_back(table_.columns[std::size_t(cell.column)].title);
        top_ += Draw(titles, true);
        painter_.setPen(QPen(Qt::black, Pixels(0.2)));
        painter_.drawLine(QPointF(0, top_), QPointF(page.width(), top_));
        top_ += Pixels(headGap);
        firstRow_ = top_;
        painter_.setFont(SansFont(9));
        return true;
    }

    // Returns the height of the row. Long texts go on in further lines, so that no digit is ever lost.
    double Draw(const std::vector<QString>& texts, bool onPaper)
    {
        const double lineHeight = painter_.fontMetrics().height();
        double height = 0;
        for (std::size_t i = 0; i < texts.size(); ++i) {
            if (texts[i].isEmpty())
                continue;
            const Cell& cell = cells_[i];
            const bool fits = painter_.fontMetrics().horizontalAdvance(texts[i]) <= cell.place.width();
            const int flags = (table_.columns[std::size_t(cell.column)].right ? Qt::AlignRight : Qt::AlignLeft) |
                              (fits ? Qt::TextSingleLine : Qt::TextWordWrap | Qt::TextWrapAnywhere);
            QRectF place(cell.place.left(), top_, cell.place.width(), lineHeight);
            // The height of 1e6 leaves room for any number of lines, so the result is as high as
            // the wrapped text needs.
            if (!fits)
                place.setHeight(
                    painter_.boundingRect(QRectF(place.topLeft(), QSizeF(place.width(), 1e6)), flags, texts[i])
                        .height());
            if (onPaper)
                painter_.drawText(place, flags, texts[i]);
            height = std::max(height, place.height());
        }
        return height;
    }

    QPrinter& printer_;
    const PrintedTable& table_;
    const ProgressFunction& progress_;
    QPainter painter_;
    const QDateTime printed_ = QDateTime::currentDateTime();
    std::vector<Cell> cells_;
    int page_ = 0;
    double top_ = 0; // of the next row
    double firstRow_ = 0;
    double bottom_ = 0;
    double rowsDone_ = 0; // each counts once in every group
    double rowsOfAll_ = 0;
    bool isPaperLeft_ = true;
    bool isStopped_ = false;
};

} // namespace

CQvError PrintTable(QPrinter& printer, const PrintedTable& table, const ProgressFunction& progress)
{
    return TablePrint(printer, table, progress).Run();
}

std::vector<std::vector<int>> ColumnGroups(std::span<const double> widths, double limit)
{
    // A single column makes one group, and no columns make none.
    if (widths.size() < 2)
        return std::vector(widths.size(), std::vector{0});
    std::vector<std::vector<int>> groups;
    // Starts above the limit, so that column 1 opens the first group.
    double width = limit + 1;
    for (int column = 1; column < int(widths.size()); ++column) {
        if (width > limit) {
            groups.push_back({0});
            width = widths[0];
        }
        // Widths 40, 50, 60, 70 with a limit of 100 give {0, 1, 2} and {0, 3}: the sum is 90
        // before column 2 and 150 after it, so column 3 opens a new group.
        groups.back().push_back(column);
        width += widths[std::size_t(column)];
    }
    return groups;
}

} // namespace qv
