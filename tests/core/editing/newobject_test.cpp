/*
 * Tests what a new object gets from the one before it, from the job and from the user, and what
 * goes when a line is taken out. NextAfter and NextPoint start the next object from the last one,
 * and WithJobData fills in what the job, or the plot around the point, says. PointSeries carries
 * typed values from point to point, provided that each record is handed back through GoOnFrom.
 * TakeOut removes a line together with the points that no other line uses.
 */
#include "../attributes/attributesfixture.h"
#include "core/editing/attributeform.h"
#include "core/editing/newobject.h"
#include "core/editing/removal.h"
#include "qvcommon/files/textfile.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(AttributesTest, TheNextObjectTakesOverOnlyWhatTheUserKeeps)
{
    QTemporaryDir folder;
    const std::filesystem::path file = std::filesystem::path(folder.path().toStdString()) / "config.ini";
    // Only NOTE and KIND are listed, so these two go over to the next mark, while the numbers set
    // below must not.
    ASSERT_FALSE(qv::WriteTextFile(file, "[Atrybuty]\nMarks.NOTE=1,1\nMarks.KIND=1,1\n").IsError());
    const CAttributeConfigInterface config(*codes, file);
    JobData job;
    job.cadastralSheet = "12";
    job.jobIdentifier = "P.1";
    database.SetJob(job);

    MapObject first = Make("MARK", {{"NOTE", "kept"}, {"_number", "5"}, {"NRI", "4"}});
    ASSERT_EQ(SetNilReason(database, first, "KIND", NILREASON::Unknown), SetResult::Stored);
    const MapObject& stored = Get(Add(first));
    ChosenDefaults chosen(file);
    const DefaultAttrValues none(chosen);
    const MapObject next = qv::PreparedNew(database, qv::NextAfter(stored, config), config, none);
    EXPECT_FALSE(next.handle);
    EXPECT_TRUE(next.position.IsNull());
    EXPECT_EQ(next.ValueOf("NOTE"), "kept");
    EXPECT_EQ(ObjGetNilReason(next, "KIND"), NILREASON::Unknown);
    EXPECT_EQ(next.ValueOf("_s.Arkusz_ewidencyjny.n"), "12");
    EXPECT_EQ(next.ValueOf("KRG.n"), "P.1");
    // The job only fills a gap: a sheet already set to 7 is not replaced by the job's 12.
    const MapObject own = Make("MARK", {{"_s.Arkusz_ewidencyjny.n", "7"}});
    EXPECT_EQ(qv::WithJobData(database, own).ValueOf("_s.Arkusz_ewidencyjny.n"), "7");
    for (const char* cleared : {"_number", "NRI", "_identifier", "_creation_date"})
        EXPECT_EQ(next.ValueOf(cleared), "") << cleared;
}

TEST_F(AttributesTest, EachPointOfASeriesIsOfThePrecinctWhereItLies)
{
    JobData job;
    job.cadastralPrecinct = "0001";
    database.SetJob(job);
    MapObject plot = Make("PLOT", {{"_s.Obręb.n"_pl, "0002"}});
    for (const CQvPoint2 corner : {CQvPoint2{0, 0}, {0, 10}, {10, 10}, {10, 0}, {0, 0}})
        plot.EditParts().visible.push_back({database.AddVertexPoint(corner).Index(), {}});
    Add(plot);
    MapObject before;
    std::vector<std::string> precincts;
    // The plot covers 0 to 10 both ways, so 5 and 6 are inside and 15 is outside. The middle point
    // shows that a precinct found by position does not go on to the next point: it gets the job's
    // 0001 instead of keeping 0002.
    for (const double north : {5, 15, 6}) {
        MapObject point = qv::NextPoint(database, Code("MARK"), before);
        point.position = {north, 5};
        before = qv::WithJobData(database, std::move(point));
        precincts.emplace_back(before.ValueOf("_s.Obręb.n"_pl));
    }
    EXPECT_THAT(precincts, ElementsAre("0002", "0001", "0002"));
}

// What was typed for one point holds for those that follow, also when it says the same as the job.
TEST_F(AttributesTest, OnlyATypedPrecinctGoesOnInASeries)
{
    const CAttributeConfigInterface config(*codes, "none.ini");
    JobData job;
    job.cadastralUnit = "1";
    job.cadastralPrecinct = "0001";
    database.SetJob(job);
    const auto enter = [&](qv::PointSeries& series, std::string_view typed) {
        qv::ObjectEdit record(database);
        record.BeginNew(qv::WithJobData(database, series.Next(database, Code("MARK"))));
        qv::AttributeForm form(record);
        form.Build(config, true);
        const auto precinct =
            std::ranges::find(form.Rows(), "_s.Obręb.n"_pl, [](const qv::FormRow& row) { return row.field->name; });
        if (!typed.empty() && form.Set(static_cast<std::size_t>(precinct - form.Rows().begin()), typed).IsError())
            ADD_FAILURE() << typed;
        // Comes after the typed value is in the record, because the series goes on from what the
        // record holds now.
        series.GoOnFrom(record);
        return std::string(record.Object().ValueOf("_s.Jednostka_ewidencyjna.n")) + "." +
               std::string(record.Object().ValueOf("_s.Obręb.n"_pl));
    };
    // The second point is left untyped and the job changes before the third, so a typed precinct
    // has to outlast both. The typed 0001 equals the first job's value and still holds, together
    // with unit 1. With nothing typed, the third point follows the new job.
    for (const auto& [typed, third] : {std::pair("0007", "1.0007"), {"0001", "1.0001"}, {"", "2.0002"}}) {
        database.SetJob(job);
        qv::PointSeries series;
        enter(series, typed);
        enter(series, {});
        JobData next = job; // "Bieżąca systematyka" within the series
        next.cadastralUnit = "2";
        next.cadastralPrecinct = "0002";
        database.SetJob(next);
        EXPECT_EQ(enter(series, {}), third) << typed;
    }
}

TEST_F(AttributesTest, PointsGoWithTheirLineUnlessOthersNeedThem)
{
    for (const qv::Removal how : {qv::Removal::Remove, qv::Removal::Erase}) {
        // The second round works 100 further north, away from the points that the first one left.
        const double north = how == qv::Removal::Erase ? 100 : 0;
        const OBJHANDLE wire = AddShape("WIRE", {{north, 0}, {north, 5}}),
                        other = AddShape("WIRE", {{north, 5}, {north, 9}});
        // Copied beforehand, since the wire may no longer be readable once it is taken out.
        const std::vector<VERTSTC> ends = Get(wire).Parts().visible;
        ASSERT_FALSE(qv::TakeOut(database, wire, how, true).IsError());
        // A missing point and an inactive one both count as gone, which covers both kinds of
        // removal.
        const auto isThere = [&](const VERTSTC& end) {
            const MapObject* point = database.GetVertexPoint(end);
            return point && point->active;
        };
        EXPECT_FALSE(isThere(ends[0]));
        EXPECT_TRUE(isThere(ends[1]));
        EXPECT_TRUE(Get(other).active);
        EXPECT_TRUE(qv::TakeOut(database, ends[1].point == 0 ? other : OBJHANDLE(ObjectKind::Point, ends[1].point), how)
                        .IsError());
    }
}
