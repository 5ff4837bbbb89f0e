// All objects of a county in one list.
#include "county.h"
#include "gui/editing/lists/multieditobjlist.h"

#include <QApplication>
#include <QScrollBar>

#include <benchmark/benchmark.h>

namespace {

using Column = MultiEditObjList::Column;

// The shared state of the benchmarks: the county, the handles of all its objects and the list that
// shows them. The list is built on the database of the county, so it is declared after it and
// destroyed before it.
struct CountyList
{
    CountyList()
    {
        if (county.database.Load({}, county.MakeObjects()).IsError())
            throw std::runtime_error("The county cannot be loaded.");
        county.database.ForEachObject(OBJSEL::All, [this](const MapObject& object) { all.push_back(object.handle); });
        list.resize(1000, 1000);
        list.SetObjects(all);
    }
    County county{200'000};
    std::vector<OBJHANDLE> all;
    // Five columns, numbered 0 to 4 in this order. Sort goes through the same range, so a column
    // added here needs a wider range there.
    MultiEditObjList list{county.database, {Column::Code, Column::Name, Column::X, Column::Status, Column::Modified}};
};

// A pointer and not a global object, because a widget may be created only after the application.
CountyList* countyList = nullptr; // lives in main, as long as the application does

void Fill(benchmark::State& state)
{
    for (auto _ : state)
        countyList->list.SetObjects(countyList->all);
    state.counters["rows"] = countyList->list.GetRowCount();
}
BENCHMARK(Fill)->Unit(benchmark::kMillisecond);

void Sort(benchmark::State& state)
{
    for (auto _ : state)
        countyList->list.SetSortColArr({{static_cast<int>(state.range(0)), 1}}, true);
}
BENCHMARK(Sort)->DenseRange(0, 4)->Unit(benchmark::kMillisecond);

void SortByModification(benchmark::State& state)
{
    for (auto _ : state)
        countyList->list.SortByModification();
}
BENCHMARK(SortByModification)->Unit(benchmark::kMillisecond);

void ReadSelection(benchmark::State& state)
{
    // Selects once, outside the loop, so only the reading is timed. The selection is not cleared
    // afterwards.
    countyList->list.SelectAllItems();
    for (auto _ : state)
        benchmark::DoNotOptimize(countyList->list.GetSelectedObjects());
}
BENCHMARK(ReadSelection)->Unit(benchmark::kMillisecond);

void ScrollAndPaint(benchmark::State& state)
{
    MultiEditObjList& list = countyList->list;
    // Shows the list and handles the waiting events first, so that the first layout and painting
    // do not count.
    list.show();
    QApplication::processEvents();
    int row = 0;
    for (auto _ : state) {
        // Jumps far enough that the rows painted before are out of sight. With 1,000,000 rows the
        // eighth pass is at 987,656 and the ninth wraps to 111,113. The list must not be empty, or
        // the remainder would divide by zero.
        row = (row + 123'457) % list.GetRowCount();
        list.verticalScrollBar()->setValue(row);
        // repaint draws at once. An update would only queue the work and leave it outside the
        // measured pass.
        list.viewport()->repaint();
    }
}
BENCHMARK(ScrollAndPaint)->Unit(benchmark::kMillisecond);

} // namespace

int main(int count, char** arguments)
{
    QApplication application(count, arguments);
    // Created after the application, and so destroyed before it.
    CountyList list;
    countyList = &list;
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
