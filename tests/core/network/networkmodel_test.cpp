/*
 * Pins down how a network model takes in, merges, refuses and gives back survey observations, and
 * how its text form is written and read. The tests build a model through Add, AddFixed and
 * AddComputed, then compare the returned outcome or text with the rows left behind. Points that
 * observations name but no fixed point covers turn up in ComputedPoints, so a change to one list
 * has to show in the other. The reading tests hand ReadNetworkData a callback that answers
 * conflicts in place of a user. Each test makes its own models, so no state passes between them.
 */
#include "core/network/networkentry.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using Outcome = qv::NetworkChange::Outcome;

namespace {

// Keeps the order of the model, so the ElementsAre checks below test the order of the computed
// points as well as their presence.
std::vector<std::string> Computed(const qv::NetworkModel& model)
{
    std::vector<std::string> numbers;
    for (const RESULT_STC& point : model.ComputedPoints())
        numbers.push_back(point.number);
    return numbers;
}

// With the angle left out it stays NotSet, which gives a row that names three points but measures
// nothing. Such a row can be completed later without contradicting anything.
ANGLEDATA_STC Angle(std::string left, std::string centre, std::string right, double angle = qv::NotSet)
{
    return {.left = left, .centre = centre, .right = right, .angle = angle};
}

DIRECTIONDATA_STC Sight(std::string number, bool isStation = false)
{
    DIRECTIONDATA_STC row;
    row.number = number;
    row.isFirst = isStation;
    return row;
}

} // namespace

TEST(NetworkModel, KeepsComputedPointsInStepWithObservations)
{
    qv::NetworkModel model;
    model.AddFixed({"PKT", "1", 10, 20});
    model.Add(Angle("1", "2", "3"));
    model.Add(Sight("3"));
    // Point 1 is fixed, so the angle 1-2-3 asks only for 2 and 3. The sight to 3 adds no second
    // entry.
    EXPECT_THAT(Computed(model), ElementsAre("2", "3"));

    model.Remove<ANGLEDATA_STC>(std::vector<std::size_t>{0});
    // Point 2 was named by the angle alone and goes with it, while the sight still holds 3.
    EXPECT_THAT(Computed(model), ElementsAre("3"));

    // A known point is no longer looked for; without its coordinates it is again.
    model.AddFixed({"PKT", "3", 30, 40});
    EXPECT_THAT(Computed(model), ElementsAre());
    // Both fixed points go in one call, with indices counted before the removal. No observation
    // names 1 any more, so only 3 returns to the computed points.
    model.RemoveFixed(std::vector<std::size_t>{0, 1});
    EXPECT_THAT(Computed(model), ElementsAre("3"));
    // The code learned from the fixed point outlives it; the coordinates do not.
    EXPECT_EQ(model.ComputedPoints()[0].code, "PKT");
    EXPECT_FALSE(qv::IsSet(model.ComputedPoints()[0].xApprox));
}

TEST(NetworkModel, RenamesAPointOnlyWhereItStands)
{
    // The numbers a1 and A1 differ only in case and must stay two points. Renaming row 0 to b
    // therefore changes the first sight and leaves the second alone.
    qv::NetworkModel model;
    model.AddFixed({"PKT", "a1", 1, 2});
    model.AddFixed({"PKT", "A1", 3, 4});
    model.Add(Sight("a1", true));
    model.Add(Sight("A1"));
    model.ChangeFixed(0, {"PKT", "b", 1, 2});
    EXPECT_EQ(model.Rows<DIRECTIONDATA_STC>()[0].number, "b");
    EXPECT_EQ(model.Rows<DIRECTIONDATA_STC>()[1].number, "A1");
    EXPECT_TRUE(model.IsPointUsed("b"));
    EXPECT_FALSE(model.IsPointUsed("a1"));
    // Row 0 is now b, and A1 already belongs to row 1, so the answer has to name the number that
    // collides.
    EXPECT_THAT(model.ChangeFixed(0, {"PKT", "A1", 1, 2}).text, HasSubstr("A1"));
}

TEST(NetworkModel, CompletesWhatItKnowsAndAsksWhereItContradicts)
{
    qv::NetworkModel model;
    ANGLEDATA_STC first = Angle("1", "2", "3");
    first.lengthLC = 100;
    first.lengthLCError = 0.0005;
    model.Add(first);
    // Brings the angle that the first row lacks but no length. The merged row takes 100 from the
    // first and 50 from the second; the differing mean errors raise no question, and the later
    // 0.0010 stands.
    ANGLEDATA_STC second = Angle("1", "2", "3", 50);
    second.lengthLCError = 0.0010;
    EXPECT_EQ(model.Add(second).outcome, Outcome::Merged);
    // A copy, not a reference, because it is compared with the row again after the conflicting
    // angle has been offered.
    const ANGLEDATA_STC merged = model.Rows<ANGLEDATA_STC>()[0];
    EXPECT_EQ(merged.lengthLC, 100);
    EXPECT_EQ(merged.lengthLCError, 0.0010);
    EXPECT_EQ(merged.angle, 50);
    EXPECT_EQ(model.Add(second).outcome, Outcome::Kept);

    // 51 against the stored 50 is a real contradiction. Until it is answered the row must stay as
    // it was, and the question lists the old data, with an empty place for the angle error that
    // was never given.
    const ANGLEDATA_STC other = Angle("1", "2", "3", 51);
    const qv::NetworkChange question = model.Add(other);
    EXPECT_EQ(question.outcome, Outcome::Ask);
    EXPECT_THAT(question.text, HasSubstr("Dotychczasowe dane: Kąt=50.0000, Błąd kąta=, Dług. boku 12=100.00"_pl));
    EXPECT_EQ(model.Rows<ANGLEDATA_STC>()[0], merged);
    // Replace swaps the whole row instead of merging it: the length of 100 disappears too, since
    // the new row has none. The empty braces give no row position.
    model.Add(other, {}, qv::OnConflict::Replace);
    EXPECT_EQ(model.Rows<ANGLEDATA_STC>()[0], other);
    // Seen from the other side it is another angle.
    EXPECT_EQ(model.Add(Angle("3", "2", "1", 349)).outcome, Outcome::Added);
}

// A list of coordinates and a field book tell of the same points, in either order and however it is answered.
TEST(NetworkModel, TakesCodesAndCoordinatesOfOnePointFromDifferentFiles)
{
    using enum qv::OnConflict;
    // The first has coordinates without a code, the second a code without coordinates, so together
    // they make up the third. The last differs from the third by 1 in y and by its missing code.
    const CONSTPNT_STC listed{"", "1", 10, 20}, sighted{"PKT", "1"}, both{"PKT", "1", 10, 20}, moved{"", "1", 10, 21};
    struct Case
    {
        CONSTPNT_STC first, second;
        qv::OnConflict conflict;
        Outcome outcome;
        CONSTPNT_STC kept;
    };
    // A value missing on one side is no conflict, so the first two cases merge without asking.
    // Replace never erases with blanks: a bare code leaves 10, 20 in place, and new coordinates
    // without a code keep PKT.
    for (const Case& one : {Case{listed, sighted, Ask, Outcome::Merged, both},
                            {sighted, listed, Ask, Outcome::Merged, both},
                            {both, sighted, Replace, Outcome::Kept, both},
                            {both, moved, Ask, Outcome::Ask, both},
                            {both, moved, Keep, Outcome::Kept, both},
                            {both, moved, Replace, Outcome::Merged, {"PKT", "1", 10, 21}},
                            {both, {"INNY", "1"}, Replace, Outcome::Merged, {"INNY", "1", 10, 20}}}) {
        // Here the first point is fixed, and the second, although offered as a computed one, must
        // complete that entry.
        qv::NetworkModel fixed;
        fixed.AddFixed(one.first);
        EXPECT_EQ(fixed.AddComputed({one.second.code, "1", one.second.x, one.second.y}, one.conflict).outcome,
                  one.outcome);
        EXPECT_EQ(fixed.FixedPoints(), std::vector{one.kept});
        // The same pair again with no fixed point, so both meet in the computed list and must give
        // the same outcome.
        qv::NetworkModel computed;
        computed.AddComputed({one.first.code, "1", one.first.x, one.first.y});
        EXPECT_EQ(computed.AddComputed({one.second.code, "1", one.second.x, one.second.y}, one.conflict).outcome,
                  one.outcome);
        EXPECT_EQ(computed.ComputedPoints()[0].code, one.kept.code);
        EXPECT_EQ(computed.ComputedPoints()[0].yApprox, one.kept.y);
    }
}

TEST(NetworkModel, RefusesPointsWithoutNumberAndSidesWithoutLength)
{
    qv::NetworkModel model;
    // Two blanks count as an empty number.
    EXPECT_EQ(model.AddFixed({"PKT", "  ", 1, 2}).text, "Numer nie może przyjmować wartości pustej!"_pl);
    // Left point and centre coincide, so one side of the angle has no length; the edge from 5 to 5
    // fails likewise.
    EXPECT_EQ(model.Add(Angle("5", "5", "7")).text, "Powtórzony punkt!"_pl);
    EXPECT_EQ(model.Add(EDGEDATA_STC{.from = "5", .to = "5"}).outcome, Outcome::Refused);
    EXPECT_TRUE(model.IsEmpty());
}

TEST(NetworkModel, InsertsAboveTheGivenRow)
{
    qv::NetworkModel model;
    for (const char* number : {"1", "2"})
        model.Add(Sight(number));
    // The index is zero-based and names the row to insert before: a goes ahead of 2, then b at
    // index 2 lands between a and 2. An index past the end, such as 99, appends.
    model.Add(Sight("a"), 1);
    model.Add(Sight("b"), 2);
    model.Add(Sight("c"), 99);
    std::string order;
    for (const DIRECTIONDATA_STC& row : model.Rows<DIRECTIONDATA_STC>())
        order += row.number;
    EXPECT_EQ(order, "1ab2c");
}

TEST(NetworkFile, GivesBackWhatWasWritten)
{
    qv::NetworkModel model;
    model.AddFixed({"PKT", "1", 5600000.123456, 7500000});
    // A point with only one coordinate must keep its gap, written as an empty field between two
    // commas.
    model.AddFixed({"PKT", "x", qv::NotSet, 5000});
    DIRECTIONDATA_STC target = Sight("2");
    target.angle = 10;
    target.length = 150.25;
    target.lengthError = 0.01;
    // The list begins with a target that no station sights.
    for (const DIRECTIONDATA_STC& row : {Sight("0"), Sight("1", true), target, Sight("2", true), Sight("1")})
        model.Add(row);
    SEQUENCEDATA_STC start;
    start.isFirst = true;
    start.number = "1";
    model.Add(start);
    model.Add(Angle("1", "2", "3", 399.9999));
    model.Add(EDGEDATA_STC{.from = "1", .to = "3", .azimuth = 12.5, .lengthError = 0.02});

    const std::string text = qv::WriteNetworkData(model, "PLANORIS");
    qv::NetworkModel read;
    const auto never = [](const std::string&) { return qv::ConflictAnswer::Stop; };
    // Foreign lines and an unknown section are put in front to show that they neither disturb the
    // reading nor count as loss.
    const qv::NetworkImport import =
        qv::ReadNetworkData(read, qv::KeepNetworkSections("INNE DANE\n[INNA]\n1,2,3\n" + text), never);
    EXPECT_EQ(import.directions, 5u);
    EXPECT_EQ(read.FixedPoints(), model.FixedPoints());
    EXPECT_EQ(read.Rows<DIRECTIONDATA_STC>(), model.Rows<DIRECTIONDATA_STC>());
    EXPECT_EQ(read.Rows<SEQUENCEDATA_STC>(), model.Rows<SEQUENCEDATA_STC>());
    EXPECT_EQ(read.Rows<ANGLEDATA_STC>(), model.Rows<ANGLEDATA_STC>());
    EXPECT_EQ(read.Rows<EDGEDATA_STC>(), model.Rows<EDGEDATA_STC>());
    EXPECT_EQ(Computed(read).size(), Computed(model).size());
    EXPECT_EQ(import.loss, "");
    qv::NetworkModel ofCutFile;
    // The text ends with the row x,,5000 and a line end. Cutting three characters leaves x,,50,
    // which would read as a valid but wrong coordinate, so a last row without its line end is
    // dropped and reported in loss.
    const auto cut = qv::ReadNetworkData(ofCutFile, std::string_view(text).substr(0, text.size() - 3), never);
    EXPECT_EQ(ofCutFile.FixedPoints().size(), 1u) << "half a coordinate is another one";
    EXPECT_THAT(cut.loss, testing::EndsWith("x,,50"));
}

TEST(NetworkFile, RefusesNumbersThatWouldShiftItsFields)
{
    qv::NetworkModel model;
    model.Add(Sight("5;1"));
    // A semicolon inside a number is allowed; a comma separates fields, so 1,2 would come back as
    // two of them.
    EXPECT_EQ(qv::FindUnwritableNumber(model), std::nullopt);
    model.Add(Sight("1,2"));
    EXPECT_EQ(qv::FindUnwritableNumber(model), "1,2");
}

TEST(NetworkFile, TakesSectionsWithoutMeanErrorsAndPassesOverTheRest)
{
    const std::string text = "1,2,3\r\n[KIERUNKI]\r\n;Numer\r\nS\r\nT, 10.5, 100\r\n[INNE]\r\nx\r\n[CIĄGI]\r\nA\r\n"
                             "[KĄTY_B]\r\nA,B\r\n,B,,,C,,,5,\r\n"_pl;
    // This kind of model has no list for traverses, so the row A is counted in withoutList instead
    // of traverses. The rows of the last section add to neither count.
    qv::NetworkModel model(qv::NetworkKind::Intersection);
    const auto import = qv::ReadNetworkData(model, text, [](const std::string&) { return qv::ConflictAnswer::Stop; });
    EXPECT_EQ(import.directions, 2u);
    EXPECT_EQ(import.traverses, 0u);
    EXPECT_EQ(import.withoutList, 1u) << "the row of the traverse";
    EXPECT_EQ(import.angles, 0u);
    const DIRECTIONDATA_STC& target = model.Rows<DIRECTIONDATA_STC>()[1];
    EXPECT_TRUE(model.Rows<DIRECTIONDATA_STC>()[0].isFirst);
    EXPECT_FALSE(target.isFirst);
    EXPECT_EQ(target.angle, 10.5);
    EXPECT_EQ(target.length, 100);
}

TEST(NetworkFile, ReadsWhatWasTypedByHand)
{
    // Digits may be grouped by blanks or by the byte \xa0, and a unit may follow a number: +7m
    // gives 7, while x gives no value. The literal is split after \xa0 because the hex escape
    // would otherwise swallow the digits 500.
    const std::string text = "[WYSOKOŚĆ TERENU]\n120\n[PUNKTY STAŁE]\nP,1,5 789 123.45,6\xa0"
                             "500 000\nP,2,+7m,x\n"
                             "[KĄTY]\n1,2,10.5g,3,,1e2\n1,2,5,,,\n1,2,6,4,,\n"_pl;
    qv::NetworkModel model;
    model.SetTerrainHeight(100);
    // Any question fails the test at once; Stop is there only because the callback has to return
    // something.
    const auto import = qv::ReadNetworkData(model, text, [](const std::string& question) {
        ADD_FAILURE() << question;
        return qv::ConflictAnswer::Stop;
    });
    // The 120 in the text does not override the height already set.
    EXPECT_EQ(model.TerrainHeight(), 100) << "as the window has it";
    EXPECT_THAT(model.FixedPoints(),
                ElementsAre(CONSTPNT_STC{"P", "1", 5789123.45, 6500000}, CONSTPNT_STC{"P", "2", 7, qv::NotSet}));
    // Reading ends at the second angle, whose right point is empty, so the complete third row is
    // not taken either. The assertion guards the access to row 0 below.
    ASSERT_EQ(import.angles, 1U) << "up to the one without its right point";
    EXPECT_EQ(model.Rows<ANGLEDATA_STC>()[0].lengthLC, 10.5);
    EXPECT_EQ(model.Rows<ANGLEDATA_STC>()[0].angle, 100);
    EXPECT_EQ(import.refusal, "Numer nie może przyjmować wartości pustej!"_pl);
}
