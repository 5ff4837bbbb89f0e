// The record of an object among those of a whole county.
#include "county.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/files/paths.h"

#include <QApplication>

#include <benchmark/benchmark.h>
#include <unordered_map>

namespace {

// The same objects by the codes of another register.
std::vector<MapObject> Bound(std::vector<MapObject> objects, const CGDatabase& database)
{
    // Keyed by the address of the old definition, so the search by name is spared for a field met
    // before.
    std::unordered_map<const FIELDDEFSTC*, const FIELDDEFSTC*> fields;
    for (MapObject& object : objects) {
        // The code goes first, because the search for a field below needs the code of the new
        // register.
        object.code = database.GetRegister().GetCodeByName(object.code->name);
        if (object.Parts().attributes.empty())
            continue;
        for (ATTRVALSTC& value : object.EditParts().attributes) {
            // A reference into the map: a new key starts as null, and the assignment below fills
            // the entry itself.
            const FIELDDEFSTC*& field = fields[value.field];
            if (!field)
                field = database.GetRegister().GetCodeFieldDef(value.field->name, object.code);
            // The right side is complete before the assignment, so the old text and occurrence can
            // still be read here.
            value = {field, database.Texts().Add(value.value), {}, value.occurrence};
        }
    }
    return objects;
}

struct CountyProgram
{
    CountyProgram()
    {
        // The job comes first, as the objects are bound to the register of the database it opens
        // and loaded under its job.
        if (program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError())
            throw std::runtime_error("The demonstration job cannot be opened.");
        // Ends with the constructor; Bound has by then exchanged the codes, fields and texts of
        // the objects for those of the program's database.
        County county{200'000};
        CGDatabase& database = program.Database();
        if (database.Load(database.GetJob(), Bound(county.MakeObjects(), database)).IsError())
            throw std::runtime_error("The county cannot be loaded.");
    }
    CTesseraApp program;
};

CountyProgram* county = nullptr; // lives in main, as long as the application does

void Open(benchmark::State& state, const char* code, qv::RecordMode mode)
{
    CTesseraApp& program = county->program;
    const auto objects = program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName(code));
    std::size_t next = 0;
    for (auto _ : state) {
        // Strides through the list so that neighbours in it are not opened in turn: with 50,000
        // objects the places are 12347, 24694, 37041, 49388, 11735. The list must not be empty, as
        // its size is the divisor.
        next = (next + 12'347) % objects.size();
        // A new object borrows just the code of an existing one; editing passes an empty object.
        const MapObject prepared = mode == qv::RecordMode::Enter
                                       ? MapObject(*program.Database().GetLiveObject(objects[next])->code)
                                       : MapObject();
        OpenRecord(program, {.mode = mode, .object = objects[next], .prepared = prepared});
        // Handles the events that opening left in the queue, so their cost is part of the time.
        QApplication::processEvents();
        state.PauseTiming();
        // Closed outside the timing, so that open records do not pile up under the frame and slow
        // later rounds.
        delete program.Frame().findChild<CRecordDlg*>();
        state.ResumeTiming();
    }
}
BENCHMARK_CAPTURE(Open, Building, "GESBUD", qv::RecordMode::Edit)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, Parcel, "GESDZI", qv::RecordMode::Edit)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, NewAddress, "GEPADR", qv::RecordMode::Enter)->Unit(benchmark::kMillisecond);

} // namespace

int main(int count, char** arguments)
{
    QApplication application(count, arguments);
    // Made after the application and so destroyed before it, as Qt widgets require.
    CountyProgram program;
    county = &program;
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
