/*
 * Tests the reports on objects. RenderObject turns one object into lines of text: code,
 * identifier, attributes, relations and, where there is any, geometry. CompareObjects sets two
 * objects against each other; after it, FirstResult and SecondResult give the named sides with
 * counts of changes, and SerializeAsHtml gives the comparison as HTML.
 */
#include "../attributes/attributesfixture.h"
#include "../database/databasefixture.h"
#include "../exchange/jobfixture.h"
#include "core/editing/diffobjectengine.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::Not;

namespace {

std::vector<std::string> LinesOf(const CFilePartition& text)
{
    std::vector<std::string> lines;
    for (const CFilePartition::CFileLine& line : text.GetLines())
        lines.push_back(line.text);
    return lines;
}

} // namespace

TEST_F(AttributesTest, AnObjectIsToldLineByLine)
{
    MapObject house = Make("HOUSE", {{"_identifier", "H1"}, {"KIND", "01"}, {"USE", "a"}});
    // Index 1 is the second entry, which the report shows as (2). Its share is set as "2" and
    // comes out formatted as "2.0".
    Set(house, "USE", "b", 1);
    Set(house, "SHARE", "2", 1);
    Relate(house, "Plain", OBJHANDLE(ObjectKind::Point, 99)); // gone
    const CDiffObjectEngine engine(database);
    const std::vector<std::string> lines = LinesOf(engine.RenderObject(house));
    EXPECT_EQ(lines[1], "HOUSE (201) - House");
    EXPECT_EQ(lines[2], "Identyfikator obiektu H1.");
    EXPECT_THAT(lines, IsSupersetOf({std::string("Kind                            : 01 - Budynek"),
                                     std::string("Use                          (1): a - living"),
                                     std::string("Use                          (2): b - work"),
                                     std::string("Share                        (2): 2.0")}));
    EXPECT_EQ(lines.back(), "*                                       Plain - Whole");
    // The house was given no position and no vertices, so the heading for geometry must be left
    // out.
    EXPECT_THAT(lines, Not(testing::Contains("Geometria:")));
}

TEST_F(DatabaseTest, TheVersionsOfAParcelStandSideBySide)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(10, 10);
    const OBJHANDLE handle = AddDownloaded(Shape("PARCEL", {a, b, c, a}), "P1");
    MapObject edited = Get(handle);
    // Inserted at index 1, the corner falls between a and b, so the ring still starts and closes
    // at a.
    edited.EditParts().visible.insert(edited.EditParts().visible.begin() + 1, {AddCorner(-1, 5).Index(), {}});
    Set(edited, "_number", "12/3");
    Set(edited, "_version_number", "3");
    ASSERT_FALSE(database.CommitObjectChange(edited).IsError());

    CDiffObjectEngine engine(database);
    // The commit keeps the downloaded state as a separate object that the edited one refers to, so
    // the comparison has to come after it.
    engine.CompareObjects(Get(Get(handle).original), Get(handle));
    EXPECT_EQ(engine.FirstResult().GetName(), "Obiekt oryginalny.");
    EXPECT_EQ(engine.SecondResult().GetName(), "Obiekt aktywny wersja 3.");
    EXPECT_EQ(engine.SecondResult().HowManyChanges().added, 2); // the number and the corner
    EXPECT_THAT(engine.SerializeAsHtml(), HasSubstr("12/3"));
}

TEST_F(JobTest, AVisibleOutlineIsCalledSoAlsoWhereItIsTheOnlyOne)
{
    const OBJHANDLE top = AddCorner(5700000, 6500000), foot = AddCorner(5700010, 6500000);
    const MapObject slope = Shape("BOSSKA", {top, foot, AddCorner(5700010, 6500020), top});
    EXPECT_THAT(LinesOf(CDiffObjectEngine(database).RenderObject(slope)),
                testing::Contains(testing::AllOf(HasSubstr("5700010.00 6500020.00"), HasSubstr(" W "))));
}
