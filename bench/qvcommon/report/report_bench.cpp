// A list of a whole county: 200,000 rows of 10 columns, made and written.
#include "qvcommon/files/folders.h"
#include "qvcommon/report/qvreport.h"

#include <benchmark/benchmark.h>

// Times building a table report of 200,000 rows and writing it, once for each of three output
// styles. A report is filled row by row, cell by cell, and reaches the file with GetResult, so
// both parts are in the time.
static void WriteList(benchmark::State& state)
{
    const std::filesystem::path file = QvGetExtDBFilesDirectory() / "wykaz";
    for (auto _ : state) {
        CQvReport report("Wykaz", CQvReport::Style(state.range(0)));
        report.Table();
        for (int row = 0; row < 200'000; ++row) {
            report.Row();
            // Eight whole numbers that differ between neighbouring cells: row 3 gets 21 to 28. The
            // two cells below complete the ten columns.
            for (int column = 0; column < 8; ++column)
                report.Cell(row * 7 + column, {.borders = CQvReport::Border::Sides});
            report.Cell(row * 0.01, 2, {.across = CQvReport::Right});
            report.Cell("Nowa Wieś");
        }
        if (const CQvError error = report.GetResult(file); error.IsError())
            state.SkipWithError(error.GetMessage().c_str());
    }
}
BENCHMARK(WriteList)
    ->ArgName("style")
    ->Arg(int(CQvReport::Style::Html))
    ->Arg(int(CQvReport::Style::Csv))
    ->Arg(int(CQvReport::Style::Xlsx))
    ->Unit(benchmark::kMillisecond);
