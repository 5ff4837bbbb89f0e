/*
 * Keeps sort keys in step with the columns of a list. A key is the index of a column, so inserting
 * or deleting one shifts the keys behind it.
 */
#include "qvcontrols/lists/sortkeys.h"

#include <algorithm>

namespace qv {

void SortKeys::InsertColumn(int column)
{
    directions_.insert(directions_.begin() + column, 1);
    for (int& key : columns_)
        key += key >= column;
}

void SortKeys::DeleteColumn(int column)
{
    directions_.erase(directions_.begin() + column);
    // Erased before the shift, or the key `column + 1` would first turn into `column` and be lost
    // too.
    std::erase(columns_, column);
    for (int& key : columns_)
        key -= key > column;
}

void SortKeys::Click(int column)
{
    if (!columns_.empty() && columns_.front() == column)
        SetDirection(column, -Direction(column));
    SetFirst(column);
}

void SortKeys::SetFirst(int column)
{
    // With keys 2, 5, 7, choosing 5 gives 5, 2; choosing 2 leaves 2, 5, 7; choosing 9 gives 9, 2,
    // 5, 7.
    const auto place = std::ranges::find(columns_, column);
    if (place != columns_.end() && place != columns_.begin())
        columns_.erase(place, columns_.end());
    else if (place != columns_.end())
        columns_.erase(place);
    columns_.insert(columns_.begin(), column);
}

void SortKeys::SetKeys(const std::vector<CSortCol>& keys)
{
    columns_.clear();
    for (const auto& [column, direction] : keys) {
        columns_.push_back(column);
        // Each column must already have its place in `directions_`; those outside `keys` keep
        // their directions.
        SetDirection(column, direction);
    }
}

std::vector<CSortCol> SortKeys::Keys() const
{
    std::vector<CSortCol> keys;
    for (const int column : columns_)
        keys.push_back({column, Direction(column)});
    return keys;
}

} // namespace qv
