/*
 * Saves small jobs to files, opens them again and compares what came back, both for the binary job
 * files and for the text exchange files. The fixture's constructor fills one database, and each
 * test built on it starts from that same state in a temporary folder of its own. The usual path is
 * SaveJobFile, then Open, then a look at the report, the error and the objects. Several tests cut
 * or change the saved bytes in between, some of them at fixed places of the header. Others edit
 * the job while it is being packed, cancel at each report of progress, or hand over what must be
 * refused.
 */
#include "core/exchange/pqf/jobtexts.h"
#include "core/presentation/mapcontent.h"
#include "jobfixture.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <cstring>
#include <future>
#include <numeric>

namespace {

// A failed read marks the test as failed but does not end it, so the caller still gets a string,
// whatever the read left in it.
std::string Content(const std::filesystem::path& path)
{
    std::string content;
    EXPECT_FALSE(qv::ReadWholeFile(path, content).IsError());
    return content;
}

// Gives every text a width of zero, so that an extent measured with it follows from coordinates
// and not from the length of texts or from fonts.
class NoWidth : public qv::TextMeasure
{
public:
    double Width(std::string_view, double) const override { return 0; }
};

class JobFileTest : public JobTest
{
protected:
    // The tests count on exactly what this leaves behind: one removed parcel, one point with its
    // own primitives, and two elements in the drawing. An addition here changes their expected
    // numbers, such as the 1 parcel under WithRemoved and the 2 elements after opening.
    JobFileTest()
    {
        // The fractions of the first corner matter: KeepsWhatObjectsAreMadeOf compares 5700000.12
        // exactly, so a coordinate that is rounded on its way through the file is noticed.
        const OBJHANDLE a = AddCorner(5700000.12, 6500000.34), b = AddCorner(5700050, 6500000),
                        c = AddCorner(5700050, 6500040);
        // The outline is closed by naming its first corner again, so four entries stand on three
        // points.
        MapObject parcel = Shape("GESDZI", {a, b, c, a});
        Set(parcel, "_number", "17/3");
        // This placement has to come back without an angle, which shows that an unset value is not
        // turned into a number by the file.
        parcel.EditParts().descriptionPlacements.push_back(
            {database.Texts().Add("NMW500"), {}, database.Texts().Add("_number"), 0, 5, 1.5, {5700020, 6500010}});
        const OBJHANDLE parcelHandle = database.AddObject(parcel);

        MapObject text(*codes->GetCodeByName("GEPPGK"), {5700010, 6500010});
        auto own = std::make_shared<CPrimObjContainer>();
        CPrimObjText& note = own->texts.emplace_back();
        note.kind = PrimitiveKind::Text;
        note.scaleName = database.Texts().Add("NMW500");
        note.text = database.Texts().Add("Żółty dom"_pl);
        own->arcs.emplace_back().kind = PrimitiveKind::Circle;
        text.EditParts().ownPrimitives = own;
        // Only the name of the scale is given; the other members keep their defaults, so the file
        // also has to carry a placement that is mostly empty.
        text.EditParts().symbolPlacements.push_back({database.Texts().Add("NMW500")});
        pointHandle = database.AddObject(text);
        // Leaves a gap in the numbers.
        EXPECT_FALSE(database.EraseObject(database.AddObject(Shape("GESDZI", {a, b, c, a})), false).IsError());
        // Removing is not erasing: the removed parcel stays in the database as inactive and goes
        // into the file, while the erased one above must not return. That is why exactly one
        // GESDZI is found later.
        EXPECT_FALSE(database.RemoveObject(parcelHandle).IsError());

        const PrimitiveLayer* layer = database.Drawing().FindOrAddLayer("Zaznaczenie");
        CPrimPolyline line;
        line.layer = layer;
        // The flag on the middle vertex makes this more than a row of points, so the comparison of
        // bytes also covers vertex flags.
        line.points = {{5700000, 6500000}, {5700100, 6500100, VertexFlag::ArcStart}, {5700100, 6500000}};
        database.Drawing().Add(line);
        CPrimText label;
        label.layer = layer;
        label.text = "Łąka"_pl;
        label.position = {5700000, 6500000};
        database.Drawing().Add(label);
    }

    // Belongs to the GEPPGK point, which NoDamagedNumberStretchesTheMap copies and fills with bad
    // numbers.
    OBJHANDLE pointHandle;
};

} // namespace

TEST_F(JobFileTest, ComesBackEqualByteForByte)
{
    // The second file is written from what was read out of the first. Equal bytes therefore mean
    // that reading lost nothing the writer stores, and that writing the same state twice gives the
    // same file.
    const auto first = folder / "first.pqf", second = folder / "second.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, first, {}, host).IsError());
    qv::OpenedJob job = Open(first);
    ASSERT_TRUE(job.complete) << job.error.GetMessageExt();
    // The second argument adds the corner points to the count; without it they are left out.
    EXPECT_EQ(job.database->CountObjects(OBJSEL::All, true), database.CountObjects(OBJSEL::All, true));
    EXPECT_EQ(job.database->CountChangedObjects(), database.CountChangedObjects());
    EXPECT_EQ(job.database->GetJob().ucs.GetName(), "2000_18");
    EXPECT_EQ(job.database->GetJob().addresses.front().streets.size(), 2U);
    ASSERT_FALSE(qv::SaveJobFile(*job.database, second, {}, host).IsError());
    // Compared inside EXPECT_TRUE, so a difference fails the test without printing two binary
    // files.
    EXPECT_TRUE(Content(first) == Content(second));
}

TEST_F(JobFileTest, KeepsWhatObjectsAreMadeOf)
{
    const auto path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    const qv::OpenedJob job = Open(path);
    ASSERT_TRUE(job.complete);
    const CODESTC& parcelCode = *job.codeRegister->GetCodeByName("GESDZI");
    // The parcel was removed before saving, so it is looked for through the view that includes
    // removed objects, and active is expected to be false below.
    const auto parcels = job.database->WithRemoved().GetObjectsOfCode(parcelCode);
    ASSERT_EQ(parcels.size(), 1U);
    const MapObject& parcel = *job.database->GetLiveObject(parcels.front());
    EXPECT_EQ(parcel.ValueOf("_number"), "17/3");
    EXPECT_FALSE(parcel.active);
    EXPECT_EQ(job.database->GetVertexPoint(parcel.Parts().visible.front())->position.x, 5700000.12);
    ASSERT_EQ(parcel.Parts().descriptionPlacements.size(), 1U);
    EXPECT_EQ(parcel.Parts().descriptionPlacements.front().position.y, 6500010);
    EXPECT_FALSE(qv::IsSet(parcel.Parts().descriptionPlacements.front().angle));

    const auto points = job.database->GetObjectsOfCode(*job.codeRegister->GetCodeByName("GEPPGK"));
    const MapObject& point = *job.database->GetLiveObject(points.front());
    ASSERT_NE(point.Parts().ownPrimitives, nullptr);
    EXPECT_EQ(point.Parts().ownPrimitives->texts.front().text.View(), "Żółty dom"_pl);
    EXPECT_EQ(job.database->Drawing().Elements().size(), 2U);
}

TEST_F(JobFileTest, DamageNeverCountsAsSuccess)
{
    // The sound file is kept under another name, as each damaged variant is made afresh from its
    // bytes and not from the variant before.
    const auto path = folder / "job.pqf", damaged = folder / "damaged.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    const std::string whole = Content(path);
    PutSmallRegister({"PKTZAL", "GESDZI", "GEPPGK"});
    // The untouched file must open with the small register first. Otherwise each failure below
    // could come from a missing code instead of the damage.
    ASSERT_TRUE(Open(path).complete) << Open(path).error.GetMessageExt();
    // The header ends after byte 566, so a length of 566 is one byte too short for it. The others
    // stand for an empty file, a beginning only, a cut in the middle and the loss of the very last
    // byte.
    for (const std::size_t length :
         {std::size_t(0), std::size_t(5), std::size_t(566), whole.size() / 2, whole.size() - 1}) {
        ASSERT_FALSE(qv::WriteWholeFile(damaged, whole.substr(0, length)).IsError());
        const qv::OpenedJob job = Open(damaged);
        EXPECT_FALSE(job.complete) << length;
        EXPECT_TRUE(job.error.IsError()) << length;
    }
    std::uint32_t places[2]; // number and beginning of the objects
    // The pair starts at byte 525, so the beginning of the objects lies at 525 + 4 = 529. It is
    // copied out because 525 is no multiple of four and the bytes can't be read in place as
    // aligned numbers.
    std::memcpy(places, whole.data() + 525, sizeof places);
    // Twenty bytes into the table of objects not even the first record is whole. The header still
    // tells how many there should be, so found keeps that number while loaded stays 0.
    ASSERT_FALSE(qv::WriteWholeFile(damaged, whole.substr(0, places[1] + 20)).IsError());
    const qv::OpenedJob cut = Open(damaged);
    EXPECT_EQ(cut.report.found, places[0]);
    EXPECT_EQ(cut.report.loaded, 0U);
    // Whatever a single byte says, nothing may crash or take all memory.
    for (std::size_t i = 0; i < whole.size(); i += whole.size() / 40) {
        std::string changed = whole;
        // Inverts all eight bits, so 0x00 becomes 0xFF. The step is a fortieth of the size,
        // rounded down: a file of 4000 bytes is tried at 40 places, 100 bytes apart. It can't be
        // zero, as the header alone has more than 500 bytes.
        changed[i] = static_cast<char>(~changed[i]);
        ASSERT_FALSE(qv::WriteWholeFile(damaged, changed).IsError());
        const qv::OpenedJob job = Open(damaged);
        // A changed byte may do no harm, so either outcome is allowed. What may not happen is an
        // incomplete job without an error, or an error beside a complete one.
        EXPECT_EQ(job.complete, !job.error.IsError());
    }
}

// So long that several threads read it, each a part that begins where the one before ends.
TEST_F(JobFileTest, ALongJobIsReadAsFarAsItIsSound)
{
    constexpr std::size_t count = 30'000;
    std::vector<MapObject> stones(count, MapObject(*codes->GetCodeByName("GEPPGD")));
    for (std::size_t i = 0; i < count; ++i) {
        // Position and number both come from i, so a stone that is lost, doubled or out of its
        // order shows up in the loop below.
        stones[i].position = {5700000 + double(i), 6500000};
        Set(stones[i], "_number", std::to_string(i));
    }
    ASSERT_FALSE(database.Load(database.GetJob(), std::move(stones)).IsError());
    const auto path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    const std::string whole = Content(path);
    // Keeps the whole file, its first half and its first ninth.
    for (const std::size_t share : {1, 2, 9}) {
        ASSERT_FALSE(qv::WriteWholeFile(path, whole.substr(0, whole.size() / share)).IsError());
        const qv::OpenedJob job = Open(path);
        EXPECT_EQ(job.complete, share == 1);
        // The count stands in the header, which survives each of these cuts, so found is 30000
        // even when few stones could be loaded.
        EXPECT_EQ(job.report.found, count);
        // A ninth of the file should give about 30000 / 9 = 3333 stones. One hundredth of the
        // count, 300, is allowed as a difference, because the header takes up bytes too and the
        // cut seldom falls between two records.
        EXPECT_NEAR(static_cast<double>(job.report.loaded), static_cast<double>(count / share), count / 100.0);
        std::size_t next = 0;
        // What was loaded must be an unbroken run from stone 0 on. If one reading thread's part
        // were missing or misplaced, the numbers would jump here.
        job.database->ForEachObject(OBJSEL::Points, [&](const MapObject& stone) {
            EXPECT_EQ(stone.ValueOf("_number"), std::to_string(next));
            // The counter moves on only in this last check, after the number above has been
            // compared with the same value.
            EXPECT_EQ(stone.position.x, 5700000 + double(next++));
        });
        EXPECT_EQ(next, job.report.loaded);
    }
}

// The last 56 bytes of the header tell how many records each table has and where it begins.
TEST_F(JobFileTest, AWrongBitInTheHeaderHidesNothing)
{
    const auto path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    const std::string whole = Content(path);
    PutSmallRegister({"PKTZAL", "GESDZI", "GEPPGK"});
    ASSERT_TRUE(Open(path).complete) << Open(path).error.GetMessageExt();
    // Bytes 511 to 566, which are 567 - 511 = 56. With the version byte that makes 57 places and,
    // at three bits each, 171 openings, hence the small register.
    std::vector<std::size_t> bytes(567 - 511);
    std::iota(bytes.begin(), bytes.end(), 511);
    bytes.push_back(3); // the version
    for (const std::size_t byte : bytes)
        for (const int bit : {0, 3, 7}) {
            std::string changed = whole;
            // Flips one bit and leaves the other seven: bit 3 turns 0x05 into 0x0D. Each round
            // starts from the sound bytes, so only one bit is ever wrong.
            changed[byte] = static_cast<char>(changed[byte] ^ (1 << bit));
            ASSERT_FALSE(qv::WriteWholeFile(path, changed).IsError());
            const qv::OpenedJob job = Open(path);
            // Whoever was told of the damage must be able to save what is left.
            if (job.database) {
                // An opening that fails may give no database at all, which is why this is asked
                // only when there is one.
                EXPECT_FALSE(qv::SaveJobFile(*job.database, folder / "rest.pqf", {}, host).IsError())
                    << byte << ' ' << bit;
            }
            if (job.complete) { // the place of an empty table means nothing
                // A job that calls itself complete must hold everything the sound one had. It is
                // not enough that no error was reported, since a wrong count could hide a whole
                // table.
                EXPECT_EQ(job.database->WithRemoved().CountObjects(OBJSEL::All, true),
                          database.WithRemoved().CountObjects(OBJSEL::All, true));
                EXPECT_EQ(job.database->Drawing().Elements().size(), 2U) << byte << ' ' << bit;
                const auto parcels =
                    job.database->WithRemoved().GetObjectsOfCode(*job.codeRegister->GetCodeByName("GESDZI"));
                EXPECT_EQ(job.database->GetLiveObject(parcels.front())->ValueOf("_number"), "17/3") << byte;
            }
        }
}

// Given up later, it would leave them in the file for good, where nobody sees them.
TEST_F(JobFileTest, PointsOfAnUnfinishedEditStayOutUntilSomethingStandsOnThem)
{
    // Counts the corner points as well, before the drafts below are added.
    const std::size_t before = database.CountObjects(OBJSEL::Points, true);
    OBJHANDLE a, b, c;
    (void)database.CollectDraftPoints([&] {
        a = AddCorner(5700100, 6500000);
        b = AddCorner(5700100, 6500050);
        c = AddCorner(5700150, 6500000);
    });
    // Goes through the file and counts there, because the drafts are already in the database and
    // only the file can show whether they were left out.
    const auto saved = [&] {
        EXPECT_FALSE(qv::SaveJobFile(database, folder / "job.pqf", {}, host).IsError());
        const qv::OpenedJob job = Open(folder / "job.pqf");
        EXPECT_TRUE(job.complete) << job.error.GetMessageExt();
        return job.database->CountObjects(OBJSEL::Points, true);
    };
    EXPECT_EQ(saved(), before);
    database.AddObject(Shape("GESDZI", {a, b, c, a}));
    // The outline names its first corner twice, but a point is saved once, so the file gains three
    // points and not four.
    EXPECT_EQ(saved(), before + 3);
}

TEST_F(JobFileTest, SaysWhatItsWriterWantedToSayOfIt)
{
    // PrepareJobFile returns a function, and the second pair of parentheses calls it to do the
    // packing. The note comes from the callback given as the third argument.
    const auto packed = qv::PrepareJobFile(database, folder / "job.az$", [] { return std::string("whose it is"); })();
    ASSERT_FALSE(packed.IsError() || qv::WriteWholeFile(folder / "job.az$", packed.value).IsError());
    EXPECT_EQ(qv::ReadJobFileNote(folder / "job.az$"), "whose it is");
    EXPECT_TRUE(Open(folder / "job.az$").complete);
}

TEST_F(JobFileTest, ACopyHoldsOneStateHoweverTheJobIsEditedMeanwhile)
{
    constexpr int rows = 10'000;
    std::vector<OBJHANDLE> corners;
    // Thousands of corners make the packing long enough for the edits below to have a chance of
    // running beside it.
    for (int i = 0; i < rows; ++i)
        corners.push_back(AddCorner(5701000 + i, 6500000));
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "job.pqf", {}, host).IsError());
    const qv::OpenedJob job = Open(folder / "job.pqf"); // its records share their lists with their copies
    ASSERT_TRUE(job.complete);
    CGDatabase& edited = *job.database;
    // The same state packed at once and without any edits; the copy made in the other thread is
    // measured against it.
    const qv::FilePieces before = qv::PrepareJobFile(edited, folder / "job.pqf")().value;

    // The arguments of async are evaluated in this thread, so PrepareJobFile has taken its state
    // before the first edit. Only the function it returned runs in the other thread, and the
    // launch policy makes sure that it doesn't wait for get().
    auto packed = std::async(std::launch::async, qv::PrepareJobFile(edited, folder / "job.pqf"));
    JobData data = edited.GetJob();
    data.addresses.clear();
    edited.SetJob(std::move(data));
    for (const PRIMHANDLE element : edited.Drawing().Elements())
        edited.Drawing().Remove(element);
    // The layer goes only after its elements have been taken away above.
    EXPECT_TRUE(edited.Drawing().RemoveLayer("Zaznaczenie"));
    EXPECT_FALSE(job.codeRegister->SetMapScale(16, 1.8).IsError());
    // The handles are gathered first and the objects changed afterwards, so that nothing is moved
    // or erased while ForEachObject is still walking over them.
    std::vector<OBJHANDLE> objects;
    edited.WithRemoved().ForEachObject(
        OBJSEL::All, [&](const MapObject& object) { objects.push_back(object.handle); }, true);
    for (const OBJHANDLE object : objects)
        if (object.Kind() == ObjectKind::Point)
            EXPECT_FALSE(edited.MovePoint(object, {5700000, 6500000.0 + object.Index()}).IsError());
        else
            EXPECT_FALSE(edited.EraseObject(object).IsError());
    EXPECT_TRUE(packed.get().value == before);
    // Proves that the edits do change the file. Without this the equality above would also hold if
    // they had no effect on what is packed.
    EXPECT_FALSE(qv::PrepareJobFile(edited, folder / "job.pqf")().value == before);
}

TEST_F(JobFileTest, KeepsAnImportedDrawingInItsOrder)
{
    constexpr int count = 12'000; // packed by several threads
    // Whole division puts a thousand points on each layer: 999 goes to \"Warstwa 0\" and 1000 to
    // \"Warstwa 1\", twelve layers in all.
    const auto layerOf = [](int i) { return "Warstwa " + std::to_string(i / 1000); };
    for (int i = 0; i < count; ++i) {
        CPrimPoint point;
        point.layer = database.Drawing().FindOrAddLayer(layerOf(i));
        point.position = {5700000.0 + i, 6500000};
        database.Drawing().Add(point);
    }
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "job.pqf", {}, host).IsError());
    const qv::OpenedJob job = Open(folder / "job.pqf");
    ASSERT_TRUE(job.complete) << job.error.GetMessageExt();
    const JobDrawing& drawing = job.database->Drawing();
    EXPECT_EQ(drawing.Elements().size(), count + 2U);
    for (int i = 0; i < count; ++i) {
        // Elements are numbered by kind. The fixture drew a line and a text but no point, so the
        // points start at index 0 and i is the index of the i-th one.
        const auto* element = drawing.Find({PRIMHANDLE::Kind::Point, static_cast<std::uint32_t>(i)});
        ASSERT_TRUE(element) << i;
        const auto& point = std::get<CPrimPoint>(*element);
        ASSERT_EQ(point.position.x, 5700000.0 + i);
        ASSERT_EQ(point.layer->name, layerOf(i));
    }
}

TEST_F(JobFileTest, RefusesWhatTheFormatCannotHold)
{
    const auto path = folder / "job.pqf";
    // An older file under the same name, to show that a refused saving leaves it as it was.
    ASSERT_FALSE(qv::WriteWholeFile(path, "good").IsError());
    MapObject road(*codes->GetCodeByName("GESDZI"));
    const OBJHANDLE corner = AddCorner(5700000, 6500000);
    road.EditParts().visible.assign(40000, {corner.Index(), {}});
    // The database itself accepts the 40,000 corners; only the file format can't hold them, so the
    // refusal has to come from the saving.
    ASSERT_TRUE(database.AddObject(road));
    const CQvError error = qv::SaveJobFile(database, path, {}, host);
    EXPECT_TRUE(error.IsError());
    // The message must name the code, so that the user can find the object that stands in the way.
    EXPECT_NE(error.GetMessage().find("GESDZI"), std::string::npos);
    EXPECT_EQ(Content(path), "good");
}

TEST_F(JobFileTest, RefusesATextThatIsTooLong)
{
    JobData job = database.GetJob();
    // The line has 6 + 250 = 256 characters. The error has to quote all of it, unlike the notes in
    // the next test, which are dropped without one.
    job.optionLines = {"Skala=" + std::string(250, 'x')};
    database.SetJob(job);
    const CQvError error = qv::SaveJobFile(database, folder / "job.pqf", {}, host);
    EXPECT_NE(error.GetMessage().find(job.optionLines.front()), std::string::npos) << error.GetMessage();
}

// What was changed since the last package only saves questions: the job is saved without it, and they come.
TEST(JobTexts, LeaveOutNotesThatAreTooLong)
{
    const std::string longest(250, 'x');
    // One short note and one whose name has 250 characters. The long one is left out whole, with
    // its groups, and tooLong stays empty because such a note is no reason to refuse the job.
    const qv::PackedTexts packed =
        qv::PackJobTexts({.changedSince = {{"A", {"KRG", "_number"}}, {longest, {"KRG", "a long group"}}}});
    EXPECT_EQ(packed.tooLong, "");
    qv::ByteReader bytes(packed.bytes);
    // The reader is told how many texts to expect, so the count must match what was really packed
    // after the long note was dropped.
    EXPECT_EQ(qv::ReadJobTexts(bytes, packed.count).changedSince, (ChangedParts{{"A", {"KRG", "_number"}}}));
}

TEST_F(JobFileTest, OpensOnlyWhatItKnows)
{
    const auto path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    const std::string good = Content(path);
    constexpr std::size_t version = 3, length = 5, registerFormat = 7, ucs = 9;
    // Each row holds a place, the 16-bit value put there and the expected error, where 0 means
    // that the file opens. Versions 2 and 13 lie just outside the readable range, and a header of
    // 566 bytes is one too short.
    for (const auto& [at, value, code] : {std::tuple(version, 2, 304),
                                          {version, 13, 304},
                                          {length, 566, 304},
                                          {length, 600, 0}, // of a later version, with more in its header
                                          {registerFormat, 2003, 124},
                                          {ucs, 0x3939, 128}}) {
        std::string changed = good;
        const auto stored = static_cast<std::uint16_t>(value);
        // The places are odd numbers, so the value is copied byte by byte instead of being written
        // through a pointer to a 16-bit number.
        std::memcpy(changed.data() + at, &stored, sizeof stored);
        ASSERT_FALSE(qv::WriteWholeFile(path, changed).IsError());
        const qv::OpenedJob job = Open(path);
        EXPECT_EQ(job.complete, code == 0) << at << ' ' << value;
        EXPECT_EQ(job.error.GetCode(), code) << at << ' ' << value;
    }
}

// The state of an object is stored in three ways, and no two of them agree.
TEST_F(JobFileTest, EveryFormatHasItsOwnBitsForTheStateOfAnObject)
{
    constexpr struct
    {
        std::uint32_t flag;
        std::uint16_t inJobFile;
        // Zero means that the exchange file has no bit for this state, so it is lost there and
        // kept in the job file only.
        int inExchangeFile;
    } states[] = {{0x8, 0x100, 0x20},  {0x10, 0x10, 0},      {0x80, 0x1, 0x1},
                  {0x100, 0x2, 0x2},   {0x200, 0x4, 0x4},    {0x400, 0x20, 0x8},
                  {0x800, 0x40, 0x10}, {0x2000, 0x80, 0x80}, {0x4000, 0x400, 0x100}};
    constexpr std::size_t placeOfObjects = 529, flagsInHead = 12;
    // A database with a single object, so the first record in the table of objects is sure to be
    // the stone's.
    CGDatabase single(*codes);
    single.SetJob(database.GetJob());
    const OBJHANDLE stone = single.AddObject(MapObject(*codes->GetCodeByName("GEPPGD"), {5700000, 6500000}));
    for (const auto& [flag, inJobFile, inExchangeFile] : states) {
        SCOPED_TRACE(flag);
        const auto state = ObjectFlags::FromBits(flag);
        // The first argument is the mask of bits to replace. With all of them named, the state of
        // the round before is cleared and just one flag is set.
        single.SetObjectFlags(stone, ObjectFlags::FromBits(0xFFFF), state);
        for (const char* name : {"job.pqf", "job.pqv"}) {
            ASSERT_FALSE(qv::SaveJobFile(single, folder / name, {}, host).IsError());
            const qv::OpenedJob job = Open(folder / name);
            ASSERT_TRUE(job.complete) << job.error.GetMessageExt();
            const bool isKept = inExchangeFile != 0 || std::string_view(name) == "job.pqf";
            EXPECT_EQ(job.database->GetLiveObject(stone)->flags, isKept ? state : ObjectFlags()) << name;
        }
        const std::string file = Content(folder / "job.pqf");
        std::uint32_t objects = 0;
        std::uint16_t bits = 0;
        std::memcpy(&objects, file.data() + placeOfObjects, sizeof objects);
        std::memcpy(&bits, file.data() + objects + flagsInHead, sizeof bits);
        EXPECT_EQ(bits, inJobFile);
        // The search includes the line break before the record, so it can't match inside another
        // line; adding 1 then skips it and head starts with the letter A.
        const std::string text = Content(folder / "job.pqv"), head = text.substr(text.find("\nA,GEPPGD,") + 1);
        const std::string last = inExchangeFile ? std::to_string(inExchangeFile) : std::string();
        // The state is the last field and is left empty when there is none: 0x20 is written as
        // decimal, so the line ends in \",,,32\", and for 0 it ends in \",,,\".
        EXPECT_TRUE(head.substr(0, head.find('\r')).ends_with(",,," + last)) << head;
    }
}

TEST_F(JobFileTest, NoDamagedNumberStretchesTheMap)
{
    constexpr double nowhere = 1e25;
    MapObject note = *database.GetLiveObject(pointHandle);
    auto own = std::make_shared<CPrimObjContainer>();
    for (const double x : {std::numeric_limits<double>::infinity(), nowhere}) {
        CPrimObjPolyline& line = own->polylines.emplace_back();
        line.scaleName = database.Texts().Add(database.GetScaleName());
        // One end is sound and the other is not, so the extent must leave out the bad vertex
        // without being spoiled by it.
        line.vertices = {{{5700000, 6500000, 0}}, {{x, 6500000, 0}}};
    }
    note.EditParts().ownPrimitives = own;
    note.EditParts().descriptionPlacements = {
        {database.Texts().Add(database.GetScaleName()), {}, database.Texts().Add("0.0"), 0, 1, 1, {nowhere, 0}}};
    ASSERT_FALSE(database.CommitObjectChange(note).IsError());
    const auto path = folder / "job.pqf";
    // In the first round the bad numbers are only in the drawn parts of an object, and the job
    // still counts as complete. In the second an object itself stands there, and the opening has
    // to report that.
    for (const bool hasLostPoint : {false, true}) {
        if (hasLostPoint)
            database.AddObject(MapObject(*codes->GetCodeByName("GEPPGD"), {nowhere, 6500000}));
        ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
        const qv::OpenedJob job = Open(path);
        EXPECT_EQ(job.complete, !hasLostPoint);
        const CQvRect shown = qv::MapContent(*job.database, std::make_shared<NoWidth>()).GetWholeExtent();
        // The sound content spans about 100 in each direction, so 1000 leaves ample room, while a
        // single vertex at 1e25 would go far beyond it.
        EXPECT_LT(shown.maxX - shown.minX, 1000);
        EXPECT_LT(shown.maxY - shown.minY, 1000);
    }
}

TEST_F(JobFileTest, RefusesADrawingThatWouldBeLost)
{
    JobDrawing& drawing = database.Drawing();
    CPrimPolyline longest{{}, QvPoints3(40'000, CQvPoint3(1, 2))};
    longest.layer = drawing.FindOrAddLayer("Rysunek");
    drawing.Add(longest);
    EXPECT_TRUE(qv::SaveJobFile(database, folder / "long.pqf", {}, host).IsError());
    // Nothing stood under this name before, and a refused saving must not leave an empty or
    // half-written file there.
    EXPECT_FALSE(std::filesystem::exists(folder / "long.pqf"));
}

TEST_F(JobFileTest, StoppingAtAnyMomentLosesNothing)
{
    const auto path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    const std::string before = Content(path);
    AddCorner(5700001, 6500001);
    // Both start as cancelled so that each loop runs at least once.
    CQvError saving = CQvError::Cancelled(), opening = saving;
    // Lets the work go one report further each time, until it gets through without being stopped.
    // The file is compared before each new attempt, so each cancelled one is checked by the next.
    for (int reports = 0; saving.IsError(); ++reports) {
        EXPECT_EQ(Content(path), before);
        ImpatientHost user(reports);
        saving = qv::SaveJobFile(database, path, {}, user);
        // Being cancelled is the only error allowed here; any other ends the test.
        ASSERT_EQ(saving.IsError(), saving.IsCancelled()) << saving.GetMessageExt();
        // A success with no reports allowed would mean that progress was never reported, and then
        // nobody could stop the work.
        EXPECT_TRUE(saving.IsError() || reports > 0);
    }
    EXPECT_NE(Content(path), before);
    for (int reports = 0; opening.IsError(); ++reports) {
        ImpatientHost user(reports);
        const qv::OpenedJob job = qv::OpenJobFile(
            path, {}, [](const qv::CodeSetWish& wish) { return wish; }, user);
        opening = job.error;
        ASSERT_EQ(opening.IsError(), opening.IsCancelled()) << opening.GetMessageExt();
        EXPECT_EQ(job.complete, !opening.IsError());
        EXPECT_TRUE(opening.IsError() || reports > 0);
    }
}

TEST_F(JobFileTest, AFailedSavingNamesItsFileOnce)
{
    for (const char* name : {"job.pqf", "job.pqv", "job.stq", "points.txt"}) {
        // The folder \"gone\" is never made, so the file can't be opened for writing. Each
        // extension leads to another format, and all of them must give the same message.
        const auto path = folder / "gone" / name;
        const CQvError error = qv::SaveJobFile(database, path, {}, host);
        EXPECT_EQ(error.GetMessage(), "Błąd podczas zapisu do pliku '"_pl + qv::TextFromPath(path) +
                                          "'.\nBłąd otwarcia pliku do zapisu."_pl);
    }
}

TEST_F(JobFileTest, APartOfTheJobStandsOnItsOwn)
{
    const OBJHANDLE a = AddCorner(5700100, 6500000), b = AddCorner(5700150, 6500000), c = AddCorner(5700150, 6500040);
    const OBJHANDLE parcel = database.AddObject(Shape("GESDZI", {a, b, c, a}));
    MapObject deed(*codes->GetCodeByName("GOIDOK"));
    // The deed points to the parcel, so what is saved with it depends on whether related objects
    // are asked for.
    deed.EditParts().relations = {{codes->GetRelation("Dokumenty obiektów"_pl), parcel, false}};
    const OBJHANDLE deedHandle = database.AddObject(deed);
    const auto path = folder / "part.pqf";
    // The parcel alone brings its 3 corners and no relation. The deed alone brings no points, and
    // its relation is dropped because the parcel is not in the file. With related objects there
    // are 2 objects, and each holds 1 relation, the parcel too.
    for (const auto& [chosen, withRelated, count, relations] :
         {std::tuple(parcel, false, 1U, 0U), {deedHandle, false, 1U, 0U}, {deedHandle, true, 2U, 1U}}) {
        qv::SaveOptions options;
        // The span refers to the handle in the list of cases and does not own it; the list lives
        // until the loop ends.
        options.selection = std::span(&chosen, 1);
        options.withRelatedObjects = withRelated;
        ASSERT_FALSE(qv::SaveJobFile(database, path, options, host).IsError());
        const qv::OpenedJob job = Open(path);
        ASSERT_TRUE(job.complete) << job.error.GetMessageExt();
        EXPECT_EQ(job.database->CountObjects(OBJSEL::All), count);
        EXPECT_EQ(job.database->CountObjects(OBJSEL::Points, true), chosen == parcel || withRelated ? 3U : 0U);
        job.database->ForEachObject(OBJSEL::All, [&, wanted = relations](const MapObject& object) {
            EXPECT_EQ(object.Parts().relations.size(), object.IsVertexPoint() ? 0 : wanted);
        });
    }
}

// Most centres are in nobody's list; their jobs need no other centre, and no other may get their files.
TEST_F(JobFileTest, AJobKeepsTheNameOfACentreThatIsNotInstalled)
{
    constexpr const char* centre = "Powiat żabiogórski"_pl;
    // The centre is given by its name alone, with no number, and this name has to survive both
    // formats.
    auto loaded = CGCodeRegister::Load(codes->GetRegisterFile(), {.officeName = centre}, host);
    ASSERT_FALSE(loaded.value->SetMapScale(2, 1.8).IsError());
    CGDatabase job(*loaded.value);
    JobData data;
    data.ucs = *GetAllowedUcs("2000_24", 0);
    job.SetJob(data);
    job.AddVertexPoint({5700000, 8500000});
    for (const char* name : {"job.pqf", "job.pqv"}) {
        SCOPED_TRACE(name);
        ASSERT_FALSE(qv::SaveJobFile(job, folder / name, {}, host).IsError());
        const qv::OpenedJob opened = qv::OpenJobFile(
            folder / name, {},
            [](const qv::CodeSetWish&) -> std::optional<qv::CodeSetWish> {
                // The opener asks here when it can't tell which code set to use. The file names
                // the register and the centre, so a question is already a failure.
                ADD_FAILURE() << "nothing is unknown";
                return {};
            },
            host);
        ASSERT_TRUE(opened.complete) << opened.error.GetMessageExt();
        EXPECT_EQ(opened.codeRegister->GetOfficeName(), centre);
        // The number stays 0 beside the kept name, so the job is not tied to some other centre.
        EXPECT_EQ(opened.codeRegister->GetOffice(), 0);
        EXPECT_EQ(opened.database->GetJob().ucs.GetName(), "2000_24");
    }
}
