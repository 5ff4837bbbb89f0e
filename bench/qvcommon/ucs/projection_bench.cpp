// Many points through projections and between systems, beside PROJ on the same points and one thread.
#include "qvcommon/ucs/qvglobaltransformation.h"

#include <benchmark/benchmark.h>
#include <proj.h>
#include <random>

namespace {

constexpr std::size_t PointCount = 1'000'000;

constexpr const char* System2000 = "+proj=tmerc +lon_0=18 +k=0.999923 +x_0=6500000 +ellps=GRS80";
// PROJ runs the steps in order: plane to geographic on GRS80, to geocentric metres, through the
// seven-parameter shift, back to geographic on the Krassowsky ellipsoid, and into the zone of
// meridian 21. The shift works on geocentric coordinates, so it must stand between the two cart
// steps.
constexpr const char* Between = "+proj=pipeline +step +inv +proj=tmerc +lon_0=18 +k=0.999923 +x_0=6500000 +ellps=GRS80"
                                " +step +proj=cart +ellps=GRS80"
                                " +step +proj=helmert +x=-33.4297 +y=146.5746 +z=76.2865 +s=0.84"
                                " +rx=0.3587 +ry=0.0528 +rz=-0.8435 +convention=position_vector"
                                " +step +inv +proj=cart +ellps=krass"
                                " +step +proj=tmerc +lon_0=21 +x_0=4500000 +ellps=krass";

std::vector<qv::GeodeticPoint> GeodeticPoints()
{
    std::mt19937 random(1);
    // Angles are in seconds of arc, so latitude runs from 176400 to 198000, and longitude stays
    // within 1.5 degrees of meridian 18.
    std::uniform_real_distribution<double> latitude(49 * 3600, 55 * 3600), longitude(16.5 * 3600, 19.5 * 3600);
    std::vector<qv::GeodeticPoint> points(PointCount);
    // Braces evaluate from left to right, so latitude is drawn before longitude and the points are
    // the same in every run.
    for (qv::GeodeticPoint& point : points)
        point = {latitude(random), longitude(random)};
    return points;
}

QvPoints2 PlanePoints()
{
    const auto geodetic = GeodeticPoints();
    // The plane points get one place for each geodetic point before the call fills them.
    QvPoints2 points(geodetic.size());
    CQvUcs::GetQvUcs("2000_18").value.GeodesicBLH2XYZ(geodetic, points);
    return points;
}

// Latitudes and longitudes in radians, or east and north, as PROJ wants them.
struct Columns
{
    std::vector<double> x;
    std::vector<double> y;
};

// Works in place: the results overwrite the columns. The stride is one double, as x and y lie in
// separate arrays, and the null height and time columns count as zero.
void Transform(PJ* operation, PJ_DIRECTION direction, Columns& points)
{
    proj_trans_generic(operation, direction, points.x.data(), sizeof(double), points.x.size(), points.y.data(),
                       sizeof(double), points.y.size(), nullptr, 0, 0, nullptr, 0, 0);
}

// Each pass starts from the geodetic points the last one brought back, so nothing has to be
// copied. One item counted is a point taken both ways.
void ThereAndBack(benchmark::State& state)
{
    const CQvUcs ucs = CQvUcs::GetQvUcs("2000_18").value;
    std::vector<qv::GeodeticPoint> geodetic = GeodeticPoints();
    QvPoints2 plane(geodetic.size());
    for (auto _ : state) {
        ucs.GeodesicBLH2XYZ(geodetic, plane);
        ucs.GeodesicXYZ2BLH(plane, geodetic);
        benchmark::DoNotOptimize(geodetic.data());
    }
    state.SetItemsProcessed(state.iterations() * std::int64_t(PointCount));
}

void ThereAndBackProj(benchmark::State& state)
{
    PJ* operation = proj_create(PJ_DEFAULT_CTX, System2000);
    Columns points;
    for (const qv::GeodeticPoint& point : GeodeticPoints()) {
        // PROJ takes longitude first and in radians: 18 degrees are 64800 seconds, which become
        // about 0.314.
        points.x.push_back(point.longitude * qv::SecondsToRadians);
        points.y.push_back(point.latitude * qv::SecondsToRadians);
    }
    for (auto _ : state) {
        Transform(operation, PJ_FWD, points);
        Transform(operation, PJ_INV, points);
        benchmark::DoNotOptimize(points.x.data());
    }
    state.SetItemsProcessed(state.iterations() * std::int64_t(PointCount));
    proj_destroy(operation);
}

void BetweenEllipsoids(benchmark::State& state)
{
    CQvGlobalTransformation transformation;
    // SkipWithError does not leave the function: the points are still made, but the loop below
    // then runs no pass.
    if (transformation
            .SetTransParam("2000_18-1942_21_6", CQvUcs::GetQvUcs("2000_18").value, CQvUcs::GetQvUcs("1942_21_6").value)
            .IsError())
        state.SkipWithError("no such transformation");
    const QvPoints2 points = PlanePoints();
    QvPoints2 moved;
    for (auto _ : state) {
        // TransXY changes the points in place, so each pass starts from a copy; otherwise the
        // second would move points already moved. The copy is timed, as it is in the PROJ
        // counterpart.
        moved = points;
        benchmark::DoNotOptimize(transformation.TransXY(std::span(moved)).GetCode());
    }
    state.SetItemsProcessed(state.iterations() * std::int64_t(PointCount));
}

void BetweenEllipsoidsProj(benchmark::State& state)
{
    PJ* operation = proj_create(PJ_DEFAULT_CTX, Between);
    Columns points;
    for (const CQvPoint2& point : PlanePoints()) {
        // CQvPoint2 keeps east in y, while PROJ expects it first, so the two change places.
        points.x.push_back(point.y);
        points.y.push_back(point.x);
    }
    for (auto _ : state) {
        Columns moved = points;
        Transform(operation, PJ_FWD, moved);
        benchmark::DoNotOptimize(moved.x.data());
    }
    state.SetItemsProcessed(state.iterations() * std::int64_t(PointCount));
    proj_destroy(operation);
}

// Point by point, as the map asks for the place under the pointer.
void OneAtATime(benchmark::State& state)
{
    CQvGlobalTransformation transformation;
    if (transformation
            .SetTransParam("2000_18-1942_21_6", CQvUcs::GetQvUcs("2000_18").value, CQvUcs::GetQvUcs("1942_21_6").value)
            .IsError())
        state.SkipWithError("no such transformation");
    const QvPoints2 points = PlanePoints();
    // The index wraps after the last point, so the number of passes may exceed PointCount. A pass
    // is one point, and its time needs no item count.
    std::size_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(transformation.TransXY(points[i++ % PointCount]).value);
}

void OneAtATimeProj(benchmark::State& state)
{
    PJ* operation = proj_create(PJ_DEFAULT_CTX, Between);
    const QvPoints2 points = PlanePoints();
    std::size_t i = 0;
    for (auto _ : state) {
        // East and north change places here as well; height and time are zero.
        const CQvPoint2& point = points[i++ % PointCount];
        benchmark::DoNotOptimize(proj_trans(operation, PJ_FWD, proj_coord(point.y, point.x, 0, 0)));
    }
    proj_destroy(operation);
}

void Hausbrandt(benchmark::State& state)
{
    const QvPoints2 all = PlanePoints();
    // The span looks into the vector above, which must stay alive and unchanged. All thousand
    // common points get the same correction of 0.01 and 0.02.
    const auto common = std::span(all).first(1000);
    const CQvHausbrandt hausbrandt(common, QvPoints2(common.size(), CQvPoint2{0.01, 0.02}));
    QvPoints2 points(all.begin(), all.begin() + 100'000);
    // The points are not restored between passes, so each pass works on what the last one left.
    for (auto _ : state)
        qv::TransformInBlocks(points, [&](std::span<CQvPoint2> block) { hausbrandt.HausbrandtProcedure(block); }, {});
    state.SetItemsProcessed(state.iterations() * std::int64_t(points.size()));
}

} // namespace

BENCHMARK(ThereAndBack)->Unit(benchmark::kMillisecond);
BENCHMARK(ThereAndBackProj)->Unit(benchmark::kMillisecond);
BENCHMARK(BetweenEllipsoids)->Unit(benchmark::kMillisecond);
BENCHMARK(BetweenEllipsoidsProj)->Unit(benchmark::kMillisecond);
BENCHMARK(OneAtATime);
BENCHMARK(OneAtATimeProj);
// By default the library goes by the CPU time of the benchmark's own thread, which would miss any
// blocks worked on by other threads. Wall-clock time includes them.
BENCHMARK(Hausbrandt)->Unit(benchmark::kMillisecond)->UseRealTime();
