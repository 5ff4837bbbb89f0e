// By which columns a list is sorted, and how clicks on the heads of columns change that.
#pragma once

#include <vector>

struct CSortCol
{
    int column = -1;
    int direction = 1; // -1 is descending

    friend bool operator==(const CSortCol&, const CSortCol&) = default;
};

namespace qv {

class SortKeys
{
public:
    void InsertColumn(int column);
    void DeleteColumn(int column);

    // A column keeps its direction while it is not sorted by.
    int Direction(int column) const { return directions_[std::size_t(column)]; }
    void SetDirection(int column, int direction) { directions_[std::size_t(column)] = direction < 0 ? -1 : 1; }

    // The first click sorts by the column, the next ones turn the direction round.
    void Click(int column);
    // Makes the column the first key. Those that stood in front of it follow; those behind it are dropped, as they
    // decided nothing that the user could still see.
    void SetFirst(int column);
    void SetKeys(const std::vector<CSortCol>& keys);
    // The most significant first.
    std::vector<CSortCol> Keys() const;

private:
    std::vector<int> columns_;
    std::vector<int> directions_; // of every column of the list
};

} // namespace qv
