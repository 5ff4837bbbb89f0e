// Exchange files of a whole county.
#include "core/exchange/dxf/dxfexport.h"
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "county.h"
#include "qvcommon/files/paths.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

// Export, Import, Open and ExportDrawing take this as their argument; Import of one format also
// runs with half of it, to show how time grows with size.
constexpr int county = 1'000'000; // objects, not counting plain vertex points

// The folder is a member, so the saved files vanish with the struct unless the folder is moved out
// first, as Open does.
struct ExchangedCounty
{
    explicit ExchangedCounty(std::int64_t objectCount)
        : codes(LoadDemoRegister(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini")), database(*codes)
    {
        if (MakeCounty(database, static_cast<std::size_t>(objectCount)).IsError())
            std::abort();
    }

    // The name is the only thing that differs between the formats, so its extension must be kept
    // when it is changed. A failed save aborts, because the callers go on to use the file.
    std::filesystem::path Save(const char* name)
    {
        qv::SilentHost host;
        const std::filesystem::path path = qv::PathFromQt(folder.path()) / name;
        if (qv::SaveJobFile(database, path, {.keepBackup = false}, host).IsError())
            std::abort();
        return path;
    }

    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
    QTemporaryDir folder;
};

void Export(benchmark::State& state, const char* name)
{
    ExchangedCounty job(state.range(0));
    for (auto _ : state)
        state.counters["MB"] = static_cast<double>(std::filesystem::file_size(job.Save(name))) / 1e6;
}

void Import(benchmark::State& state, const char* name)
{
    ExchangedCounty job(state.range(0));
    const std::filesystem::path path = job.Save(name);
    qv::SilentHost host;
    for (auto _ : state) {
        // Each pass imports into a fresh database, so it never meets objects of the pass before.
        // It uses the register of job, which must outlive it, and takes over the job's data before
        // the import.
        CGDatabase empty(*job.codes);
        empty.SetJob(job.database.GetJob());
        const auto report = qv::ImportFile(empty, path, host);
        // A partial import is reported as an error: every object found in the file has to be
        // loaded.
        if (report.IsError() || report.value.loaded != report.value.found)
            state.SkipWithError("not imported");
        state.counters["objects"] = static_cast<double>(report.value.loaded);
    }
}

void Open(benchmark::State& state, const char* name)
{
    // An optional lets the large job be destroyed before the loop, so that it does not sit in
    // memory beside the opened one.
    std::optional<ExchangedCounty> job(state.range(0));
    const std::filesystem::path path = job->Save(name);
    // The folder must be moved out before job is reset. Otherwise its destructor would delete the
    // file that is about to be opened.
    const QTemporaryDir folder = std::move(job->folder);
    // Answers the request for a code set without asking anyone: always the demo register, with the
    // office index that was wished for.
    const auto choose = [&](const qv::CodeSetWish& wish) {
        return qv::CodeSetWish{qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini", wish.officeIndex};
    };
    job.reset();
    qv::SilentHost host;
    for (auto _ : state) {
        const qv::OpenedJob opened = qv::OpenJobFile(path, {}, choose, host);
        if (!opened.complete)
            state.SkipWithError("not opened");
        state.counters["objects"] = static_cast<double>(opened.report.loaded);
    }
}

// The second argument becomes part of the benchmark's name, as in Export/stq, and the third is
// passed on as name.
BENCHMARK_CAPTURE(Export, stq, "county.stq")->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Export, pqv, "county.pqv")->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Import, stq, "county.stq")
    ->Arg(county / 2)
    ->Arg(county)
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, stq, "county.stq")->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, pqv, "county.pqv")->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Import, pqv, "county.pqv")->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

BENCHMARK_CAPTURE(Export, wsd, "county.wsd")->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Import, wsd, "county.wsd")->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

// Each byte of text counts as 0.6 of the height, so three bytes at height 2 are 3.6 wide. No font
// is needed, which keeps the result the same on any machine.
class EvenLetters : public qv::TextMeasure
{
public:
    double Width(std::string_view text, double height) const override
    {
        return 0.6 * height * static_cast<double>(text.size());
    }
};

void ExportDrawing(benchmark::State& state)
{
    ExchangedCounty job(state.range(0));
    const std::filesystem::path path = qv::PathFromQt(job.folder.path()) / "county.dxf";
    std::vector<OBJHANDLE> objects;
    job.database.ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        // Plain vertex points are left out, so only the remaining objects are handed to the
        // drawing.
        if (!object.IsVertexPoint())
            objects.push_back(object.handle);
    });
    qv::SilentHost host;
    for (auto _ : state)
        if (qv::ExportDxf(job.database, objects, path, {}, EvenLetters(), host).IsError())
            state.SkipWithError("not exported");
    // Read after the loop, so it needs the file that the last export left behind.
    state.counters["MB"] = static_cast<double>(std::filesystem::file_size(path)) / 1e6;
}
BENCHMARK(ExportDrawing)->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
