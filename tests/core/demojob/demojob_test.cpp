// The demonstration job is the first thing that a new user opens: it must open by itself and be free of faults.
#include "core/attributes/attributes.h"
#include "core/checks/objectanalysis.h"
#include "core/database/geometry.h"
#include "core/editing/attributeform.h"
#include "core/editing/carriedchanges.h"
#include "core/editing/dividedrelations.h"
#include "core/editing/objectdivision.h"
#include "core/editing/objectparts.h"
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "qvcommon/clip/polydef.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>
#include <map>
#include <set>

namespace {

// Opens the job anew for each test, so the changes of one test do not reach the next. The
// constructor cannot stop a test, which is why the tests begin by asserting that the job is
// complete.
class DemoJobTest : public testing::Test
{
protected:
    // Nobody is there to choose a code set.
    DemoJobTest() : job(qv::OpenJobFile(qv::DataFolder() / "Roboty/Demo.pqf", {}, nullptr, host)) {}

    // The host must stay above the job: members are built in this order, and opening the job
    // already uses the host.
    qv::SilentHost host;
    qv::OpenedJob job;
};

TEST_F(DemoJobTest, OpensWithoutAQuestionForItsCentre)
{
    // A job that did not open ends the test here, before its register and database are used.
    ASSERT_TRUE(job.complete) << job.error.GetMessage();
    EXPECT_EQ(job.codeRegister->GetOffice(), 4);
    EXPECT_EQ(job.database->CountChangedObjects(), 0u);
}

TEST_F(DemoJobTest, AnalysisFindsNothing)
{
    ASSERT_TRUE(job.complete);
    job.database->ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        // Free points are added to the usual parts of the definition check, so a point that
        // nothing uses would count as a finding too.
        const CQvError finding =
            CheckObjectDefinition(*job.database, object, ObjectDefinition | AnalysisPart::FreePoints).error;
        EXPECT_EQ(finding.GetMessage(), "") << object.ValueOf("_number");
    });
}

TEST_F(DemoJobTest, AreasAreSoundAndParcelsLeaveNoGap)
{
    ASSERT_TRUE(job.complete);
    std::map<std::string, double> areas;
    job.database->ForEachObject(OBJSEL::Areas, [&](const MapObject& area) {
        const QvPoints3 outline = VerticesToPolyline(*job.database, area.TopologyVertices(), ObjectKind::Area, 0.1);
        EXPECT_EQ(GMCheckPolyDef(outline).fault, GMPolyFault::None) << area.code->name << area.ValueOf("_number");
        // The sign of a polygon's area depends on the direction of its outline, so the absolute
        // value is summed.
        areas[area.code->name] += std::abs(GMPolyArea(outline));
    });
    constexpr double squareMetre = 1;
    // Parcels and GESKLU must each add up to the area of GESOBR. A gap would make a sum too small
    // and an overlap too large.
    EXPECT_NEAR(areas["GESDZI"], areas["GESOBR"], squareMetre);
    EXPECT_NEAR(areas["GESKLU"], areas["GESOBR"], squareMetre);
}

TEST_F(DemoJobTest, LinesAndAreasStandOnTheRightPoints)
{
    ASSERT_TRUE(job.complete);
    const CGDatabase& database = *job.database;
    database.ForEachObject(OBJSEL::LinesAndAreas, [&](const MapObject& object) {
        for (const VERTSTC& vertex : object.TopologyVertices()) {
            const CODESTC& code = *database.GetVertexPoint(vertex)->code;
            // The code of the point must be listed among the vertex codes of the object, and
            // listed once: a missing code gives 0 and a doubled one 2.
            EXPECT_EQ(std::ranges::count(object.code->vertexCodes, code.number), 1) << object.code->name << code.name;
        }
    });
    database.ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
        const std::string_view name = point.code->name;
        // Points of these two families must carry some object. Other points may stand alone.
        if (name.starts_with("GEPPG") || name.starts_with("GUP")) {
            EXPECT_FALSE(database.FindObjectsOnPoint(point.handle).empty()) << name << point.ValueOf("_number");
        }
    });
}

TEST_F(DemoJobTest, PartsOfAParcelHaveNothingThatBelongsToTheWhole)
{
    ASSERT_TRUE(job.complete);
    CGDatabase& database = *job.database;
    const CODESTC& parcels = *job.codeRegister->GetCodeByName("GESDZI");
    const MapObject whole = *database.GetLiveObject(database.GetObjectsOfCode(parcels).front());
    // If the whole had no identifier, the empty one of the part would prove nothing.
    ASSERT_NE(whole.ValueOf("IDD"), "");
    // The part gets the full outline of the parcel, so what differs between the two comes from
    // making a part and not from its shape.
    const MapObject part = qv::MakeDividedPart(database, whole, whole.Parts().visible);
    EXPECT_EQ(part.ValueOf("IDD"), "");
    EXPECT_EQ(part.ValueOf("POW"), "");
    EXPECT_EQ(part.ValueOf("NKW"), whole.ValueOf("NKW"));
}

TEST_F(DemoJobTest, NoTwoParcelsHaveOneIdentifierAfterADivision)
{
    ASSERT_TRUE(job.complete);
    CGDatabase& database = *job.database;
    const CODESTC& parcels = *job.codeRegister->GetCodeByName("GESDZI");
    // The handles are copied because storing the division adds parcels to the list behind this
    // span. The old count later tells where the new ones begin.
    const std::vector<OBJHANDLE> before(database.GetObjectsOfCode(parcels).begin(),
                                        database.GetObjectsOfCode(parcels).end());
    // One goes by the identifier that a part would get: its number was changed since.
    MapObject renumbered = *database.GetLiveObject(before[1]);
    SetAttrValue(database, renumbered, "_number", "900");
    SetAttrValue(database, renumbered, "IDD", "029902_2.0001.901/3");
    ASSERT_FALSE(database.CommitObjectChange(renumbered).IsError());
    const MapObject whole = *database.GetLiveObject(before[0]);
    std::vector<MapObject> parts;
    // Five parts meet the cases in turn. 901/1 gets its identifier, and the second 901/1 gets none
    // because it is taken. 901/2 keeps the typed one ending in /4. 901/3 gets none because the
    // renumbered parcel holds it, and 901/4 gets none because of the typed one.
    for (const auto& [number, typed] :
         {std::pair("901/1", ""), {"901/1", ""}, {"901/2", "029902_2.0001.901/4"}, {"901/3", ""}, {"901/4", ""}}) {
        parts.push_back(qv::MakeDividedPart(database, whole, whole.Parts().visible));
        SetAttrValue(database, parts.back(), "_number", number);
        // The identifier is set after the number, so the text from the table is what stands when
        // the division is stored.
        SetAttrValue(database, parts.back(), "IDD", typed);
    }
    ASSERT_FALSE(qv::StoreDivision(database, whole.handle, false, parts).IsError());
    std::vector<std::string_view> identifiers;
    // New parcels stand behind the old ones in the list, so skipping the first before.size()
    // handles leaves the stored parts in their order.
    for (const OBJHANDLE part : database.GetObjectsOfCode(parcels).subspan(before.size()))
        identifiers.push_back(database.GetLiveObject(part)->ValueOf("IDD"));
    EXPECT_THAT(identifiers, testing::ElementsAre("029902_2.0001.901/1", "", "029902_2.0001.901/4", "", ""));
}

TEST_F(DemoJobTest, AParcelThatCopiesAnotherOneKeepsItsOwnIdentifier)
{
    ASSERT_TRUE(job.complete);
    CGDatabase& database = *job.database;
    const CODESTC& parcels = *job.codeRegister->GetCodeByName("GESDZI");
    const MapObject pattern = *database.GetLiveObject(database.GetObjectsOfCode(parcels).front());
    constexpr auto all = ObjectPart::Number | ObjectPart::Values | ObjectPart::Geometry;
    MapObject parcel(parcels);
    // A parcel without a number takes the number of the pattern and, with it, the identifier.
    EXPECT_EQ(CopyObjectParts(database, parcel, pattern, all).ValueOf("IDD"), pattern.ValueOf("IDD"));
    SetAttrValue(database, parcel, "_number", "901");
    // Now the parcel has a number, and the copy keeps it although Number is among the parts asked
    // for. The identifier ends in 901 to match, instead of repeating that of the pattern.
    const MapObject copy = CopyObjectParts(database, parcel, pattern, all);
    EXPECT_EQ(copy.ValueOf("_number"), "901");
    EXPECT_EQ(copy.ValueOf("IDD"), "029902_2.0001.901");
}

// An identifier must not spread when the changes of one parcel are carried to others, so a new one
// and a cleared one both count as no change.
TEST_F(DemoJobTest, AnIdentifierTypedForOneParcelGoesToNoOther)
{
    ASSERT_TRUE(job.complete);
    const CGDatabase& database = *job.database;
    const CODESTC& parcels = *job.codeRegister->GetCodeByName("GESDZI");
    const MapObject before = *database.GetLiveObject(database.GetObjectsOfCode(parcels).front());
    for (const char* typed : {"029902_2.0001.999", ""}) {
        MapObject after = before;
        SetAttrValue(database, after, "IDD", typed);
        EXPECT_TRUE(qv::FindChanges(database, before, after).IsEmpty()) << typed;
    }
}

TEST_F(DemoJobTest, ValuesGivenToManyObjectsLeaveEachOneSound)
{
    ASSERT_TRUE(job.complete);
    CGDatabase& database = *job.database;
    // Edits the first object of a code through the form, takes the difference as changes and
    // carries them to all objects of that code. It returns how many accepted them and how many
    // there are.
    const auto carry = [&](std::string_view code, std::string_view field, std::string_view text) {
        const std::span<const OBJHANDLE> span = database.GetObjectsOfCode(*job.codeRegister->GetCodeByName(code));
        const std::vector<OBJHANDLE> all(span.begin(), span.end());
        // A copy from before the edit is needed, for the changes are the difference between it and
        // the edited object.
        const MapObject before = *database.GetLiveObject(all.front());
        qv::ObjectEdit edit(database);
        EXPECT_TRUE(edit.Begin(before.handle));
        qv::AttributeForm form(edit);
        form.Build(CAttributeConfigInterface(*job.codeRegister, "none.ini"), true);
        const auto row = std::ranges::find_if(
            form.Rows(), [&](const qv::FormRow& one) { return one.IsValue() && one.field->name == field; });
        EXPECT_FALSE(form.Set(static_cast<std::size_t>(row - form.Rows().begin()), text).IsError());
        const qv::CarriedChanges changes = qv::FindChanges(database, before, edit.Object());
        std::size_t changed = 0;
        for (const OBJHANDLE object : all) {
            // An object that reports no error adds 1. The function passed in raises no objection,
            // so a refusal comes from CarryOver itself.
            changed += !qv::CarryOver(database, changes, object, [](const MapObject&) { return CQvError(); }).IsError();
            const MapObject& now = *database.GetLiveObject(object);
            // The object is checked whether it took the value or refused it: a refusal must not
            // leave it half changed.
            EXPECT_FALSE(CheckObjectDefinition(database, now, ObjectDefinition).error.IsError())
                << now.ValueOf("_number");
        }
        return std::pair(changed, all.size());
    };
    const auto [parcels, allParcels] = carry("GESDZI", "_s.Obręb.n"_pl, "0002");
    EXPECT_EQ(parcels, allParcels);
    // Inserting into a set fails for a text that is already there, so two parcels with one
    // identifier would show after all of them got the same value.
    std::set<std::string_view> identifiers;
    for (const OBJHANDLE parcel : database.GetObjectsOfCode(*job.codeRegister->GetCodeByName("GESDZI")))
        EXPECT_TRUE(identifiers.insert(database.GetLiveObject(parcel)->ValueOf("IDD")).second);
    // Most cannot have this function, for they lack the devices at their ends.
    const auto [conduits, allConduits] = carry("GULTPR", "FNP", "g");
    EXPECT_LT(conduits, allConduits);
}

// An address lies at one piece of the street, a building stands on one of the new parcels.
TEST_F(DemoJobTest, PartsShareTheRelationsOfTheWhole)
{
    ASSERT_TRUE(job.complete);
    CGDatabase& database = *job.database;
    job.codeRegister->ResetCodeRights(true);
    // The first code of a pair is divided, and the second is that of the related objects whose
    // relations the parts must share.
    for (const auto& [code, partners] : {std::pair("GELULI", "GEPADR"), {"GESDZI", "GESBUD"}}) {
        const auto countOf = [&, name = std::string_view(partners)](const MapObject& object) {
            return std::ranges::count_if(object.Parts().relations, [&](const OBJRELSTC& entry) {
                return database.GetLiveObject(entry.other)->code->name == name;
            });
        };
        const auto objects = database.GetObjectsOfCode(*job.codeRegister->GetCodeByName(code));
        // The object with the most partners is taken, so that there is more than one relation to
        // share. It is copied because the division is stored while its old relations are still
        // needed.
        const MapObject whole = *database.GetLiveObject(*std::ranges::max_element(
            objects, {}, [&](OBJHANDLE object) { return countOf(*database.GetLiveObject(object)); }));
        qv::ObjectDivision division(database, whole.handle);
        const QvPoints2 outline = division.GetContours().front();
        const bool isArea = whole.Kind() == ObjectKind::Area;
        // An area is cut from the middle of side 0 to the middle of side 2. A line needs one
        // point, on its middle side: with 4 corners, 4 / 2 - 1 gives side 1, between corners 1 and
        // 2.
        for (const std::size_t side : isArea ? std::vector<std::size_t>{0, 2} : std::vector{outline.size() / 2 - 1})
            ASSERT_FALSE(division.AddPoint(qv::Middle(outline[side], outline[side + 1])).IsError());
        ASSERT_FALSE(division.Cut().IsError());
        // Cut works on the outline alone. The corners that it added become points of the database
        // here, through the function passed in.
        const auto lists = division.MakeParts([&](const CQvPoint2& at) { return database.AddVertexPoint(at); });
        std::vector<MapObject> parts;
        for (const std::vector<VERTSTC>& list : lists.value()) {
            // The first part is made from the whole and the next one from the part before it. The
            // part must be in the list before its relations are shared, because parts.size() - 1
            // is its index.
            parts.push_back(qv::MakeDividedPart(database, parts.empty() ? whole : parts.back(), list));
            qv::ShareRelations(database, whole, false, *lists, parts.size() - 1, parts.back());
        }
        ASSERT_GT(countOf(whole), 1);
        const auto onBoundary = isArea ? 1 : 0; // one building stands on both parcels
        // No relation may get lost, and for the area one counts twice: with 3 buildings on the
        // whole parcel, the two parts have 4 between them.
        EXPECT_EQ(countOf(parts[0]) + countOf(parts[1]), countOf(whole) + onBoundary) << code;
        ASSERT_FALSE(qv::StoreDivision(database, whole.handle, true, parts).IsError());
        // The partners are checked as well, since their relations pointed to the whole and must be
        // sound after the division.
        for (const OBJRELSTC& entry : whole.Parts().relations)
            EXPECT_EQ(CheckObjectDefinition(database, *database.GetLiveObject(entry.other), AnalysisPart::Relations)
                          .error.GetMessage(),
                      "");
    }
}

} // namespace
