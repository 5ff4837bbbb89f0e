#include "analysisfixture.h"
#include "core/checks/shape.h"

using enum qv::GeometryFault;

namespace {

struct Case
{
    CodeFlags flags; // beside PlainVisible
    const char* visible;
    const char* primary;
    qv::GeometryFault fault;
    int position = -1;
};

class GeometryRulesTest : public AnalysisTest
{
protected:
    void CheckCases(CodeType type, std::initializer_list<Case> cases)
    {
        for (const Case& c : cases) {
            SCOPED_TRACE(std::string(c.visible) + " | " + c.primary);
            CODESTC code;
            code.type = type;
            code.flags = c.flags | CodeFlag::PlainVisible;
            code.vertexCodes = {Code("CORNER").number};
            const AnalysisFinding found =
                CheckObjectDefinition(database, Make(code, c.visible, c.primary), AnalysisPart::Geometry);
            EXPECT_EQ(found.error.GetCode(), static_cast<int>(c.fault)) << found.error.GetMessage();
            EXPECT_EQ(found.position ? static_cast<int>(*found.position) : -1, c.position);
        }
    }
};

constexpr CodeFlags twoLists = CodeFlag::PrimaryList | CodeFlag::PlainPrimary;
constexpr CodeFlags edges = CodeFlag::EdgesVisible | CodeFlag::EdgesPrimary;
constexpr const char* square = "0,0> 0,9 9,9 9,0 0,0";

} // namespace

TEST_F(GeometryRulesTest, AreasAreClosedContoursThatDoNotCross)
{
    CheckCases(CodeType::Area,
               {
                   {{}, square, "", None},
                   {{}, "0,0> 0,9 9,9 0,0", "", None},
                   {{}, "0,0> 0,9 0,0", "", VertexCount},
                   {{}, "", "", VertexCount},
                   {CodeFlag::NoGeometry, "", "", None},
                   {CodeFlag::SingleVertex, "0,0", "", None},
                   {{}, "0,0 0,9 9,9 9,0 0,0", "", Outline, 0},
                   {{}, "0,0> 0,9 9,9 9,0", "", Outline, 0},
                   {{}, "0,0> 9,9 0,9 9,0 0,0", "", Outline, 0},
                   {{}, "0,0> 0,9 9,9 9,0 0,0 2,2o 2,4 4,4 2,2", "", None},
                   {{}, "0,0> 0,9 9,9 9,0 0,0 2,2o 2,12 4,4 2,2", "", Outline, 0},
                   {{}, "0,0> 0,9 9,9 9,0 0,0 2,2o 2,4 2,2", "", Outline, 5},
                   {{}, "0,0> 0,9 9,9 9,0 0,0 2,2o 2,2", "", RepeatedPoint, 5},
                   {CodeFlag::OneHole, "0,0> 0,9 9,9 9,0 0,0 2,2o 2,4 4,4 2,2 5,5o 5,6 6,6 5,5", "", ManyHoles},
                   {CodeFlag::OneOuterContour, "0,0> 0,9 9,9 0,0 20,0> 20,9 29,9 20,0", "", ManyContours},
                   {{}, "0,0> 0,9( 5,12 9,9 9,0 0,0", "", ArcNotAllowed, 1},
                   {CodeFlag::Arcs, "0,0> 0,9( 5,12 9,9 9,0 0,0", "", None},
                   {CodeFlag::Arcs, "0,0> 0,9 9,9 9,0( 0,0", "", Arc, 3},
                   {{}, "0,0> 0,9* 9,9 9,0 0,0", "", GapNotAllowed, 1},
                   {{}, "0,0> 0,9a 9,9a 9,0 0,0", "", EdgeNotAllowed, 1},
                   {edges, "0,0> 0,9a 9,9a 9,0 0,0", "", None},
                   {edges, "0,0> 0,9a 9,9ab 9,0b 0,0", "", None},
                   {edges, "0,0> 0,9a 9,9ab 9,0ab 0,0", "", EdgeMarks, 2},
                   {{}, "0,0> -9000000,9 9,9 9,0 0,0", "", WrongPosition, 1},
               });
}

TEST_F(GeometryRulesTest, PrimaryGeometryHasItsOwnRules)
{
    CheckCases(CodeType::Area, {
                                   {{}, square, square, PrimaryNotAllowed},
                                   {CodeFlag::PrimaryList, square, square, EdgesMissing},
                                   {twoLists, square, square, None},
                                   // Vertices of the primary geometry are counted first.
                                   {twoLists, "0,0> 9,9 0,9 9,0 0,0", square, Outline, 5},
                                   {twoLists, square, "0,0> 9,9 0,9 9,0 0,0", Outline, 0},
                                   {twoLists | CodeFlag::Gaps, square, "0,0>* 0,9 9,9 9,0 0,0", GapNotAllowed, 0},
                                   // A directional area is drawn along any line.
                                   {twoLists | CodeFlag::Directional, "0,0 5,5", square, None},
                                   {twoLists | CodeFlag::Directional, "0,0", square, VertexCount},
                                   {twoLists | CodeFlag::Directional, "0,0 5,5 5,5", square, RepeatedPoint, 6},
                               });
}

TEST_F(GeometryRulesTest, LinesRunAlongTwoEdgesThatDoNotCross)
{
    CheckCases(CodeType::Line, {
                                   {{}, "0,0 0,9", "", None},
                                   {{}, "0,0", "", VertexCount},
                                   {CodeFlag::SingleVertex, "0,0", "", None},
                                   {{}, "0,0 0,9 0,9 5,5", "", RepeatedPoint, 1},
                                   {CodeFlag::Arcs, "0,0 0,9( 5,5", "", Arc, 1},
                                   {edges, "0,0a 0,9a 5,9b 5,0b", "", None},
                                   {edges, "0,0a 0,9ab 5,0b", "", None},
                                   {edges, "0,0a 0,9a 5,0b 5,9b", "", EdgeMarks},
                                   {edges, "0,0 0,9a 5,9b 5,0b", "", EdgeMarks},
                                   {edges, "0,0a 0,9a 5,9 5,0b", "", EdgeMarks},
                                   {edges, "0,0b 0,9b", "", EdgeMarks},
                                   // Two rings must run against each other.
                                   {edges, "0,0a 0,9a 9,9a 0,0a 2,3b 3,4b 2,4b 2,3b", "", None},
                                   {edges, "0,0a 0,9a 9,9a 0,0a 2,3b 2,4b 3,4b 2,3b", "", EdgeMarks},
                                   {edges | CodeFlag::Arcs, "0,0a 0,5a( 0,9a 5,9b 5,0b", "", Arc, 1},
                                   {edges | CodeFlag::Arcs, "0,0a( 2,5a 0,9a 5,9b 5,0b", "", None},
                               });
}

TEST_F(GeometryRulesTest, VerticesStandOnPointsOfTheRightCodes)
{
    const OBJHANDLE device = AddPoint("GSPPRB", Place(0, 0)), tree = AddPoint("TREE", Place(0, 1));
    MapObject pipe(Code("PIPE"));
    pipe.EditParts().visible = {{device.Index(), {}}, {database.AddVertexPoint(Place(0, 9)).Index(), {}}};
    EXPECT_EQ(Check(pipe, AnalysisPart::Geometry), 0);
    pipe.EditParts().visible[0].point = tree.Index();
    EXPECT_EQ(Check(pipe, AnalysisPart::Geometry), static_cast<int>(PointCode));
    pipe.EditParts().visible[0].point = 4711;
    EXPECT_EQ(Check(pipe, AnalysisPart::Geometry), static_cast<int>(LostPoint));
    pipe.EditParts().visible[0].point = device.Index();
    ASSERT_FALSE(database.RemoveObject(device).IsError());
    EXPECT_EQ(Check(pipe, AnalysisPart::Geometry), static_cast<int>(RemovedPoint));
    pipe.active = false;
    EXPECT_EQ(Check(pipe, AnalysisPart::Geometry), 0);
}

TEST_F(GeometryRulesTest, ConduitsMeetAtTheirEnds)
{
    const OBJHANDLE device = AddPoint("GSPPRB", Place(0, 5));
    const auto add = [&](std::string_view code, const char* from, const char* to, std::string_view function) {
        MapObject line = Make(Code(code), from);
        line.EditParts().visible.push_back({device.Index(), {}});
        for (const VERTSTC& vertex : Vertices(to))
            line.EditParts().visible.push_back(vertex);
        Set(line, "FNP", function);
        return database.AddObject(std::move(line));
    };
    const auto check = [&](OBJHANDLE line) {
        const AnalysisFinding found = CheckObjectDefinition(database, Get(line), AnalysisPart::Geometry);
        EXPECT_EQ(found.error.GetCode() == static_cast<int>(InnerNode), found.error.IsWarning());
        return std::pair(found.error.GetCode(), found.position.value_or(0));
    };
    const std::pair<int, std::size_t> sound = {0, 0}, plainEnd = {static_cast<int>(PlainNode), 0};
    const auto inner = [](std::size_t vertex) { return std::pair(static_cast<int>(InnerNode), vertex); };

    // Pipes of one function end where they meet; others may cross.
    const OBJHANDLE through = add("PIPE", "0,0", "0,9", "main");
    const OBJHANDLE other = add("PIPE", "9,5", "", "drain");
    EXPECT_EQ(check(through), sound);
    const OBJHANDLE branch = add("PIPE", "-9,5", "", "main");
    EXPECT_EQ(check(through), inner(1));
    EXPECT_EQ(check(branch), inner(1));
    // Its halves take the place of a pipe that is divided there.
    EXPECT_EQ(
        CheckObjectDefinition(database, Get(branch), AnalysisPart::Geometry, nullptr, {&through, 1}).error.GetCode(),
        0);
    EXPECT_EQ(check(other), sound);

    // A cable whose function begins with g or r has devices at its ends, and no other cable runs through there.
    const OBJHANDLE cable = add("CABLE", "1,1", "1,9", "p");
    EXPECT_EQ(check(add("CABLE", "5,5", "", "p")), sound);
    EXPECT_EQ(check(add("CABLE", "4,4", "", "r")), plainEnd);
    EXPECT_EQ(check(cable), inner(1));
    MapObject ending = Get(cable);
    Set(ending, "FNP", "g");
    ending.EditParts().visible = {{device.Index(), {}}, {AddPoint("GSPPRB", Place(7, 7)).Index(), {}}};
    ending.handle = {};
    EXPECT_EQ(check(database.AddObject(ending)), inner(0));
}
