/*
 * Keeps the order, selection and focus of a list as numbers of data rows. order_ leads from a row
 * of the list to its data row, and RowOf leads back through a table that is built on demand and
 * dropped by RowsChanged. Both that table and the selection flags go by data row, so the flags
 * must have their new size before RowOf is asked again. Insert and RemoveSelected renumber
 * everything after the owner has changed its data.
 */
#include "qvcontrols/lists/listrows.h"

#include <algorithm>
#include <numeric>

namespace qv {

void ListRows::Show(int count, bool selected)
{
    std::vector<int> dataRows(std::size_t(std::max(count, 0)));
    std::iota(dataRows.begin(), dataRows.end(), 0);
    Show(std::move(dataRows), selected);
}

void ListRows::Show(std::vector<int> dataRows, bool selected)
{
    // Empty flags make Selected return nothing, so Arrange carries no old selection over.
    selected_.clear();
    Arrange(std::move(dataRows));
    if (selected)
        SelectAll();
}

void ListRows::Arrange(std::vector<int> dataRows)
{
    const std::vector<int> selection = Selected();
    order_ = std::move(dataRows);
    RowsChanged();
    // The highest shown data row decides the size: the order 4, 1 gets five flags.
    selected_.assign(order_.empty() ? 0 : std::size_t(*std::ranges::max_element(order_)) + 1, false);
    if (selection.empty())
        return;
    for (const int dataRow : selection)
        if (RowOf(dataRow) >= 0)
            selected_[std::size_t(dataRow)] = true;
}

void ListRows::Insert(int after, int count, bool selected)
{
    if (count <= 0)
        return;
    // New rows behind a hidden one follow the nearest shown row that precedes it in the data.
    int neighbour = std::min(after, int(selected_.size()) - 1);
    // With rows 5, 0, 2 shown, two new rows behind the hidden row 3 go after row 2: the order
    // becomes 7, 0, 2, 4, 5.
    while (neighbour >= 0 && RowOf(neighbour) < 0)
        --neighbour;
    const int place = neighbour < 0 ? 0 : RowOf(neighbour) + 1;

    const auto moved = [=](int dataRow) { return dataRow > after ? dataRow + count : dataRow; };
    for (int& dataRow : order_)
        dataRow = moved(dataRow);
    focus_ = moved(focus_);
    anchor_ = moved(anchor_);
    const std::size_t first = std::size_t(after + 1);
    // Hidden rows at the end of the data may have no flags yet, and the insertion below needs a
    // position within the vector.
    selected_.resize(std::max(selected_.size(), first));
    selected_.insert(selected_.begin() + (after + 1), std::size_t(count), selected);

    std::vector<int> added(static_cast<std::size_t>(count));
    std::iota(added.begin(), added.end(), after + 1);
    order_.insert(order_.begin() + place, added.begin(), added.end());
    RowsChanged();
}

void ListRows::RemoveSelected()
{
    // Counts the selected rows before each data row: flags 0, 1, 1, 0 give 0, 0, 1, 2, 2, so data
    // row 3 becomes 1.
    std::vector<int> removedBefore(selected_.size() + 1, 0);
    for (std::size_t i = 0; i < selected_.size(); ++i)
        removedBefore[i + 1] = removedBefore[i] + selected_[i];
    const auto renumbered = [&](int dataRow) { return dataRow - removedBefore[std::size_t(dataRow)]; };

    std::vector<int> kept, followers;
    bool afterRemoved = false;
    bool focusRemoved = false;
    int newFocus = -1;
    for (const int dataRow : order_) {
        if (selected_[std::size_t(dataRow)]) {
            afterRemoved = true;
            focusRemoved |= dataRow == focus_;
            continue;
        }
        kept.push_back(renumbered(dataRow));
        if (afterRemoved)
            followers.push_back(kept.back());
        // A removed focus passes to the next kept row in the order of the list, or, further down,
        // to the last one kept.
        if (dataRow == focus_ || (focusRemoved && newFocus < 0))
            newFocus = kept.back();
        afterRemoved = false;
    }
    if (newFocus < 0 && focusRemoved && !kept.empty())
        newFocus = kept.back();

    order_ = std::move(kept);
    selected_.assign(selected_.size() - std::size_t(removedBefore.back()), false);
    RowsChanged();
    SetSelected(followers);
    focus_ = anchor_ = newFocus;
}

int ListRows::RowOf(int dataRow) const
{
    if (rowOf_.empty() && !order_.empty()) {
        rowOf_.assign(selected_.size(), -1);
        for (std::size_t row = 0; row < order_.size(); ++row)
            rowOf_[std::size_t(order_[row])] = int(row);
    }
    return dataRow >= 0 && std::size_t(dataRow) < rowOf_.size() ? rowOf_[std::size_t(dataRow)] : -1;
}

int ListRows::SelectedCount() const
{
    return int(std::ranges::count(selected_, true));
}

std::vector<int> ListRows::Selected() const
{
    std::vector<int> dataRows;
    // The count comes first because Show empties the flags while order_ still holds the old rows.
    if (SelectedCount() > 0)
        std::ranges::copy_if(order_, std::back_inserter(dataRows),
                             [this](int dataRow) { return selected_[std::size_t(dataRow)]; });
    return dataRows;
}

void ListRows::ClearSelection()
{
    std::ranges::fill(selected_, false);
}

void ListRows::SetSelected(std::span<const int> dataRows)
{
    ClearSelection();
    for (const int dataRow : dataRows)
        if (RowOf(dataRow) >= 0)
            selected_[std::size_t(dataRow)] = true;
}

void ListRows::SelectAll()
{
    for (const int dataRow : order_)
        selected_[std::size_t(dataRow)] = true;
}

void ListRows::ReverseSelected()
{
    for (const int dataRow : order_)
        selected_[std::size_t(dataRow)] ^= 1;
}

// A row outside the list clears the selection but leaves focus and anchor alone.
void ListRows::SelectOnly(int row)
{
    ClearSelection();
    if (row < 0 || row >= Count())
        return;
    selected_[std::size_t(DataRow(row))] = true;
    focus_ = anchor_ = DataRow(row);
}

void ListRows::Toggle(int row)
{
    if (row < 0 || row >= Count())
        return;
    selected_[std::size_t(DataRow(row))] ^= 1;
    focus_ = anchor_ = DataRow(row);
}

// The anchor stays put, so ranges turn around it: with the anchor in row 3, SelectTo(6) and then
// SelectTo(1) leave rows 1 to 3 selected.
void ListRows::SelectTo(int row, bool keepOthers)
{
    if (row < 0 || row >= Count())
        return;
    if (!keepOthers)
        ClearSelection();
    const int from = RowOf(anchor_) < 0 ? 0 : RowOf(anchor_);
    for (int i = std::min(from, row); i <= std::max(from, row); ++i)
        selected_[std::size_t(DataRow(i))] = true;
    focus_ = DataRow(row);
}

void ListRows::SetFocus(int row)
{
    focus_ = row < 0 || row >= Count() ? -1 : DataRow(row);
}

} // namespace qv
