/*
 * Shows a long list through Qt's table view while holding rows, selection and sort keys itself.
 * rows_ turns a row of the list into one of the data, and ShowRows has to tell model_ the number
 * of rows after it has changed. Clicks and keys change rows_ first and then call SelectionDone,
 * which hands the focus to Qt as its current cell, repaints and sends selectedRowsChanged.
 * UpdateFilters and clicks on the head of a sortable column both end in QSort, which rearranges
 * rows_. Column widths of a named list are read from the settings at the first showing and saved
 * when it is hidden.
 */
#include "qvcontrols/lists/qvlistctrlex.h"

#include "qvcommon/files/settings.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/lists/celleditor.h"
#include "qvcontrols/lists/listmodel.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr std::string_view widthsSection = "ColumnWidths";

}

CQvListCtrlEx::CQvListCtrlEx(QWidget* parent) : QTableView(parent), model_(new qv::ListModel(*this))
{
    setModel(model_);
    setItemDelegate(new qv::ListDelegate(*this));
    // Qt keeps a selection as a list of ranges, which is slow when a long list has many; rows_ knows it instead.
    setSelectionMode(NoSelection);
    setSelectionBehavior(SelectRows);
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setHorizontalScrollMode(ScrollPerPixel);
    setCornerButtonEnabled(false);

    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    SetRowHeight();
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(true);
    horizontalHeader()->setSortIndicatorShown(true);
    ShowSortMark();
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this, &CQvListCtrlEx::OnHeaderClicked);
    // An open editor has to follow its cell when a column changes its width.
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, [this] {
        if (editor_)
            editor_->FollowCell();
    });
    // The head of a column has the same menu as its cells.
    horizontalHeader()->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(horizontalHeader(), &QWidget::customContextMenuRequested, this, [this](QPoint position) {
        if (ownMenu_)
            ShowMenu({position.x(), -1});
    });
}

CQvListCtrlEx::~CQvListCtrlEx() = default;

void CQvListCtrlEx::InsertColumn(int place, const ListColumn& column)
{
    // A place past the end appends the column, a negative one puts it first.
    place = std::clamp(place, 0, GetColumnCount());
    columns_.insert(columns_.begin() + place, column);
    sortKeys_.InsertColumn(place);
    model_->InsertColumn(place);
    setColumnWidth(place, UsualWidth(column));
    ShowSortMark();
}

void CQvListCtrlEx::DeleteColumn(int column)
{
    if (column < 0 || column >= GetColumnCount())
        return;
    columns_.erase(columns_.begin() + column);
    sortKeys_.DeleteColumn(column);
    model_->DeleteColumn(column);
    ShowSortMark();
}

void CQvListCtrlEx::SetColumn(int column, const ListColumn& changed)
{
    // The column must exist. Its width and its sort key stay as they were, even if the title or
    // the type changes.
    columns_[std::size_t(column)] = changed;
    emit model_->headerDataChanged(Qt::Horizontal, column, column);
}

// Starts afresh: the old selection is dropped, and the rows appear in the order of ApplyFilters or
// of their numbers, since the sort keys are not applied here.
void CQvListCtrlEx::UpdateVirtualSize(int count, bool selected)
{
    // The data has changed already: the edited row may be another one by now.
    const bool keepsEditor = KeepsEditor(count);
    if (auto dataRows = ApplyFilters())
        rows_.Show(std::move(*dataRows), selected);
    else
        rows_.Show(count, selected);
    ShowRows();
    if (keepsEditor)
        FollowEditedRow();
    emit selectedRowsChanged();
}

void CQvListCtrlEx::Refresh()
{
    if (editor_)
        editedTexts_ = TextsOf(editedRow_);
    viewport()->update();
}

// Unlike UpdateVirtualSize, this keeps the selection of the rows that still pass, through Arrange.
// QSort then restores the order of the sort keys and, through ShowRows, tells the model the new
// count.
void CQvListCtrlEx::UpdateFilters()
{
    FinishEditing();
    if (auto dataRows = ApplyFilters())
        rows_.Arrange(std::move(*dataRows));
    QSort();
    emit selectedRowsChanged();
}

// Neither filters nor sort keys are applied to the new rows: they appear behind their neighbour
// even if they would not pass.
void CQvListCtrlEx::InsertVirtualRows(int after, int count, bool selected)
{
    if (editor_)
        editor_->GiveUp();
    rows_.Insert(after, count, selected);
    ShowRows();
    emit selectedRowsChanged();
}

void CQvListCtrlEx::RemoveSelectedItemFromVirtual()
{
    if (editor_)
        editor_->GiveUp();
    rows_.RemoveSelected();
    ShowRows();
    emit selectedRowsChanged();
}

void CQvListCtrlEx::ShowRows()
{
    // The count comes first: for a row the model does not know yet, ShowFocus would get an invalid
    // index.
    model_->SetRowCount(rows_.Count());
    ShowFocus(false);
    viewport()->update();
}

void CQvListCtrlEx::SetTopIdx(int row)
{
    if (row >= 0 && row < GetRowCount())
        scrollTo(model_->index(row, 0), PositionAtTop);
}

int CQvListCtrlEx::GetApproximateViewHeight(int rows) const
{
    // A head of 24, 5 rows of 22 and a frame of 1 make 24 + 110 + 2 = 136 pixels; a horizontal
    // scroll bar is not counted.
    return horizontalHeader()->sizeHint().height() + rows * verticalHeader()->defaultSectionSize() + 2 * frameWidth();
}

QSize CQvListCtrlEx::sizeHint() const
{
    constexpr int widest = 900;
    const QSize usual = QTableView::sizeHint();
    const int columns = horizontalHeader()->length() + verticalScrollBar()->sizeHint().width() + 2 * frameWidth();
    // Wide enough for all columns, within limits: at scale 1 and a usual width of 256, columns of
    // 400 give 400, columns of 1200 only 900, and columns of 100 still 256.
    return {std::max(usual.width(), std::min(columns, int(widest * TextScale()))), usual.height()};
}

void CQvListCtrlEx::SetSelected(const std::vector<int>& dataRows)
{
    rows_.SetSelected(dataRows);
    SelectionDone(false);
}

void CQvListCtrlEx::ReverseSelected()
{
    rows_.ReverseSelected();
    SelectionDone(false);
}

void CQvListCtrlEx::SelectAllItems()
{
    // Selecting all would break the rule of one selected row at most.
    if (singleSelection_)
        return;
    rows_.SelectAll();
    SelectionDone(false);
}

void CQvListCtrlEx::SetFocusedRow(int row)
{
    rows_.SetFocus(row);
    ShowFocus(true);
}

void CQvListCtrlEx::SelectRow(int row)
{
    rows_.SelectOnly(row);
    SelectionDone(true);
}

void CQvListCtrlEx::SelectionDone(bool scroll)
{
    selectionChangedSinceSearch_ = true;
    ShowFocus(scroll);
    emit selectedRowsChanged();
}

void CQvListCtrlEx::ShowFocus(bool scroll)
{
    const int column = std::max(currentIndex().column(), 0);
    const QModelIndex index = rows_.Focus() < 0 ? QModelIndex() : model_->index(rows_.Focus(), column);
    // Qt scrolls to a new current cell by itself while auto scrolling is on; here the view moves
    // only if the caller wants it.
    setAutoScroll(false);
    // mouseMoveEvent and PassKeyOn compare this index with the focus to see whether Qt has moved
    // it, so the two must agree between events.
    selectionModel()->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
    setAutoScroll(true);
    if (scroll && index.isValid())
        scrollTo(index);
    viewport()->update();
}

bool CQvListCtrlEx::IsSortable(int column) const
{
    return column >= 0 && column < GetColumnCount() &&
           (GetColumn(column).compare || GetColumn(column).sortAs != SortAs::Nothing);
}

int CQvListCtrlEx::GetClickedColumn() const
{
    const std::vector<CSortCol> keys = sortKeys_.Keys();
    return keys.empty() ? -1 : keys.front().column;
}

void CQvListCtrlEx::OnHeaderClicked(int column)
{
    if (IsSortable(column)) {
        sortKeys_.Click(column);
        QSort();
    }
    // Qt puts the arrow on the clicked column even if it cannot be sorted; this takes it back to
    // the first key.
    ShowSortMark();
}

void CQvListCtrlEx::SetSortColArr(const std::vector<CSortCol>& keys, bool sort)
{
    sortKeys_.SetKeys(keys);
    if (sort)
        QSort();
    ShowSortMark();
}

// A negative column sorts again by the keys there are; a sortable one is made the first key before
// that.
void CQvListCtrlEx::QSort(int column)
{
    if (column >= 0) {
        if (!IsSortable(column))
            return;
        sortKeys_.SetFirst(column);
    }
    FinishEditing();
    const CQvWaitCursor waiting;
    std::vector<qv::SortColumn> sorting;
    // Keys of columns that cannot be sorted are passed over but not deleted. Each text function
    // holds its own copy of key, since the loop variable is gone when SortRows calls it.
    for (const CSortCol& key : sortKeys_.Keys())
        if (IsSortable(key.column))
            sorting.push_back({.compare = GetColumn(key.column).compare,
                               .as = GetColumn(key.column).sortAs,
                               .text = [=, this](int dataRow) { return GetDisplayInfo(dataRow, key.column).text; },
                               .descending = key.direction < 0});
    std::vector<int> dataRows = rows_.DataRows();
    qv::SortRows(dataRows, sorting);
    // The same rows come back in another order, so the selection survives and no
    // selectedRowsChanged is sent.
    rows_.Arrange(std::move(dataRows));
    ShowSortMark();
    ShowRows();
    // The last selected row stays in sight.
    if (rows_.Focus() >= 0 && rows_.IsSelected(rows_.Focus()))
        ShowFocus(true);
}

void CQvListCtrlEx::ShowSortMark()
{
    const int column = GetClickedColumn();
    const bool descending = column >= 0 && GetSortDirect(column) < 0;
    horizontalHeader()->setSortIndicator(column, descending ? Qt::DescendingOrder : Qt::AscendingOrder);
}

void CQvListCtrlEx::SetCheckBoxes(bool checkBoxes)
{
    checkBoxes_ = checkBoxes;
    Refresh();
}

QString CQvListCtrlEx::GetItemTooltipText(int dataRow, int column)
{
    return ToQt(GetDisplayInfo(dataRow, column).text);
}

bool CQvListCtrlEx::IsOnPicture(const QMouseEvent& event) const
{
    const QPoint position = event.position().toPoint();
    const QModelIndex index = indexAt(position);
    if (event.button() != Qt::LeftButton || !index.isValid() || !(checkBoxes_ || activePictures_))
        return false;
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    // The general options know nothing of a single cell, so the delegate needs the rectangle of
    // this one.
    option.rect = visualRect(index);
    return static_cast<qv::ListDelegate*>(itemDelegate())->IsOnPicture(option, index, position);
}

// Shift selects a range, beside the old selection if Ctrl is held too; Ctrl alone toggles. Another
// button on an unselected row selects just that row, and below the last row it changes nothing.
void CQvListCtrlEx::mousePressEvent(QMouseEvent* event)
{
    const QModelIndex index = indexAt(event->position().toPoint());
    const int row = index.row();
    const bool left = event->button() == Qt::LeftButton;
    const bool shift = event->modifiers().testFlag(Qt::ShiftModifier) && !singleSelection_;
    const bool control = event->modifiers().testFlag(Qt::ControlModifier) && !singleSelection_;
    const bool onPicture = IsOnPicture(*event);
    QTableView::mousePressEvent(event);
    if (left && shift)
        rows_.SelectTo(row, control);
    else if (left && control)
        rows_.Toggle(row);
    else if (row >= 0 && rows_.IsSelected(row) && (!left || onPicture))
        rows_.SetFocus(row); // what the click does may concern all selected rows
    else if (left || row >= 0)
        rows_.SelectOnly(row); // a click below the last row takes the selection away
    SelectionDone(false);
    // The selection is settled first, so OnChangeCheckState already finds the one this click has
    // made.
    if (onPicture) {
        OnChangeCheckState(row, index.column());
        Refresh();
    }
}

void CQvListCtrlEx::mouseMoveEvent(QMouseEvent* event)
{
    QTableView::mouseMoveEvent(event);
    // Qt has moved the current cell with the pointer, while rows_ still has the old focus. A press
    // on row 2 dragged to 5 selects 2 to 5, and going back to 3 leaves 2 and 3.
    const int row = currentIndex().row();
    if (!event->buttons().testFlag(Qt::LeftButton) || row < 0 || row == rows_.Focus())
        return;
    if (singleSelection_)
        rows_.SelectOnly(row);
    else
        rows_.SelectTo(row, event->modifiers().testFlag(Qt::ControlModifier));
    SelectionDone(false);
}

void CQvListCtrlEx::mouseDoubleClickEvent(QMouseEvent* event)
{
    QTableView::mouseDoubleClickEvent(event);
    const QModelIndex index = indexAt(event->position().toPoint());
    if (event->button() != Qt::LeftButton || !index.isValid())
        return;
    // Qt sends the second of two quick clicks as a double click, so a check box has to change here
    // as well.
    if (IsOnPicture(*event)) {
        OnChangeCheckState(index.row(), index.column());
        Refresh();
        return;
    }
    emit cellActivated(index.row(), index.column());
    OnCellEdit(index.row(), index.column(), false);
}

void CQvListCtrlEx::keyPressEvent(QKeyEvent* event)
{
    // Keys other than F1 end here, so that they do not move the list during editing.
    if (editor_ && !editor_->IsLeft()) // its field had no use for the key; the window has one for help
        return event->setAccepted(event->key() != Qt::Key_F1);
    if (event->matches(QKeySequence::SelectAll))
        SelectAllItems();
    else if (event->matches(QKeySequence::Copy))
        OnSelectedRowsCopy();
    else if (event->matches(QKeySequence::Find))
        AskAndFind();
    else if (event->matches(QKeySequence::FindNext))
        FindNextMatch(searched_.text, searched_.matchCase, false);
    else if (event->key() == Qt::Key_Plus && event->modifiers().testFlag(Qt::ControlModifier))
        OnFitAllColumns();
    else if (!HandleKey(*event))
        PassKeyOn(*event);
}

void CQvListCtrlEx::PassKeyOn(QKeyEvent& event)
{
    QTableView::keyPressEvent(&event);
    // Typed letters lead to the next row that begins with them.
    if (currentIndex().isValid() && currentIndex().row() != rows_.Focus())
        SelectRow(currentIndex().row());
}

bool CQvListCtrlEx::HandleKey(const QKeyEvent& event)
{
    const int row = rows_.Focus();
    // One row of the old page stays in view: a height of 220 with rows of 22 gives steps of 9. At
    // least 1, so that the keys still move in a very low view.
    const int page = std::max(viewport()->height() / verticalHeader()->defaultSectionSize() - 1, 1);
    QScrollBar& sideways = *horizontalScrollBar();
    switch (event.key()) {
    case Qt::Key_Up:
        Go(row - 1, event.modifiers());
        return true;
    case Qt::Key_Down:
        Go(row + 1, event.modifiers());
        return true;
    case Qt::Key_PageUp:
        Go(row - page, event.modifiers());
        return true;
    case Qt::Key_PageDown:
        Go(row + page, event.modifiers());
        return true;
    case Qt::Key_Home:
        Go(0, event.modifiers());
        return true;
    case Qt::Key_End:
        Go(GetRowCount() - 1, event.modifiers());
        return true;
    case Qt::Key_Left:
    case Qt::Key_Right:
        sideways.triggerAction(event.key() == Qt::Key_Left ? QScrollBar::SliderSingleStepSub
                                                           : QScrollBar::SliderSingleStepAdd);
        return true;
    case Qt::Key_Space:
        if (row < 0)
            return true;
        // Only a plain Space changes the check; with a modifier it selects, even in a list with
        // check boxes.
        if (checkBoxes_ && event.modifiers() == Qt::NoModifier) {
            OnChangeCheckState(row, 0);
            Refresh();
            return true;
        }
        if (event.modifiers().testFlag(Qt::ControlModifier) && !singleSelection_)
            rows_.Toggle(row);
        else
            rows_.SelectOnly(row);
        SelectionDone(false);
        return true;
    case Qt::Key_F2:
        if (row >= 0) {
            emit cellActivated(row, 0);
            OnCellEdit(row, 0, true);
        }
        return true;
    default:
        return false;
    }
}

// Ctrl alone moves only the focus, so that Space with Ctrl can then toggle distant rows one by
// one. In a list of 10 rows, a page of 9 from row 7 ends at row 9 instead of 16.
void CQvListCtrlEx::Go(int row, Qt::KeyboardModifiers modifiers)
{
    if (GetRowCount() == 0)
        return;
    row = std::clamp(row, 0, GetRowCount() - 1);
    const bool control = modifiers.testFlag(Qt::ControlModifier) && !singleSelection_;
    if (modifiers.testFlag(Qt::ShiftModifier) && !singleSelection_)
        rows_.SelectTo(row, control);
    else if (control)
        rows_.SetFocus(row);
    else
        rows_.SelectOnly(row);
    SelectionDone(true);
}

// Coming to a list by the keyboard puts the focus on its first row.
void CQvListCtrlEx::focusInEvent(QFocusEvent* event)
{
    // In an empty list SetFocus leaves no focus. Nothing gets selected here.
    if (rows_.Focus() < 0)
        rows_.SetFocus(0);
    ShowFocus(false);
    QTableView::focusInEvent(event);
}

void CQvListCtrlEx::paintEvent(QPaintEvent* event)
{
    QTableView::paintEvent(event);
    const int row = rows_.Focus();
    if (row < 0 || !hasFocus())
        return;
    // The frame of the style would cover the row with a veil.
    QPainter painter(viewport());
    const QPalette::ColorRole role = rows_.IsSelected(row) ? QPalette::HighlightedText : QPalette::Text;
    painter.setPen(QPen(palette().color(role), 1, Qt::DotLine));
    // Spans all columns and scrolls with them. drawRect covers one pixel more than its size: a row
    // of 22 is framed from pixel 0 to 20, and the last one stays free.
    painter.drawRect(-horizontalOffset(), rowViewportPosition(row), horizontalHeader()->length() - 2,
                     rowHeight(row) - 2);
}

void CQvListCtrlEx::changeEvent(QEvent* event)
{
    QTableView::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        SetRowHeight();
}

// Keys move from row to row and leave the columns where the user scrolled them.
void CQvListCtrlEx::scrollTo(const QModelIndex& index, ScrollHint hint)
{
    executeDelayedItemsLayout(); // the scroll bars may not know the rows yet
    const int left = horizontalScrollBar()->value();
    QTableView::scrollTo(index, hint);
    horizontalScrollBar()->setValue(left);
}

double CQvListCtrlEx::TextScale() const
{
    constexpr double usualTextHeight = 16;
    // A text height of 24 gives 1.5; one of 12 still gives 1, so small letters do not make the
    // columns narrower.
    return std::max(fontMetrics().height() / usualTextHeight, 1.);
}

// A title can be read in any case, unless the pointer tells what it means.
int CQvListCtrlEx::UsualWidth(const ListColumn& column) const
{
    const int wanted = int(column.width * TextScale());
    if (!column.tooltip.isEmpty())
        return wanted;
    const int margin = style()->pixelMetric(QStyle::PM_HeaderMargin, nullptr, horizontalHeader());
    const int title = horizontalHeader()->fontMetrics().horizontalAdvance(column.title) + 2 * margin;
    // A wanted width of 40 with a title of 60 and margins of 4 becomes 68.
    return std::max(wanted, title);
}

std::vector<int> CQvListCtrlEx::UsualWidths() const
{
    std::vector<int> widths;
    for (const ListColumn& column : columns_)
        widths.push_back(UsualWidth(column));
    return widths;
}

// Widths suit one size of letters only. Empty for a list that cannot be told from others.
std::string CQvListCtrlEx::WidthsName() const
{
    if (objectName().isEmpty() || window()->objectName().isEmpty())
        return {};
    return FromQt(window()->objectName() + u'.' + objectName()) + ' ' + std::to_string(fontMetrics().height());
}

void CQvListCtrlEx::showEvent(QShowEvent* event)
{
    QTableView::showEvent(event);
    const std::string name = WidthsName();
    // The flag is set before the name is looked at, so widths are read at the first showing at
    // most, and later changes by the user stay.
    if (std::exchange(widthsRestored_, true) || name.empty())
        return;
    const QStringList widths = ToQt(qv::Settings().GetText(widthsSection, name).value_or("")).split(u',');
    // Those of an older version with other columns would fit none of them.
    const int kept = GetColumnCount() - int(horizontalHeader()->stretchLastSection()); // that one takes what is left
    // toInt gives 0 for what is no number; the minimum of 10 keeps such a column visible.
    if (widths.size() == GetColumnCount())
        for (int column = 0; column < kept; ++column)
            setColumnWidth(column, std::max(widths[column].toInt(), 10));
}

void CQvListCtrlEx::hideEvent(QHideEvent* event)
{
    QTableView::hideEvent(event);
    const std::string name = WidthsName();
    if (name.empty())
        return;
    std::vector<int> widths;
    QStringList texts;
    for (int column = 0; column < GetColumnCount(); ++column) {
        widths.push_back(columnWidth(column));
        texts += QString::number(columnWidth(column));
    }
    qv::Settings settings;
    // Usual widths are not stored, so a list the user has not adjusted follows later changes of
    // the defaults.
    if (widths == UsualWidths())
        settings.Remove(widthsSection, name);
    else
        settings.SetText(widthsSection, name, FromQt(texts.join(u',')));
}

void CQvListCtrlEx::SetRowHeight()
{
    // Six pixels beyond the text, so 16 gives 22. All rows share this height, and HandleKey and
    // GetApproximateViewHeight count on it.
    const int height = fontMetrics().height() + 6;
    verticalHeader()->setMinimumSectionSize(height);
    verticalHeader()->setDefaultSectionSize(height);
}
