// What a county's job exchanges with its documentation centre.
#include "core/centre/centrepackage.h"
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "county.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

// Both benchmarks build their job to this size through the CentreCounty constructor, outside the
// timed loop.
constexpr int county = 1'000'000; // objects, not counting plain vertex points

// The database is built on the register that codes owns, so codes must be declared first: members
// are initialised in order of declaration and destroyed in reverse. The temporary folder takes the
// files written into it away when the struct goes.
struct CentreCounty
{
    CentreCounty() : codes(LoadDemoRegister(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini")), database(*codes)
    {
        if (MakeCounty(database, county).IsError())
            std::abort();
        JobData job = database.GetJob();
        // The address, the job identifier and the material code are repeated in the header of the
        // file that Update writes. Change them in both places, or the file no longer names this
        // job.
        job.serviceAddress = "x";
        job.jobIdentifier = "GK.1.2026";
        job.materialCode = 7;
        job.stage = 1;
        job.state = 7;
        database.SetJob(job);
        codes->ResetCodeRights(true);
    }

    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
    QTemporaryDir folder;
    qv::SilentHost host;
};

void Update(benchmark::State& state)
{
    CentreCounty job;
    int round = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // The path is the same in each round, so a round writes its file over the one before it.
        const std::filesystem::path path = qv::PathFromQt(job.folder.path()) / "Zmiany.pqv";
        qv::ChecksummedFile file(path);
        if (file.Open().IsError())
            std::abort();
        file.Write("[OPCJE]\nWersjaFormatu=1.00\nSystem=PLANORIS V\nUkład="_pl +
                   std::string(job.database.GetJob().ucs.GetName()) +
                   "\nAktualizacjaRóżnicowa=1\nAdresDoAktualizacji=x\nNumerKERG=GK.1.2026\nKodMateriału=7\n"
                   "DataEksportu=2026-12-30 08:00:00\n[OBIEKTY]\n"_pl);
        const CQvRect extent = job.database.GetWholeExtent();
        for (int i = 0; i < 100; ++i) {
            // The round is part of the name, so no round repeats an earlier object: the first
            // writes PL.0.0 to PL.0.99, the second PL.1.0 to PL.1.99.
            const std::string name = "PL." + std::to_string(round) + "." + std::to_string(i);
            // Within a round the points lie one unit apart along x, and each round is shifted by
            // one unit along y. With round 2 and i 5 the point is at minX + 5, minY + 2, so no two
            // of the written points coincide.
            file.Write("A,GEPADR,1," + name + ",,,\nB,," + std::to_string(extent.minX + i) + ',' +
                       std::to_string(extent.minY + round) + ",,\nC,_identifier=" + name +
                       "\nC,_version_number=1\nC,_counter=1\nC,_number=9\n");
        }
        if (file.Commit().IsError())
            std::abort();
        ++round;
        JobData before = job.database.GetJob();
        before.lastUpdate = {}; // a file of the same time would count as old
        job.database.SetJob(std::move(before));
        state.ResumeTiming();
        const auto report = qv::ImportFile(job.database, path, job.host);
        // The 100 must follow the loop that writes the file. SkipWithError does not leave a
        // range-based loop by itself, hence the return.
        if (report.IsError() || report.value.loaded != 100)
            return state.SkipWithError((report.error.GetMessageExt() + std::to_string(report.value.loaded)).c_str());
    }
}

void Package(benchmark::State& state)
{
    CentreCounty job;
    for (auto _ : state) {
        state.PauseTiming();
        std::vector<OBJHANDLE> changed;
        // The handles are copied out first, so the loop that changes the objects does not walk a
        // list belonging to the database it changes. Taking first(10'000) requires that the county
        // has at least that many objects of this code.
        for (const OBJHANDLE address : job.database.GetObjectsOfCode(*job.codes->GetCodeByName("GEPADR")).first(10'000))
            changed.push_back(address);
        for (const OBJHANDLE address : changed)
            if (job.database.CommitObjectChange(*job.database.GetObjectByHandle(address)).IsError())
                std::abort();
        state.ResumeTiming();
        // Only the writing of the package is timed; choosing the objects and committing their
        // changes happened while the clock was stopped.
        const auto archive = WriteCentrePackage(
            job.database, changed, {qv::PathFromQt(job.folder.path()), "Robota", CQvDateTime().SetCurrentDateTime()},
            job.host);
        if (archive.IsError())
            return state.SkipWithError(archive.error.GetMessageExt().c_str());
    }
}

BENCHMARK(Update)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(Package)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

} // namespace
