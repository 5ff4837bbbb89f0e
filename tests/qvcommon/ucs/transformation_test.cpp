#include "qvcommon/text/codepage.h"
#include "qvcommon/ucs/qvglobaltransformation.h"
#include "reference.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

using qv::TransformationType;

namespace {

CQvUcs System(std::string_view name)
{
    return CQvUcs::GetQvUcs(name).value;
}

CQvGlobalTransformation Between(std::string_view source, std::string_view target)
{
    CQvGlobalTransformation transformation;
    const auto found = CQvUcsTransformation::GetQvUcsTransformation(source, target);
    EXPECT_FALSE(found.IsError()) << found.error.GetMessage();
    EXPECT_FALSE(transformation.SetTransParam(found.value, System(source), System(target)).IsError());
    return transformation;
}

double Distance(CQvPoint2 a, CQvPoint2 b)
{
    return std::hypot(a.x - b.x, a.y - b.y);
}

} // namespace

TEST(UcsTransformation, ListsWhatIsAllowed)
{
    const auto all = CQvUcsTransformation::GetNameUcsTransformationArr();
    EXPECT_EQ(all.size(), 1082u);
    struct
    {
        const char* source;
        std::size_t count;
        const char* last;
    } const cases[] = {
        {"1992", 15, "1992-1942_24_3"},        {"2000_18", 19, "2000_18-SGROW"},
        {"KRAKÓW"_pl, 2, "Kraków-2000_21"_pl}, {"OLSZTYN", 0, ""},
        {"UTM84_09", 28, "UTM84_09-LUCS04"},
    };
    for (const auto& c : cases) {
        const auto [list, error] = CQvUcsTransformation::GetNameUcsTransformationArr(c.source);
        EXPECT_FALSE(error.IsError()) << c.source;
        ASSERT_EQ(list.size(), c.count) << c.source;
        EXPECT_TRUE(list.empty() || list.back().name == c.last) << c.source;
    }
    EXPECT_TRUE(CQvUcsTransformation::GetNameUcsTransformationArr("Olsztyn").IsError());

    // Every listed one is found by its name, with its own systems.
    for (const auto& names : all) {
        const auto [found, error] = CQvUcsTransformation::GetQvUcsTransformation(names.name);
        ASSERT_FALSE(error.IsError()) << names.name;
        EXPECT_EQ(found.GetSrcCoordSystemName(), names.source);
        EXPECT_EQ(found.GetTrgCoordSystemName(), names.target);
    }
}

TEST(UcsTransformation, LooksUpByNameAndByPair)
{
    EXPECT_EQ(CQvUcsTransformation::GetQvUcsTransformation("2000_21", "1965_1").value.GetType(),
              TransformationType::Geodetic);
    const auto town = CQvUcsTransformation::GetQvUcsTransformation("2000_21Kraków-1965_1Kraków"_pl).value;
    EXPECT_EQ(town.GetType(), TransformationType::Conformal2);
    EXPECT_EQ(town.GetParam(10), qv::NotSet);
    EXPECT_EQ(town.GetParam(32), 0);
    EXPECT_EQ(CQvUcsTransformation::GetQvUcsTransformation("KRAKÓW"_pl, "2000_21").value.GetName(),
              "Kraków-2000_21"_pl);
    for (const char* name : {"2000_15-zielona góra"_pl, "2000_15-LOKALNY", "1992-1992", "1992-UTM84_09", ""})
        EXPECT_TRUE(CQvUcsTransformation::GetQvUcsTransformation(name).IsError()) << name;
    EXPECT_TRUE(CQvUcsTransformation::GetQvUcsTransformation("2000_15", "LOKALNY").IsError());
}

TEST(Geocentric, AgreesWithTheReference)
{
    const auto number = [](double value) { return qv::FormatGeneral(value, 17); };
    const Reference reference("+proj=cart +a=6378245 +rf=298.3");
    std::mt19937 random(3);
    std::uniform_real_distribution<double> latitude(19, 60), longitude(5, 30), height(-100, 3000);
    for (int i = 0; i < 1000; ++i) {
        const qv::GeodeticPosition position{{latitude(random) * 3600, longitude(random) * 3600}, height(random)};
        const qv::GeocentricPoint found = qv::ToGeocentric(position, qv::Krasowski);
        const PJ_COORD expected =
            proj_trans(reference.Operation(), PJ_FWD,
                       proj_coord(position.point.longitude * qv::SecondsToRadians,
                                  position.point.latitude * qv::SecondsToRadians, position.height, 0));
        ASSERT_LT(std::hypot(found.x - expected.xyz.x, found.y - expected.xyz.y, found.z - expected.xyz.z), 1e-7);
        const qv::GeodeticPosition back = qv::FromGeocentric(found, qv::Krasowski);
        ASSERT_NEAR(back.point.latitude, position.point.latitude, 1e-8) << number(position.height);
        ASSERT_NEAR(back.point.longitude, position.point.longitude, 1e-8);
        ASSERT_NEAR(back.height, position.height, 1e-7);
    }
}

TEST(Geocentric, ASystemMayCountFromAMeridianOfItsOwn)
{
    qv::UcsDefinition definition = qv::BuiltInSystems().front();
    const double ferro = -17.6666666667 * 3600;
    definition.primeMeridian = ferro * qv::SecondsToRadians;
    const CQvUcs ucs(definition);
    const qv::GeodeticPosition position{{52 * 3600, 37 * 3600}, 100};
    const qv::GeocentricPoint found = ucs.GeocentricBLH2XYZ(position);
    EXPECT_NEAR(found.y / found.x, std::tan((37 * 3600 + ferro) * qv::SecondsToRadians), 1e-12);
    EXPECT_NEAR(ucs.GeocentricXYZ2BLH(found).point.longitude, position.point.longitude, 1e-8);
    EXPECT_FALSE(qv::IsSet(System("LOKALNY").GeocentricBLH2XYZ(position).x));
}

TEST(Geocentric, DatumChanges)
{
    const qv::GeocentricPoint grs80 = qv::ToGeocentric({{52 * 3600, 19 * 3600}, 100}, qv::Grs80);
    const qv::GeocentricPoint krasowski = qv::GeocentricMap::BetweenDatums(qv::Grs80, qv::Krasowski)(grs80);
    EXPECT_NEAR(krasowski.x - grs80.x, -23.78, 0.005);
    EXPECT_NEAR(krasowski.y - grs80.y, 123.74, 0.005);
    EXPECT_NEAR(krasowski.z - grs80.z, 81.77, 0.005);

    const qv::Ellipsoid all[] = {qv::Grs80, qv::Wgs84, qv::Krasowski, qv::Hayford};
    for (const qv::Ellipsoid& source : all)
        for (const qv::Ellipsoid& target : all) {
            const qv::GeocentricPoint there = qv::GeocentricMap::BetweenDatums(source, target)(grs80);
            const qv::GeocentricPoint back = qv::GeocentricMap::BetweenDatums(target, source)(there);
            EXPECT_LT(std::hypot(back.x - grs80.x, back.y - grs80.y, back.z - grs80.z), 2e-6)
                << source.name << " " << target.name;
        }
}

TEST(GlobalTransformation, AgreesWithTheReference)
{
    // The published factors of the datum change as they are, between the two projections.
    const CQvUcs source = System("2000_18");
    const CQvUcs target = System("1942_21_6");
    const std::string pipeline =
        "+proj=pipeline +step +inv " + Reference::Definition(source) +
        " +step +proj=cart +a=6378137 +rf=298.2572221 +step +proj=affine +xoff=-33.4297 +yoff=146.5746 +zoff=76.2865"
        " +s11=1.0000008407644 +s12=4.08960694e-06 +s13=2.5613907e-07"
        " +s21=-4.0896065e-06 +s22=1.00000084076292 +s23=-1.73888787e-06"
        " +s31=-2.5614618e-07 +s32=1.73888682e-06 +s33=1.00000084077125"
        " +step +inv +proj=cart +a=6378245 +rf=298.3 +step " +
        Reference::Definition(target);
    const Reference reference(pipeline);
    ASSERT_TRUE(reference.IsValid());
    const CQvGlobalTransformation transformation = Between("2000_18", "1942_21_6");

    std::mt19937 random(5);
    std::uniform_real_distribution<double> x(5'450'000, 6'000'000), y(6'430'000, 6'570'000);
    constexpr double assumedHeight = 34;
    for (int i = 0; i < 1000; ++i) {
        const CQvPoint2 point{x(random), y(random)};
        const PJ_COORD expected =
            proj_trans(reference.Operation(), PJ_FWD, proj_coord(point.y, point.x, assumedHeight, 0));
        ASSERT_LT(Distance(transformation.TransXY(point).value, {expected.xy.y, expected.xy.x}), 0.0001);
    }
}

TEST(GlobalTransformation, KnownPointsAndTheWayBack)
{
    const CQvPoint2 point{5550000, 7530000};
    const CQvPoint2 moved = Between("2000_21", "1965_1").TransXY(point).value;
    EXPECT_NEAR(moved.x, 5407071.1753, 0.0001);
    EXPECT_NEAR(moved.y, 4661157.7552, 0.0001);
    for (const char* target : {"1965_1", "1992", "2000_24", "1942_21_6"}) {
        const CQvPoint2 there = Between("2000_21", target).TransXY(point).value;
        EXPECT_LT(Distance(Between(target, "2000_21").TransXY(there).value, point), 0.0001) << target;
    }
    EXPECT_TRUE(Between("2000_21", "1965_1").TransXY(CQvPoint2()).value.IsNull());
}

TEST(GlobalTransformation, TownTransformationsUndoEachOther)
{
    int pairs = 0;
    for (const qv::FixedTransformation& there : qv::FixedTransformations())
        for (const qv::FixedTransformation& back : qv::FixedTransformations()) {
            if (there.source != back.target || there.target != back.source)
                continue;
            CQvGlobalTransformation first, second;
            ASSERT_FALSE(first.SetTransParam(there.name, System(there.source), System(there.target)).IsError());
            ASSERT_FALSE(second.SetTransParam(back.name, System(back.source), System(back.target)).IsError());
            const CQvPoint2 point{there.parameters[0] + 3000, there.parameters[1] - 2000};
            const double miss = Distance(second.TransXY(first.TransXY(point).value).value, point);
            EXPECT_LT(miss, 0.01) << there.name;
            ++pairs;
        }
    EXPECT_EQ(pairs, 30);
}

TEST(GlobalTransformation, RefusesWhatItCannotDo)
{
    const CQvUcs state = System("2000_18");
    const CQvUcs local = System("LOKALNY");
    const std::vector<double> shift{10, 20, 30};
    const std::vector<double> incomplete{10, 20, 30, 1, 0, 0};
    const std::vector<double> conformal{0, 0, 100, 200, 1, 1, 0, 0, 1, 0};
    struct
    {
        TransformationType type;
        std::vector<double> parameters;
        CQvUcs target;
        bool works;
    } const cases[] = {
        {TransformationType::Geodetic, {}, local, false},
        {TransformationType::PlanarConformal, conformal, local, true},
        {TransformationType::PlanarConformal, {0, 0, 0, 0, 1, 13}, local, false},
        {TransformationType::PlanarConformal, {}, local, false},
        {TransformationType::GeocentricShift, shift, System("1965_1"), true},
        {TransformationType::Helmert7, incomplete, System("1965_1"), false},
    };
    for (const auto& c : cases) {
        CQvGlobalTransformation transformation = Between("2000_18", "1992");
        const CQvError error = transformation.SetTransParam({{}, c.type, c.parameters}, state, c.target);
        EXPECT_EQ(error.IsError(), !c.works) << static_cast<int>(c.type);
        EXPECT_EQ(transformation.TransXY({5800000, 6500000}).IsError(), !c.works);
    }
    // An unknown name must not leave the former transformation in force.
    CQvGlobalTransformation transformation = Between("2000_18", "1992");
    EXPECT_TRUE(transformation.SetTransParam("2000_18-Atlantis", state, local).IsError());
    EXPECT_TRUE(transformation.TransXY({5800000, 6500000}).IsError());
}

TEST(GlobalTransformation, PlanePolynomials)
{
    // Both forms of parameters say the same: twice the size about the centres, and a little bend.
    const std::vector<double> conformal{1000, 2000, 50, 60, 0.001, 2.9, 3, 4, 2000, 0, 5, 6};
    const std::vector<double> correction{1000, 2000, 53, 64, 0.001, 2, 1000, 0, 5, 6};
    const CQvPoint2 point{3000, 3000}; // 2 + 1i in thousands
    const CQvPoint2 expected{50 + 3 + 4000 + 5 * 3 - 6 * 4, 60 + 4 + 2000 + 5 * 4 + 6 * 3};
    const auto first = qv::PlanePolynomial::Conformal(conformal);
    const auto second = qv::PlanePolynomial::Correction(correction);
    ASSERT_TRUE(first && second);
    EXPECT_LT(Distance((*first)(point), expected), 1e-9);
    EXPECT_LT(Distance((*second)(point), expected), 1e-9);
}

TEST(GlobalTransformation, TurnsDirections)
{
    const CQvPoint2 point{5750000, 6600000};
    const CQvPoint2 north{5750010, 6600000};
    constexpr double turnOfDatum = 0.003; // the two ellipsoids do not agree on north either
    for (const char* target : {"2000_21", "1965_1", "1942_15_6"}) {
        const CQvGlobalTransformation transformation = Between("2000_18", target);
        const CQvPoint2 a = transformation.TransXY(point).value;
        const CQvPoint2 b = transformation.TransXY(north).value;
        EXPECT_NEAR(transformation.Rotation(point), std::atan2(b.y - a.y, b.x - a.x) * 200 / std::numbers::pi,
                    turnOfDatum)
            << target;
    }
}

TEST(GlobalTransformation, EveryPairGoesThroughTheEllipsoids)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<double> share(-0.1, 1.1); // some outside the system's window
    for (const auto& names : CQvUcsTransformation::GetNameUcsTransformationArr()) {
        const CQvUcs source = System(names.source), target = System(names.target);
        const auto window = source.UcsWindow();
        CQvGlobalTransformation transformation;
        if (window.error.IsError() || !source.IsGeodesic() || !target.IsGeodesic() ||
            transformation.SetTransParam(names.name, source, target).IsError())
            continue;
        const auto [bottom, top, left, right] = window.value;
        for (int i = 0; i < 20; ++i) {
            const CQvPoint2 point{bottom + share(random) * (top - bottom), left + share(random) * (right - left)};
            const auto place = transformation.TransBL(source.GeodesicXYZ2BLH(point));
            if (place.error.IsError())
                break;
            ASSERT_LT(Distance(transformation.TransXY(point).value, target.GeodesicBLH2XYZ(place.value)), 1e-6)
                << names.name << " " << point.x << " " << point.y;
        }
    }
}

TEST(GlobalTransformation, ManyPointsAtOnceGiveTheSame)
{
    const CQvGlobalTransformation transformation = Between("2000_18", "1965_1");
    QvPoints2 points;
    for (int i = 0; i < 20000; ++i)
        points.push_back({5500000. + i, 6600000. - i});
    const auto [moved, error] = transformation.TransXY(points, {});
    ASSERT_EQ(moved.size(), points.size());
    for (std::size_t i = 0; i < points.size(); i += 777)
        EXPECT_EQ(moved[i], transformation.TransXY(points[i]).value);
    EXPECT_TRUE(transformation.TransXY(points, [](double) { return false; }).error.IsCancelled());
}

TEST(GlobalTransformation, EllipsoidsWithoutPlaneCoordinates)
{
    const qv::GeodeticPoint point{52 * 3600, 19 * 3600};
    EXPECT_EQ(Between("2000_18", "1992").TransBL(point).value, point);
    const qv::GeodeticPoint moved = Between("2000_18", "1965_1").TransBL(point).value;
    EXPECT_NEAR(moved.latitude - point.latitude, 1.3, 1);
    EXPECT_GT(std::abs(moved.longitude - point.longitude), 1);
    EXPECT_TRUE(Between("2000_21", "RADOM").TransBL(point).IsError());
}
