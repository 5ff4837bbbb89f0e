/*
 * Row sorting is checked against answers that are slower to get or worked out by hand. Random
 * texts show that number keys compare byte by byte as CmpNumber does, and whole random tables
 * sorted by SortRows are held against a plain comparison sort. Fixed tables cover values, a column
 * with its own comparison and a call without columns. The last test follows SortKeys alone, as
 * columns are clicked, inserted and deleted.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/naturalorder.h"
#include "qvcontrols/lists/rowsorting.h"
#include "qvcontrols/lists/sortkeys.h"

#include <gmock/gmock.h>
#include <numeric>
#include <random>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Table = std::vector<std::vector<std::string>>;

std::vector<int> Sorted(const Table& table, const std::vector<CSortCol>& keys, SortAs as = SortAs::Text)
{
    std::vector<qv::SortColumn> columns;
    // The table is held by reference and must outlive SortRows, while key is copied into its
    // column.
    for (const CSortCol& key : keys)
        columns.push_back({.as = as,
                           .text = [&, key](int row) { return table[std::size_t(row)][std::size_t(key.column)]; },
                           .descending = key.direction < 0});
    std::vector<int> rows(table.size());
    std::iota(rows.begin(), rows.end(), 0);
    qv::SortRows(rows, columns);
    return rows;
}

// Mostly texts that differ in little: numbers with zeros in front, both cases, Polish letters, several separators.
std::string RandomText(std::mt19937& random)
{
    static const std::string characters = "001122//..,aAbBąĄz-_ "_pl;
    std::string text(random() % 7, ' ');
    for (char& character : text)
        character = characters[random() % characters.size()];
    return text;
}

} // namespace

TEST(RowSorting, KeysAreInTheOrderOfNumbers)
{
    std::mt19937 random(3);
    for (int i = 0; i < 200'000; ++i) {
        const std::string a = RandomText(random), b = RandomText(random);
        std::string keyA, keyB;
        qv::AppendNumberKey(keyA, a);
        qv::AppendNumberKey(keyB, b);
        // Zero counts too: texts that CmpNumber finds equal must give the same bytes.
        ASSERT_TRUE((CmpNumber(a, b) <=> 0) == (keyA <=> keyB)) << '"' << a << "\" \"" << b << '"';
    }
}

TEST(RowSorting, AgreesWithAPlainSort)
{
    std::mt19937 random(5);
    for (int round = 0; round < 300; ++round) {
        Table table(random() % 40);
        // Three values in the outer columns give many ties, so the later keys often decide.
        for (auto& row : table)
            row = {std::to_string(random() % 3), RandomText(random), std::to_string(random() % 3)};
        const std::vector<CSortCol> keys = {{0, random() % 2 ? 1 : -1}, {2, random() % 2 ? 1 : -1}, {1, 1}};

        std::vector<int> expected(table.size());
        std::iota(expected.begin(), expected.end(), 0);
        std::ranges::sort(expected, [&](int a, int b) {
            for (const auto& [column, direction] : keys)
                if (const auto order = CmpNumber(table[a][column], table[b][column]); order != 0)
                    return direction > 0 ? order < 0 : order > 0;
            // Rows equal in every key go by their number, reversed when the first key descends.
            // That leaves no ties, so the unstable sort has one answer.
            return keys[0].direction > 0 ? a < b : b < a;
        });
        ASSERT_EQ(Sorted(table, keys), expected);
    }
}

TEST(RowSorting, ValuesGoBySize)
{
    const Table table = {{"10.5"}, {"-3"}, {""}, {"9,75 m"}, {"-20,5"}, {"1000000"}};
    // The empty text comes first, then -20.5, -3, 9.75, 10.5 and 1000000; comma and dot both work
    // and the " m" does no harm.
    EXPECT_THAT(Sorted(table, {{0, 1}}, SortAs::Value), ElementsAre(2, 4, 1, 3, 0, 5));
    EXPECT_THAT(Sorted(table, {{0, -1}}, SortAs::Value), ElementsAre(5, 0, 3, 1, 4, 2));
}

TEST(RowSorting, AComparisonDecidesBeforeTheTexts)
{
    std::vector<int> rows = {3, 2, 1, 0};
    const std::vector<qv::SortColumn> columns = {{.compare = [](int a, int b) { return a % 2 - b % 2; }},
                                                 {.text = [](int row) { return std::to_string(9 - row); }}};
    qv::SortRows(rows, columns);
    // Even rows lead; among them "7" puts row 2 before row 0 with "9", and "6" puts 3 before 1
    // with "8".
    EXPECT_THAT(rows, ElementsAre(2, 0, 3, 1));
    qv::SortRows(rows, {});
    EXPECT_THAT(rows, ElementsAre(0, 1, 2, 3));
}

TEST(SortKeys, FollowTheClicks)
{
    qv::SortKeys keys;
    for (int column = 0; column < 4; ++column)
        keys.InsertColumn(column);
    keys.Click(2);
    keys.Click(1);
    keys.Click(2);
    // A click on a column that is not first brings it to the front; a click on the first one turns
    // its direction.
    EXPECT_THAT(keys.Keys(), ElementsAre(CSortCol{2, 1}, CSortCol{1, 1}));
    keys.Click(2);
    EXPECT_THAT(keys.Keys(), ElementsAre(CSortCol{2, -1}, CSortCol{1, 1}));

    keys.SetKeys({{3, 1}, {1, -1}, {2, 1}});
    keys.SetFirst(1);
    // Column 1 moves to the front with its own -1, column 3 follows, and column 2 is no longer
    // among the keys.
    EXPECT_THAT(keys.Keys(), ElementsAre(CSortCol{1, -1}, CSortCol{3, 1}));
    // The keys stay with their columns.
    keys.DeleteColumn(0);
    EXPECT_THAT(keys.Keys(), ElementsAre(CSortCol{0, -1}, CSortCol{2, 1}));
    // The key of the deleted column goes with it, and the one on column 2 slides to 1.
    keys.DeleteColumn(0);
    EXPECT_THAT(keys.Keys(), ElementsAre(CSortCol{1, 1}));
    keys.InsertColumn(0);
    EXPECT_THAT(keys.Keys(), ElementsAre(CSortCol{2, 1}));
    keys.SetKeys({});
    EXPECT_THAT(keys.Keys(), IsEmpty());
}
