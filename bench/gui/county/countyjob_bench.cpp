// The main road of a day's work: the job of a county from its file to a sharp picture in a window of 1920 x 1080.
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "county.h"
#include "gui/map/mapsource.h"
#include "gui/map/tilestore.h"
#include "qvcommon/files/paths.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <memory>
#include <string>
#include <string_view>

namespace {

constexpr int county = 1'000'000; // objects, not counting plain vertex points

// Made at the first call and not as a global, because a QFont needs the application object, which
// main creates first. Every Screen shares the one font.
std::shared_ptr<const qv::MapFont> Font()
{
    static const auto font = std::make_shared<const qv::MapFont>(QFont(QStringLiteral("Arial")));
    return font;
}

// The map of one job in a window.
class Screen
{
public:
    explicit Screen(const CGDatabase& database) : content_(database, Font())
    {
        auto style = std::make_shared<qv::MapStyle>();
        style->font = Font();
        tiles_.SetStyle(style);
    }
    CQvRect WholeExtent() const { return content_.GetWholeExtent(); }
    // Without any tile from before.
    void ShowAnew(const CQvRect& part)
    {
        tiles_.SetSource(&source_);
        Show(part);
    }
    void Show(const CQvRect& part)
    {
        constexpr int width = 1920, height = 1080;
        // Map x points up the picture and y to the right, so the width is divided by the extent in
        // y. The smaller scale lets the whole part fit: for 110 by 200 it is min(1920 / 200, 1080
        // / 110) = 9.6.
        const double scale = std::min(width / (part.maxY - part.minY), height / (part.maxX - part.minX));
        const double x = (part.minX + part.maxX) / 2, y = (part.minY + part.maxY) / 2;
        // The corner of the window in pixels, with x negated because pixels count downwards. At
        // scale 9.6 a centre of x = 555 and y = 600 gives 5760 - 960 = 4800 and -5328 - 540 =
        // -5868.
        const qv::PixelWindow window{scale, std::llround(y * scale) - width / 2, std::llround(-x * scale) - height / 2,
                                     width, height};
        QEventLoop loop;
        QObject::connect(&tiles_, &qv::TileStore::sharp, &loop, &QEventLoop::quit);
        tiles_.Show(window);
        // Asked before waiting, since a signal sent while Show was still running finds no running
        // loop to quit, and exec would then wait for one that may not come again.
        if (!tiles_.IsSharp(window))
            loop.exec();
    }

private:
    // The order of these members matters: the source is built on the content and the tiles read
    // from the source. They are destroyed the other way round, tiles first.
    qv::MapContent content_;
    qv::ContentSource source_{content_};
    qv::TileStore tiles_;
};

// An empty database with its register. The codes are declared first because the database is built
// on them and has to go before them.
struct Job
{
    Job() : codes(LoadDemoRegister(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini")), database(*codes)
    {
        if (codes->SetMapScale(2, 1.8).IsError())
            std::abort();
    }
    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
};

// A job file of so many objects.
class JobFile
{
public:
    explicit JobFile(std::size_t objects)
    {
        qv::SilentHost host;
        // The job lives only within this if, so the county is freed before anything is measured.
        // Saving is tried only when the county was made.
        if (Job job;
            MakeCounty(job.database, objects).IsError() || qv::SaveJobFile(job.database, Path(), {}, host).IsError())
            std::abort();
    }
    std::filesystem::path Path() const { return qv::PathFromQt(folder_.path()) / "county.pqf"; }

private:
    QTemporaryDir folder_;
};

void OpenAndShow(benchmark::State& state)
{
    const JobFile file(static_cast<std::size_t>(state.range(0)));
    qv::SilentHost host;
    for (auto _ : state) {
        QElapsedTimer time;
        time.start();
        auto job = std::make_unique<qv::OpenedJob>(qv::OpenJobFile(file.Path(), {}, nullptr, host));
        // The milliseconds taken by opening alone. The time of the benchmark covers the opening
        // and the picture together, so the difference is the share of the picture.
        state.counters["records"] = static_cast<double>(time.elapsed());
        auto screen = std::make_unique<Screen>(*job->database);
        screen->ShowAnew(screen->WholeExtent());
        state.PauseTiming(); // the picture is there, and closing the job is another matter
        // The screen goes before the job, since it draws from the database that the job owns.
        screen.reset();
        job.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(OpenAndShow)
    ->Arg(county / 2)
    ->Arg(county)
    ->Iterations(3)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

// Bytes that this process alone keeps in memory. Zero where the system has no such file.
double MemoryOfProcess()
{
    std::ifstream status("/proc/self/status");
    constexpr std::string_view title = "RssAnon:";
    // The value follows the title in kilobytes. stod skips the blanks and stops at the unit, so
    // "RssAnon: 204800 kB" gives 1024 * 204800 = 209715200.
    for (std::string line; std::getline(status, line);)
        if (line.starts_with(title))
            return 1024 * std::stod(line.substr(title.size()));
    return 0;
}

// MemoryPerFile starts this same program with the option as its first argument, and main then
// calls Visit instead of the benchmarks.
constexpr const char* visitOption = "--visit";

// Opens a job, looks at the whole map and at ten places, from afar and from near. Prints the memory after each.
void Visit(const std::filesystem::path& file)
{
    qv::SilentHost host;
    const qv::OpenedJob job = qv::OpenJobFile(file, {}, nullptr, host);
    // The output is three numbers on one line, after opening, after the whole map and after the
    // places. MemoryPerFile reads them by position, so nothing else may be printed here.
    std::cout << MemoryOfProcess() << ' ';
    Screen screen(*job.database);
    const CQvRect whole = screen.WholeExtent();
    screen.ShowAnew(whole);
    std::cout << MemoryOfProcess() << ' ';
    const double height = whole.maxX - whole.minX, width = whole.maxY - whole.minY;
    constexpr int places = 10;
    for (int i = 0; i < places; ++i) {
        // Goes up the map in ten even steps, while i * 3 % 10 jumps across it: 0, 3, 6, 9, 2, 5,
        // 8, 1, 4, 7. Each column comes up once, so the places are spread over the whole map.
        const double x = whole.minX + height * (i + 0.5) / places,
                     y = whole.minY + width * (i * 3 % places + 0.5) / places;
        constexpr double nearest = 1.0 / 128;
        // Halves the view from the whole size to 1/128 of it, eight views for each place and 80 in
        // all. Powers of two are exact in a double, so the last one is not lost to rounding.
        for (double part = 1; part >= nearest; part /= 2) {
            const double dx = height * part / 2, dy = width * part / 2;
            // Uses Show and not ShowAnew, so the source is not set again between the views and the
            // last number includes what the store keeps from them.
            screen.Show({x - dx, y - dy, x + dx, y + dy});
        }
    }
    std::cout << MemoryOfProcess() << std::endl;
}

// In shares of the file. In a process of its own, since this one made the county and keeps some of its memory.
void MemoryPerFile(benchmark::State& state)
{
    const JobFile file(county);
    const auto size = static_cast<double>(std::filesystem::file_size(file.Path()));
    for (auto _ : state) {
        QProcess visit;
        visit.start(QApplication::applicationFilePath(), {QString::fromLatin1(visitOption), qv::PathToQt(file.Path())});
        // Waits without a time limit, because loading and drawing a whole county takes longer than
        // the usual limit of 30 seconds may allow.
        if (!visit.waitForFinished(-1) || visit.exitCode() != 0)
            std::abort();
        // simplified drops the end of the line and joins runs of blanks, so the split gives just
        // the numbers.
        const QList<QByteArray> bytes = visit.readAllStandardOutput().simplified().split(' ');
        if (bytes.first().toDouble() == 0) {
            state.SkipWithError("this system does not tell the memory of a process");
            break;
        }
        for (const auto& [name, index] : {std::pair("opened", 0), {"whole", 1}, {"places", 2}})
            state.counters[name] = bytes.value(index).toDouble() / size;
    }
}
BENCHMARK(MemoryPerFile)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void ShowCountyAgain(benchmark::State& state)
{
    Job job;
    if (MakeCounty(job.database, county).IsError())
        std::abort();
    Screen screen(job.database);
    // The first picture is drawn before the loop, so that work done only once for a new screen
    // stays out of the time.
    screen.ShowAnew(screen.WholeExtent());
    for (auto _ : state)
        screen.ShowAnew(screen.WholeExtent());
}
BENCHMARK(ShowCountyAgain)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

// A window of 200 m in a forest of so many square kilometres, full of signs.
void ShowForest(benchmark::State& state)
{
    Job job;
    // The side in metres of a square with the given area: 1 gives 1000, and 50 gives about 7071.
    // The window stays the same, so only the forest around it grows.
    const double side = 1000 * std::sqrt(static_cast<double>(state.range(0)));
    MapObject area(*job.codes->GetCodeByName("BOSLAS"));
    std::vector<MapObject> objects;
    for (const CQvPoint2& corner : {CQvPoint2{0, 0}, {0, side}, {side, side}, {side, 0}}) {
        // The part refers to its corner by index in the list being built. The index is taken
        // before the corner is added, so the corners get 0 to 3.
        area.EditParts().visible.push_back({static_cast<std::uint32_t>(objects.size()), {}});
        objects.emplace_back(*job.codes->GetCodeByName("PKTZAL"), corner);
    }
    // The first corner again closes the ring. The area itself goes in after the corners and leaves
    // their indexes unchanged.
    area.EditParts().visible.push_back({0, {}});
    objects.push_back(std::move(area));
    if (job.database.Load({}, std::move(objects)).IsError())
        std::abort();
    Screen screen(job.database);
    const double middle = side / 2;
    const CQvRect window{middle, middle, middle + 110, middle + 200};
    screen.ShowAnew(window);
    for (auto _ : state)
        screen.ShowAnew(window);
}
BENCHMARK(ShowForest)->Arg(1)->Arg(10)->Arg(50)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

// An imported drawing of 250,000 elements, and one line more before each view.
void ShowDrawing(benchmark::State& state)
{
    Job job;
    constexpr int side = 500;
    constexpr double step = 10;
    const auto add = [&](double x, double y) {
        CPrimPolyline line;
        line.points = {{x, y}, {x + step, y + step / 2}};
        job.database.Drawing().Add(std::move(line));
    };
    // Fills a grid of 500 x 500 by whole-number division: i = 1203 gives 1203 / 500 = 2 and the
    // rest 203, so the line starts at (20, 2030).
    for (int i = 0; i < side * side; ++i)
        add(i / side * step, i % side * step);
    Screen screen(job.database);
    const CQvRect window{1000, 1000, 1110, 1200};
    screen.ShowAnew(window);
    for (auto _ : state) {
        // With edits set to 1, a line lands inside the window before each view, and both the
        // adding and its effect on the drawing are timed. With 0 the drawing stays untouched, for
        // comparison.
        if (state.range(0) != 0)
            add(1050, 1050);
        screen.ShowAnew(window);
    }
}
BENCHMARK(ShowDrawing)
    ->ArgName("edits")
    ->Arg(0)
    ->Arg(1)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    // Must come before the application is created, because Qt chooses its platform there. With
    // offscreen no display is needed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    // Checked before the benchmark library sees the arguments, as it does not know this option.
    // The application already exists, since the screen needs fonts.
    if (argc > 2 && std::string_view(argv[1]) == visitOption) {
        Visit(argv[2]);
        return 0;
    }
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
