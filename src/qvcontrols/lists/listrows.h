// Which data rows a list shows, in which order, and which of them are selected. The data itself stays with its owner,
// who numbers it from 0. Selection and focus belong to data rows, so they survive sorting, filters and changes.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace qv {

class ListRows
{
public:
    // Shows the data rows 0 to count - 1, or the given ones in their order, with all or none selected.
    void Show(int count, bool selected = false);
    void Show(std::vector<int> dataRows, bool selected = false);
    // Another order or another choice of rows. Rows that disappear are no longer selected.
    void Arrange(std::vector<int> dataRows);
    // `count` new data rows behind the data row `after`, -1 for the top.
    void Insert(int after, int count, bool selected);
    // The owner has deleted the selected rows. The row that followed each of them is selected afterwards.
    void RemoveSelected();

    int Count() const { return int(order_.size()); }
    int DataRow(int row) const { return order_[std::size_t(row)]; }
    const std::vector<int>& DataRows() const { return order_; }
    // -1 for a data row that is not shown.
    int RowOf(int dataRow) const;

    bool IsSelected(int row) const { return selected_[std::size_t(DataRow(row))]; }
    int SelectedCount() const;
    // Data rows in the order of the list.
    std::vector<int> Selected() const;
    void SetSelected(std::span<const int> dataRows);
    void SelectAll();
    void ReverseSelected();

    // What clicks and keys do; each also moves the focus to the row, unless it is no row of the list.
    void SelectOnly(int row);
    void Toggle(int row);
    // Selects from the row of the last SelectOnly or Toggle up to this one, in place of the selection or beside it.
    void SelectTo(int row, bool keepOthers = false);
    void SetFocus(int row);
    // -1 without a focus.
    int Focus() const { return RowOf(focus_); }

private:
    void RowsChanged() { rowOf_.clear(); }
    void ClearSelection();

    std::vector<int> order_;
    std::vector<std::uint8_t> selected_; // for each data row; hidden ones are never selected
    int focus_ = -1;                     // data rows, too
    int anchor_ = -1;
    mutable std::vector<int> rowOf_; // made when it is first asked for
};

} // namespace qv
