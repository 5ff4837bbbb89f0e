/*
 * Checks the field methods that turn readings into points and the stake-out methods that turn
 * points back into readings. Expected values come from simple geometry: x points north, y east,
 * and directions are in gon, 400 to the circle. The polar tests vary one basic sight, while the
 * stake-out tests pass a list of rows in which station and reference are input and the missing
 * readings are filled in. One test runs offsets forwards and back again.
 */
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/fieldmethods.h"
#include "qvcommon/survey/stakeout.h"
#include "qvcommon/text/codepage.h"

#include <gtest/gtest.h>

namespace {

using Measured = QvPolarMeasurement;

void ExpectPoint(const std::optional<CQvPoint3>& point, double x, double y, double z, double tolerance = 5e-5)
{
    // Leaves this helper alone on failure; the calling test goes on.
    ASSERT_TRUE(point);
    EXPECT_NEAR(point->x, x, tolerance);
    EXPECT_NEAR(point->y, y, tolerance);
    EXPECT_NEAR(point->z, z, tolerance);
}

const CQvPoint3 station(1000, 1000, 100.0);
const CQvPoint2 east{1000, 2000};

// The target lies 60 - 10 = 50 gon to the right of the reference. As that is due east of the
// station, the azimuth is 150 gon, halfway between east and south.
Measured Sight(double zenith)
{
    return {.referenceDirection = 10,
            .direction = 60,
            .distance = 100,
            .verticalAngle = zenith,
            .instrumentHeight = 1.5,
            .targetHeight = 1.7};
}

TEST(PolarMethod, GivesPlaceAndHeight)
{
    // The slope of 100 gives 100 * sin(95 gon) = 99.692 on the level and 7.846 upwards. Height:
    // 100 + 1.5 - 1.7 + 7.846 = 107.646.
    ExpectPoint(QvPoleMethod(station, east, Sight(95), {}), 929.5073, 1070.4927, 107.6459);
}

TEST(PolarMethod, BothFacesOfTheInstrumentGiveOnePoint)
{
    for (const double zenith : {80.0, 95.0, 100.0, 123.0}) {
        const auto first = QvPoleMethod(station, east, Sight(zenith), {});
        // The second face reads 95 as 305, whose sine is negative. Used as it is, it would put the
        // point on the opposite side of the station.
        const auto second = QvPoleMethod(station, east, Sight(400 - zenith), {});
        ASSERT_TRUE(first && second);
        ExpectPoint(second, first->x, first->y, first->z, 0.001);
        Measured elevation = Sight(100 - zenith);
        elevation.angleKind = Measured::VerticalAngle::Elevation;
        ExpectPoint(QvPoleMethod(station, east, elevation, {}), first->x, first->y, first->z, 0.001);
        // The second face of an elevation: 5 becomes 195, with the same sine and the opposite
        // cosine.
        elevation.verticalAngle = 200 - elevation.verticalAngle;
        ExpectPoint(QvPoleMethod(station, east, elevation, {}), first->x, first->y, first->z, 0.001);
    }
}

TEST(PolarMethod, TakesTheSlopeOffWithAMeasuredHeightDifference)
{
    Measured measured = Sight(qv::NotSet);
    measured.heightFrom = Measured::HeightFrom::Difference;
    // A slope of 100 with 60 of height leaves 80 on the level. The height is 100 - 60 = 40, so the
    // instrument and target heights set in Sight do not enter.
    measured.heightDifference = -60;
    ExpectPoint(QvPoleMethod(station, east, measured, {}), 1000 - 80 * std::sqrt(0.5), 1000 + 80 * std::sqrt(0.5), 40);
}

TEST(PolarMethod, HasNoHeightWhereOneIsMissingAndNoPointWithoutTheAngleOfASlope)
{
    // The sight is a slope by default. Without a vertical angle its level length is unknown, so
    // there is no point at all, whereas a horizontal distance below still gives one without a
    // height.
    EXPECT_FALSE(QvPoleMethod(station, east, Sight(qv::NotSet), {}));
    Measured horizontal = Sight(qv::NotSet);
    horizontal.distanceKind = Measured::Distance::Horizontal;
    const auto flat = QvPoleMethod(station, east, horizontal, {});
    ASSERT_TRUE(flat);
    EXPECT_FALSE(qv::IsSet(flat->z));
    EXPECT_NEAR(GMVectLen(station, *flat), 100, 1e-9);
    const auto withoutStationHeight = QvPoleMethod(CQvPoint3(1000, 1000), east, Sight(95), {});
    ASSERT_TRUE(withoutStationHeight);
    EXPECT_FALSE(qv::IsSet(withoutStationHeight->z));
}

TEST(PolarMethod, BringsLengthsOntoTheMapPlane)
{
    const auto ucs = CQvUcs::GetQvUcs("2000_18");
    ASSERT_FALSE(ucs.IsError());
    const CQvPoint3 onMeridian(5800000, 6500000);
    Measured measured{.distance = 1000, .distanceKind = Measured::Distance::Horizontal};
    const auto point = QvPoleMethod(onMeridian, {5801000, 6500000}, measured, ucs.value);
    ASSERT_TRUE(point);
    // On the central meridian of this zone the map scale is 0.999923, so 1000 m on the ground
    // become 999.923 m on the map.
    EXPECT_NEAR(point->x - onMeridian.x, 1000 - 0.077, 0.0005);
}

TEST(LinearIntersection, LiesOnTheChosenSideOrNowhere)
{
    // Radii of 10 over a base of 10 form an equilateral triangle, 8.66 high. Looking north along
    // x, right is positive y.
    const auto right = QvIncisionMethod({0, 0}, {10, 0}, 10, 10, QvSide::Right);
    const auto left = QvIncisionMethod({0, 0}, {10, 0}, 10, 10, QvSide::Left);
    ASSERT_TRUE(right && left);
    EXPECT_NEAR(right->x, 5, 1e-9);
    EXPECT_NEAR(right->y, 8.660254, 1e-6);
    EXPECT_NEAR(left->y, -8.660254, 1e-6);
    // Radii of 4 and 4 do not span a base of 10, and equal centres give no direction.
    EXPECT_FALSE(QvIncisionMethod({0, 0}, {10, 0}, 4, 4, QvSide::Right));
    EXPECT_FALSE(QvIncisionMethod({5, 5}, {5, 5}, 4, 4, QvSide::Right));
}

TEST(Offsets, SpreadTheTapeErrorAlongTheLine)
{
    // The tape read 99.9 over a line of 100, so 50 becomes 50 * 100 / 99.9 = 50.050. The offset
    // across is not scaled.
    const auto point = QvMeansureRectangularMethod({{0, 0}, {100, 0}, 0, 99.9}, 50, 10);
    ASSERT_TRUE(point);
    EXPECT_NEAR(point->x, 50.050, 0.0005);
    EXPECT_NEAR(point->y, 10, 1e-9);
    // Equal readings at both ends leave no tape length to scale by.
    EXPECT_FALSE(QvMeansureRectangularMethod({{0, 0}, {100, 0}, 7, 7}, 50, 10));
}

// Readings left out are NotSet. In the polar tests across holds the direction on the circle, in
// the offset tests the distance from the line.
CQvOppositePoint Row(CQvOppositePoint::Kind kind, double x, double y, double distance = qv::NotSet,
                     double across = qv::NotSet)
{
    return {.kind = kind, .point = CQvPoint3(x, y), .distance = distance, .across = across};
}

using enum CQvOppositePoint::Kind;

TEST(PolarStakeOut, GivesReadingsAndTheFitOfTheOrientation)
{
    // The circle's zero points south; the readings differ from that by 20 cc to both sides.
    std::vector<CQvOppositePoint> points{Row(New, 100, 100), Row(Start, 0, 0),
                                         Row(Reference, 0, 50, qv::NotSet, 300.002),
                                         Row(Reference, 50, 0, qv::NotSet, 199.998)};
    const auto orientation = QvOppositePoleMethod(points);
    ASSERT_FALSE(orientation.IsError());
    // The azimuth of 50 gon plus the 200 by which the circle is turned.
    EXPECT_NEAR(points[0].across, 250, 1e-9);
    EXPECT_NEAR(points[0].distance, 141.42136, 1e-5);
    EXPECT_NEAR(points[2].deviation, 0.002, 1e-9);
    EXPECT_NEAR(points[3].deviation, -0.002, 1e-9);
    // The root of the summed squares is 0.00283; over the root of two references it gives the mean
    // error of 0.002.
    EXPECT_NEAR(orientation.value.spread, std::sqrt(2 * 0.002 * 0.002), 1e-9);
    EXPECT_NEAR(orientation.value.meanError, 0.002, 1e-9);
    EXPECT_EQ(points[1].distance, 0);
}

TEST(PolarStakeOut, GivesDirectionsJustBesideZero)
{
    std::vector<CQvOppositePoint> points{Row(Start, 457000, 500000), Row(Reference, 457100, 500000, qv::NotSet, 0),
                                         Row(New, 457200, 500000.002)};
    ASSERT_FALSE(QvOppositePoleMethod(points).IsError());
    // 0.002 across at 200 is 0.00001 radian, or 0.00064 gon. So small a direction must not be
    // rounded away to zero.
    EXPECT_NEAR(points[2].across, 0.00064, 1e-5);
}

TEST(PolarStakeOut, NamesWhatIsMissing)
{
    std::vector<CQvOppositePoint> points{Row(Reference, 0, 50, qv::NotSet, 10)};
    EXPECT_EQ(QvOppositePoleMethod(points).error.GetMessage(), "Nie wskazano stanowiska!");
    points[0].kind = Start;
    EXPECT_EQ(QvOppositePoleMethod(points).error.GetMessage(), "Nie wskazano punktu nawiązania!"_pl);
    // Another object on the same mark: all directions would be wrong.
    points.push_back(Row(Reference, 0, 50, qv::NotSet, 10));
    // The reference has the coordinates of the station, so no direction can be formed between
    // them.
    EXPECT_TRUE(QvOppositePoleMethod(points).IsError());
    EXPECT_TRUE(QvOppositeMeansureRectangularMethod(points).IsError());
}

TEST(OffsetStakeOut, ScalesTheReadingsToTheTape)
{
    std::vector<CQvOppositePoint> points{Row(Start, 0, 0, 0), Row(Reference, 100, 0, 100.05), Row(New, 50, -7)};
    const auto check = QvOppositeMeansureRectangularMethod(points);
    ASSERT_FALSE(check.IsError());
    // Coordinates minus tape, 100 - 100.05. The reading at the middle is stretched to 50 * 1.0005
    // = 50.025, while the offset stays; its minus means left of the line.
    EXPECT_NEAR(check.value.difference, -0.05, 1e-9);
    EXPECT_NEAR(check.value.permissible, 0.1161, 5e-5);
    EXPECT_NEAR(points[2].distance, 50.025, 1e-9);
    EXPECT_NEAR(points[2].across, -7, 1e-9);
}

TEST(OffsetStakeOut, IsTheInverseOfOffsets)
{
    // The line is 100 long by coordinates and 100.2 by tape, and the tape does not begin at zero,
    // so both the scale and the starting reading have to be undone.
    const QvMeasuringLine line{{100, 200}, {160, 280}, 500, 600.2};
    const CQvPoint2 point = *QvMeansureRectangularMethod(line, 531.7, -4.2);
    std::vector<CQvOppositePoint> points{Row(Start, 100, 200, 500), Row(Reference, 160, 280, 600.2),
                                         Row(New, point.x, point.y)};
    ASSERT_FALSE(QvOppositeMeansureRectangularMethod(points).IsError());
    EXPECT_NEAR(points[2].distance, 531.7, 1e-9);
    EXPECT_NEAR(points[2].across, -4.2, 1e-9);
}

} // namespace
