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
// "Row" is the place in the list as the user sees it; "data row" is the number that the owner of the data gave.
#pragma once

#include "qvcontrols/lists/listcolumn.h"
#include "qvcontrols/lists/listrows.h"
#include "qvcontrols/lists/sortkeys.h"

#include <QTableView>

#include <optional>

namespace qv {
class ListModel;
}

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
    void SetColumnTitle(int column, const QString& title);
    void SetHeaderColTooltipText(int column, const QString& text);

    // Rows. Call UpdateVirtualSize whenever the data rows are others than before; it shows them in the order of the
    // data, all or none selected. When only their contents changed, Refresh is enough.
    void UpdateVirtualSize(int count, bool selected = false);
    void Refresh() { viewport()->update(); }
    // The owner has put `count` rows behind the data row `after` (-1: at the top), or has deleted the selected ones.
    void InsertVirtualRows(int after, int count, bool selected = false);
    void RemoveSelectedItemFromVirtual();
    int GetRowCount() const { return rows_.Count(); }
    int GetIndex(int row) const { return rows_.DataRow(row); }
    int GetViewPos(int dataRow) const { return rows_.RowOf(dataRow); }
    void SetTopIdx(int row);
    int GetApproximateViewHeight(int rows) const;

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

    // Check boxes in front of the first column.
    void SetCheckBoxes(bool checkBoxes);
    bool HasCheckBoxes() const { return checkBoxes_; }

    void selectAll() override { SelectAllItems(); }

    // What a derived list answers. All are asked for data rows.
    virtual ListCell GetDisplayInfo(int dataRow, int column) = 0;
    virtual bool GetCheckInfo(int /*dataRow*/) { return false; }
    virtual QString GetItemTooltipText(int dataRow, int column);

signals:
    // Once for each thing that the user or the program does, however many rows it concerns.
    void selectedRowsChanged();
    // A double click on a cell, or F2, which stands for the first column.
    void cellActivated(int row, int column);

protected:
    // The rows to show, when not all are wanted.
    virtual std::optional<std::vector<int>> ApplyFilters() { return std::nullopt; }
    // The user clicked the check box or the picture of a cell: change the data.
    virtual void OnChangeCheckState(int /*row*/, int /*column*/) {}
    // The place to start an editor for the cell.
    virtual void OnCellEdit(int /*row*/, int /*column*/, bool /*byKey*/) {}

    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;

private:
    void ShowRows();
    void ShowFocus(bool scroll);
    void SelectionDone(bool scroll);
    void OnHeaderClicked(int column);
    void ShowSortMark();
    bool ClickPicture(const QMouseEvent& event);
    bool HandleKey(const QKeyEvent& event);
    void Go(int row, Qt::KeyboardModifiers modifiers);
    int ScaledWidth(int width) const;
    void SetRowHeight();

    std::vector<ListColumn> columns_;
    qv::ListRows rows_;
    qv::SortKeys sortKeys_;
    qv::ListModel* model_;
    bool singleSelection_ = false;
    bool checkBoxes_ = false;
};
