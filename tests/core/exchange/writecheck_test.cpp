/*
 * Saves a small database, whole or by selection, and looks at which questions come up before the
 * writing. The host answers each question with Cancel and keeps its text, so one save shows both
 * what was asked and that a refusal leaves no file. Objects stay in the database from step to step
 * of a test, so later expectations count on the faults added before them. The other two tests call
 * the question about relations and the growth of a selection directly, without a file.
 */
#include "core/exchange/writecheck.h"
#include "core/exchange/writeselection.h"
#include "jobfixture.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

class WriteCheckTest : public JobTest
{
protected:
    struct Host : qv::SilentHost
    {
        qv::Answer Ask(std::string_view question, qv::Choices, qv::Answer) override
        {
            asked = question;
            return qv::Answer::Cancel;
        }
        std::string asked;
    };

    // The question that was asked; a refusal leaves no file.
    std::string QuestionFor(std::optional<std::span<const OBJHANDLE>> selection = {})
    {
        // A new host for each save, so an empty text means that this save asked nothing.
        Host questioner;
        const std::filesystem::path file = folder / "checked.pqf";
        const CQvError saved =
            qv::SaveJobFile(database, file, {.checksObjects = true, .selection = selection}, questioner);
        EXPECT_EQ(saved.IsCancelled(), !questioner.asked.empty());
        EXPECT_EQ(std::filesystem::exists(file), questioner.asked.empty());
        // Clears the way for the next call, which tests again whether the file exists.
        std::filesystem::remove(file);
        return questioner.asked;
    }
};

} // namespace

TEST_F(WriteCheckTest, FaultsOfWrittenObjectsAreAskedAbout)
{
    const OBJHANDLE sound = AddCorner(5700000, 6500000);
    EXPECT_EQ(QuestionFor(), "");
    const OBJHANDLE other = AddCorner(5700000, 6500009);
    const OBJHANDLE pipe = database.AddObject(Shape("GULWOP", {sound, other})); // says nothing of its size
    EXPECT_THAT(QuestionFor(), HasSubstr("mimo ostrze"));
    EXPECT_THAT(QuestionFor(std::array{pipe}), HasSubstr("mimo ostrze"));
    const OBJHANDLE wrong = AddCorner(1, 1);
    // The pipe is still there with its milder fault; the graver one decides the wording.
    EXPECT_THAT(QuestionFor(), HasSubstr("mimo b"));
    // The database still holds both faults, but neither belongs to the chosen corner.
    EXPECT_EQ(QuestionFor(std::array{sound}), "");
    // The points of a line are written with it.
    const OBJHANDLE fence = database.AddObject(Shape("BOLMUR", {sound, wrong}));
    EXPECT_THAT(QuestionFor(std::array{fence}), HasSubstr("mimo b"));
}

TEST_F(WriteCheckTest, LostRelationsAreAskedAbout)
{
    const OBJHANDLE street = database.AddObject(MapObject(*codes->GetCodeByName("GELULI")));
    MapObject address(*codes->GetCodeByName("GEPADR"), {5700000, 6500000});
    address.EditParts().relations = {{codes->GetRelation("Adresy przy ulicy"), street, true}};
    const OBJHANDLE related = database.AddObject(address);
    Host questioner;
    EXPECT_FALSE(qv::AskAboutRelations(database, std::array{related}, questioner).IsError());
    // The question comes when both ends of the relation are chosen; with the address alone there
    // is no error.
    EXPECT_TRUE(qv::AskAboutRelations(database, std::array{related, street}, questioner).IsCancelled());
    EXPECT_TRUE(qv::AskAboutRelations(database, {}, questioner).IsCancelled());
}

TEST_F(WriteCheckTest, RelatedObjectsOfTheChosenOnesAreWrittenButNotTheirs)
{
    const OBJHANDLE deed = database.AddObject(MapObject(*codes->GetCodeByName("GOIDOK")));
    const auto addParcel = [&](double north) {
        const OBJHANDLE start = AddCorner(north, 6500000);
        // The ring closes on its first corner, so a parcel has four vertices but three points.
        MapObject parcel = Shape("GESDZI", {start, AddCorner(north, 6500009), AddCorner(north + 9, 6500009), start});
        parcel.EditParts().relations = {{codes->GetRelation("Dokumenty obiektów"_pl), deed, false}};
        return database.AddObject(parcel);
    };
    const OBJHANDLE chosen = addParcel(5700000);
    addParcel(5700100); // only the deed leads there
    const auto count = [&](const qv::SelectionGrowth& growth) {
        return qv::ExtendWriteSelection(database, std::array{chosen}, growth).size();
    };
    EXPECT_EQ(count({}), 1U);
    EXPECT_EQ(count({.relatedObjects = true}), 2U);
    // The parcel and its three points; the corner named twice counts once.
    EXPECT_EQ(count({.vertexPoints = true}), 4U);
    EXPECT_EQ(count({.relatedObjects = true, .vertexPoints = true}), 5U);

    MapObject withPrimary = *database.GetLiveObject(chosen);
    withPrimary.EditParts().primary = {{AddCorner(5700000, 6500020).Index(), {}}};
    ASSERT_FALSE(database.CommitObjectChange(std::move(withPrimary)).IsError());
    // A corner that stands only in the primary part counts too: four and one.
    EXPECT_EQ(count({.vertexPoints = true}), 5U);
}
