/*
 * Checks the catalogue of built-in coordinate systems and what each CQvUcs says about itself: its
 * name, zone, kind and the window of valid coordinates. A system is found by name, and a failed
 * search returns an error together with an unset object. The later tests cover the limits of the
 * window and the null results where a projection or a point is missing.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/ucs/qvucs.h"

#include <gtest/gtest.h>
#include <set>

namespace {

CQvUcs System(std::string_view name)
{
    return CQvUcs::GetQvUcs(name).value;
}

} // namespace

TEST(QvUcs, FindsBuiltInSystemsByTheirExactName)
{
    const auto names = CQvUcs::GetNameUcsArr();
    // The number and the first and last names are fixed here, so adding a system means changing
    // this test too.
    ASSERT_EQ(names.size(), 61u);
    EXPECT_EQ(names.front().name, "2000_15");
    EXPECT_EQ(names.back().name, "LUCS04");
    std::set<std::string> different;
    for (const auto& [name, description] : names) {
        const auto [ucs, error] = CQvUcs::GetQvUcs(name);
        EXPECT_FALSE(error.IsError()) << name;
        EXPECT_EQ(ucs.GetName(), name);
        EXPECT_EQ(ucs.GetDescription(), description);
        EXPECT_LT(ucs.GetBottom(), ucs.GetTop()) << name;
        EXPECT_LT(ucs.GetLeft(), ucs.GetRight()) << name;
        // The set drops repeats, so a name listed twice shows up below as a smaller size.
        different.insert(name);
    }
    EXPECT_EQ(different.size(), names.size());

    // The name must match to the letter: a missing accent, lower case or a trailing space is
    // enough to fail.
    for (const char* name : {"KRAKOW", "lokalny", "2000_16", "", "2000_18 "}) {
        const auto [ucs, error] = CQvUcs::GetQvUcs(name);
        EXPECT_TRUE(error.IsError()) << name;
        EXPECT_FALSE(ucs.IsSet()) << name;
    }
    EXPECT_EQ(CQvUcs::GetQvUcs("2000_16").error.GetMessage(),
              "Nie znaleziono układu współrzędnych o nazwie '2000_16'!"_pl);
}

TEST(QvUcs, KindsAndZones)
{
    // The zone is the number that follows the system's name, so 1942_21_3 gives 21 and not 3, and
    // systems without zones give 0. In these rows a system is either geodesic or topographic, and
    // only the local ones do without corrections.
    struct
    {
        const char* name;
        int zone;
        bool correction, geodesic, topography, local;
    } const cases[] = {
        {"2000_18", 18, true, true, false, false},   {"1992", 0, true, false, true, false},
        {"1965_3", 3, true, true, false, false},     {"1965_5", 5, true, true, false, false},
        {"1942_21_3", 21, true, false, true, false}, {"UTM84_15", 15, true, false, true, false},
        {"ELD79_09", 9, true, true, false, false},   {"LOKALNY", 0, false, true, false, true},
        {"WARSZAWA", 0, false, true, false, true},
    };
    for (const auto& c : cases) {
        const CQvUcs ucs = System(c.name);
        EXPECT_EQ(ucs.GetZone(), c.zone) << c.name;
        EXPECT_EQ(ucs.IsCorrection(), c.correction) << c.name;
        EXPECT_EQ(ucs.IsGeodesic(), c.geodesic) << c.name;
        EXPECT_EQ(ucs.IsTopography(), c.topography) << c.name;
        EXPECT_EQ(ucs.IsLocal(), c.local) << c.name;
    }
}

TEST(QvUcs, SamenessLeavesNamesAndWindowsOut)
{
    const CQvUcs ucs = System("ELD79_15");
    CQvUcs narrowed = ucs;
    // Only the window of the copy changes, and it must still count as the same system.
    narrowed.SetTop(ucs.GetTop() - 1000);
    EXPECT_TRUE(ucs.IsSameAs(narrowed));
    EXPECT_FALSE(ucs.IsSameAs(System("ELD84_15")));
}

TEST(QvUcs, Windows)
{
    // Bottom and top limit x, which points north, while left and right limit y.
    struct
    {
        const char* name;
        double bottom, top, left, right;
    } const cases[] = {
        {"LOKALNY", -1e7, 1e7, -1e7, 1e7},           {"WARSZAWA", -42000, 39000, -56000, 36000},
        {"POZNAŃ"_pl, 85000, 135000, -12000, 68000}, {"OPOLE", 1500, 21500, 54000, 78000},
        {"1992", 70263, 805173, 122607, 881494},
    };
    for (const auto& c : cases) {
        const CQvUcs ucs = System(c.name);
        // One metre is allowed because the expected limits are rounded to whole metres.
        EXPECT_NEAR(ucs.GetBottom(), c.bottom, 1) << c.name;
        EXPECT_NEAR(ucs.GetTop(), c.top, 1) << c.name;
        EXPECT_NEAR(ucs.GetLeft(), c.left, 1) << c.name;
        EXPECT_NEAR(ucs.GetRight(), c.right, 1) << c.name;
    }
    // A system that was never set has no window to give.
    EXPECT_TRUE(CQvUcs().UcsWindow().IsError());
}

TEST(QvUcs, EveryPlaceOfTheExtentLiesInTheWindow)
{
    const CQvUcs ucs = System("1992");
    // A town near the eastern edge of the extent. Meridians and parallels are curved in the plane,
    // so the window has to enclose the outline and not just join its corners.
    const CQvPoint2 hrubieszow = ucs.GeodesicBLH2XYZ({50.805 * 3600, 23.892 * 3600});
    EXPECT_FALSE(ucs.CheckCoordinates(hrubieszow).IsError());
    // The limits belong to the window: a point exactly on the corner passes, and one centimetre
    // further fails.
    EXPECT_FALSE(ucs.CheckCoordinates({ucs.GetBottom(), ucs.GetRight()}).IsError());
    const CQvError outside = ucs.CheckCoordinates({ucs.GetBottom(), ucs.GetRight() + 0.01});
    EXPECT_TRUE(outside.IsError());
    EXPECT_EQ(outside.GetCode(), CQvUcs::CodeOutsideWindow);
    // A null point is refused too, not treated as lying inside.
    EXPECT_TRUE(ucs.CheckCoordinates({}).IsError());
}

TEST(QvUcs, NothingIsProjectedWithoutAPointOrAProjection)
{
    // One missing coordinate is enough to make the whole result null.
    EXPECT_TRUE(System("2000_18").GeodesicBLH2XYZ({qv::NotSet, 18 * 3600}).IsNull());
    EXPECT_TRUE(System("2000_18").GeodesicXYZ2BLH({}).IsNull());
    // A local system has no link to latitude and longitude, so even valid input gives null in both
    // directions.
    EXPECT_TRUE(System("LOKALNY").GeodesicBLH2XYZ({52 * 3600, 18 * 3600}).IsNull());
    EXPECT_TRUE(System("LOKALNY").GeodesicXYZ2BLH({1000, 1000}).IsNull());
}
