// How long a county takes to get onto the largest paper.
#include "../map/countymap.h"
#include "core/operationhost.h"
#include "gui/map/tesseraview.h"
#include "gui/printing/mapsheet.h"

#include <QApplication>
#include <QPrinter>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

// Times the printing of a whole generated county to a PDF on A0 paper. The county and the view are
// made once, before the timed loop; the loop sets up a new printer and prints the full extent, and
// an error is reported as the reason for skipping the run.
void PrintOnA0(benchmark::State& state)
{
    CountyMap county;
    CTesseraView view;
    view.SetSource(&county);
    const QTemporaryDir folder;
    qv::SilentHost host;
    for (auto _ : state) {
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFileName(folder.filePath(QStringLiteral("mapa.pdf")));
        printer.setPageSize(QPageSize(QPageSize::A0));
        const CQvError error = qv::PrintMapSheet(
            printer, view, {.area = county.GetWholeExtent(), .metresPerMillimetre = double(state.range(0)) / 1000},
            host);
        if (error.IsError())
            state.SkipWithError(error.GetMessage().c_str());
    }
    state.counters["objects"] = double(county.Count());
}
// Divided by 1000 in the loop, so 10'000 gives 10 metres to a millimetre of paper, a map at 1:10
// 000.
BENCHMARK(PrintOnA0)->Arg(10'000)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace

int main(int argc, char** argv)
{
    // Has to come before the application is made, since Qt chooses its platform plugin there.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
