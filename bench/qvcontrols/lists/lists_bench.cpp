// A list of a million parcels: sorting by two columns, filtering and selecting.
#include "qvcontrols/lists/qvfilteredlistctrlex.h"

#include <QApplication>
#include <QScrollBar>

#include <benchmark/benchmark.h>
#include <random>

namespace {

// The rows stay in two parallel vectors, and the list asks for a cell by data row and column. Both
// vectors must therefore keep the same length.
class CountyList : public CQvFilteredListCtrlEx
{
public:
    CountyList()
    {
        std::mt19937 random(1);
        for (int i = 0; i < 1'000'000; ++i) {
            const std::string precinct = std::to_string(random() % 200 + 1);
            // Precincts are padded to four digits, so 7 gives a number like 141201_1.0007.123/5. A
            // precinct is at most 200, so the count of zeros cannot fall below one.
            numbers_.push_back("141201_1." + std::string(4 - precinct.size(), '0') + precinct + '.' +
                               std::to_string(random() % 3000 + 1) + '/' + std::to_string(random() % 30));
            owners_.push_back(std::to_string(random() % 500));
        }
        // The order of insertion fixes the column indexes: 0 is the number and 1 the group, as
        // GetDisplayInfo and the benchmarks use them.
        InsertColumn({.title = QStringLiteral("Numer"), .type = ColumnType::Text});
        InsertColumn({.title = QStringLiteral("Grupa"), .type = ColumnType::Number});
        // Comes last, when the rows and columns are in place. Virtual calls made from here already
        // reach the overrides of this class.
        UpdateVirtualSize(0);
    }
    int GetFullDataRowCount() override { return int(numbers_.size()); }
    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        return {(column == 0 ? numbers_ : owners_)[std::size_t(dataRow)]};
    }

private:
    std::vector<std::string> numbers_;
    std::vector<std::string> owners_;
};

CountyList* countyList = nullptr; // lives in main, as long as the application does

CountyList& List()
{
    return *countyList;
}

// The few groups are equal for thousands of rows, which the numbers then decide.
void SortByTwoColumns(benchmark::State& state)
{
    CountyList& list = List();
    for (auto _ : state) {
        // Column 1 comes first, and column 0 orders the rows within each group.
        list.SetSortColArr({{1, 1}, {0, 1}}, true);
        state.PauseTiming();
        // Dropping the order outside the timed part lets every pass sort anew.
        list.SetSortColArr({}, true);
        state.ResumeTiming();
    }
}
BENCHMARK(SortByTwoColumns)->Unit(benchmark::kMillisecond);

void SortByNumber(benchmark::State& state)
{
    CountyList& list = List();
    for (auto _ : state) {
        list.SetSortColArr({{0, 1}}, true);
        state.PauseTiming();
        list.SetSortColArr({}, true);
        state.ResumeTiming();
    }
}
BENCHMARK(SortByNumber)->Unit(benchmark::kMillisecond);

// Leaves a tenth of the rows.
void Filter(benchmark::State& state)
{
    CountyList& list = List();
    for (auto _ : state) {
        list.SetColumnFilter(0, {.active = true, .pattern = "7/2"});
        list.UpdateFilters();
        // The filter is taken off untimed, so each pass begins with the full list.
        state.PauseTiming();
        list.RemoveColumnFilters();
        list.UpdateFilters();
        state.ResumeTiming();
    }
}
BENCHMARK(Filter)->Unit(benchmark::kMillisecond);

// A page of rows somewhere in the list, every second one selected.
void ScrollAndPaint(benchmark::State& state)
{
    CountyList& list = List();
    std::vector<int> selected;
    for (int dataRow = 0; dataRow < list.GetFullDataRowCount(); dataRow += 2)
        selected.push_back(dataRow);
    // The selection outlives this benchmark, because all of them share one list.
    list.SetSelected(selected);
    list.resize(1000, 1000);
    list.show();
    QApplication::processEvents();
    int row = 0;
    for (auto _ : state) {
        // The long stride jumps far beyond one page and wraps at the end: with a million rows,
        // 987656 is followed by 111113. The list must not be empty here, or the remainder would
        // divide by zero.
        row = (row + 123'457) % list.GetRowCount();
        list.verticalScrollBar()->setValue(row);
        // repaint draws at once, within the timed pass, while update would only queue the
        // painting.
        list.viewport()->repaint();
    }
}
BENCHMARK(ScrollAndPaint)->Unit(benchmark::kMillisecond);

void SelectAll(benchmark::State& state)
{
    CountyList& list = List();
    // Nothing clears the selection between passes, so later passes select rows that are already
    // selected.
    for (auto _ : state)
        list.SelectAllItems();
}
BENCHMARK(SelectAll)->Unit(benchmark::kMillisecond);

} // namespace

int main(int count, char** arguments)
{
    // Qt needs the application before any widget. Locals are destroyed in reverse order, so the
    // list also goes before the application.
    QApplication application(count, arguments);
    CountyList list;
    countyList = &list;
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
