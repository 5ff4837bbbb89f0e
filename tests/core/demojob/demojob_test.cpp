// The demonstration job is the first thing that a new user opens: it must open by itself and be free of faults.
#include "core/checks/objectanalysis.h"
#include "core/database/geometry.h"
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "qvcommon/clip/polydef.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/geometry/measures.h"

#include <gtest/gtest.h>
#include <map>

namespace {

class DemoJobTest : public testing::Test
{
protected:
    // Nobody is there to choose a code set.
    DemoJobTest() : job(qv::OpenJobFile(qv::DataFolder() / "Roboty/Demo.pqf", {}, nullptr, host)) {}

    qv::SilentHost host;
    qv::OpenedJob job;
};

TEST_F(DemoJobTest, OpensWithoutAQuestionForItsCentre)
{
    ASSERT_TRUE(job.complete) << job.error.GetMessage();
    EXPECT_EQ(job.codeRegister->GetOffice(), 4);
    EXPECT_EQ(job.database->CountChangedObjects(), 0u);
}

TEST_F(DemoJobTest, AnalysisFindsNothing)
{
    ASSERT_TRUE(job.complete);
    job.database->ForEachObject(OBJSEL::All, [&](const MapObject& object) {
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
        areas[area.code->name] += std::abs(GMPolyArea(outline));
    });
    constexpr double squareMetre = 1;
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
            EXPECT_EQ(std::ranges::count(object.code->vertexCodes, code.number), 1) << object.code->name << code.name;
        }
    });
    database.ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
        const std::string_view name = point.code->name;
        if (name.starts_with("GEPPG") || name.starts_with("GUP")) {
            EXPECT_FALSE(database.FindObjectsOnPoint(point.handle).empty()) << name << point.ValueOf("_number");
        }
    });
}

} // namespace
