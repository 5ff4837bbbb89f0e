// What every list offers on top of its rows: the context menu, sums, the clipboard, searching and printing.
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/lists/findtextdlg.h"
#include "qvcontrols/lists/listmodel.h"
#include "qvcontrols/lists/qvlistctrlex.h"
#include "qvcontrols/lists/selectsortcolumnsdlg.h"
#include "qvcontrols/printing/printjob.h"
#include "qvcontrols/printing/tableprinting.h"
#include "qvcontrols/progress/workwindow.h"

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>
#include <QPrinter>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// A cell must not break the table that it is copied into.
QString CellOfTable(QString text)
{
    // Tabs part the columns and line ends part the rows of the copied table. Each such character
    // becomes one blank, so "a\r\nb" gets two.
    for (QChar& character : text)
        if (character == u'\t' || character == u'\n' || character == u'\r')
            character = u' ';
    return text;
}

// Counts the digits that directly follow the first dot or comma: "12,50" gives 2, "3.5 kg" gives 1
// and "12" gives 0.
int DecimalCount(std::string_view text)
{
    const std::size_t separator = text.find_first_of(".,");
    if (separator == std::string_view::npos)
        return 0;
    const std::string_view decimals = text.substr(separator + 1);
    // When the digits run to the end, the search returns npos, and the minimum turns that into the
    // length of the rest.
    return int(std::min(decimals.find_first_not_of("0123456789"), decimals.size()));
}

} // namespace

// Takes off one leading asterisk, so that "*Kwota" reads "Kwota" in menus and messages. Printing
// and copying whole rows use the title as it stands.
QString CQvListCtrlEx::TitleWithoutMark(int column) const
{
    QString title = GetColumn(column).title;
    return title.startsWith(u'*') ? title.mid(1) : title;
}

// Adds up the selected rows if there are at least two, otherwise all rows of the list; a single
// selected row does not narrow the sum. The result has as many decimals as the longest among the
// cells: "1,5" and "2,25" are summed to two places. The texts come straight from GetDisplayInfo,
// so cellShown is not emitted here.
std::string CQvListCtrlEx::GetSumCollNumeric(int column)
{
    const std::vector<int> selected = GetSelected();
    double sum = 0;
    int decimals = 0;
    for (const int dataRow : selected.size() > 1 ? selected : rows_.DataRows()) {
        const std::string text = GetDisplayInfo(dataRow, column).text;
        sum += qv::CellValue(text);
        decimals = std::max(decimals, DecimalCount(text));
    }
    return qv::FormatFixed(sum, decimals);
}

void CQvListCtrlEx::ShowSum(int column)
{
    // Both texts go into one call of arg, so a "%2" inside a column title is not taken for a place
    // to fill.
    QvMessageBox(
        u"Suma wartości kolumny '%1' wynosi %2"_s.arg(TitleWithoutMark(column), ToQt(GetSumCollNumeric(column))),
        {.icon = QvIcon::Information, .parent = this});
}

void CQvListCtrlEx::AddCommand(QMenu& menu, const QString& text, std::function<void()> command, const QKeySequence& key)
{
    // The actions belong to the list, which is how they are known when the menu is offered again.
    auto* action = new QAction(text, this);
    action->setShortcut(key);
    connect(action, &QAction::triggered, this, std::move(command));
    // The menu does not own these actions, so without this connection they would pile up in the
    // list with each menu.
    connect(&menu, &QObject::destroyed, action, &QObject::deleteLater);
    menu.addAction(action);
}

// Adds nothing at the top of a menu or right after another separator. Callers can thus ask for one
// before each group without knowing whether the previous group added anything.
void CQvListCtrlEx::AddSeparator(QMenu& menu)
{
    if (menu.isEmpty() || menu.actions().back()->isSeparator())
        return;
    // Made through AddCommand so that the separator also belongs to the list and is removed when
    // the menu is filled again.
    AddCommand(menu, {}, [] {});
    menu.actions().back()->setSeparator(true);
}

// Fills the menu for the cell at `position`, given in the coordinates of the viewport. Row and
// column are -1 beside the cells, and the commands that need them are then left out. The commands
// keep both by value, since they run after this method has returned.
void CQvListCtrlEx::AppendDefaultPopupMenu(QMenu& menu, QPoint position)
{
    // Removes what this list added on an earlier call and keeps the entries of others. actions()
    // returns a copy, so deleting during the loop does not disturb it.
    for (QAction* action : menu.actions())
        if (action->parent() == this)
            delete action;
    const int row = rowAt(position.y());
    const int column = columnAt(position.x());
    const QString title = column < 0 ? QString() : TitleWithoutMark(column);

    AddSeparator(menu);
    AppendColumnCommands(menu, column);
    AddSeparator(menu);
    if (column >= 0 && GetRowCount() > 0 && IsGetSumCollAllowed(column))
        AddCommand(menu,
                   (IsMultiSelection() ? u"Suma wartości wybranych wierszy kolumny '%1'..."_s
                                       : u"Suma wartości kolumny '%1'..."_s)
                       .arg(title),
                   [=, this] { ShowSum(column); });
    if (HasSortableColumns())
        AddCommand(menu, u"&Sortuj..."_s, [this] { SortBySelColumns(); });
    if (GetRowCount() > 0)
        AddCommand(
            menu, u"&Znajdź..."_s, [this] { AskAndFind(); }, QKeySequence::Find);
    // Offered without rows as well, where PrintList answers with a message. The commands further
    // down are for lists with rows.
    AddCommand(menu, u"&Drukuj listę..."_s, [this] { PrintList(GetTitleTextToDisplayInPrintList()); });
    if (GetRowCount() == 0)
        return;

    AddSeparator(menu);
    if (row >= 0 && column >= 0)
        AddCommand(menu, u"Kopiuj zawartość &komórki"_s, [=, this] { OnCellCopy(row, column); });
    if (row >= 0 && column >= 0 && !IsNoSelection())
        AddCommand(menu,
                   u"Kopiuj z&aznaczone komórki z wybranej kolumny"_s +
                       (title.isEmpty() ? title : u" '%1'"_s.arg(title)),
                   [=, this] { OnCellCopySelectedRows(column); });
    if (!IsNoSelection())
        AddCommand(
            menu, u"Kopiuj zaznaczone &wiersze"_s, [this] { OnSelectedRowsCopy(); }, QKeySequence::Copy);
    AddSeparator(menu);
    if (column >= 0)
        AddCommand(menu, u"Dopasuj kolumnę"_s, [=, this] { OnFitColumn(column); });
    AddCommand(
        menu, u"Dopasuj kolumny"_s, [this] { OnFitAllColumns(); }, Qt::CTRL | Qt::Key_Plus);
}

void CQvListCtrlEx::contextMenuEvent(QContextMenuEvent* event)
{
    // An ignored event goes on to the parent widget, which can then show a menu of its own.
    if (!ownMenu_) {
        event->ignore();
        return;
    }
    // A menu called up by key opens at the first cell of the focused row, so its column commands
    // are about column 0. Without a focused row the position of the event is used.
    const bool byKey = event->reason() == QContextMenuEvent::Keyboard && GetFocusedRow() >= 0;
    ShowMenu(byKey ? visualRect(model()->index(GetFocusedRow(), 0)).center() : event->pos());
}

void CQvListCtrlEx::ShowMenu(QPoint position)
{
    // exec returns only once the menu is closed, so the chosen command runs while the menu still
    // exists. Its end then disposes of the actions.
    QMenu menu;
    AppendDefaultPopupMenu(menu, position);
    menu.exec(viewport()->mapToGlobal(position));
}

bool CQvListCtrlEx::HasSortableColumns() const
{
    for (int column = 0; column < GetColumnCount(); ++column)
        if (IsSortable(column))
            return true;
    return false;
}

void CQvListCtrlEx::SortBySelColumns()
{
    std::vector<CSelectSortColumnsDlg::Column> columns;
    for (int column = 0; column < GetColumnCount(); ++column)
        if (IsSortable(column))
            columns.push_back({column, TitleWithoutMark(column)});
    // A copy, so that a cancelled dialog leaves the current order alone.
    std::vector<CSortCol> keys = GetSortColArr();
    if (CSelectSortColumnsDlg(columns, keys, this).exec() == QDialog::Accepted)
        SetSortColArr(keys, true);
}

// `row` is a row on screen and is translated to a data row. Tabs and line ends stay in the text,
// since a single cell has no table to break.
void CQvListCtrlEx::OnCellCopy(int row, int column)
{
    QApplication::clipboard()->setText(ToQt(qv::ShownCell(*this, GetIndex(row), column).text));
}

void CQvListCtrlEx::OnCellCopySelectedRows(int column)
{
    // GetSelected already gives data rows, so GetIndex must not be applied again. Without a
    // selection the clipboard keeps its contents.
    QStringList texts;
    for (const int dataRow : GetSelected())
        texts += CellOfTable(ToQt(qv::ShownCell(*this, dataRow, column).text));
    if (!texts.isEmpty())
        QApplication::clipboard()->setText(texts.join(u"\r\n"_s));
}

void CQvListCtrlEx::OnSelectedRowsCopy()
{
    const std::vector<int> selected = GetSelected();
    if (selected.empty())
        return;
    const CQvWaitCursor waiting;
    QString table;
    // Writes one line of the table, with `textOf` giving the text for a column; the titles and the
    // rows both go through it. Two columns yield "A\tB\r\n", and the last line ends in the same
    // way.
    const auto addLine = [&](auto textOf) {
        for (int column = 0; column < GetColumnCount(); ++column)
            table += (column ? u"\t"_s : QString()) + CellOfTable(textOf(column));
        table += u"\r\n"_s;
    };
    addLine([&](int column) { return GetColumn(column).title; });
    for (const int dataRow : selected)
        addLine([&](int column) { return ToQt(qv::ShownCell(*this, dataRow, column).text); });
    QApplication::clipboard()->setText(table);
}

void CQvListCtrlEx::OnFitColumn(int column)
{
    resizeColumnToContents(column);
}

void CQvListCtrlEx::OnFitAllColumns()
{
    for (int column = 0; column < GetColumnCount(); ++column)
        OnFitColumn(column);
}

void CQvListCtrlEx::AskAndFind()
{
    // The dialog works on searched_ itself, so the next search offers the text and the choice of
    // case from this one.
    if (FindTextDlg(searched_, this).exec() == QDialog::Accepted)
        FindNextMatch(searched_.text, searched_.matchCase, false);
}

// Looks through the rows from the focus down to the end and, if the user agrees, goes on from the
// top. A row matches when one of its cells contains the text.
void CQvListCtrlEx::FindNextMatch(const std::string& text, bool matchCase, bool fromFocused)
{
    const auto matches = [&](int row) {
        for (int column = 0; column < GetColumnCount(); ++column) {
            const std::string cell = qv::ShownCell(*this, GetIndex(row), column).text;
            if ((matchCase ? cell.find(text) : qv::FindNoCase(cell, text)) != std::string::npos)
                return true;
        }
        return false;
    };
    // Searches from `begin` up to but not including `end` and gives -1 when nothing matches. The
    // wait cursor lasts only for the search and is gone before a question is shown.
    const auto find = [&](int begin, int end) {
        const CQvWaitCursor waiting;
        while (begin < end && !matches(begin))
            ++begin;
        return begin < end ? begin : -1;
    };

    if (text.empty() || GetRowCount() == 0)
        return;
    // Right after a hit the focused row is skipped, or the same row would be found again. Once the
    // selection has changed, the focused row is tested too.
    const bool testFocused = fromFocused || selectionChangedSinceSearch_;
    // With the focus on row 4 the search starts at 4 or at 5. Without a focus, -1 gives 0 in both
    // cases.
    const int start = std::max(GetFocusedRow() + (testFocused ? 0 : 1), 0);
    int row = find(start, GetRowCount());
    if (row < 0 && start > 0) {
        if (!QvAskYesNo(u"Osiągnięto koniec listy. Czy zacząć od początku?"_s, QvButton::Yes))
            return;
        // Covers just the rows left out before: of 10 rows with a start at 5, these are 0 to 4.
        // The minimum keeps the search within the list should it have become shorter during the
        // question.
        row = find(0, std::min(start, GetRowCount()));
    }
    if (row < 0) {
        QvMessageBox(u"Nie znaleziono wartości '%1'"_s.arg(ToQt(text)), {.icon = QvIcon::Information, .parent = this});
        return;
    }
    SelectRow(row);
    // Must follow SelectRow, which changes the selection itself; the next search then goes on
    // behind this row.
    selectionChangedSinceSearch_ = false;
}

QString CQvListCtrlEx::GetTitleTextToDisplayInPrintList() const
{
    const QString title = window()->windowTitle();
    return title.isEmpty() ? u"Wydruk listy z programu PLANORIS"_s : title;
}

// Widths are converted at 96 pixels to an inch of 25.4 mm, after taking out the scale of the text:
// 192 pixels give 50.8 mm at scale 1 and 25.4 mm at scale 2.
qv::PrintedTable CQvListCtrlEx::GetPrintedTable(const QString& title, bool onlySelected)
{
    qv::PrintedTable table{.title = title};
    for (int column = 0; column < GetColumnCount(); ++column) {
        // The printed text is as large as that of a list usually is.
        const double millimetres = columnWidth(column) / TextScale() / 96 * 25.4;
        table.columns.push_back({GetColumn(column).title, millimetres, GetColumn(column).right});
    }
    const std::vector<int> dataRows = onlySelected ? GetSelected() : rows_.DataRows();
    table.rowCount = int(dataRows.size());
    // Holds its own copy of the data rows, so their order is fixed, but reads each cell from the
    // list when asked. The list must therefore outlive the table.
    table.text = [=, this](int row, int column) {
        return ToQt(qv::ShownCell(*this, dataRows[std::size_t(row)], column).text);
    };
    return table;
}

void CQvListCtrlEx::PrintList(const QString& title)
{
    if (GetRowCount() == 0) {
        QvMessageBox(u"Brak elementów do drukowania."_s, {.icon = QvIcon::Information, .parent = this});
        return;
    }
    // The table is put together in here because it depends on the print range, which is read from
    // the printer that is passed in.
    const auto print = [&](QPrinter& printer) {
        qv::WorkWindow window(u"Drukowanie listy"_s, this);
        window.BeginStep(u"Drukowanie listy"_s);
        return qv::PrintTable(printer, GetPrintedTable(title, printer.printRange() == QPrinter::Selection),
                              [&window](double percent) { return window.Progress(percent); });
    };
    qv::Print(this, title, print, {.hasSelection = !IsNoSelection()});
}
