/*
 * Checks the text of list reports. SetUp stores a house with two repetitions of its usage and a
 * shed; Columns picks fields from what CollectReportFields offers, and Written runs
 * WriteListReport over them and returns the finished text. Both work on the member objects, so a
 * test that changes that list changes what can be asked for and what is written.
 */
#include "../attributes/attributesfixture.h"
#include "core/reports/listreport.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class ListReport : public AttributesTest
{
protected:
    void SetUp() override
    {
        // The stored 12500 is shown as 1.2500 in the column headed ha, and the shed's 2500 as
        // 0.2500, which gives the total of 1.5000.
        MapObject house = Make("HOUSE", {{"_number", "7"}, {"KIND", "01"}, {"SIZE", "12500"}});
        Set(house, "USE", "a", 0);
        // Repetition 1 gets no share, so its row ends in an empty cell.
        Set(house, "SHARE", "60", 0);
        Set(house, "USE", "b", 1);
        objects.push_back(Add(std::move(house)));
        objects.push_back(Add(Make("SHED", {{"_number", "8"}, {"WOOD", "oak"}, {"SIZE", "2500"}})));
    }

    std::vector<CReportFld> Columns(std::initializer_list<std::string_view> paths)
    {
        const std::vector<CReportFld> offered = qv::CollectReportFields(database, objects);
        std::vector<CReportFld> chosen;
        // The outer loop runs over the paths, so the columns come in the order the test names them
        // and not in the order offered.
        for (const std::string_view path : paths)
            for (const CReportFld& field : offered)
                if (field.path == path)
                    chosen.push_back(field);
        // A path that no field has makes the list too short, and one offered twice makes it too
        // long.
        EXPECT_EQ(chosen.size(), paths.size());
        return chosen;
    }

    std::string Written(const std::vector<CReportFld>& columns, const qv::ListReportOptions& options = {},
                        CQvReport::Style style = CQvReport::Style::Text)
    {
        CQvReport report({}, style);
        qv::SilentHost host;
        EXPECT_FALSE(qv::WriteListReport(report, database, objects, columns, options, "head\n", host).IsError());
        return report.GetResult().value;
    }

    std::vector<OBJHANDLE> objects;
};

} // namespace

TEST_F(ListReport, OffersEachFieldOnceAndThoseOfVerticesLast)
{
    objects = {objects[1], AddShape("WIRE", {{0, 0}, {3, 4}, {3, 10}})};
    std::vector<std::string> labels;
    for (const CReportFld& field : qv::CollectReportFields(database, objects))
        labels.push_back(field.label);
    ASSERT_GT(labels.size(), 6u);
    EXPECT_EQ(labels.front(), "Lp.");
    EXPECT_EQ(std::ranges::count(labels, "Number"), 1);
    // Neither object was given a share, yet the field is offered: a value is not needed for that.
    EXPECT_THAT(labels, testing::IsSupersetOf({"Size [ha]", "Usage.Share", "Previous number"}));
    EXPECT_THAT(std::vector(labels.end() - 4, labels.end()), ElementsAre("Pkt.X", "Pkt.Y", "Pkt.Bok [m]", "Pkt.Typ"));
}

TEST_F(ListReport, ShowsRepetitionsAndTotals)
{
    std::vector<CReportFld> columns = Columns({"Lp.", "Number", "Size", "Usage.Use", "Usage.Share"});
    // Index 2 is Size and index 3 is Usage.Use. The sum adds the row with 1.5000, the legend the
    // table of a and b at the end.
    columns[2].isSummed = true;
    columns[3].hasLegend = true;
    EXPECT_EQ(Written(columns, {.name = "List"}), "head\nList\n\n"
                                                  "Lp.\tNumber\tSize [ha]\tUsage\n\t\t\tUsage.Use\tUsage.Share\n"
                                                  "1\t7\t1.2500\ta\t60.0\n"
                                                  "\t\t\tb\t\n"
                                                  "2\t8\t0.2500\t\t\n"
                                                  "\t\t1.5000\t\t\n"
                                                  "\nAtrybuty słownikowe:\nNazwa\tWartość\tOpis\n"
                                                  "Usage.Use\ta\tliving\n\tb\twork\n"_pl);
    EXPECT_THAT(Written(columns, {.separatorInterval = 2}, CQvReport::Style::Html),
                testing::ContainsRegex("border-bottom:none;'>1</td>"));
}

TEST_F(ListReport, GivesEachObjectATableOfItsOwn)
{
    // Must come before Columns, which offers the fields of whatever is in objects at that moment.
    objects.push_back(AddShape("WIRE", {{0, 0}, {3, 4}, {3, 10}}));
    std::vector<CReportFld> columns = Columns({"Usage.Use", "Usage.Share", "Number", "Pkt.X", "Pkt.Bok"});
    columns[4].isSummed = true;
    // Pkt.Bok is the length of the side that ends at the vertex: 5 from (0, 0) to (3, 4), then 6
    // to (3, 10), together 11. The first vertex has no side before it, so its cell is empty.
    EXPECT_EQ(Written(columns, {.isSingleTable = false}),
              "head\nAtrybut\t\tWartość\nUsage (1)\tUsage.Use\ta\n\tUsage.Share\t60.0\nUsage (2)\tUsage.Use\tb\n"
              "\tUsage.Share\t\nNumber\t\t7\n\n"
              "Atrybut\t\tWartość\nNumber\t\t8\n\n"
              "\nPkt.X\tPkt.Bok [m]\n0.00\t\n3.00\t5.00\n3.00\t6.00\n\t11.00\n\n"_pl);
}

TEST_F(ListReport, LeavesRemovedObjectsOutUnlessThereAreNoOthers)
{
    const std::vector<CReportFld> columns = Columns({"Number"});
    ASSERT_FALSE(database.RemoveObject(objects[0]).IsError());
    EXPECT_THAT(Written(columns), testing::AllOf(HasSubstr("8"), testing::Not(HasSubstr("7"))));
    // Takes the shed off the list, so that the removed house is the only object left and is
    // reported after all.
    objects.pop_back();
    EXPECT_THAT(Written(columns), HasSubstr("7"));
}

TEST_F(ListReport, StopsWhenTheUserWants)
{
    struct Host : qv::SilentHost
    {
        bool Progress(double) override { return false; }
    } host;
    CQvReport report;
    EXPECT_TRUE(qv::WriteListReport(report, database, objects, Columns({"Lp."}), {}, "", host).IsCancelled());
}
