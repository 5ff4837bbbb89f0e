// The list of rows and columns that nearly every dialog stands on. A derived list keeps its own data, numbered from 0,
// and is asked only for the cells that are seen, so a million rows cost no more than ten:
//
//     PointList::PointList(std::vector<Point>& points, QWidget* parent) : CQvListCtrlEx(parent), points_(points)
//     {
//         InsertColumn({.title = u"Numer"_s, .width = 80});
//         InsertColumn({.title = u"X"_s, .width = 90, .sortAs = SortAs::Value, .right = true});
//         UpdateVirtualSize(int(points_.size()));
//     }
//     ListCell PointList::GetDisplayInfo(int dataRow, int column) { ... return {point.name}; }
//
// Widths that the user gives to the columns are remembered when the list and its window have object names.
// "Row" is the place in the list as the user sees it; "data row" is the number that the owner of the data gave.
#pragma once

#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/lists/celledit.h"
#include "qvcontrols/lists/findtextdlg.h"
#include "qvcontrols/lists/listcolumn.h"
#include "qvcontrols/lists/listrows.h"
#include "qvcontrols/lists/sortkeys.h"

#include <QPointer>
#include <QTableView>

#include <optional>

class QMenu;

namespace qv {
class CellEditor;
class ListModel;
struct PrintedTable;
} // namespace qv

class CQvListCtrlEx : public QTableView
{
    Q_OBJECT

public:
    explicit CQvListCtrlEx(QWidget* parent = nullptr);
    ~CQvListCtrlEx() override;

    // Columns
    void InsertColumn(const ListColumn& column) { InsertColumn(GetColumnCount(), column); }
    void InsertColumn(int place, const ListColumn& column);
    void DeleteColumn(int column);
    int GetColumnCount() const { return int(columns_.size()); }
    const ListColumn& GetColumn(int column) const { return columns_[std::size_t(column)]; }
    // Replaces what is known of a column; its width stays as the user has set it.
    void SetColumn(int column, const ListColumn& changed);

    // Rows. Call UpdateVirtualSize whenever the data rows are others than before; it shows them in the order of the
    // data, all or none selected. A cell that is being edited stays open as long as its row is still there. When only
    // their contents changed, Refresh is enough.
    void UpdateVirtualSize(int count, bool selected = false);
    void Refresh();
    // Asks for the rows to show again, when filters changed. Selection and order stay.
    void UpdateFilters();
    // The owner has put `count` rows behind the data row `after` (-1: at the top), or has deleted the selected ones.
    void InsertVirtualRows(int after, int count, bool selected = false);
    void RemoveSelectedItemFromVirtual();
    int GetRowCount() const { return rows_.Count(); }
    int GetIndex(int row) const { return rows_.DataRow(row); }
    int GetViewPos(int dataRow) const { return rows_.RowOf(dataRow); }
    void SetTopIdx(int row);
    int GetApproximateViewHeight(int rows) const;
    // All columns, unless they are very many.
    QSize sizeHint() const override;

    // Selection. GetSelected gives data rows in the order of the list.
    void SetSingleSelection(bool single) { singleSelection_ = single; }
    std::vector<int> GetSelected() const { return rows_.Selected(); }
    void SetSelected(const std::vector<int>& dataRows);
    void ReverseSelected();
    virtual void SelectAllItems();
    bool IsNoSelection() const { return rows_.SelectedCount() == 0; }
    bool IsSingleSelection() const { return rows_.SelectedCount() == 1; }
    bool IsMultiSelection() const { return rows_.SelectedCount() > 1; }
    bool IsRowSelected(int row) const { return rows_.IsSelected(row); }
    // The row that keys act on, -1 without one. Setting it scrolls to it.
    int GetFocusedRow() const { return rows_.Focus(); }
    void SetFocusedRow(int row);
    void SelectRow(int row);

    // Sorting. Without a column the rows are sorted as before, for instance after data rows were added.
    virtual void QSort(int column = -1);
    bool IsSortable(int column) const;
    int GetClickedColumn() const;
    int GetSortDirect(int column) const { return sortKeys_.Direction(column); }
    void SetSortDirect(int column, int direction) { sortKeys_.SetDirection(column, direction); }
    std::vector<CSortCol> GetSortColArr() const { return sortKeys_.Keys(); }
    void SetSortColArr(const std::vector<CSortCol>& keys, bool sort);

    // Lets the user put together the columns to sort by.
    void SortBySelColumns();

    // Check boxes in front of the first column.
    void SetCheckBoxes(bool checkBoxes);
    bool HasCheckBoxes() const { return checkBoxes_; }
    // Lets a click on the picture of a cell change something, as one on a check box does.
    void SetActivePictures(bool active) { activePictures_ = active; }

    // Edit a cell in place, usually from OnCellEdit, which is asked on a double click and on F2. One cell is edited at
    // a time. The texts come from GetDisplayInfo4Edit; OnEndCellEdit gets the result, also when the user took it back.
    // Then whoever hears of cellEdited may add rows, and the cell opens that the user asked for by Tab or an arrow. A
    // value that is refused stays in its cell to be corrected, unless the user is elsewhere: then the cell keeps what
    // it had.
    void StartEditCtrl(int row, int column, CellType type = CellType::Text);
    // With a "..." button that calls OnButton1; in the second form that is the only way to change the text.
    void StartEditExtCtrl(int row, int column, CellType type = CellType::Text);
    void StartROnlyEditExtCtrl(int row, int column);
    void StartComboBoxCtrl(std::vector<std::string> values, int row, int column, bool closedList);
    void StartDateTimeCtrl(CQvDateTimeCtrl::FormatType format, bool allowEmpty, int row, int column);

    // Commands. The list shows its own context menu on request; a window with a menu of its own adds the commands of
    // the list with AppendDefaultPopupMenu. The position is one in the viewport.
    void SetOwnMenu(bool ownMenu) { ownMenu_ = ownMenu; }
    void AppendDefaultPopupMenu(QMenu& menu, QPoint position);
    void FindNextMatch(const std::string& text, bool matchCase, bool fromFocused);
    void PrintList(const QString& title);
    qv::PrintedTable GetPrintedTable(const QString& title, bool onlySelected);

    void selectAll() override { SelectAllItems(); }

    // What a derived list answers. All are asked for data rows.
    virtual ListCell GetDisplayInfo(int dataRow, int column) = 0;
    virtual CellEditText GetDisplayInfo4Edit(int dataRow, int column) { return {GetDisplayInfo(dataRow, column).text}; }
    virtual bool GetCheckInfo(int /*dataRow*/) { return false; }
    virtual QString GetItemTooltipText(int dataRow, int column);

    // Called by editors. False when the value is refused.
    bool TakeCell(const CellEdit& edit);
    // Each typed text may be replaced by another one.
    virtual std::string OnEditCtrlUpdate(int /*row*/, int /*column*/, const std::string& text) { return text; }
    // The "..." button: true when edit.text has a new text to show.
    virtual bool OnButton1(CellEdit& /*edit*/) { return false; }
    // A combo box is about to drop down and may get other texts; `typed` unless its text was chosen from the list.
    virtual std::optional<std::vector<std::string>> OnDropDown(int /*column*/, const std::string& /*text*/,
                                                               bool /*typed*/)
    {
        return std::nullopt;
    }

signals:
    // Once for each thing that the user or the program does, however many rows it concerns.
    void selectedRowsChanged();
    // A double click on a cell, or F2, which stands for the first column.
    void cellActivated(int row, int column);
    // Before a cell is shown. The window of the list may still change its text and picture.
    void cellShown(int dataRow, int column, ListCell& cell);
    // After OnEndCellEdit has taken a value, for a dialog that keeps the data itself.
    void cellEdited(const CellEdit& edit);

protected:
    // The rows to show, when not all are wanted.
    virtual std::optional<std::vector<int>> ApplyFilters() { return std::nullopt; }
    // The user clicked the check box or the active picture of a cell: change the data.
    virtual void OnChangeCheckState(int /*row*/, int /*column*/) {}
    // The place to start an editor for the cell.
    virtual void OnCellEdit(int /*row*/, int /*column*/, bool /*byKey*/) {}
    virtual void PreStartEdition(int row, int column);
    // The place to take the text over; see CellEdit::IsAccepted. False, once the user knows what is wrong, refuses it.
    virtual bool OnEndCellEdit(const CellEdit& /*edit*/) { return true; }
    // Where Tab looks for the next cell that OnCellEdit has an editor for. The column may lie behind the last one.
    virtual CellPlace NextCell(CellPlace edited) { return {edited.row, edited.column + 1}; }

    // Parts of the context menu that a list may change.
    virtual void AppendColumnCommands(QMenu& /*menu*/, int /*column*/) {}
    virtual bool IsGetSumCollAllowed(int /*column*/) const { return true; }
    virtual std::string GetSumCollNumeric(int column);
    virtual void OnCellCopy(int row, int column);
    virtual void OnSelectedRowsCopy();
    virtual void OnCellCopySelectedRows(int column);
    virtual void OnFitColumn(int column);
    virtual void OnFitAllColumns();
    virtual QString GetTitleTextToDisplayInPrintList() const;

    void AddCommand(QMenu& menu, const QString& text, std::function<void()> command, const QKeySequence& key = {});
    // Without the sign of a filter.
    QString TitleWithoutMark(int column) const;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;

private:
    void ShowRows();
    void ShowFocus(bool scroll);
    void SelectionDone(bool scroll);
    void OnHeaderClicked(int column);
    void ShowSortMark();
    bool HasSortableColumns() const;
    bool IsOnPicture(const QMouseEvent& event) const;
    bool HandleKey(const QKeyEvent& event);
    void PassKeyOn(QKeyEvent& event);
    void Go(int row, Qt::KeyboardModifiers modifiers);
    double TextScale() const;
    int UsualWidth(const ListColumn& column) const;
    std::vector<int> UsualWidths() const;
    std::string WidthsName() const;
    void SetRowHeight();

    template <typename Editor, typename... Options>
    void StartEditor(int row, int column, Options&&... options);
    void ScrollToCell(int row, int column);
    void OnEditorEnded(const CellEdit& edit);
    void FinishEditing();
    void GoOnFrom(const CellEdit& edit, int row);
    void EditFirstFrom(int cell, int step);
    std::vector<std::string> TextsOf(int dataRow);
    bool KeepsEditor(int count);
    void FollowEditedRow();

    void ShowMenu(QPoint position);
    void AddSeparator(QMenu& menu);
    void ShowSum(int column);
    void AskAndFind();

    std::vector<ListColumn> columns_;
    qv::ListRows rows_;
    qv::SortKeys sortKeys_;
    qv::ListModel* model_;
    bool singleSelection_ = false;
    bool checkBoxes_ = false;
    bool activePictures_ = false;
    bool ownMenu_ = true;
    bool widthsRestored_ = false;
    QPointer<qv::CellEditor> editor_;
    int editedRow_ = -1; // a data row
    std::vector<std::string> editedTexts_;
    SearchedText searched_;
    // A search goes on behind the row that it found, but takes in the row that the user chose since.
    bool selectionChangedSinceSearch_ = true;
};
