// Data files come from everywhere. The first byte chooses the format; the rest is the file. What came in is shown and
// saved, as a user would do with it.
//
// With the environment variable QV_FUZZ_SEEDS the program writes files of a small job into that folder first, for the
// fuzzer to begin with.
#include "core/attributes/attributes.h"
#include "core/exchange/dxf/dxfimport.h"
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "core/presentation/mapcontent.h"
#include "core/register/offices.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/paths.h"

#include <QTemporaryDir>

#include <cstdlib>

namespace {

// Small, since every job file loads its register anew.
constexpr const char* registerText = R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=EGiB,Ewidencja
GRUPA=Corners,CORNERS,Corners
POLE=_code,1,2,8,0,0,Kod
KOD=1000,PKTZAL,Corner,64,0,,0,0,0
GRUPA=Points,POINTS,Points
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_H,3,3,0,0,2,H
POLE=_modification_date,5,7,8,0,0,Modified
POLE=_number,10,1,2,0,0,Number
POLE=BLP,40,2,0,0,0,Error
WART=1,0.00 - 0.10
KOD=101,STONE,Stone,1,0,,255,0,0
KOD=102,NOTE,Note,16,0,,255,0,0
GRUPA=Parcels,PARCELS,Parcels
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_modification_date,5,7,8,0,0,Modified
POLE=_number,10,6,2,0,0,Number
POLE=NKW,45,1,256,0,0,Register,0,Registers,,,17
POLE=NKS,46,2,0,0,0,Court,0,Registers
POLE=_area,90,3,8,2,4,Area
KOD=201,PARCEL,Parcel,4,0,,65280,0.25,2060,,1000,101
KOD=301,FENCE,Fence,2,1,,0,0.18,2060,,1000,101
KOD=401,DEED,Deed,8,0,,0,0,0
RELACJA=Deeds,Deed,Subject,,9
OBIEKTY1=DEED
OBIEKTY2=PARCEL,STONE,FENCE
)";

// Says yes whatever the question or the suggested answer, so work that asks can go on without a
// user.
class AgreeingHost : public qv::SilentHost
{
public:
    qv::Answer Ask(std::string_view, qv::Choices, qv::Answer) override { return qv::Answer::Yes; }
};

// The order of the members matters: the folder comes from the temporary directory and the register
// file from the folder. The directory is destroyed last, after the register and the host.
struct Bench
{
    Bench() : folder(qv::PathFromQt(temporary.path())), registerFile(folder / "QvOrvex.ini")
    {
        // The symbol and line files must lie beside the register before it is loaded. A copy that
        // fails throws.
        for (const char* file : {"Symbols.def", "Lines.def"})
            std::filesystem::copy(qv::DataFolder() / "System_cfg/Demo" / file, folder);
        static_cast<void>(qv::WriteWholeFile(registerFile, registerText));
        codes = std::move(CGCodeRegister::Load(registerFile, {}, host).value);
        job.ucs = *GetAllowedUcs("2000_18", 0);
        job.jobIdentifier = "KRG.1";
    }

    // Whatever register a job wishes for, it gets the small one of the bench.
    qv::CodeSetWish Choose(const qv::CodeSetWish&) const { return {registerFile, 0}; }

    QTemporaryDir temporary;
    std::filesystem::path folder, registerFile;
    AgreeingHost host;
    std::unique_ptr<CGCodeRegister> codes;
    JobData job;
};

// Built at first use and then shared by all inputs, so the folder and the register are prepared
// once.
Bench& TheBench()
{
    static Bench bench;
    return bench;
}

// The position is the format number, which the code below compares with 0, 3 and 5. Changing the
// order or the count gives existing inputs another meaning.
constexpr const char* names[] = {"job.pqf", "job.stq", "job.pqv", "sealed.pqv", "job.wsd", "job.dxf"};

// Appends the checksum that random bytes would hardly ever match. The sum covers the text without
// line feeds and then the marker, so the line feed added before the marker does not count, but
// carriage returns in the text do.
std::string Sealed(std::string text)
{
    CCRC32 sum;
    std::string summed = text;
    std::erase(summed, '\n');
    sum.CalculateCRC32(summed);
    sum.CalculateCRC32(qv::ChecksumMarker);
    // Eight hexadecimal digits of a 32-bit sum and the closing zero. Leading zeros are not
    // written.
    char digits[9];
    std::snprintf(digits, sizeof digits, "%x", sum.StopCRC32());
    return text + "\n" + std::string(qv::ChecksumMarker) + digits + "\n";
}

// Objects are added before others refer to them: the parcel needs the index of the stone, and the
// deed needs the handle of the parcel.
void FillJob(CGDatabase& database)
{
    const CGCodeRegister& codes = database.GetRegister();
    const auto text = [&](std::string_view value) { return database.Texts().Add(value); };
    MapObject stone(*codes.GetCodeByName("STONE"), {5700000, 6500000});
    static_cast<void>(SetAttrValue(database, stone, "_H", "101.5"));
    static_cast<void>(SetAttrValue(database, stone, "BLP", "1"));
    const OBJHANDLE first = database.AddObject(stone);
    MapObject parcel(*codes.GetCodeByName("PARCEL"));
    // The outline closes by naming its first point again: a triangle of three corners has four
    // entries, with the stone as the first and last.
    parcel.EditParts().visible = {{first.Index(), {}},
                                  {database.AddVertexPoint({5700010, 6500000}).Index(), VertexFlag::FirstEdge},
                                  {database.AddVertexPoint({5700010, 6500010}).Index(), VertexFlag::SecondEdge},
                                  {first.Index(), {}}};
    static_cast<void>(SetAttrValue(database, parcel, "NKW", "WZ1W/1/2", 1));
    static_cast<void>(SetNilReason(database, parcel, "NKW", NILREASON::Missing));
    parcel.EditParts().descriptionPlacements = {{text("NMW500"), {}, text("0.0"), 0, 1, 1, {5700005, 6500005}}};
    const OBJHANDLE parcelHandle = database.AddObject(parcel);
    MapObject deed(*codes.GetCodeByName("DEED"));
    deed.EditParts().relations = {{codes.GetRelation("Deeds"), parcelHandle, false}};
    database.AddObject(deed);
    MapObject note(*codes.GetCodeByName("NOTE"), {5700001, 6500001});
    // One nearly empty primitive goes into each of the seven lists, so that saving meets every one
    // of them, with default values.
    auto own = std::make_shared<CPrimObjContainer>();
    own->points.emplace_back().kind = PrimitiveKind::Point;
    own->texts.emplace_back().kind = PrimitiveKind::Text;
    own->arcs.emplace_back().kind = PrimitiveKind::Arc;
    own->blocks.emplace_back().attributes.emplace_back();
    own->blocks.back().kind = PrimitiveKind::Block;
    own->hatches.emplace_back().outline.emplace_back();
    own->hatches.back().kind = PrimitiveKind::Hatch;
    own->polylines.emplace_back().vertices.emplace_back();
    own->splines.emplace_back().controls.emplace_back();
    own->splines.back().kind = PrimitiveKind::Spline;
    note.EditParts().ownPrimitives = own;
    note.EditParts().symbolPlacements = {{text("NMW500")}};
    database.AddObject(note);
    // This line belongs to the drawing of the database and not to any map object.
    CPrimPolyline line;
    line.layer = database.Drawing().FindOrAddLayer("Zaznaczenie");
    line.points = {{5700000, 6500000}, {5700100, 6500100}};
    database.Drawing().Add(line);
}

// Measures text without any font, so the map looks the same on every machine. The width counts
// bytes: five of them at height 2 give 6, and a letter of two UTF-8 bytes counts twice.
class EvenLetters : public qv::TextMeasure
{
public:
    double Width(std::string_view text, double height) const override
    {
        return 0.6 * height * static_cast<double>(text.size());
    }
};

// Asks for everything in the whole extent and for the drawing, and drops both. It only matters
// that content from a damaged file can be shown.
void ShowMap(const CGDatabase& database)
{
    qv::MapContent content(database, std::make_shared<EvenLetters>());
    static_cast<void>(content.Query(content.GetWholeExtent()));
    static_cast<void>(content.GetDrawing());
}

void WriteSeeds(const std::filesystem::path& folder)
{
    Bench& bench = TheBench();
    CGDatabase database(*bench.codes);
    database.SetJob(bench.job);
    FillJob(database);
    // Formats 0 to 4 are saved, each through the extension of its name; DXF gets no seed. The
    // number is written as the first byte, where the fuzz target looks for the format.
    for (char i = 0; i < 5; ++i) {
        std::string content;
        const std::filesystem::path path = bench.folder / names[static_cast<int>(i)];
        static_cast<void>(qv::SaveJobFile(database, path, {}, bench.host));
        static_cast<void>(qv::ReadWholeFile(path, content));
        // Format 0 keeps its bytes exactly as saved; the others lose their carriage returns.
        if (i > 0)
            std::erase(content, '\r');
        static_cast<void>(qv::WriteWholeFile(folder / names[static_cast<int>(i)], std::string(1, i) + content));
    }
}

} // namespace

// libFuzzer calls this once before the first input. Without the variable nothing is written.
extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    if (const char* seeds = std::getenv("QV_FUZZ_SEEDS"))
        WriteSeeds(seeds);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    if (size == 0)
        return 0;
    Bench& bench = TheBench();
    // The empty input has been turned away above, so the first byte exists. For example, 9 gives 9
    // % 6 = 3, the sealed file.
    const std::size_t format = data[0] % std::size(names);
    std::string content(reinterpret_cast<const char*>(data) + 1, size - 1);
    if (format == 3)
        content = Sealed(std::move(content));
    // The input goes to path and the saved result to a separate file, since format 3 reads path a
    // second time below.
    const std::filesystem::path path = bench.folder / names[format], again = bench.folder / "again.pqf";
    static_cast<void>(qv::WriteWholeFile(path, content));
    if (format == 5) {
        CGDatabase database(*bench.codes);
        database.SetJob(bench.job);
        // The outcome of the import is ignored: whatever reached the database, even before an
        // error, is shown and saved.
        static_cast<void>(qv::ImportDxf(database, path, bench.host));
        ShowMap(database);
        static_cast<void>(qv::SaveJobFile(database, again, {}, bench.host));
        return 0;
    }
    // Formats 0 and 3 are opened as whole jobs, which bring their own database; without one there
    // is nothing to show.
    if (format == 0 || format == 3) {
        const qv::OpenedJob job = qv::OpenJobFile(
            path, {}, [&](const qv::CodeSetWish& wish) { return bench.Choose(wish); }, bench.host);
        if (job.database) {
            ShowMap(*job.database);
            static_cast<void>(qv::SaveJobFile(*job.database, again, {}, bench.host));
        }
    }
    // Formats 1 to 4 arrive here, as DXF has returned already. Format 3 is thus both opened and
    // imported, each time into another database.
    if (format > 0) {
        CGDatabase database(*bench.codes);
        database.SetJob(bench.job);
        if (!qv::ImportFile(database, path, bench.host).IsError()) {
            ShowMap(database);
            // Saving over the input tries the writer of the same format. Nothing reads the file
            // afterwards, and the next input writes it anew.
            static_cast<void>(qv::SaveJobFile(database, path, {}, bench.host));
        }
    }
    return 0;
}
