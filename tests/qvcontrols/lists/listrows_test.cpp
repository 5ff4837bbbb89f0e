/*
 * Runs ListRows beside a slow model that keeps each shown row together with its state, and
 * compares the two after each random step. RandomSteps draws a step and applies it to both, and
 * Compare reads them back as data row numbers. The model knows a data row by an id, since its
 * number shifts whenever rows are inserted or removed in front of it. The tests after it are short
 * fixed cases whose expected rows can be worked out by hand.
 */
#include "qvcontrols/lists/listrows.h"

#include <gmock/gmock.h>
#include <random>
#include <string>

using qv::ListRows;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The same list in its simplest form: the rows themselves, each with its state.
class PlainRows
{
public:
    struct Row
    {
        int id; // stands for the data of the row
        bool selected = false;
        bool focused = false;
    };

    std::vector<int> data;
    std::vector<Row> rows;
    int nextId = 0;

    int DataRowOf(const Row& row) const { return int(std::ranges::find(data, row.id) - data.begin()); }
    std::vector<int> DataRows() const
    {
        std::vector<int> result;
        for (const Row& row : rows)
            result.push_back(DataRowOf(row));
        return result;
    }
    std::vector<int> Selected() const
    {
        std::vector<int> result;
        for (const Row& row : rows)
            if (row.selected)
                result.push_back(DataRowOf(row));
        return result;
    }
    void Focus(std::size_t index)
    {
        for (Row& row : rows)
            row.focused = &row == &rows[index];
    }

    // The place is searched from data row "after" backwards; -1, or nothing but hidden rows on the
    // way, leaves it at the front.
    void Insert(int after, int count, bool selected)
    {
        // Behind the nearest data row in front of the new ones that is shown.
        auto place = rows.begin();
        for (int i = after; i >= 0 && place == rows.begin(); --i)
            for (auto row = rows.begin(); row != rows.end(); ++row)
                if (row->id == data[std::size_t(i)])
                    place = row + 1;
        for (int i = 0; i < count; ++i) {
            // The row and its data entry share one id, as nextId moves on only in the next
            // statement; the + 1 keeps the new rows in order.
            place = rows.insert(place, {nextId, selected}) + 1;
            data.insert(data.begin() + after + 1 + i, nextId++);
        }
    }
    // Runs from the last row to the first, so the selection handed to the row behind is not met
    // again in this pass. Of rows 0 to 4 with 2 and 3 selected, 3 marks 4 and goes, then 2 marks
    // the same row and goes; 4 is left selected as row 2. A focus moves the same way, or to the
    // last row left when nothing stands behind it.
    void RemoveSelected()
    {
        for (std::size_t i = rows.size(); i-- > 0;)
            if (rows[i].selected) {
                std::erase(data, rows[i].id);
                if (i + 1 < rows.size()) {
                    rows[i + 1].selected = true;
                    rows[i + 1].focused |= rows[i].focused;
                } else if (rows[i].focused && i > 0)
                    lastFocus_ = true;
                rows.erase(rows.begin() + std::ptrdiff_t(i));
            }
        // The focus is set after the loop, because the row that is last in between may itself
        // still be removed. The exchange clears the flag for the next call.
        if (std::exchange(lastFocus_, false) && !rows.empty())
            Focus(rows.size() - 1);
    }

private:
    bool lastFocus_ = false;
};

class RandomSteps
{
public:
    void Run(int steps)
    {
        Restart();
        // An ASSERT in Compare leaves only Compare, so the loop itself has to stop at the first
        // failure.
        for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) {
            SCOPED_TRACE("step " + std::to_string(i));
            Step();
            Compare();
        }
    }

private:
    // Gives 0 to limit - 1, and 0 for an empty range, where the remainder would divide by zero.
    int Below(int limit) { return limit > 0 ? int(random_() % unsigned(limit)) : 0; }

    void Restart()
    {
        plain_.data.clear();
        plain_.rows.clear();
        const int count = Below(12);
        const bool selected = Below(2);
        for (int i = 0; i < count; ++i) {
            plain_.data.push_back(plain_.nextId++);
            plain_.rows.push_back({plain_.data.back(), selected});
        }
        rows_.SetFocus(-1);
        rows_.Show(count, selected);
    }

    // Hidden rows join the shuffle as fresh rows, so ListRows too must bring them back unselected.
    // Up to half of all rows are then cut off: of 5, Below(3) drops 0 to 2.
    void Rearrange()
    {
        std::vector<PlainRows::Row> all;
        for (const int id : plain_.data) {
            const auto shown = std::ranges::find(plain_.rows, id, &PlainRows::Row::id);
            all.push_back(shown == plain_.rows.end() ? PlainRows::Row{id} : *shown);
        }
        std::ranges::shuffle(all, random_);
        all.resize(all.size() - std::size_t(Below(int(all.size() / 2 + 1))));
        // A focus that is hidden now would come back with its row.
        if (std::ranges::none_of(all, &PlainRows::Row::focused))
            rows_.SetFocus(-1);
        plain_.rows = all;
        rows_.Arrange(plain_.DataRows());
    }

    void Step()
    {
        const int row = Below(rows_.Count());
        const int after = Below(int(plain_.data.size()) + 1) - 1;
        const int count = Below(3);
        const bool selected = Below(2);
        const int kind = Below(12);
        if (kind == 0)
            Restart();
        else if (kind < 4)
            Rearrange();
        else if (kind == 4) {
            plain_.Insert(after, count, selected);
            rows_.Insert(after, count, selected);
        } else if (kind == 5) {
            plain_.RemoveSelected();
            rows_.RemoveSelected();
        } else if (kind == 6) {
            for (PlainRows::Row& plain : plain_.rows)
                plain.selected = !plain.selected;
            rows_.ReverseSelected();
        } else if (rows_.Count() > 0) {
            if (kind == 7)
                for (PlainRows::Row& plain : plain_.rows)
                    plain.selected = false;
            // For kind 7 the loop above has cleared the row, so flipping it selects it.
            plain_.rows[std::size_t(row)].selected ^= 1;
            plain_.Focus(std::size_t(row));
            kind == 7 ? rows_.SelectOnly(row) : rows_.Toggle(row);
        }
    }

    void Compare() const
    {
        ASSERT_EQ(rows_.DataRows(), plain_.DataRows());
        ASSERT_EQ(rows_.Selected(), plain_.Selected());
        ASSERT_EQ(rows_.SelectedCount(), int(plain_.Selected().size()));
        const auto focused = std::ranges::find(plain_.rows, true, &PlainRows::Row::focused);
        ASSERT_EQ(rows_.Focus(), focused == plain_.rows.end() ? -1 : focused - plain_.rows.begin());
        for (int row = 0; row < rows_.Count(); ++row)
            ASSERT_EQ(rows_.RowOf(rows_.DataRow(row)), row);
    }

    // The seed is fixed, so the step number of a failure leads to the same state in the next run.
    std::mt19937 random_{7};
    PlainRows plain_;
    ListRows rows_;
};

} // namespace

TEST(ListRows, AgreesWithThePlainForm)
{
    RandomSteps().Run(20'000);
}

TEST(ListRows, RowBehindADeletedBlockIsSelected)
{
    ListRows rows;
    rows.Show(5);
    rows.SetSelected(std::vector{2, 3});
    rows.RemoveSelected();
    EXPECT_THAT(rows.DataRows(), ElementsAre(0, 1, 2));
    EXPECT_THAT(rows.Selected(), ElementsAre(2));
    rows.RemoveSelected();
    EXPECT_THAT(rows.Selected(), IsEmpty());
}

TEST(ListRows, NewRowsFollowTheirNeighbour)
{
    ListRows rows;
    rows.Show(3);
    rows.Insert(1, 2, true);
    EXPECT_THAT(rows.DataRows(), ElementsAre(0, 1, 2, 3, 4));
    EXPECT_THAT(rows.Selected(), ElementsAre(2, 3));
    rows.Insert(-1, 1, false);
    EXPECT_THAT(rows.Selected(), ElementsAre(3, 4));

    ListRows filtered;
    filtered.Show({4, 0});
    // The new row is data row 3, so the old 4 is shown as 5; 2 and 1 are hidden, which leaves 0 as
    // the neighbour.
    filtered.Insert(2, 1, false);
    EXPECT_THAT(filtered.DataRows(), ElementsAre(5, 0, 3));
}

TEST(ListRows, SelectsRangesFromTheLastSingleRow)
{
    ListRows rows;
    rows.Show({4, 3, 2, 1, 0});
    rows.SelectOnly(1);
    rows.SelectTo(3);
    EXPECT_THAT(rows.Selected(), ElementsAre(3, 2, 1));
    rows.SelectTo(0);
    EXPECT_THAT(rows.Selected(), ElementsAre(4, 3));
    rows.Toggle(4);
    // Toggle has moved the beginning of the range to row 4; with true the rows selected before
    // stay, so data rows 1 and 0 join 4 and 3.
    rows.SelectTo(3, true);
    EXPECT_THAT(rows.Selected(), ElementsAre(4, 3, 1, 0));
    // The beginning of the range stays with its row when the order changes.
    rows.Arrange({0, 1, 2, 3, 4});
    rows.SelectTo(1);
    EXPECT_THAT(rows.Selected(), ElementsAre(0, 1));
    rows.SelectOnly(-1);
    EXPECT_THAT(rows.Selected(), IsEmpty());
}
