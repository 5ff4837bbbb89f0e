// A whole job of a centre that calls everything otherwise than the demonstration: its name is in no list, codes have
// names of digits that are the numbers of others, or long ones; one has a number that the program used once for its
// notes; classes stand from the worst to the best, with commas; and there is no field or file that it could do without.
#include "core/attributes/attributes.h"
#include "core/centre/centrepackage.h"
#include "core/editing/attributeform.h"
#include "core/editing/objectdivision.h"
#include "core/editing/objectedit.h"
#include "core/editing/vertexlists.h"
#include "core/exchange/jobfiles.h"
#include "core/fieldbook/storing.h"
#include "core/network/networkstoring.h"
#include "core/operationhost.h"
#include "core/register/offices.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/qvzip.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <map>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Must come through unchanged from the register, by way of the saved job, to the header of the
// package.
constexpr const char* centre = "Powiat żabiogórski"_pl;

// A KOD line starts with the number and then the name. The two area codes have them crossed: 101
// is named "201" and 201 is named "101", so a search that takes a name for a number finds the
// wrong one. The WART lines of BLP run from C to A, and their ranges are quoted because they hold
// commas.
constexpr const char* codeSet = R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=Grunty
GRUPA=Wierzcholki,W
POLE=_code,1,2,8,0,0,Kod
KOD=7,W1,Wierzcholek,64,0,,0,0,0,
KOD=8,W2,Wierzcholek linii,64,0,,0,0,0,
GRUPA=Kamienie,K,2
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_status,3,2,8,0,0,Stan
WART=1,jest
WART=0,nie ma
POLE=_number,5,1,0,0,0,Nr
POLE=_H,6,3,0,11,2,H,0,,-500,3000
POLE=BLP,7,2,0,0,0,Klasa
WART=C,"0,31 - 0,60"
WART=B,"0,11 - 0,30"
WART=A,"0,00 - 0,10"
POLE=_creation_date,60,7,8,0,0,Od
POLE=_modification_date,61,7,8,0,0,Zmiana
NAZWA=_number
KOD=9001,KAMIEN_GRANICZNY_STABILIZOWANY,Kamien,1,0,,0,0,0,
KOD=9002,DAWNY_KAMIEN_GRANICZNY,Dawny kamien,1,0,,0,0,0,
GRUPA=Powierzchnie,P
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_status,3,2,8,0,0,Stan
WART=1,jest
WART=0,nie ma
POLE=_number,5,1,0,0,0,Nr
POLE=ID_DZ,6,1,0,0,0,Identyfikator
POLE=WLASC,7,1,2,0,0,Wlasciciel,0,Wlasciciele
POLE=UDZIAL,8,1,0,0,0,Udzial,0,Wlasciciele
POLE=_creation_date,60,7,8,0,0,Od
POLE=_modification_date,61,7,8,0,0,Zmiana
POLE=_s.Jednostka_ewidencyjna.n,70,9,0,0,0,Jednostka,0,,,,16
POLE=_s.Obręb.n,71,9,0,0,0,Obreb,0,,,,16
NAZWA=_number
KOD=101,201,Dzialka,4,0,,0,0,2062,,7,9001
KOD=201,101,Dom,4,0,,0,0,2062,,7,9001
KATEGORIA=Teren
GRUPA=Linie,L
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_status,3,2,8,0,0,Stan
WART=1,jest
WART=0,nie ma
POLE=_H,6,3,0,11,2,H,0,,-500,3000
POLE=_creation_date,60,7,8,0,0,Od
POLE=_modification_date,61,7,8,0,0,Zmiana
KOD=301,WARSTWICA,Warstwica,2,0,,0,0,2062,,8
)"_pl;

// Each test starts from an empty job that was saved and opened again, not from the database made
// in memory, so the code set has already gone through a job file once.
class OtherCentre : public testing::Test
{
protected:
    OtherCentre()
    {
        // One set of symbols serves under both names, and Lines.def is left empty; the tests look
        // at the data and not at the drawing.
        const std::filesystem::path symbols = qv::DataFolder() / "System_cfg/Demo/Symbols.def";
        for (const char* file : {"Symbols.def", "Symbols500.def"})
            std::filesystem::copy_file(symbols, folder / file);
        // A constructor can't use ASSERT, which returns from the function, so failures here are
        // only noted and the set-up goes on.
        EXPECT_FALSE(qv::WriteWholeFile(folder / "Lines.def", "").IsError());
        // Must come before Load, which reads this very file.
        WriteCodes(codeSet);
        auto loaded = CGCodeRegister::Load(folder / "QvOrvex.ini", {.officeName = centre}, host);
        EXPECT_FALSE(loaded.IsError()) << loaded.error.GetMessageExt();
        EXPECT_FALSE(loaded.value->SetMapScale(2, 1.8).IsError());
        CGDatabase made(*loaded.value);
        JobData data;
        data.ucs = *GetAllowedUcs("2000_24", 0);
        data.mapScale = 2;
        data.jobIdentifier = "ZG.1.2027";
        made.SetJob(data);
        EXPECT_FALSE(qv::SaveJobFile(made, folder / "job.pqf", {}, host).IsError());
        job = Open("job.pqf");
        EXPECT_TRUE(job.complete) << job.error.GetMessageExt();
    }

    void WriteCodes(std::string_view text) const
    {
        EXPECT_FALSE(qv::WriteWholeFile(folder / "QvOrvex.ini", text).IsError());
    }

    // Accepts the code set just as the opener proposes it. The question itself is checked: for a
    // .pqf or .pqv file it must not be asked at all, as those formats name their centre.
    qv::OpenedJob Open(const std::filesystem::path& name)
    {
        return qv::OpenJobFile(
            folder / name, {},
            [&](const qv::CodeSetWish& wish) {
                EXPECT_EQ(name.extension(), ".stq") << "only this format names no centre";
                return std::optional(wish);
            },
            host);
    }

    CGDatabase& Map() { return *job.database; }
    // The result is used unchecked, so the handle must belong to an object that is still live; the
    // parcel's no longer does once it is divided.
    const MapObject& Get(OBJHANDLE handle) { return *Map().GetLiveObject(handle); }

    // A click takes the stone that lies there.
    OBJHANDLE PointAt(qv::ObjectEdit& edit, const CQvPoint2& place)
    {
        // Points that are mere vertices are passed over. The parcel's corners thus fall on the
        // stones 1 to 4, while the house, with no stone within 0.001, gets points of its own.
        for (const OBJHANDLE point : Map().FindPointsNear(place, 0.001))
            if (!Get(point).IsVertexPoint())
                return point;
        return edit.AddPoint(place, {.checkPosition = true});
    }

    // As the record window does it.
    OBJHANDLE Enter(const char* code, std::initializer_list<CQvPoint2> places,
                    const std::map<std::string, std::string>& values)
    {
        // The order is that of a user's entry: code, vertices, values, form, check, commit. As the
        // function returns a handle, ASSERT can't be used, so a failure is noted and the later
        // steps still run.
        qv::ObjectEdit edit(Map());
        edit.BeginNew(MapObject(*job.codeRegister->FindCode(code)));
        std::vector<VERTSTC> vertices;
        // The points are made before the vertices are changed, since a vertex refers to its point
        // by index.
        for (const CQvPoint2& place : places)
            vertices.push_back({PointAt(edit, place).Index(), {}});
        edit.Change(qv::EditedPart::Vertices, [&](MapObject& object) {
            object.EditParts().visible = vertices;
            object = qv::Normalized(Map(), std::move(object));
        });
        // The map hands out the fields sorted by name, not as the caller wrote them: for the
        // parcel ID_DZ comes first, then _number, then the two _s fields. No value may depend on
        // another that is set later.
        edit.Change(qv::EditedPart::Values, [&](MapObject& object) {
            for (const auto& [field, value] : values)
                EXPECT_EQ(SetAttrChecked(Map(), object, field, value), SetResult::Stored) << field;
        });
        qv::AttributeForm form(edit);
        form.Build(CAttributeConfigInterface(*job.codeRegister, folder / "none.ini"), true);
        EXPECT_FALSE(form.FindMissingRequired()) << "a parcel may have no owner yet";
        // Any finding fails the test, so the objects entered here must be flawless by the
        // program's own checks.
        for (const qv::EditFinding& finding : edit.Check())
            ADD_FAILURE() << code << ": " << finding.error.GetMessageExt();
        const auto stored = edit.Commit();
        EXPECT_FALSE(stored.IsError()) << stored.error.GetMessageExt();
        return stored.value;
    }

    // All that the surveyor sees of the job, without the order.
    static std::multiset<std::string> Describe(const CGDatabase& database)
    {
        // A multiset sorts the texts, so a format may store the objects in another order, but it
        // still counts equal ones, so a lost or doubled object shows.
        std::multiset<std::string> objects;
        // Removed objects are included, so a format that drops them or brings them back changes
        // the result. Vertex points are left out here, as their places are written with the
        // objects that use them.
        database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
            if (object.IsVertexPoint())
                return;
            std::string text = object.code->name + ":";
            for (const char* field : {"_number", "_H", "BLP", "ID_DZ", "WLASC", "_identifier"})
                text.append(object.ValueOf(field)) += '|';
            // Coordinates are compared in whole hundredths, which hides tiny differences from
            // writing them as text: 5700100 becomes 570010000. Even 8500100 becomes 850010000,
            // which fits a long of 32 bits.
            const auto add = [&](const MapObject& point) {
                text += point.code->name + " " + std::to_string(std::lround(point.position.x * 100)) + " " +
                        std::to_string(std::lround(point.position.y * 100)) + ",";
            };
            if (object.Kind() == ObjectKind::Point)
                add(object);
            // The order of the vertices within an object does count, unlike that of the objects.
            for (const VERTSTC& vertex : object.Parts().visible)
                add(*database.GetVertexPoint(vertex));
            objects.insert(text);
        });
        return objects;
    }

    // Declared first and so destroyed last: the folder is deleted only after the job in it is
    // gone.
    QTemporaryDir temporary;
    std::filesystem::path folder = qv::PathFromQt(temporary.path());
    qv::SilentHost host;
    qv::OpenedJob job;
};

} // namespace

TEST_F(OtherCentre, AJobGoesTheWholeWay)
{
    EXPECT_EQ(job.codeRegister->GetOfficeName(), centre);
    // From the field.
    const char* stone = "KAMIEN_GRANICZNY_STABILIZOWANY";
    qv::Observations records{
        {.kind = RegisterKind::Measured, .code = stone, .number = "1", .x = "5700000", .y = "8500000", .h = "101.5"},
        {.kind = RegisterKind::Measured, .code = stone, .number = "2", .x = "5700100", .y = "8500000"}};
    ASSERT_FALSE(qv::CheckMeasuredCodes(Map(), records).error.IsError());
    EXPECT_THAT(qv::StoreMeasuredPoints(Map(), records, {}).stored, SizeIs(2));
    // The last number picks the class by the ranges of BLP: 0.04 lies in 0,00 - 0,10 and gives A,
    // 0.2 gives B, and 7, beyond every range, gets the worst class, C.
    const std::vector<qv::PointToStore> adjusted = {{stone, "3", {5700100, 8500100}, 0.04},
                                                    {stone, "4", {5700000, 8500100}, 0.2},
                                                    {stone, "5", {5700300, 8500100}, 7}};
    EXPECT_THAT(qv::StorePoints(Map(), adjusted, {}).stored, SizeIs(3));
    std::string classes;
    for (const OBJHANDLE point : Map().GetObjectsOfCode(*job.codeRegister->GetCodeByName(stone)))
        classes.append(Get(point).ValueOf("BLP")) += ' ';
    // The two measured stones have no class and add only their spaces, hence the two at the start.
    EXPECT_EQ(classes, "  A B C ");

    // By hand.
    const OBJHANDLE house =
        Enter("101", {{5700010, 8500010}, {5700020, 8500010}, {5700020, 8500020}, {5700010, 8500010}},
              {{"_number", "12"}, {"ID_DZ", "146501_8.0001.48"}});
    // "101" was taken as a name; as a number it would have given Dzialka.
    EXPECT_EQ(Get(house).code->description, "Dom");
    const OBJHANDLE contour = Enter("WARSTWICA", {{5700000, 8500050}, {5700100, 8500060}}, {{"_H", "102.5"}});
    // The ring runs over the stones 1, 2, 3 and 4 and back to the first.
    const OBJHANDLE parcel = Enter(
        "201", {{5700000, 8500000}, {5700100, 8500000}, {5700100, 8500100}, {5700000, 8500100}, {5700000, 8500000}},
        {{"_number", "48"},
         {"_s.Jednostka_ewidencyjna.n", "146501_8"},
         {"_s.Obręb.n"_pl, "0001"},
         {"ID_DZ", "146501_8.0001.48"}});

    // The parcel is divided.
    qv::ObjectDivision division(Map(), parcel);
    // Both points lie in the middle of opposite sides, so the line cuts the square of 100 by 100
    // into two parts of 50 by 100.
    for (const CQvPoint2& point : {CQvPoint2{5700050, 8500000}, {5700050, 8500100}})
        ASSERT_FALSE(division.AddPoint(point).IsError());
    ASSERT_FALSE(division.Cut().IsError());
    // A separate edit makes the points where the line meets the boundary, with the parcel's code;
    // MakeParts asks for them by place.
    qv::ObjectEdit points(Map());
    const auto lists =
        division.MakeParts([&](const CQvPoint2& place) { return points.AddPoint(place, {}, Get(parcel).code); });
    std::vector<MapObject> parts;
    for (const std::vector<VERTSTC>& list : lists.value()) {
        parts.push_back(qv::MakeDividedPart(Map(), Get(parcel), list));
        EXPECT_EQ(parts.back().ValueOf("ID_DZ"), "") << "that of the whole parcel";
        // The size is taken after the part was added, so the numbers are 48/1 and 48/2.
        SetAttrValue(Map(), parts.back(), "_number", "48/" + std::to_string(parts.size()));
    }
    ASSERT_THAT(parts, SizeIs(2));
    const CQvError stored = qv::StoreDivision(Map(), parcel, true, parts);
    ASSERT_FALSE(stored.IsError()) << stored.GetMessageExt();
    // Ended only now, when the parts that refer to its points are stored.
    points.End();

    // Through every format.
    const std::multiset<std::string> before = Describe(Map());
    // Five stones, the house and the contour, then the old parcel with its two parts. The points
    // made for corners and for the cut are not counted.
    ASSERT_THAT(before, SizeIs(5 + 2 + 3)); // the divided parcel stays as a removed one
    // Each format is written from the job itself and not from the file before, so a loss is
    // reported under the format that caused it.
    for (const char* name : {"saved.pqf", "saved.pqv", "saved.stq"}) {
        SCOPED_TRACE(name);
        const CQvError saved = qv::SaveJobFile(Map(), folder / name, {}, host);
        ASSERT_FALSE(saved.IsError()) << saved.GetMessageExt();
        const qv::OpenedJob opened = Open(name);
        ASSERT_TRUE(opened.complete) << opened.error.GetMessageExt();
        EXPECT_EQ(Describe(*opened.database), before);
    }

    // To the centre.
    const auto changes = qv::CollectChangesForCentre(Map());
    ASSERT_FALSE(changes.IsError()) << changes.error.GetMessageExt();
    const auto archive =
        WriteCentrePackage(Map(), changes.value.objects, {folder, "Robota", CQvDateTime("2027-01-02 10:00:00")}, host);
    ASSERT_FALSE(archive.IsError()) << archive.error.GetMessageExt();
    CQvZip zip;
    ASSERT_FALSE(zip.Open(archive.value).IsError());
    std::string package;
    // The entry at index 0 is taken as the package's text.
    ASSERT_FALSE(qv::ReadWholeFile(zip.UnzipItemIntoFolder(0, folder).value, package).IsError());
    EXPECT_THAT(package, HasSubstr(std::string("PracaDlaODGiK=") + centre));
    // The parcel can't be looked up here, being removed; these two are live and must be sent with
    // their identifiers.
    for (const OBJHANDLE object : {house, contour})
        EXPECT_THAT(package, HasSubstr("C,_identifier=" + std::string(Get(object).ValueOf("_identifier"))));
    EXPECT_THAT(package, HasSubstr("C,_H=102.5"));
    // The commas on both sides make sure that the name of 30 letters is written whole.
    EXPECT_THAT(package, HasSubstr(std::string("A,") + stone + ","));
}

// Files that were written before hold 15 letters of a name.
TEST_F(OtherCentre, ACutNameIsReadWhereOnlyOneCodeBeginsSo)
{
    // Of the codes in the set only this one begins with the 15 letters that are left below.
    qv::Observations records{{.kind = RegisterKind::Measured,
                              .code = "DAWNY_KAMIEN_GRANICZNY",
                              .number = "1",
                              .x = "5700000",
                              .y = "8500000"}};
    ASSERT_THAT(qv::StoreMeasuredPoints(Map(), records, {}).stored, SizeIs(1));
    ASSERT_FALSE(qv::SaveJobFile(Map(), folder / "whole.stq", {}, host).IsError());
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(folder / "whole.stq", text).IsError());
    // 22 is the length of the whole name. If the file did not hold it, find would give npos and
    // replace would throw, so the test can't pass on an uncut file.
    text.replace(text.find("DAWNY_KAMIEN_GRANICZNY"), 22, "DAWNY_KAMIEN_GR");
    ASSERT_FALSE(qv::WriteWholeFile(folder / "cut.stq", text).IsError());
    const qv::OpenedJob opened = Open("cut.stq");
    // Asks only for a database, not for a complete job as the other test does.
    ASSERT_TRUE(opened.database) << opened.error.GetMessageExt();
    // The descriptions start with the code's name, so they agree only if the cut name led back to
    // the whole code.
    EXPECT_EQ(Describe(*opened.database), Describe(Map()));
}
