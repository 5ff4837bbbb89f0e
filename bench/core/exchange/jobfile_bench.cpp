// Opening and saving the job of a whole county.
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "county.h"
#include "qvcommon/files/paths.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace {

constexpr int county = 1'000'000; // objects, not counting plain vertex points

// Adds the blocks mapped outside the heap to those within it, since large buffers are obtained
// that way. Meaningful only as a difference between two calls.
double AllocatedBytes()
{
    const struct mallinfo2 info = mallinfo2();
    return static_cast<double>(info.uordblks + info.hblkhd);
}

// Keeps the register beside the database that refers to it. The register is declared first, so it
// is created before the database and destroyed after it.
struct Job
{
    explicit Job(std::int64_t objectCount)
        : codes(LoadDemoRegister(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini")), database(*codes)
    {
        if (MakeCounty(database, static_cast<std::size_t>(objectCount)).IsError())
            std::abort();
    }

    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
};

std::filesystem::path FileIn(const QTemporaryDir& folder)
{
    return qv::PathFromQt(folder.path()) / "county.pqf";
}

void MakeJob(benchmark::State& state)
{
    for (auto _ : state) {
        // The clock is never stopped here, so loading the register and destroying the finished job
        // are timed too.
        const Job job(state.range(0));
        state.counters["objects"] = static_cast<double>(job.database.CountObjects(OBJSEL::All));
        state.counters["with points"] = static_cast<double>(job.database.CountObjects(OBJSEL::All, true));
    }
}
BENCHMARK(MakeJob)->Arg(county)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void SaveJob(benchmark::State& state)
{
    Job job(state.range(0));
    const QTemporaryDir folder;
    qv::SilentHost host;
    for (auto _ : state)
        if (qv::SaveJobFile(job.database, FileIn(folder), {}, host).IsError())
            state.SkipWithError("not saved");
    // The size is that of the file left by the last pass, in millions of bytes.
    state.counters["MB"] = static_cast<double>(std::filesystem::file_size(FileIn(folder))) / 1e6;
}
BENCHMARK(SaveJob)->Arg(county / 2)->Arg(county)->Iterations(2)->UseRealTime()->Unit(benchmark::kMillisecond);

// As long as this the surveyor waits for an automatic copy, which is packed and written in the background.
void PrepareCopy(benchmark::State& state)
{
    const Job job(state.range(0));
    // PrepareJobFile returns a function that does the rest of the work. It is not called here, so
    // only the part that needs the job is timed.
    for (auto _ : state)
        benchmark::DoNotOptimize(qv::PrepareJobFile(job.database, "county.pqf"));
}
BENCHMARK(PrepareCopy)->Arg(county)->Iterations(5)->UseRealTime()->Unit(benchmark::kMillisecond);

void PackCopy(benchmark::State& state)
{
    const Job job(state.range(0));
    for (auto _ : state)
        if (qv::PrepareJobFile(job.database, "county.pqf")().IsError())
            state.SkipWithError("not packed");
}
BENCHMARK(PackCopy)->Arg(county)->Iterations(5)->UseRealTime()->Unit(benchmark::kMillisecond);

void OpenJob(benchmark::State& state)
{
    const QTemporaryDir folder;
    qv::SilentHost host;
    // The job lives only within this if statement. It is freed before the loop, so the memory read
    // later belongs to the opened job and not to the one that made the file.
    if (Job job(state.range(0)); qv::SaveJobFile(job.database, FileIn(folder), {}, host).IsError())
        std::abort();
    const auto fileSize = static_cast<double>(std::filesystem::file_size(FileIn(folder)));
    for (auto _ : state) {
        const double before = AllocatedBytes();
        qv::OpenedJob job = qv::OpenJobFile(FileIn(folder), {}, nullptr, host);
        if (!job.complete)
            state.SkipWithError("not opened");
        state.PauseTiming();
        // Growth in memory for each byte of the file: 300 MB for a file of 100 MB gives 3.
        state.counters["memory/file"] = (AllocatedBytes() - before) / fileSize;
        // Emptied while the clock is stopped, so freeing a whole county is not counted as opening
        // it.
        job = {};
        state.ResumeTiming();
    }
}
BENCHMARK(OpenJob)->Arg(county / 2)->Arg(county)->Iterations(2)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
