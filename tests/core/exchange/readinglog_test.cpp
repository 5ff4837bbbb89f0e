// Whatever a reader notes must reach the user, whether the reading went well or not.
#include "core/rasters/rasterpicture.h"
#include "jobfixture.h"
#include "qvcommon/files/qvzipbuffer.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/utf8.h"

#include <cstring>
#include <gmock/gmock.h>

namespace {

class LogReader : public qv::SilentHost
{
public:
    // Agrees as many times as reportsLeft says and then stops the work: with 1 the first report
    // passes and the second does not.
    bool Progress(double) override { return reportsLeft-- > 0; }
    void OfferLog(const std::filesystem::path& log) override
    {
        offered.push_back(log);
        EXPECT_FALSE(qv::ReadWholeFile(log, text).IsError());
        // Carriage returns go, so that the expected texts can end their lines with \n alone.
        std::erase(text, '\r');
        text = DecodeFromUTF8(text); // everyone can open it
    }

    int reportsLeft = 1'000'000;
    std::vector<std::filesystem::path> offered;
    std::string text;
};

class ReadingLogTest : public JobTest
{
protected:
    LogReader reader;
};

// A pattern for the first line of a log. MatchesRegex compares the whole text, so this line must
// be covered as well, though its date and time change with the run.
std::string Head()
{
    return "PLANORIS 7 Orvex[^\n]* 64bit wyd\\. 19\\.3\\.0     DATA: [0-9]+-[0-9]+-[0-9]+   GODZ: [0-9]+:[0-9]+\n";
}

} // namespace

TEST_F(ReadingLogTest, TellsEveryFaultOfAJobFile)
{
    const OBJHANDLE a = AddCorner(5700000, 6500000), b = AddCorner(5700050, 6500000), c = AddCorner(5700050, 6500040);
    const CGDatabase::Untracked ofCentre(database); // which sends them again
    for (const char* identifier : {"D1", "D2"}) {
        MapObject parcel = Shape("GESDZI", {a, b, c, a});
        Set(parcel, "_identifier", identifier);
        ASSERT_TRUE(database.AddObject(parcel));
    }
    MapObject stone(*codes->GetCodeByName("GEPPGD"), {5700001, 6500001});
    database.AddObject(stone);
    const auto path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    std::string file;
    ASSERT_FALSE(qv::ReadWholeFile(path, file).IsError());
    // At this offset the file holds the position of its first object, and the object begins with
    // its code. The test depends on that layout and has to follow when it changes.
    constexpr std::size_t offsetOfObjects = 529;
    constexpr std::uint32_t unknownCode = 99999;
    std::uint32_t firstObject = 0;
    // Copied byte by byte, since 529 is odd and a pointer to a 32-bit number must not point there.
    std::memcpy(&firstObject, file.data() + offsetOfObjects, sizeof firstObject);
    std::memcpy(file.data() + firstObject, &unknownCode, sizeof unknownCode);
    ASSERT_FALSE(qv::WriteWholeFile(path, file).IsError());

    const qv::OpenedJob job = qv::OpenJobFile(
        path, {}, [](const qv::CodeSetWish& wish) { return wish; }, reader);
    EXPECT_FALSE(job.complete);
    EXPECT_EQ(job.error.GetCode(), 120);
    EXPECT_THAT(reader.offered, testing::ElementsAre(folder / "job.log"));
    // One code was changed, but three objects are refused: the one with that code and both
    // parcels. With the one that was loaded they make the four of the last line.
    EXPECT_THAT(reader.text,
                testing::MatchesRegex(
                    Head() +
                    "Błąd \\(120\\): Błędny lub nieznany kod \\('99999'\\)! "
                    "Zestaw kodów: '[^']*QvOrvex\\.ini'\\. Odrzucone obiekty: 1\\.\n"
                    "Błąd \\(304\\): Uszkodzony obiekt\\. Obiekt 'GESDZI' \\(D1\\)\\. Odrzucone obiekty: 1\\.\n"
                    "Błąd \\(304\\): Uszkodzony obiekt\\. Obiekt 'GESDZI' \\(D2\\)\\. Odrzucone obiekty: 1\\.\n"
                    "Wczytano 1 z 4 obiektów\\.\n"_pl));
}

// It lies beside the job. What was made and removed again needs no other code.
TEST_F(ReadingLogTest, TellsWhatANewerCodeSetLacks)
{
    const auto add = [&](const char* code, double east, const char* field, const char* value) {
        MapObject stone(*codes->GetCodeByName(code), {5700001, east});
        Set(stone, field, value);
        return database.AddObject(stone);
    };
    add("GEPPGK", 6500001, "_number", "kept");
    // It has the same code as the stone that is kept, so the message can name just one of them for
    // the right reason.
    const OBJHANDLE removed = add("GEPPGK", 6500002, "_number", "removed");
    ASSERT_FALSE(database.RemoveObject(removed).IsError());
    add("GEPPGW", 6500003, "STB", "1");
    const auto path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    // The copy lies in the job's folder, where opening the job finds it ahead of the installed
    // set, and it can be altered without harm to other tests.
    std::filesystem::copy(qv::DataFolder() / "System_cfg/Demo", folder);
    std::string newer;
    ASSERT_FALSE(qv::ReadWholeFile(folder / "QvOrvex.ini", newer).IsError());
    // Both old texts have nine characters, like their replacements. If the register no longer
    // holds one of them, find() gives npos and replace() throws, so the test cannot pass by
    // mistake.
    newer.replace(newer.find("KOD=1101,"), 9, "KOD=1199,");
    newer.replace(newer.find("POLE=STB,"), 9, "POLE=NEW,");
    ASSERT_FALSE(qv::WriteWholeFile(folder / "QvOrvex.ini", newer).IsError());

    const qv::OpenedJob job = qv::OpenJobFile(
        path, {}, [](const qv::CodeSetWish& wish) { return wish; }, reader);
    EXPECT_THAT(job.error.GetMessage(), testing::HasSubstr("numer 'kept'"));
    EXPECT_THAT(job.error.GetMessage(), testing::Not(testing::HasSubstr("numer 'removed'")));
    EXPECT_THAT(job.error.GetExplanation(), testing::HasSubstr("'STB'"));
}

TEST_F(ReadingLogTest, IsOfferedAlsoWhenAnImportFails)
{
    const std::string text = "[OPCJE]\nWersjaFormatu=1.05\nSystem=PLANORIS V\nUkład=2000_18\n[OBIEKTY]\n"
                             "A,NIEMA1,1,P1,,\nB,,5700002,6500000,\n"
                             "A,GEPPGD,1,P,,,\nB,,5700000,6500000,\nE,D,Dokumenty obiektów\n"
                             "A,GOIDOK,5,D,,,\n; Crc32Sum=0\n"_pl;
    ASSERT_FALSE(qv::WriteWholeFile(folder / "import.stq", text).IsError());
    // The user stops it while the objects that came in are tied together, and then has patience.
    for (const auto& [reports, lastLine] : {std::pair(1, "Błąd importu (2). Nie wczytano żadnych obiektów.\n"_pl),
                                            {1000, "Wczytano 2 z 3 obiektów.\n"_pl}}) {
        // Both rounds import into the same database. The second can load its two objects as new
        // because the stopped one has left nothing behind.
        reader.reportsLeft = reports;
        const auto outcome = qv::ImportFile(database, folder / "import.stq", reader);
        // The outcome names its log in the failed round as well, so the value is read without
        // asking first whether there was an error.
        EXPECT_EQ(outcome.value.log, folder / "import.log");
        EXPECT_NE(reader.text.find("Błąd (120) obiektu w linii 6: "_pl), std::string::npos) << reader.text;
        EXPECT_TRUE(reader.text.ends_with(lastLine)) << reader.text;
    }
    EXPECT_EQ(reader.offered.size(), 2U);
}

TEST_F(ReadingLogTest, StaysAwayWhenAllIsWell)
{
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "job.pqf", {}, host).IsError());
    EXPECT_TRUE(qv::OpenJobFile(
                    folder / "job.pqf", {}, [](const qv::CodeSetWish& wish) { return wish; }, reader)
                    .complete);
    EXPECT_TRUE(reader.offered.empty());
    // An unoffered log is not enough: none may be left on the disk either.
    EXPECT_FALSE(std::filesystem::exists(folder / "job.log"));
}

TEST_F(ReadingLogTest, NamesARasterThatCannotBeUnpackedAndDropsIt)
{
    JobData job = database.GetJob();
    job.rasters.resize(2);
    // This text was not compressed, so unpacking it gives the -3 of ZLib, its error for damaged
    // data. The second picture is properly packed.
    job.rasters[0].picture = std::make_shared<qv::RasterPicture>("no picture", 100);
    CQvZipBuffer packed;
    ASSERT_FALSE(packed.Compress("picture").IsError());
    job.rasters[1].picture = std::make_shared<qv::RasterPicture>(packed.GetResultBuff(), 100);
    database.SetJob(job);
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "job.pqf", {}, host).IsError());
    const qv::OpenedJob opened = qv::OpenJobFile(
        folder / "job.pqf", {}, [](const qv::CodeSetWish& wish) { return wish; }, reader);
    ASSERT_TRUE(opened.complete);
    EXPECT_NE(reader.text.find("Błąd biblioteki ZLib (-3). Raster 1 z 2."_pl), std::string::npos) << reader.text;
    // The raster that cannot be unpacked costs just itself: the job still counts as complete, and
    // the second picture moves up to the first place.
    ASSERT_EQ(opened.database->GetJob().rasters.size(), 1u);
    EXPECT_EQ(opened.database->GetJob().rasters[0].picture->GetPacked(), packed.GetResultBuff());
}

TEST_F(ReadingLogTest, NamesSymbolsThatTheCodeSetLacks)
{
    const auto codeSet = folder / "Kody", file = folder / "points.stq";
    std::filesystem::copy(codes->GetRegisterFile().parent_path(), codeSet);
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(codeSet / "QvOrvex.ini", text).IsError());
    // The search goes on from the place just changed. It comes to an end because the new text does
    // not contain the old one.
    for (std::size_t at = 0; (at = text.find("'PKTGRD'", at)) != text.npos;)
        text.replace(at, 8, "'NIEMA'");
    ASSERT_FALSE(qv::WriteWholeFile(codeSet / "QvOrvex.ini", text).IsError());
    ASSERT_FALSE(qv::WriteWholeFile(file, "[OPCJE]\nWersjaFormatu=1.05\nSystem=PLANORIS V\nUkład=2000_18\n[OBIEKTY]\n"
                                          "A,GEPPGD,1,P,,,\nB,,5700000,6500000,\n; Crc32Sum=0\n"_pl)
                     .IsError());
    const qv::OpenedJob job = qv::OpenJobFile(
        file, {},
        [&](const qv::CodeSetWish&) {
            // The answer points to the altered copy of the set, whatever the program proposes.
            return qv::CodeSetWish{codeSet / "QvOrvex.ini", office};
        },
        reader);
    EXPECT_TRUE(job.complete) << job.error.GetMessageExt();
    EXPECT_NE(reader.text.find("Brak definicji symboli: NIEMA. Zastąpiono symbolem 'PUNKT'."_pl), reader.text.npos)
        << reader.text;
}
