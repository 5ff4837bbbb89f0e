// How soon the user sees the map: a window of 1920 x 1080 on a county of 1,000,000 objects.
#include "county.h"
#include "countymap.h"
#include "gui/map/tesseraview.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>

#include <benchmark/benchmark.h>

namespace {

CountyMap& GeneratedMap()
{
    static CountyMap county;
    return county;
}

struct Window
{
    Window()
    {
        view.resize(1920, 1080);
        view.SetSource(&GeneratedMap());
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
        window.view.SetSource(&GeneratedMap()); // forgets every tile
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
        window.view.SetSource(&GeneratedMap());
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

// The same through the whole program: codes, labels and symbols from the register.
struct OpenCounty
{
    OpenCounty()
    {
        if (const CQvError error = county.database.Load({}, county.MakeObjects()); error.IsError())
            throw std::runtime_error(error.GetMessageExt());
    }
    County county{200'000};
    qv::MapContent content{county.database, std::make_shared<qv::MapFont>(QFont(QStringLiteral("Arial")))};
    qv::ContentSource source{content};
};

// The first time the content has to make its lists; `first` tells how long that took.
void JobPicture(benchmark::State& state)
{
    static OpenCounty job;
    Window window;
    const VIEW_RECORD view{3000, 3000, state.range(0) ? 1920.0 / static_cast<double>(state.range(0)) : 0};
    const auto show = [&] {
        window.view.SetSource(&job.source); // forgets every tile
        window.view.SetView(view);
        window.WaitUntilSharp();
    };
    window.view.SetSource(&job.source);
    window.view.SetView({3000, 3000, 1900});
    window.WaitUntilSharp();
    QElapsedTimer time;
    time.start();
    show();
    state.counters["first"] = static_cast<double>(time.elapsed());
    for (auto _ : state)
        show();
}
BENCHMARK(JobPicture)
    ->Arg(200)
    ->Arg(1000)
    ->Arg(5000)
    ->Arg(0)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(5);

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
