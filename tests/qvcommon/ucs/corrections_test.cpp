/*
 * Checks what a coordinate system adds to plain projection: corrections of lengths and areas, the
 * direction of a map sheet's frame, and angles written as text. The second half builds a
 * coefficient text for the 1965 corrections, parses it, and compares the resulting shift with a
 * polynomial worked out by hand. The parsed object is then given to a global transformation, where
 * it acts on the output of the projection.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/ucs/corrections1965.h"
#include "qvcommon/ucs/qvglobaltransformation.h"
#include "qvcommon/ucs/qvucs.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace {

CQvUcs System(std::string_view name)
{
    return CQvUcs::GetQvUcs(name).value;
}

} // namespace

TEST(UcsCorrections, LengthsAndAreas)
{
    struct
    {
        const char* system;
        CQvPoint2 place;
        // On the central meridian of 2000_18 the scale is 0.999923, so 1000 m gets (0.999923 - 1)
        // * 1000 = -0.077 m. An area takes the scale twice: 70 km to the east -0.0169 m per 1000 m
        // becomes about -0.337 m² per 10 000 m². The last two rows expect no correction at all.
        double length, area; // for 1000 m and 10 000 m²
    } const cases[] = {
        {"2000_18", {5800000 * 0.999923, 6500000}, -0.077, (0.999923 * 0.999923 - 1) * 10000},
        {"2000_18", {5800000 * 0.999923, 6570000}, -0.0169, -0.337},
        {"1965_1", {5467000, 4637000}, -0.2, -4},
        {"1965_4", {5627000, 3803000}, -0.1386, -2.773},
        {"1992", {500000, 600000}, -0.5773, -11.546},
        {"LOKALNY", {500000, 600000}, 0, 0},
        {"KRAKÓW"_pl, {-30000, 290000}, 0, 0},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(System(c.system).LenCorrection(c.place, 1000), c.length, 0.0002) << c.system;
        EXPECT_NEAR(System(c.system).AreaCorrection(c.place, 10000), c.area, 0.002) << c.system;
    }
}

TEST(UcsCorrections, FramesOfTopographicSheets)
{
    const CQvUcs ucs = System("1992");
    // Geodetic coordinates are in seconds of arc, hence the factor 3600.
    const CQvPoint2 point = ucs.GeodesicBLH2XYZ({52.3 * 3600, 21.05 * 3600});
    // The upper edge of the sheet from 21°00' to 21°15' east on the parallel of 52°20'.
    const CQvPoint2 west = ucs.GeodesicBLH2XYZ({(52 * 60 + 20) * 60, 21 * 3600});
    const CQvPoint2 east = ucs.GeodesicBLH2XYZ({(52 * 60 + 20) * 60, 21.25 * 3600});
    // The direction is counted from north (x) towards east (y), so an edge running due east would
    // give half of pi.
    const double azimuth = std::atan2(east.y - west.y, east.x - west.x);
    EXPECT_NEAR(ucs.GetAngleToFrame(point, CQvBaseScale::Scale50000), azimuth, 1e-12);
    constexpr double rightAngle = std::numbers::pi / 2;
    // Away from the central meridian the edge leans by about 0.03 radians. Without this check the
    // comparison above could pass on the default right angle.
    EXPECT_GT(std::abs(azimuth - rightAngle), 0.01);
    // A right angle is the answer wherever no sheet frame applies: at this large scale, at a place
    // far outside the system, and in 2000_18.
    EXPECT_EQ(ucs.GetAngleToFrame(point, CQvBaseScale::Scale500), rightAngle);
    EXPECT_EQ(ucs.GetAngleToFrame({0, 0}, CQvBaseScale::Scale50000), rightAngle);
    EXPECT_EQ(System("2000_18").GetAngleToFrame({5800000, 6500000}, CQvBaseScale::Scale50000), rightAngle);
}

TEST(UcsCorrections, AnglesAsText)
{
    // 187815.5 is 52 * 3600 + 10 * 60 + 15.5.
    EXPECT_EQ(CQvUcs::Sec2DegMinSecStr(187815.5), "52° 10' 15.5000\""_pl);
    // Rounding to four decimals has to come before the split into parts, or this would read 0° 59'
    // 60.0000".
    EXPECT_EQ(CQvUcs::Sec2DegMinSecStr(3599.99996), "1° 00' 00.0000\""_pl);
    const CQvUcs ucs = System("2000_18");
    EXPECT_EQ(ucs.GeodesicXYZ2BLHStr(ucs.GeodesicBLH2XYZ({52.25 * 3600, 18 * 3600}), true).latitude,
              "52° 15' 00.0000\""_pl);
    // The false easting lies on the central meridian, and with false the angle is written in plain
    // degrees without trailing zeros.
    EXPECT_EQ(ucs.GeodesicXYZ2BLHStr({5800000, 6500000}, false).longitude, "18");
    // A local system has no projection to turn back, so the text stays empty.
    EXPECT_EQ(System("LOKALNY").GeodesicXYZ2BLHStr({1, 1}, false).longitude, "");
}

namespace {

// Coefficients that only hold the known terms and otherwise shift by the linear ones.
std::string CorrectionFile(double firstTerm = 0.0193539931273024)
{
    // Seventeen significant digits bring a double back unchanged, so the known terms survive the
    // way through text.
    const auto number = [](double value) { return qv::FormatGeneral(value, 17) + "\n"; };
    std::string text = "# test\n";
    for (int set = 0; set < 10; ++set)
        for (const bool ofY : {false, true}) {
            // Sets 4 and 9 have degree 12, the others 16. A polynomial of degree 16 in two
            // variables has 17 * 18 / 2 = 153 terms and one of degree 12 has 91, which makes 2812
            // numbers in all. The powers i and j belong to the x and y offsets.
            const int degree = set % 5 == 4 ? 12 : 16;
            for (int i = 0; i <= degree; ++i)
                for (int j = 0; j <= degree - i; ++j) {
                    double value = 0;
                    if (set == 0 && !ofY)
                        value = i + j == 0     ? firstTerm
                                : i == 1 && !j ? 315754.537279187
                                : !i && j == 1 ? -1.38993070640004
                                : i == 16      ? -10649.6363336597
                                               : 0;
                    if (set == 0 && ofY)
                        value = i + j == 0     ? 0.358936079010725
                                : i == 1 && !j ? 0.168909843307879
                                : !i && j == 1 ? 315754.558771577
                                : j == 16      ? -4266.07358481396
                                               : 0;
                    if (set == 9 && !ofY)
                        value = i + j == 0     ? -0.230398038123317
                                : i == 1 && !j ? 213399.142272135
                                : !i && j == 1 ? 0.226662587128039
                                : i == 12      ? 484.483757206335
                                               : 0;
                    if (set == 9 && ofY)
                        value = i + j == 0     ? -0.0633650327433464
                                : i == 1 && !j ? -0.368705856503215
                                : !i && j == 1 ? 213398.686655655
                                : j == 12      ? -1582.96629881821
                                               : 0;
                    // Zeros are written too, because a number is recognised by its position alone.
                    text += number(value);
                }
        }
    return text;
}

} // namespace

TEST(Corrections1965, ReadsItsFileAndChecksTheKnownTerms)
{
    const auto [corrections, error] = qv::Corrections1965::Parse(CorrectionFile());
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    ASSERT_TRUE(corrections.HasCoefficients());
    const CQvPoint2 centre{5517488.50603, 4598889.1111};
    // Only x is moved off the centre, so each term with a power of y vanishes. The scaled offset u
    // is about 0.3167, and the term with its sixteenth power adds roughly -0.0001 m, small but
    // well above the tolerance.
    const CQvPoint2 moved = corrections.CorrectionXYTo1965(1, {centre.x + 100000, centre.y});
    const double u = 100000 * 3.16701285208058e-06;
    EXPECT_NEAR(moved.x, 5517488.53158 + 0.0193539931273024 + 315754.537279187 * u - 10649.6363336597 * std::pow(u, 16),
                1e-6);
    EXPECT_NEAR(moved.y, 4598889.14168 + 0.358936079010725 + 0.168909843307879 * u, 1e-6);
    // Number 0 stands for no zone here and leaves the point as it is.
    EXPECT_EQ(corrections.CorrectionXYTo1965(0, centre), centre);

    // A changed known term, one number too many and a word among the numbers are each refused.
    EXPECT_TRUE(qv::Corrections1965::Parse(CorrectionFile(0.02)).IsError());
    EXPECT_TRUE(qv::Corrections1965::Parse(CorrectionFile() + "1").IsError());
    EXPECT_TRUE(qv::Corrections1965::Parse("1 2 x").IsError());
    // A file that does not exist is no error: it gives an object without coefficients, and the
    // lack shows up only when a transformation needs them.
    EXPECT_FALSE(qv::Corrections1965::Load("/no/such/file").value.HasCoefficients());
    EXPECT_FALSE(qv::Corrections1965::Load("/no/such/file").IsError());
}

TEST(Corrections1965, TakePartInTransformationsAndAreMissedAloud)
{
    // Each setup also checks that the warning and LacksCorrections agree, so a caller may rely on
    // either.
    const auto set = [](const char* source, const char* target, qv::Corrections1965 corrections) {
        CQvGlobalTransformation transformation;
        const CQvError error =
            transformation.SetTransParam(std::string(source) + "-" + target, System(source), System(target),
                                         std::make_shared<qv::Corrections1965>(std::move(corrections)));
        EXPECT_EQ(error.IsWarning(), transformation.LacksCorrections());
        EXPECT_FALSE(error.IsError());
        return transformation;
    };
    const CQvGlobalTransformation without = set("2000_21", "1965_1", {});
    EXPECT_TRUE(without.LacksCorrections());
    // Corrections are missed only where a 1965 system takes part.
    EXPECT_FALSE(set("2000_21", "1992", {}).LacksCorrections());

    const auto corrections = qv::Corrections1965::Parse(CorrectionFile()).value;
    const CQvGlobalTransformation with = set("2000_21", "1965_1", corrections);
    EXPECT_FALSE(with.LacksCorrections());
    const CQvPoint2 point{5550000, 7530000};
    // The equality is exact: the correction is applied last, to the finished result of the plain
    // transformation.
    EXPECT_EQ(with.TransXY(point).value, corrections.CorrectionXYTo1965(1, without.TransXY(point).value));
}
