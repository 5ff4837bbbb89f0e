// Batch files, written and read again, and those that other programs write.
#include "core/attributes/attributes.h"
#include "core/editing/vertexlists.h"
#include "jobfixture.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// Without the first line, which tells the time.
std::string Content(const std::filesystem::path& path)
{
    std::string content;
    EXPECT_FALSE(qv::ReadWholeFile(path, content).IsError()) << path;
    std::erase(content, '\r');
    return content.substr(content.find('\n') + 1);
}

class BatchTest : public JobTest
{
protected:
    OBJHANDLE Add(const char* code, const CQvPoint2& position,
                  std::initializer_list<std::pair<const char*, const char*>> values = {})
    {
        MapObject object(*codes->GetCodeByName(code), position);
        for (const auto& [field, value] : values)
            EXPECT_NE(SetAttrValue(database, object, field, value), SetResult::Refused) << field;
        return database.AddObject(object);
    }

    void FillJob()
    {
        const OBJHANDLE stone =
            Add("GEPPGD", {5700000.12, 6500000.34}, {{"_number", "12"}, {"_H", "101.5"}, {"BLP", "1"}});
        Add("BOTNAZ", {5700010, 6500010});
        Add("GOIDOK", {});
        MapObject parcel = Shape("GESDZI", {stone, AddCorner(5700050, 6500000), AddCorner(5700050, 6500040.5),
                                            AddCorner(5700020, 6500060), stone});
        parcel.EditParts().visible[1].flags = VertexFlag::ArcStart;
        static_cast<void>(SetAttrValue(database, parcel, "_number", "17/3"));
        static_cast<void>(SetAttrValue(database, parcel, "KRG.d", "Opis | z kreską\ni wierszem"_pl));
        static_cast<void>(SetAttrValue(database, parcel, "_identifier", "PL.1"));
        parcel_ = database.AddObject(qv::Normalized(database, parcel));
        JobData job = database.GetJob();
        job.cadastralPrecinct = "0012";
        database.SetJob(job);
    }

    std::filesystem::path Put(const std::string& text) const
    {
        const std::filesystem::path path = folder / "other.wsd";
        EXPECT_FALSE(qv::WriteWholeFile(path, text).IsError());
        return path;
    }
    std::string ImportError(const std::string& text)
    {
        return qv::ImportFile(database, Put(text), host).error.GetMessage();
    }

    OBJHANDLE parcel_;
};

const std::string parcelHeader = "#EGiB=_code.n|_identifier|_number|_modification_date\n"
                                 "#_PUNKTY=_code.n|_number|_X|_Y|_type\n#_SEPARATOR=|\n";

} // namespace

TEST_F(BatchTest, AFileComesBackAsItWas)
{
    FillJob();
    for (const char* name : {"a.wsd", "a.eks"}) {
        const std::filesystem::path path = folder / name;
        ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
        EXPECT_THAT(Content(path), HasSubstr("|17/3|"));

        CGDatabase empty(*codes);
        const auto [report, error] = qv::ImportFile(empty, path, host);
        ASSERT_FALSE(error.IsError()) << error.GetMessage();
        EXPECT_EQ(report.loaded, 4U);
        EXPECT_TRUE(report.log.empty()) << Content(report.log);
        const std::filesystem::path again = folder / ("b" + path.extension().string());
        ASSERT_FALSE(qv::SaveJobFile(empty, again, {}, host).IsError());
        EXPECT_EQ(Content(again), Content(path));

        const auto chooseCodeSet = [this](const qv::CodeSetWish&) {
            return qv::CodeSetWish{codes->GetRegisterFile(), office};
        };
        ImpatientHost patient(1000);
        const qv::OpenedJob job = qv::OpenJobFile(path, {}, chooseCodeSet, patient);
        ASSERT_TRUE(job.database) << job.error.GetMessage();
        EXPECT_EQ(patient.closing.GetMessage(), "Gotowe! (wczytano 4 z 4 obiektów)"_pl);
        EXPECT_TRUE(job.complete);
        EXPECT_EQ(job.database->GetJob().cadastralPrecinct, "0012");
        EXPECT_EQ(job.database->GetJob().ucs.GetName(), "2000_18");
    }
}

TEST_F(BatchTest, EachVertexTellsItsOutline)
{
    FillJob();
    const std::filesystem::path path = folder / "outlines.wsd";
    const auto letters = [&] {
        EXPECT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
        std::string found;
        for (const char letter : {'P', 'W', 'Z'})
            if (Content(path).find(std::string("|") + letter + "\n") != std::string::npos)
                found += letter;
        return found;
    };
    EXPECT_EQ(letters(), "Z");
    MapObject parcel = *database.GetLiveObject(parcel_);
    parcel.EditParts().primary = std::vector<VERTSTC>(parcel.Parts().visible.begin(), parcel.Parts().visible.end());
    ASSERT_FALSE(database.CommitObjectChange(parcel).IsError());
    EXPECT_EQ(letters(), "PW");
}

TEST_F(BatchTest, OnlyTheChosenObjectsAreWritten)
{
    FillJob();
    const std::filesystem::path path = folder / "part.wsd";
    const std::vector chosen = {parcel_};
    qv::SaveOptions options;
    options.selection = chosen;
    ASSERT_FALSE(qv::SaveJobFile(database, path, options, host).IsError());

    // The point that it stands on comes along in its own lines.
    CGDatabase empty(*codes);
    const auto [report, error] = qv::ImportFile(empty, path, host);
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    EXPECT_EQ(report.found, 2U);
    EXPECT_EQ(report.loaded, 2U);
    EXPECT_EQ(empty.CountObjects(OBJSEL::Areas), 1U);
    EXPECT_EQ(empty.CountObjects(OBJSEL::Points), 1U);
    EXPECT_EQ(empty.FindByNumber(*codes->GetCodeByName("GEPPGD"), "12").size(), 1U);
}

TEST_F(BatchTest, ANewerObjectTakesThePlaceOfTheStoredOne)
{
    FillJob();
    const auto read = [&](const char* number, const char* date) {
        const std::string line = std::string("GESDZI|PL.1|") + number + "|" + date + "\n";
        EXPECT_EQ(ImportError(parcelHeader + line + "|" +
                              "|5700000.12|6500000.34|Z\n||5700050|6500000|Z\n"
                              "||5700050|6500040.5|Z\n||5700000.12|6500000.34|Z\n#_KONIEC\n"),
                  "");
        return std::string(database.GetLiveObject(parcel_)->ValueOf("_number"));
    };
    EXPECT_EQ(read("18", "2001-01-01 00:00:00"), "17/3");
    EXPECT_EQ(read("18", "2999-01-01 00:00:00"), "18");
    EXPECT_EQ(database.CountObjects(OBJSEL::Areas), 1U);
}

TEST_F(BatchTest, WhatAFormatHasNoRoomForStaysWithTheStoredObject)
{
    FillJob();
    for (const char* name : {"newer.wsd", "newer.stq"}) {
        const CGDatabase::Transaction takenBack(database);
        const std::filesystem::path path = folder / name;
        MapObject parcel = *database.GetLiveObject(parcel_);
        Set(parcel, "_number", "18");
        for (const std::uint32_t occurrence : {0U, 1U})
            SetEntry(parcel.EditParts().attributes, *codes->GetCodeFieldDef("NKW", parcel.code),
                     database.Texts().Add("WZ1W/0001234" + std::to_string(occurrence) + "/6"), occurrence);
        ASSERT_FALSE(database.CommitObjectChange(parcel).IsError());
        ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());

        parcel = *database.GetLiveObject(parcel_);
        Set(parcel, "_number", "17");
        Set(parcel, "_modification_date", "2001-01-01 00:00:00");
        parcel.EditParts().descriptionPlacements = {
            {.scaleName = database.Texts().Add("NMW1000"), .key = database.Texts().Add("_number"), .position = {1, 2}}};
        parcel.EditParts().symbolPlacements = {{.scaleName = database.Texts().Add("NMW1000"), .key = 1}};
        ASSERT_FALSE(database.CommitObjectChange(parcel, ChangeDate::AsGiven).IsError());
        ASSERT_FALSE(qv::ImportFile(database, path, host).IsError());
        const MapObject& now = *database.GetLiveObject(parcel_);
        EXPECT_EQ(now.ValueOf("_number"), "18") << name;
        EXPECT_EQ(ObjGetAttrValue(now, "NKW", 1), "WZ1W/00012341/6") << name;
        EXPECT_EQ(now.Parts().descriptionPlacements.size(), 1U) << name;
        EXPECT_EQ(now.Parts().symbolPlacements.size(), 1U) << name;
    }
}

// A row of graves, say: the file has no room for the places of their numbers.
TEST_F(BatchTest, LabelsFollowAnOutlineThatMovedAsAWhole)
{
    FillJob();
    const CQvPoint2 place(5700030, 6500020);
    MapObject parcel = *database.GetLiveObject(parcel_);
    parcel.EditParts().descriptionPlacements = {
        {.scaleName = database.Texts().Add("NMW1000"), .key = database.Texts().Add("_number"), .position = place}};
    ASSERT_FALSE(database.CommitObjectChange(parcel).IsError());
    const auto read = [&](const char* number, const std::vector<CQvPoint2>& corners) {
        std::string text = parcelHeader + "GESDZI|PL.1|" + number + "|2999-01-01 00:00:0" + number + "\n";
        for (const CQvPoint2& corner : corners)
            text += qv::Format("_PKT||%.15lg|%.15lg|Z\n", corner.x, corner.y);
        EXPECT_EQ(ImportError(text + "#_KONIEC\n"), "");
        const MapObject& now = *database.GetLiveObject(parcel_);
        EXPECT_EQ(now.ValueOf("_number"), number);
        return std::pair(now.Parts().visible.size(), now.Parts().descriptionPlacements[0].position);
    };
    // Without lines for its points, the file tells of values alone.
    EXPECT_EQ(read("1", {}), std::pair(parcel.Parts().visible.size(), place));
    std::vector<CQvPoint2> corners{{5700000, 6500000}, {5700050, 6500000}, {5700050, 6500040}, {5700000, 6500000}};
    EXPECT_EQ(read("2", corners), std::pair(corners.size(), place));
    for (CQvPoint2& corner : corners)
        corner.x += 200;
    const CQvPoint2 moved(place.x + 200, place.y);
    EXPECT_EQ(read("3", corners), std::pair(corners.size(), moved));
    corners.insert(corners.begin() + 1, {5700210, 6500000});
    EXPECT_EQ(read("4", corners), std::pair(corners.size(), moved));
}

TEST_F(BatchTest, LabelsFollowAnOutlineWhosePointsTheFileMoves)
{
    const auto addStone = [this](const CQvPoint2& position, const char* name) {
        return Add("GEPPGD", position, {{"_identifier", name}, {"_number", name}});
    };
    MapObject parcel = Shape("GESDZI", {addStone({5700000, 6500000}, "S1"), addStone({5700050, 6500000}, "S2"),
                                        addStone({5700050, 6500040}, "S3")});
    parcel.EditParts().visible.push_back(parcel.Parts().visible[0]);
    Set(parcel, "_identifier", "PL.1");
    parcel.EditParts().descriptionPlacements = {{.scaleName = database.Texts().Add("NMW1000"),
                                                 .key = database.Texts().Add("_number"),
                                                 .position = {5700030, 6500020}}};
    const OBJHANDLE handle = database.AddObject(parcel);
    const std::filesystem::path path = folder / "moved.stq";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());
    std::string text = Content(path);
    const auto replace = [&text](std::string_view from, std::string_view to) {
        for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
            text.replace(at, from.size(), to);
    };
    replace(",57000", ",57002");
    replace("_modification_date=20", "_modification_date=29");
    ASSERT_FALSE(qv::WriteWholeFile(path, text).IsError());
    ASSERT_FALSE(qv::ImportFile(database, path, host).IsError());
    EXPECT_EQ(database.FindByIdentifier("S2")->position, (CQvPoint2{5700250, 6500000}));
    EXPECT_EQ(database.GetLiveObject(handle)->Parts().descriptionPlacements[0].position, (CQvPoint2{5700230, 6500020}));
}

TEST_F(BatchTest, PointsAreFoundByPlaceOrByNumber)
{
    FillJob();
    const std::size_t before = database.CountObjects(OBJSEL::Points, true);
    ASSERT_EQ(ImportError(parcelHeader + "GESDZI|PL.2|19|\nGEPPGD|12|||Z\nPKTZAL||5700050.0000005|6500000|Z\n"
                                         "_PKT||5700090|6500090|Z\nGEPPGD|12|||Z\n#_KONIEC\n"),
              "");
    EXPECT_EQ(database.CountObjects(OBJSEL::Points, true), before + 1);
    EXPECT_EQ(database.CountObjects(OBJSEL::Areas), 2U);
}

// Every village has its own point 302.
TEST_F(BatchTest, ANumberMeansThePointOfTheFileElseTheOnlyOne)
{
    for (const double north : {5700000, 5706000})
        Add("GEPPGD", {north, 6500000}, {{"_number", "302"}});
    const std::string corners = "_PKT||5700350|6500050|Z\n_PKT||5700300|6500050|Z\n";
    const std::string placed = "GEPPGD|302|5700300|6500000|Z\n", byNumber = "GEPPGD|302|||Z\n";
    const auto parcel = [&](const std::string& number, const std::string& start) {
        return "GESDZI|PL.2" + number + "|" + number + "|\n" + start + corners + start;
    };
    const auto read = [&](const std::string& text) {
        const auto [report, error] = qv::ImportFile(database, Put(text + "#_KONIEC\n"), host);
        EXPECT_FALSE(error.IsError()) << error.GetMessage();
        return report.refusals.empty() ? std::string() : report.refusals[0].first;
    };
    const auto northOfParcel = [&](const char* number) {
        const std::vector<OBJHANDLE> found = database.FindByNumber(*codes->GetCodeByName("GESDZI"), number);
        return found.size() == 1 ? database.GetExtent(*database.GetObjectByHandle(found[0])).minX : 0;
    };
    EXPECT_THAT(read(parcelHeader + parcel("1", byNumber)), HasSubstr("'302' leżą w różnych miejscach"_pl));
    EXPECT_EQ(northOfParcel("1"), 0);
    // The coordinates stand in another line, maybe further down.
    EXPECT_EQ(read(parcelHeader + parcel("2", byNumber) + parcel("3", placed)), "");
    EXPECT_EQ(northOfParcel("2"), 5700300);
    EXPECT_EQ(northOfParcel("3"), 5700300);
    // The point is an object of the file; it may even be in the job already.
    const std::string point = "#EGiB=_code.n|_identifier|_number|_X|_Y\n#_SEPARATOR=|\n"
                              "GEPPGD|PL.P|302|5700310|6500000\n#_KONIEC\n";
    for (const char* number : {"4", "5"}) {
        EXPECT_EQ(read(point + parcelHeader + parcel(number, byNumber)), "");
        EXPECT_EQ(northOfParcel(number), 5700300);
    }
}

// Each village has its point 50, one was moved since the file was written, and a removed one lies below another.
TEST_F(BatchTest, AParcelOfAColleagueStandsOnThePointsThatTheJobHas)
{
    const auto add = [&](double x, bool isThere) {
        MapObject point(*codes->GetCodeByName("GEPPGD"), {x, 6500000});
        Set(point, "_number", "50");
        point.active = isThere;
        return database.AddObject(std::move(point));
    };
    add(5700020, false);
    const OBJHANDLE moved = add(5700010, true), other = add(5700020, true), corner = AddCorner(5700010, 6500010);
    const OBJHANDLE parcel = database.AddObject(Shape("GESDZI", {moved, other, corner, moved}));
    const std::string name(database.GetLiveObject(parcel)->ValueOf("_identifier"));
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.wsd", {}, host).IsError());
    ASSERT_FALSE(database.EraseObject(parcel).IsError());
    ASSERT_FALSE(database.MovePoint(moved, {5700010.05, 6500000}).IsError());
    ImpatientHost bringsItBack(1000);
    ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.wsd", bringsItBack).IsError());
    EXPECT_EQ(database.WithRemoved().GetObjectsOfCode(*codes->GetCodeByName("GEPPGD")).size(), 3U);
    const MapObject* received = database.FindByIdentifier(name);
    ASSERT_TRUE(received);
    EXPECT_EQ(received->Parts().visible[0].point, moved.Index());
    EXPECT_EQ(received->Parts().visible[1].point, other.Index());
}

TEST_F(BatchTest, APointOfAnotherHeightIsAnotherPoint)
{
    FillJob();
    const CODESTC& stones = *codes->GetCodeByName("GEPPGD");
    const auto read = [&](const std::string& number, const std::string& height) {
        const std::string corner = "GEPPGD|" + number + "|5700000.12|6500000.34|" + height + "|Z\n";
        EXPECT_EQ(ImportError("#EGiB=_code.n|_identifier|_number\n#_PUNKTY=_code.n|_number|_X|_Y|_H|_type\n"
                              "#_SEPARATOR=|\nGESDZI|PL." +
                              number + "|" + number + "\n" + corner +
                              "_PKT||5700090|6500090||Z\n_PKT||5700090|6500000||Z\n" + corner + "#_KONIEC\n"),
                  "");
        return database.GetObjectsOfCode(stones).size();
    };
    EXPECT_EQ(read("21", "101.5"), 1U);
    EXPECT_EQ(read("22", "95"), 2U);
}

TEST_F(BatchTest, RemovedObjectsStayRemoved)
{
    EXPECT_EQ(ImportError("#EGiB=_code.n|_number|_X|_Y|_status\n#_SEPARATOR=|\nGEPPGD|1|5700001|6500001|0\n"
                          "GEPPGD|2|5700002|6500002|1\n#_KONIEC\n"),
              "");
    std::vector<bool> active;
    for (const OBJHANDLE handle : database.WithRemoved().GetObjectsOfCode(*codes->GetCodeByName("GEPPGD")))
        active.push_back(database.GetObjectByHandle(handle)->active);
    EXPECT_THAT(active, testing::ElementsAre(false, true));
}

TEST_F(BatchTest, WhatOtherProgramsWriteDifferentlyIsUnderstood)
{
    const std::string text = "#EGiB=_code.n;_number;_X;_Y;_H\nGEPPGD;Łąka;5700001,25;6500002,50;99,5\n";
    const qv::Result<qv::ReadingReport> report = qv::ImportFile(database, Put(text), host); // UTF-8
    ASSERT_FALSE(report.IsError()) << report.error.GetMessage();
    EXPECT_EQ(report.value.loaded, 1U);
    const std::vector<OBJHANDLE> found = database.FindByNumber(*codes->GetCodeByName("GEPPGD"), "Łąka"_pl);
    ASSERT_EQ(found.size(), 1U);
    EXPECT_EQ(database.GetLiveObject(found[0])->position, (CQvPoint2{5700001.25, 6500002.5}));
    EXPECT_EQ(database.GetLiveObject(found[0])->ValueOf("_H"), "99.5");
}

TEST_F(BatchTest, AFileNeedsNoEndButWholeLines)
{
    const std::string parcel = parcelHeader + "GESDZI|PL.7|7|\n_PKT||5700090|6500000|Z\n_PKT||5700090|6500090|Z\n"
                                              "_PKT||5700050|6500090|Z\n_PKT||5700090|6500000|Z";
    for (const char* end : {"", "\n"}) {
        const auto report = qv::ImportFile(database, Put(parcel + end), host);
        ASSERT_FALSE(report.IsError()) << report.error.GetMessage();
        EXPECT_EQ(report.value.fileFault, "");
        EXPECT_EQ(database.CountObjects(OBJSEL::Areas), *end ? 1U : 0U);
    }
}

TEST_F(BatchTest, WhatTheJobHasAlreadyIsOnlyCounted)
{
    const std::string file = "#EGiB=_code.n|_number|_X|_Y\n#_SEPARATOR=|\nGEPPGD|1|5700001|6500001\n"
                             "GEPPGD|2|5700002|6500002\nGEPPGD|3|5700003|6500003\n#_KONIEC\n" +
                             parcelHeader + "GESDZI||7|\n_PKT||5700090|6500000|Z\n_PKT||5700090|6500090|Z\n" +
                             "_PKT||5700050|6500090|Z\n_PKT||5700090|6500000|Z\n#_KONIEC\n";
    for (const std::size_t before : {0U, 4U}) {
        ImpatientHost patient(1000);
        const auto [report, error] = qv::ImportFile(database, Put(file), patient);
        ASSERT_FALSE(error.IsError()) << error.GetMessage();
        EXPECT_EQ(report.found, 4U);
        EXPECT_EQ(report.alreadyThere, before);
        EXPECT_EQ(report.CountRefused(), 0U);
        EXPECT_EQ(patient.closing.GetMessage(), "");
    }
}

TEST_F(BatchTest, WhatHeMayNotChangeIsLeftOutAlone)
{
    FillJob();
    const std::string file = parcelHeader + "GESDZI|PL.1|18|2999-01-01 00:00:00\n#_KONIEC\n"
                                            "#EGiB=_code.n|_number|_X|_Y\nGEPPGD|1|5700001|6500001\n#_KONIEC\n";
    CodeRights& rights = codes->GetSettings(codes->GetCodeByName("GESDZI"))->rights;
    for (const bool mayChange : {false, true}) {
        rights.Set(CodeRight::Edit, mayChange);
        const auto [report, error] = qv::ImportFile(database, Put(file), host);
        ASSERT_FALSE(error.IsError()) << error.GetMessage();
        EXPECT_EQ(report.CountRefused(), mayChange ? 0U : 1U);
        EXPECT_EQ(report.loaded, 1U);
        EXPECT_EQ(database.GetLiveObject(parcel_)->ValueOf("_number"), mayChange ? "18" : "17/3");
    }
}

TEST_F(BatchTest, AFaultyFileLeavesTheJobAsItWas)
{
    FillJob();
    const std::size_t before = database.CountObjects(OBJSEL::All, true);
    const std::string good = parcelHeader + "GESDZI|PL.3|19|\n_PKT||1|1|Z\n_PKT||1|2|Z\n_PKT||2|2|Z\n";
    for (const auto& [text, message] : {
             std::pair{good + "NICOSC|1\n", "Błąd w linii 8:\nBłędny lub nieznany kod ('NICOSC')!"_pl},
             {good + "#_PUNKTY\nGESBUD|5\n", "Nieoczekiwany kod ('GESBUD')!"_pl},
             {"#_SEPARATOR=:\n", "Błędny separator! ('#_SEPARATOR=:')"_pl},
             {"#EGiB=_number|_code\n", "Kod nie jest pierwszym polem! ('_number')"_pl},
             {"#_SKALA=500\nGESDZI|1\n", "Brak nagłówka obiektu!"_pl},
             {"#Nic=_code|a\n", "Błędna lub nieznana nazwa grupy! ('#Nic')"_pl},
             {"#_UKŁAD=2000_21\n"_pl, "Błędny lub nieobsługiwany układ współrzędnych."_pl},
             {"#EGiB=_code.n|_number|_X|_Y\n#_SEPARATOR=|\nGEPPGD|1|5700001|6500001\nGEPPGD|2||\n"
              "GEPPGD|3|5700003|6500003\n#_KONIEC\n",
              "Błąd w linii 4:\nBrak współrzędnych w nagłówku obiektu!"_pl},
         })
        EXPECT_THAT(ImportError(text), HasSubstr(message));
    EXPECT_EQ(database.CountObjects(OBJSEL::All, true), before);
    EXPECT_EQ(database.GetJob().ucs.GetName(), "2000_18");
}
