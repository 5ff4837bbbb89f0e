// How soon the user sees the map: a window of 1920 x 1080 on a county of 1,000,000 objects.
#include "countymap.h"
#include "gui/map/tesseraview.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>

#include <benchmark/benchmark.h>

namespace {

const CountyMap& County()
{
    static const CountyMap county;
    return county;
}

struct Window
{
    Window()
    {
        view.resize(1920, 1080);
        view.SetSource(const_cast<CountyMap*>(&County()));
        view.show();
    }
    void WaitUntilSharp()
    {
        QEventLoop loop;
        QObject::connect(&view, &CTesseraView::pictureSharp, &loop, &QEventLoop::quit);
        loop.exec();
    }
    CTesseraView view;
};

// The argument is the width of the window in metres; 0 shows the whole county.
VIEW_RECORD ViewOf(std::int64_t metres)
{
    return {CountyMap::Corner.y + 5000, CountyMap::Corner.x + 5000, metres ? 1920.0 / static_cast<double>(metres) : 0};
}

void SharpPicture(benchmark::State& state)
{
    Window window;
    window.WaitUntilSharp();
    for (auto _ : state) {
        window.view.SetSource(const_cast<CountyMap*>(&County())); // forgets every tile
        window.view.SetView(ViewOf(state.range(0)));
        window.WaitUntilSharp();
    }
}
BENCHMARK(SharpPicture)
    ->Arg(200)
    ->Arg(1000)
    ->Arg(5000)
    ->Arg(0)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MinTime(1);

void PanFrame(benchmark::State& state)
{
    Window window;
    window.view.SetView(ViewOf(1000));
    window.WaitUntilSharp();
    QImage screen(window.view.size(), QImage::Format_RGB32);
    int step = 0;
    for (auto _ : state) {
        VIEW_RECORD view = window.view.GetView();
        view.leftY += ++step / 20 % 2 ? 2 : -2;
        window.view.SetView(view);
        window.view.render(&screen);
    }
}
BENCHMARK(PanFrame)->Unit(benchmark::kMillisecond)->UseRealTime();

// The first frame after a turn of the wheel, out of tiles of the old scale.
void ZoomFrame(benchmark::State& state)
{
    Window window;
    window.view.SetView(ViewOf(1000));
    window.WaitUntilSharp();
    QImage screen(window.view.size(), QImage::Format_RGB32);
    for (auto _ : state) {
        VIEW_RECORD view = ViewOf(1000);
        view.scale *= 1.5;
        window.view.SetView(view);
        window.view.render(&screen);
        state.PauseTiming();
        window.view.SetSource(const_cast<CountyMap*>(&County()));
        window.view.SetView(ViewOf(1000));
        window.WaitUntilSharp();
        state.ResumeTiming();
    }
}
BENCHMARK(ZoomFrame)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(10);

void SharpAfterEdit(benchmark::State& state)
{
    Window window;
    window.view.SetView(ViewOf(state.range(0)));
    window.WaitUntilSharp();
    const double x = CountyMap::Corner.x + 5050, y = CountyMap::Corner.y + 5050;
    for (auto _ : state) {
        window.view.Refresh({x, y, x + 30, y + 30});
        window.WaitUntilSharp();
    }
}
BENCHMARK(SharpAfterEdit)->Arg(1000)->Arg(0)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
