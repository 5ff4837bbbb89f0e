/*
 * Checks how a coordinate system names its map sheets and finds them again from the name. The main
 * path is a loop: MapName turns a point and a scale into a name, MapNameCtrl and Scale4MapName
 * read that name, and GetVertex turns it back into corners. Tables fix known sheets, points on
 * sheet lines and badly formed names, and a random test runs the loop over the listed systems. In
 * plane points x is northing and y is easting, so an upper left corner has the larger x and the
 * smaller y.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/ucs/qvucs.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using enum CQvBaseScale::QvScales;

CQvUcs System(std::string_view name)
{
    return CQvUcs::GetQvUcs(name).value;
}

// One expected sheet, a rectangle in the plane: 6.173.22 runs from 5785000 to 5790000 in x and
// from 6508000 to 6516000 in y, so it is 5 km high and 8 km wide.
struct Sheet
{
    CQvBaseScale::QvScales scale;
    const char* name;
    CQvPoint2 upperLeft;
    CQvPoint2 lowerRight;
};

struct Example
{
    // In 1965_1 the name 143 means row 4 and column 3, both counted from 0, with the row written
    // as 10 + 4. Its upper left corner is 5680000 - 4 * 40000 = 5520000 and 4352000 + 3 * 64000 =
    // 4544000. Each of the next three digits, down to 1:10000, picks a quarter and so halves both
    // sides.
    std::string system;
    // WARSZAWA numbers its 1:500 sheets from 1 to 25 in blocks of 1500 by 2000 metres around the
    // origin. N3W3 covers x from 3000 to 4500 and y from -6000 to -4000, and the point is in its
    // top left sheet, hence 1N3W3. Smaller scales join blocks: in N3-4W3-4 the sheet in the third
    // row and third column is 2 * 5 + 2 + 1 = 13.
    CQvPoint2 point;
    // OPOLE numbers its 1:1000 sheets from 1 to 100 across the 1:10000 sheet: IV-65 has row (16500
    // - 13500) / 500 = 6 and column (65200 - 62000) / 800 = 4, so 6 * 10 + 4 + 1 = 65. RAUENBERG
    // counts 1:500 sheets the same way within a 1:5000 quarter, as in II-D-29.
    std::vector<Sheet> sheets;
};

// KRAKÓW numbers fall by 1 per column to the east and rise by 50 per row to the north. From 1124,
// ten columns west and nine rows up lead to 1124 + 10 + 450 = 1584; nine columns east and nine
// rows down lead to 1124 - 9 - 450 = 665. Its quarters start at the lower right: A is lower right,
// C upper right and D upper left.
const std::vector<Example> Examples = {
    {"2000_18",
     {5789123.4, 6512345.6},
     {{Scale10000, "6.173.22", {5790000, 6508000}, {5785000, 6516000}},
      {Scale5000, "6.173.22.2", {5790000, 6512000}, {5787500, 6516000}},
      {Scale2000, "6.173.22.03", {5790000, 6511200}, {5789000, 6512800}},
      {Scale1000, "6.173.22.03.4", {5789500, 6512000}, {5789000, 6512800}},
      {Scale500, "6.173.22.03.4.3", {5789250, 6512000}, {5789000, 6512400}},
      {Scale250, "6.173.22.03.4.3.4", {5789125, 6512200}, {5789000, 6512400}}}},
    {"1965_1",
     {5512345.6, 4567890.1},
     {{Scale100000, "143", {5520000, 4544000}, {5480000, 4608000}},
      {Scale50000, "143.1", {5520000, 4544000}, {5500000, 4576000}},
      {Scale25000, "143.12", {5520000, 4560000}, {5510000, 4576000}},
      {Scale10000, "143.123", {5515000, 4560000}, {5510000, 4568000}},
      {Scale5000, "143.123.4", {5512500, 4564000}, {5510000, 4568000}},
      {Scale2000, "143.123.15", {5513000, 4566400}, {5512000, 4568000}},
      {Scale1000, "143.123.154", {5512500, 4567200}, {5512000, 4568000}},
      {Scale500, "143.123.154.2", {5512500, 4567600}, {5512250, 4568000}},
      {Scale250, "143.123.154.24", {5512375, 4567800}, {5512250, 4568000}}}},
    {"KRAKÓW"_pl,
     {-30123.4, 290456.7},
     {{Scale2000, "1124", {-30000, 289600}, {-31000, 291200}},
      {Scale1000, "1124C", {-30000, 290400}, {-30500, 291200}},
      {Scale500, "1124C4", {-30000, 290400}, {-30250, 290800}},
      {Scale250, "1124C44", {-30000, 290400}, {-30125, 290600}}}},
    {"BIELSKO BIAŁA"_pl,
     {17654.3, 28765.4},
     {{Scale10000, "15-24", {20000, 24000}, {15000, 32000}},
      {Scale5000, "15-24-B", {20000, 28000}, {17500, 32000}},
      {Scale2000, "15-24-13", {18000, 27200}, {17000, 28800}},
      {Scale1000, "15-24-13b", {18000, 28000}, {17500, 28800}},
      {Scale500, "15-24-13b4", {17750, 28400}, {17500, 28800}}}},
    {"OLSZTYN",
     {22345.6, 76543.2},
     {{Scale10000, "2072", {25000, 72000}, {20000, 80000}},
      {Scale5000, "2072-D", {22500, 76000}, {20000, 80000}},
      {Scale2000, "2072-13", {23000, 75200}, {22000, 76800}},
      {Scale1000, "2072-13.D", {22500, 76000}, {22000, 76800}},
      {Scale500, "2072-13.D-2", {22500, 76400}, {22250, 76800}}}},
    {"ŁÓDŹ"_pl,
     {48765.4, 53210.9},
     {{Scale10000, "56", {50000, 50000}, {45000, 58000}},
      {Scale5000, "56(1)", {50000, 50000}, {47500, 54000}},
      {Scale2000, "56(08)", {49000, 53200}, {48000, 54800}},
      {Scale1000, "56(08-a)", {49000, 53200}, {48500, 54000}},
      {Scale500, "56(08-a-1)", {49000, 53200}, {48750, 53600}},
      {Scale250, "56(08-a-1-c)", {48875, 53200}, {48750, 53400}}}},
    {"OPOLE",
     {13456.7, 65432.1},
     {{Scale10000, "IV", {16500, 62000}, {11500, 70000}},
      {Scale5000, "IV-C", {14000, 62000}, {11500, 66000}},
      {Scale2000, "IV-XVIII", {13500, 65200}, {12500, 66800}},
      {Scale1000, "IV-65", {13500, 65200}, {13000, 66000}},
      {Scale500, "IV-65-a", {13500, 65200}, {13250, 65600}}}},
    {"OSTRÓW WLKP"_pl,
     {15123.4, 28456.7},
     {{Scale10000, "B", {17500, 27200}, {12500, 35200}},
      {Scale1000, "22", {15500, 28000}, {15000, 28800}},
      {Scale500, "22d", {15250, 28400}, {15000, 28800}}}},
    {"POZNAŃ"_pl,
     {117340.2, 40150.7},
     {{Scale10000, "N2E2", {120000, 36000}, {115000, 44000}},
      {Scale5000, "N2E2-D", {117500, 40000}, {115000, 44000}},
      {Scale2000, "N2E2-XIII", {118000, 39200}, {117000, 40800}},
      {Scale1000, "N2E2-56", {117500, 40000}, {117000, 40800}},
      {Scale500, "N2E2-56-a", {117500, 40000}, {117250, 40400}},
      {Scale250, "N2E2-56-a-3", {117375, 40000}, {117250, 40200}}}},
    {"LOKALNY",
     {2345.6, -1234.5},
     {{Scale10000, "N1W1", {5000, -8000}, {0, 0}},
      {Scale5000, "N1W1-D", {2500, -4000}, {0, 0}},
      {Scale2000, "N1W1-XV", {3000, -1600}, {2000, 0}},
      {Scale1000, "N1W1-59", {2500, -1600}, {2000, -800}},
      {Scale500, "N1W1-59-a", {2500, -1600}, {2250, -1200}}}},
    {"RADOM",
     {103210.4, 101234.5},
     {{Scale10000, "NW-4", {105500, 94000}, {100500, 102000}},
      {Scale5000, "NW-4.2", {105500, 98000}, {103000, 102000}},
      {Scale2000, "NW-4-15", {103500, 100400}, {102500, 102000}},
      {Scale1000, "NW-4-15-b", {103500, 101200}, {103000, 102000}},
      {Scale500, "NW-4-15-b-3", {103250, 101200}, {103000, 101600}}}},
    {"RAUENBERG",
     {56789.2, 83210.9},
     {{Scale10000, "II", {60000, 76000}, {55000, 84000}},
      {Scale5000, "II-D", {57500, 80000}, {55000, 84000}},
      {Scale2000, "II-XX", {57000, 82400}, {56000, 84000}},
      {Scale1000, "II-XXb", {57000, 83200}, {56500, 84000}},
      {Scale500, "II-D-29", {57000, 83200}, {56750, 83600}}}},
    {"SGROW",
     {-43210.4, -30123.6},
     {{Scale10000, "-45-32", {-40000, -32000}, {-45000, -24000}},
      {Scale5000, "-45-32-(C)", {-42500, -32000}, {-45000, -28000}},
      {Scale2000, "-45-32-(17)", {-43000, -30400}, {-44000, -28800}},
      {Scale1000, "-45-32-(17-a)", {-43000, -30400}, {-43500, -29600}},
      {Scale500, "-45-32-(17-a-1)", {-43000, -30400}, {-43250, -30000}}}},
    {"SZCZECIN",
     {37654.3, 91234.5},
     {{Scale10000, "8-02", {40000, 84000}, {35000, 92000}},
      {Scale5000, "8-02 B", {40000, 88000}, {37500, 92000}},
      {Scale2000, "8-02 XV", {38000, 90400}, {37000, 92000}},
      {Scale1000, "8-02 XVb", {38000, 91200}, {37500, 92000}},
      {Scale500, "8-02 B-99", {37750, 91200}, {37500, 91600}}}},
    {"WARSZAWA",
     {4321.7, -5678.2},
     {{Scale500, "1N3W3", {4500, -6000}, {4200, -5600}},
      {Scale1000, "13N3-4W3-4", {4800, -6400}, {4200, -5600}},
      {Scale2000, "7N1-4W1-4", {4800, -6400}, {3600, -4800}},
      {Scale5000, "19N1-10W1-10", {6000, -8000}, {3000, -4000}},
      {Scale10000, "25N1-20W1-20", {6000, -8000}, {0, 0}}}},
    {"ZIELONA GÓRA"_pl,
     {15678.9, 52345.6},
     {{Scale10000, "4", {17250, 51800}, {12250, 59800}},
      {Scale5000, "4A", {17250, 51800}, {14750, 55800}},
      {Scale2000, "4-06", {16250, 51800}, {15250, 53400}},
      {Scale1000, "4-06-c", {15750, 51800}, {15250, 52600}},
      {Scale500, "4-06-c-2", {15750, 52200}, {15500, 52600}}}},
    {"ELD84_15",
     {3641234.5, 187654.3},
     {{Scale50000, "8D-55", {3650000, 170000}, {3620000, 200000}},
      {Scale10000, "8D-55-8", {3644000, 182000}, {3638000, 188000}},
      {Scale1000, "8D-55-8-50", {3641600, 187400}, {3641000, 188000}}}},
    {"OPM",
     {23456.7, 41234.5},
     {{Scale10000, "20-40", {25000, 40000}, {20000, 48000}},
      {Scale5000, "20-40(A)", {25000, 40000}, {22500, 44000}},
      {Scale2000, "20-40(06)", {24000, 40000}, {23000, 41600}},
      {Scale1000, "20-40(06d)", {23500, 40800}, {23000, 41600}},
      {Scale500, "20-40(06d-2)", {23500, 41200}, {23250, 41600}}}},
    {"PYRZYCE",
     {5881234.5, 5487654.3},
     {{Scale10000, "00-08", {5883000, 5484000}, {5878000, 5492000}},
      {Scale2000, "00-08(08)", {5882000, 5487200}, {5881000, 5488800}},
      {Scale500, "00-08(08c-4)", {5881250, 5487600}, {5881000, 5488000}}}},
};

} // namespace

TEST(MapSheets, AreNamedAndFoundInEverySystemOfThePlane)
{
    for (const Example& example : Examples) {
        const CQvUcs ucs = System(example.system);
        for (const Sheet& sheet : example.sheets) {
            SCOPED_TRACE(example.system + " " + sheet.name);
            EXPECT_EQ(ucs.MapName(example.point, sheet.scale).value, sheet.name);
            EXPECT_EQ(ucs.Scale4MapName(sheet.name).value, sheet.scale);
            EXPECT_TRUE(ucs.MapNameCtrl(sheet.name));
            // The second argument narrows the check to one scale. No sheet in the table is at
            // 1:200000, so the same name must now be refused.
            EXPECT_FALSE(ucs.MapNameCtrl(sheet.name, Scale200000));
            const auto [corners, error] = ucs.GetVertex(sheet.name);
            EXPECT_FALSE(error.IsError()) << error.GetMessage();
            EXPECT_EQ(corners.upperLeft, sheet.upperLeft);
            EXPECT_EQ(corners.lowerRight, sheet.lowerRight);
            EXPECT_EQ(corners.lowerMiddle.y, (sheet.upperLeft.y + sheet.lowerRight.y) / 2);
        }
    }
}

// Which sheet owns a line differs between systems, so one common rule cannot replace these cases.
// In 2000_18 the lower line belongs to the sheet: 5790000 opens row 174. In 1965_1 the upper line
// does: 5515000 is still in 143.123, and the lower end of the system, 5280000, is outside.
TEST(MapSheets, PointsOnSheetLinesAndAtTheEdgeOfTheSheets)
{
    // An empty name: no sheet holds the point.
    struct
    {
        // KRAKÓW gives the lower and the right line to the sheet and does not cut coordinates to
        // whole metres: y 304000 is still in 1166, but 304000.0000001 is in 1165.
        std::string system;
        // Near a line the result depends on how a system makes coordinates whole. LOKALNY cuts
        // towards zero, so -0.5 becomes 0 and lands in N1E1, while -1 lands in S1W1. SGROW rounds
        // to the nearest metre: -20000.6 becomes -20001 and is inside, -20000.4 becomes -20000 and
        // is outside.
        CQvPoint2 point;
        // ŁÓDŹ adds 10 per row to the south and 1 per column to the east, so 56 leads to 56 + 3 *
        // 10 + 4 = 90. The sheet below that would be 100, which is not a valid name there, so the
        // result is empty.
        CQvBaseScale::QvScales scale;
        // A sheet can be larger than the area that gets its name: B of OSTRÓW WLKP reaches y
        // 35200, yet a point at 30400 has no name any more.
        const char* name;
    } const cases[] = {
        {"2000_18", {5790000, 6512345.6}, Scale1000, "6.174.22.23.4"},
        {"2000_18", {5789999.9999, 6512345.6}, Scale1000, "6.173.22.03.2"},
        {"2000_18", {0.5, 6512345.6}, Scale1000, ""},
        {"2000_18", {5789123, 7124000}, Scale10000, ""},
        {"1965_1", {5515000.3, 4567890}, Scale10000, "143.123"},
        {"1965_1", {5514999.9, 4567890}, Scale10000, "143.123"},
        {"1965_1", {5680000, 4567890}, Scale10000, "103.121"},
        {"1965_1", {5280000.5, 4567890}, Scale10000, ""},
        {"1965_1", {5512345, 4352000}, Scale10000, "140.113"},
        {"1965_1", {5512345, 4864000}, Scale10000, ""},
        {"KRAKÓW"_pl, {-40000, 305600}, Scale250, "665A11"},
        {"KRAKÓW"_pl, {-21000.0000001, 273600.0001}, Scale250, "1584D44"},
        {"KRAKÓW"_pl, {-39000, 300000}, Scale2000, "718"},
        {"KRAKÓW"_pl, {-30000, 304000}, Scale2000, "1166"},
        {"KRAKÓW"_pl, {-30000, 304000.0000001}, Scale2000, "1165"},
        {"KRAKÓW"_pl, {-21000, 280000}, Scale2000, ""},
        {"KRAKÓW"_pl, {-30000, 273600}, Scale2000, ""},
        {"KRAKÓW"_pl, {-40000.5, 300000}, Scale2000, ""},
        {"BIELSKO BIAŁA"_pl, {29999.9, 47999.9}, Scale500, "25-40-05b2"},
        {"BIELSKO BIAŁA"_pl, {16000, 25600}, Scale2000, "15-24-17"},
        {"BIELSKO BIAŁA"_pl, {30000, 30000}, Scale500, ""},
        {"BIELSKO BIAŁA"_pl, {14999.9, 24000}, Scale500, ""},
        {"OLSZTYN", {10000, 56000}, Scale500, "1056-21.C-3"},
        {"OLSZTYN", {10000, 96000}, Scale500, ""},
        {"ŁÓDŹ"_pl, {50000, 50000}, Scale250, "46(21-c-3-c)"},
        {"ŁÓDŹ"_pl, {30000, 85000}, Scale10000, "90"},
        {"ŁÓDŹ"_pl, {29999, 85000}, Scale10000, ""}, // the sheet without a name
        {"ŁÓDŹ"_pl, {75000, 10000}, Scale10000, ""},
        {"OPOLE", {16500, 54000}, Scale500, "I-91-c"},
        {"OPOLE", {1500, 62000}, Scale10000, "XXIII"},
        {"OPOLE", {11500, 54000}, Scale10000, "III"},
        {"OPOLE", {6500, 54000}, Scale10000, ""}, // no sheet was needed here
        {"OPOLE", {21500, 54000}, Scale10000, ""},
        {"OSTRÓW WLKP"_pl, {15000, 28000}, Scale500, "22c"},
        {"OSTRÓW WLKP"_pl, {12500, 20000}, Scale10000, "A"},
        {"OSTRÓW WLKP"_pl, {12499.9, 20000}, Scale10000, "C"},
        {"OSTRÓW WLKP"_pl, {15000, 30399.9}, Scale10000, "B"},
        {"OSTRÓW WLKP"_pl, {15000, 30400}, Scale10000, ""},
        {"OSTRÓW WLKP"_pl, {9500, 24000}, Scale10000, ""},
        {"OSTRÓW WLKP"_pl, {17250, 19600}, Scale1000, ""},
        {"OSTRÓW WLKP"_pl, {17500, 24100}, Scale1000, ""},
        {"POZNAŃ"_pl, {110000, 28000}, Scale250, "N1E1-91-c-3"},
        {"POZNAŃ"_pl, {108000, 20000}, Scale250, "S1W1-31-c-3"},
        {"LOKALNY", {-0.5, -0.5}, Scale10000, "N1E1"},
        {"LOKALNY", {-1, -1}, Scale10000, "S1W1"},
        {"LOKALNY", {10005000, 0}, Scale10000, ""},
        {"RADOM", {95499.9, 109999.9}, Scale500, "SW-1-5-b-2"},
        {"RADOM", {75500, 94000}, Scale10000, "SW-8"},
        {"RADOM", {75499.9, 94000}, Scale10000, ""},
        {"RADOM", {115500, 110000}, Scale10000, ""},
        {"RAUENBERG", {65000, 76000}, Scale500, "I-A-01"},
        {"RAUENBERG", {60000, 76000}, Scale500, "II-A-01"},
        {"RAUENBERG", {55000, 76000}, Scale10000, ""},
        {"SGROW", {-59999.5, -47999.5}, Scale500, "-60-48-(21-c-3)"},
        {"SGROW", {-20000.6, -8000.6}, Scale500, "-25-16-(5-b-2)"},
        {"SGROW", {-20000.4, -8000.4}, Scale500, ""},
        {"SZCZECIN", {59999.9, 107999.9}, Scale500, "12-1 B-10"},
        {"SZCZECIN", {20000, 100000}, Scale500, "5-1 C-91"},
        {"SZCZECIN", {20000, 75999.9}, Scale500, ""},
        {"WARSZAWA", {0, 0}, Scale500, "21N1O1"},
        {"WARSZAWA", {-1500, 1999.9}, Scale500, "25S1O1"},
        {"WARSZAWA", {150000, 0}, Scale500, ""},
        {"ZIELONA GÓRA"_pl, {22249.9, 59799.9}, Scale500, "2-05-b-2"},
        {"ZIELONA GÓRA"_pl, {22250, 50000}, Scale500, ""},
        {"ELD84_15", {3644000, 187654.3}, Scale1000, "8D-55-3-100"},
        {"ELD84_15", {3650000, 170000}, Scale1000, "8D-56-21-91"},
        {"ELD84_15", {3650000, 79999}, Scale1000, ""},
        {"ELD84_15", {3650000, 319999.9999}, Scale50000, "8H-56"},
        {"ELD79_09", {2100000, 150000}, Scale50000, "5C-4"},
        {"OPM", {24000, 41234.5}, Scale2000, "20-40(01)"},
        {"OPM", {23500, 40800}, Scale1000, "20-40(06b)"},
        {"OPM", {-1000, 40800}, Scale1000, ""},
        {"OPM", {100000, 40800}, Scale1000, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.system + " " + c.name);
        const auto [name, error] = System(c.system).MapName(c.point, c.scale);
        EXPECT_EQ(name, c.name) << c.point.x << ' ' << c.point.y;
        // An empty name must come with CodeOutsideWindow and no other code, so a failure of
        // another kind does not pass as a point off the sheets.
        EXPECT_EQ(error.GetCode(), *c.name ? 0 : CQvUcs::CodeOutsideWindow);
    }
}

// In which sheets are rectangles.
CQvPoint2 SheetPlace(const CQvUcs& ucs, const CQvPoint2& point)
{
    // Sheets of these systems are bounded by parallels and meridians, which bend in the plane; in
    // latitude and longitude they can be compared with plain bounds.
    if (!ucs.IsTopography())
        return point;
    const qv::GeodeticPoint place = ucs.GeodesicXYZ2BLH(point);
    return {place.latitude, place.longitude};
}

// Every sheet of a system bears a name that leads back to it, at every scale.
TEST(MapSheets, NamesLeadBackToTheirSheets)
{
    std::mt19937 random(7);
    for (const auto& [name, description] : CQvUcs::GetNameUcsArr()) {
        const CQvUcs ucs = System(name);
        std::uniform_real_distribution<double> x(ucs.GetBottom(), ucs.GetTop()), y(ucs.GetLeft(), ucs.GetRight());
        // The middle of sheet B of OSTRÓW WLKP is at y (27200 + 35200) / 2 = 31200, past 30400
        // where its names end. A sheet between parallels can likewise be cut by the extent of its
        // system. In the other systems an error for the middle is a failure.
        const bool mayReachBeyond = ucs.IsTopography() || name == "OSTRÓW WLKP"_pl;
        int named = 0;
        for (int i = 0; i < 300; ++i) {
            const CQvPoint2 point{x(random), y(random)};
            for (const CQvBaseScale::QvScales scale : CQvBaseScale::All) {
                const auto [emblem, error] = ucs.MapName(point, scale);
                // A system need not have sheets at this scale, and a point within its extent may
                // still lie off the sheets. The count checked after the loop keeps this from
                // skipping nearly everything unnoticed.
                if (error.IsError())
                    continue;
                ++named;
                SCOPED_TRACE(name + " " + emblem);
                ASSERT_LE(emblem.size(), 17u);
                ASSERT_EQ(ucs.Scale4MapName(emblem).value, scale);
                const auto [corners, failure] = ucs.GetVertex(emblem);
                ASSERT_FALSE(failure.IsError());
                const CQvPoint2 place = SheetPlace(ucs, point), upper = SheetPlace(ucs, corners.upperLeft),
                                lower = SheetPlace(ucs, corners.lowerRight);
                // Up to a metre, since coordinates are cut to whole ones.
                ASSERT_TRUE(place.x > lower.x - 1 && place.x < upper.x + 1);
                // For systems between parallels the margin is one second of arc and not a metre,
                // because SheetPlace returns seconds there.
                ASSERT_TRUE(place.y > upper.y - 1 && place.y < lower.y + 1);
                // The middle of a sheet at the edge may lie outside the extent of the system, or of the numbered block.
                const CQvPoint2 middle{(corners.upperMiddle.x + corners.lowerMiddle.x) / 2,
                                       (corners.upperMiddle.y + corners.lowerMiddle.y) / 2};
                const auto again = ucs.MapName(middle, scale);
                ASSERT_TRUE(again.value == emblem || (again.IsError() && mayReachBeyond));
            }
        }
        EXPECT_GT(named, 300) << name;
    }
}

TEST(MapSheets, ChecksTheFormOfNames)
{
    struct
    {
        std::string system;
        // KRAKÓW 700 has the right form, but the lowest row ends at 665 + 19 = 684 and the next
        // one starts at 715. In BIELSKO BIAŁA 16-24 names no sheet because the first number is the
        // lower edge in kilometres and sheets are 5 km high; 15-24-29 exceeds the 25 sheets at
        // 1:2000.
        std::vector<const char*> wellFormed; // but no sheet is called so
        // The form bounds numbers only loosely: in 2000_18 the ending 26 passes and 30 does not,
        // though neither is among the 25 sheets.
        std::vector<const char*> wrong;
    } const cases[] = {
        {"2000_18",
         {"6.173.22.00", "6.173.22.26"},
         {"", "6", "6.173.2", "6.173.22.5", "9.173.22", "7.173.22", "6.173.22.03.4.3.45", "6.abc.de", "6.173.22.30"}},
        {"1965_1", {}, {"243.123", "118", "143.123.26", "143.", "143.12.", "143.5", "14a"}},
        {"KRAKÓW"_pl, {"1585", "700", "000"}, {"665E", "665A5", "665A1a", "66", "12345"}},
        {"BIELSKO BIAŁA"_pl, {"30-48", "15-24-29", "15-24-00", "16-24"}, {"1524", "15-24-13B", "15-24-13b5"}},
        {"OLSZTYN", {"2072-00"}, {"20721", "2072-13.b", "2072-13.B3"}},
        {"ŁÓDŹ"_pl, {}, {"00", "100", "56(5)", "56(00)", "56(26)", "56(08-e)", "56(08-a-1-c", "56(1)x"}},
        {"OPOLE", {"I-XXX", "I-00", "I-101"}, {"IX", "I-", "I-E", "I-5a", "I-57-e", "I-57-a-", "-"}},
        {"OSTRÓW WLKP"_pl, {}, {"145", "Aa", "99", "022", "22x", "22e"}},
        {"POZNAŃ"_pl,
         {"N2E2-05", "N2E2-101"},
         {"N2E2-56-e", "N2E2-56-a-5", "N0E1", "NE", "N2", "N99999999999999999999E1", "N-1E1"}},
        {"RADOM", {"NO-1-0", "NO-1-99"}, {"NO-9", "NX-1", "NO-1.5", "NO-1-7-e"}},
        {"RAUENBERG", {"I-A-101"}, {"III", "I-E", "I-XVIIIe", "IIA"}},
        {"SGROW", {"-45-32-(26)"}, {"-45-32-(17-e)", "-45-32-(26))", "45-32"}},
        {"SZCZECIN", {"8-1 A-250"}, {"4-1", "13-1", "8-04", "8-001", "8-1A", "8-1 E"}},
        {"WARSZAWA", {}, {"26N1O1", "1N0O1", "1N1-3O1-3", "1N2-3O2-3", "1N1O123", "1X1O1", "N1O1", "1N1-2O1-4"}},
        {"ZIELONA GÓRA"_pl, {"4-00", "4-26"}, {"7", "0", "4E", "4-6", "4-36", "4-06c", "4-06-c-5"}},
        {"ELD84_15", {"8D-55-0", "8D-55-26"}, {"8D-00", "D-55", "9D-55", "8I-55", "8D-55-8-"}},
        {"OPM", {"20-40(29)", "20-40(00)"}, {"20-40(E)", "20-40(36)", "20-40(06e)", "20-40(06d-5)", "2-40", "20-4"}},
        {"1992",
         {},
         {"N-34-XXXVII", "N-34-145", "N-61", "W-34", "N-34-139-E", "N-34-139-(257)", "N-34-1)-(5)", "N-34-"}},
        {"UTM84_15", {}, {"", "N", "NI", "NI-33-145"}},
    };
    for (const auto& c : cases) {
        const CQvUcs ucs = System(c.system);
        for (const char* name : c.wellFormed) {
            EXPECT_TRUE(ucs.MapNameCtrl(name)) << c.system << ' ' << name;
            EXPECT_EQ(ucs.GetVertex(name).error.GetMessage(), "Nieprawidłowe godło mapy!"_pl) << name;
        }
        for (const char* name : c.wrong) {
            EXPECT_FALSE(ucs.MapNameCtrl(name)) << c.system << ' ' << name;
            EXPECT_TRUE(ucs.Scale4MapName(name).IsError()) << c.system << ' ' << name;
            EXPECT_TRUE(ucs.GetVertex(name).IsError()) << c.system << ' ' << name;
        }
    }
}

TEST(MapSheets, HostileNamesAreRefused)
{
    std::mt19937 random(11);
    const std::string signs = "0123456789NSEWO-.()IVXABCDabcd \0\xff"
                              "6";
    for (const auto& [system, description] : CQvUcs::GetNameUcsArr()) {
        const CQvUcs ucs = System(system);
        EXPECT_FALSE(ucs.MapNameCtrl(std::string(100000, '9')));
        EXPECT_FALSE(ucs.MapNameCtrl("I-" + std::string(100000, 'X') + "-"));
        for (int i = 0; i < 3000; ++i) {
            std::string name(random() % 12, ' ');
            for (char& c : name)
                c = signs[random() % signs.size()];
            const auto corners = ucs.GetVertex(name);
            // A random name may happen to be a real one, such as 56 in ŁÓDŹ, so refusal is not
            // demanded. What must hold is that an error and a null corner come together.
            EXPECT_EQ(corners.IsError(), corners.value.upperLeft.IsNull()) << system << ' ' << name;
        }
    }
}

TEST(MapSheets, FollowParallelsAndMeridiansOnTheInternationalMap)
{
    struct
    {
        const char* system;
        // 3133.5 minutes are 52 degrees 13.5 minutes, and bands of 4 degrees from the equator put
        // this in the fourteenth, N. 1262.25 minutes are 21 degrees 2.25 minutes: three full zones
        // of 6 degrees lie between Greenwich and the point, and 31 + 3 = 34.
        double latitude, longitude; // minutes
        // N-34 starts at 56 degrees north, 3360 minutes, and 18 degrees east, 1080 minutes. At
        // 1:100000 a sheet is 20 by 30 minutes, twelve to a row: (3360 - 3133.5) / 20 gives row 11
        // and (1262.25 - 1080) / 30 column 6, so 11 * 12 + 6 + 1 = 139. At 1:200000, with 40 by 60
        // minutes and six to a row, 5 * 6 + 3 + 1 = 34 is written XXXIV.
        std::vector<std::pair<CQvBaseScale::QvScales, const char*>> names;
    } const cases[] = {
        {"1992",
         3133.5,
         1262.25,
         {{Scale1000000, "N-34"},
          {Scale500000, "N-34-D"},
          {Scale200000, "N-34-XXXIV"},
          {Scale100000, "N-34-139"},
          {Scale50000, "N-34-139-A"},
          {Scale25000, "N-34-139-A-c"},
          {Scale10000, "N-34-139-A-c-1"}}},
        {"UTM84_15",
         1973,
         791,
         {{Scale1000000, "NI-33"},
          {Scale500000, "NI-33-C"},
          {Scale200000, "NI-33-XXVI"},
          {Scale100000, "NI-33-111"},
          {Scale50000, "NI-33-111-A"},
          {Scale25000, "NI-33-111-A-d"},
          {Scale10000, "NI-33-111-A-d-1"}}},
    };
    for (const auto& c : cases) {
        const CQvUcs ucs = System(c.system);
        const CQvPoint2 point = ucs.GeodesicBLH2XYZ({c.latitude * 60, c.longitude * 60});
        for (const auto& [scale, name] : c.names) {
            EXPECT_EQ(ucs.MapName(point, scale).value, name);
            EXPECT_EQ(ucs.Scale4MapName(name).value, scale) << name;
        }
    }

    const CQvUcs ucs = System("1992");
    const CQvPoint2 point = ucs.GeodesicBLH2XYZ({3133.5 * 60, 1262.25 * 60});
    EXPECT_EQ(ucs.MapName(point, Scale5000).error.GetMessage(), "Nieprawidłowa skala układu współrzędnych!"_pl);
    // MapNameTopography accepts a scale that MapName has just refused. Sheet 139 is split 16 by
    // 16: rows of 1.25 minutes down from 3140 give row 5, columns of 1.875 minutes from 1260 give
    // column 1, and 5 * 16 + 1 + 1 = 82.
    EXPECT_EQ(ucs.MapNameTopography(point, Scale5000).value, "N-34-139-(82)");
    EXPECT_EQ(ucs.MapNameTopography(point, Scale500).error.GetMessage(),
              "Nie można wyznaczyć godła mapy dla wybranej skali!"_pl);
    EXPECT_TRUE(System("2000_18").MapNameTopography({5789123, 6512345}, Scale10000).IsError());
    EXPECT_EQ(ucs.MapName(ucs.GeodesicBLH2XYZ({198001, 70000}), Scale10000).error.GetMessage(),
              "Współrzędne poza układem współrzędnych!"_pl);

    const auto corners = ucs.GetVertex("N-34-139-A-c-1").value;
    const auto expect = [&](const CQvPoint2& corner, double latitude, double longitude) {
        const auto place = ucs.GeodesicXYZ2BLH(corner);
        EXPECT_NEAR(place.latitude, latitude * 60, 1e-5);
        EXPECT_NEAR(place.longitude, longitude * 60, 1e-5);
    };
    // A 1:10000 sheet is 2.5 minutes high and 3.75 minutes wide, so the middle of its upper side
    // is at 1260 + 1.875.
    expect(corners.upperLeft, 3135, 1260);
    expect(corners.upperMiddle, 3135, 1261.875);
    expect(corners.lowerRight, 3132.5, 1263.75);
}

TEST(MapSheets, GridOfUtmReachesBothHemispheres)
{
    qv::UcsDefinition definition;
    for (const qv::UcsDefinition& system : qv::BuiltInSystems())
        if (system.name == "UTM84_21")
            definition = system;
    definition.emblemType = qv::MapEmblemType::Utm;
    definition.xFrameSize = 300;
    definition.fromB = 0;
    definition.toB = 80 * 3600;
    const CQvUcs ucs(definition);
    // Bands of the UTM grid are 8 degrees high: U runs from 48 to 56 and L from -16 to -8. Both
    // points lie in the upper half of their band and the eastern half of zone 34, hence B twice.
    // The southern point matters because a division that cuts towards zero would pick the wrong
    // row below the equator.
    for (const auto& [degrees, name] : {std::pair(52.225, "U-34-B"), std::pair(-10.0, "L-34-B")}) {
        const CQvPoint2 point = ucs.GeodesicBLH2XYZ({degrees * 3600, 21.0375 * 3600});
        EXPECT_EQ(ucs.MapName(point, Scale500000).value, name);
        const auto corners = ucs.GetVertex(name).value;
        EXPECT_LT(corners.lowerMiddle.x, point.x);
        EXPECT_GT(corners.upperMiddle.x, point.x);
    }
}

TEST(MapSheets, BaseCadastralSheets)
{
    const CQvUcs ucs = System("1965_1");
    // Sheets are numbered through the whole system from its upper left corner, 64 to a row:
    // (5680000 - 5515000) / 5000 = 33 and (4560000 - 4352000) / 8000 = 26, so 33 * 64 + 26 + 1 =
    // 2139.
    EXPECT_EQ(ucs.MapNameJS({5512345.6, 4567890.1}).value, "2139");
    const QvPoints3 sheet = ucs.GetVertexJS("2139").value;
    ASSERT_EQ(sheet.size(), 5u);
    EXPECT_EQ(sheet[0], CQvPoint3(5515000, 4560000));
    EXPECT_EQ(sheet[2], CQvPoint3(5510000, 4568000));
    EXPECT_EQ(sheet[4], sheet[0]);
    // Number 64 ends the first row, and with 80 rows 80 * 64 = 5120 is the last sheet, which is
    // why 0 and 5121 are refused.
    EXPECT_EQ(ucs.GetVertexJS("64").value[0], CQvPoint3(5680000, 4856000));
    EXPECT_EQ(ucs.GetVertexJS("5120").value[2], CQvPoint3(5280000, 4864000));
    for (const char* name : {"0", "5121", "", "x", "-1"})
        EXPECT_TRUE(ucs.GetVertexJS(name).IsError()) << name;

    EXPECT_EQ(System("2000_18").MapNameJS({5789123.4, 6512345.6}).value, "6.173.22");
    EXPECT_EQ(System("2000_18").GetVertexJS("6.173.22").value[2], CQvPoint3(5785000, 6516000));
    EXPECT_EQ(System("KRAKÓW"_pl).MapNameJS({-30123.4, 290456.7}).value, "1124");
    EXPECT_EQ(System("OPOLE").MapNameJS({0, 0}).error.GetMessage(), "Nieprawidłowe współrzędne punktu!"_pl);
}

TEST(MapSheets, SystemsWithoutSheets)
{
    // A default system answers with a fixed word, null corners or no error instead of failing;
    // only the check of the name says no.
    const CQvUcs none;
    EXPECT_EQ(none.MapNameJS({1, 1}).value, "Nieznane");
    EXPECT_FALSE(none.MapNameCtrl("N1E1"));
    EXPECT_FALSE(none.Scale4MapName("N1E1").IsError());
    EXPECT_TRUE(none.GetVertex("N1E1").value.upperLeft.IsNull());

    const CQvUcs state = System("2000_18");
    for (const auto scale : {ScaleNone, Scale25000})
        EXPECT_EQ(state.MapName({5789123, 6512345}, scale).error.GetMessage(),
                  "Nieprawidłowa skala układu współrzędnych!"_pl);
    EXPECT_TRUE(state.MapName({}, Scale1000).IsError());
    // Comparisons with NaN are false, so a test such as x < low || x > high would not catch it by
    // itself.
    EXPECT_TRUE(state.MapName({std::nan(""), 6512345}, Scale1000).IsError());
}

TEST(MapSheets, OutlineHasArcsAboveAndBelow)
{
    const QvPoints3 outline = System("2000_18").GetVertex("6.173.22").value.Outline();
    // The ring starts at the upper left and runs clockwise. Each ArcStart opens an arc of three
    // points, its start, middle and end, so the upper and lower sides can bend while the other two
    // stay straight. The flags are set in this system too, although its three points lie on one
    // line.
    const VertexFlags start = VertexFlag::OuterContour | VertexFlag::ArcStart;
    const QvPoints3 expected = {{5790000, 6508000, 0, start}, {5790000, 6512000, 0},
                                {5790000, 6516000, 0},        {5785000, 6516000, 0, VertexFlag::ArcStart},
                                {5785000, 6512000, 0},        {5785000, 6508000, 0},
                                {5790000, 6508000, 0}};
    EXPECT_EQ(outline, expected);
}

TEST(MapSheets, EachKindOfSheetHasCornersOfItsOwn)
{
    const CQvPoint2 point{5789123.4, 6512345.6};
    const CQvUcs plane = System("2000_18");
    // GetVertex works for both kinds of system, while GetVertexRectangular and
    // GetVertexNoRectangular each serve one kind and return an error for the other.
    EXPECT_EQ(plane.GetVertexRectangular(point, Scale1000).value.upperLeft, CQvPoint2(5789500, 6512000));
    EXPECT_EQ(plane.GetVertex(point, Scale1000).value.lowerRight, CQvPoint2(5789000, 6512800));
    EXPECT_TRUE(plane.GetVertexNoRectangular(point, Scale1000).IsError());
    EXPECT_TRUE(plane.GetVertex({0, 0}, Scale1000).IsError());

    const CQvUcs geodetic = System("1992");
    EXPECT_TRUE(geodetic.GetVertexRectangular("N-34-139").IsError());
    EXPECT_FALSE(geodetic.GetVertexNoRectangular({500000, 600000}, Scale50000).IsError());
}
