/*
 * Supplies the coefficients that join an ellipsoid to its sphere. SeriesOf first computes all of
 * them from the two axes with ComputeSeries, then puts fixed values over the radius and the two
 * projection series when the name is in the table. Nothing is kept between calls.
 */
#include "qvcommon/ucs/ellipsoid.h"

#include <algorithm>

namespace qv {

namespace {

// Has no latitude series, because SeriesOf keeps the computed one.
struct FixedSeries
{
    std::string_view ellipsoid;
    double radius;
    std::array<double, 4> forward;
    std::array<double, 4> backward;
};

// clang-format off
constexpr std::array<FixedSeries, 4> namedEllipsoids = {{
    {Grs80.name, 6367449.145771047,
     {0.0008377318247344338, 7.608527788826151e-7, 1.197638019173151e-9, 2.44337624251036e-12},
     {-0.0008377321681641433, -5.905869626082721e-8, -1.673488904988343e-10, -2.16773780559675e-13}},
    {Wgs84.name, 6367449.145750887,
     {0.0008377318263144424, 7.60852781753722e-7, 1.197638025953744e-9, 2.443376260985124e-12},
     {-0.000837732169744154, -5.905869648469098e-8, -1.673488914471863e-10, -2.167737821987367e-13}},
    {Krasowski.name, 6367558.49687498,
     {0.0008376117571403064, 7.606346141533867e-7, 1.197122824062624e-9, 2.441972616145668e-12},
     {-0.0008376121004223031, -5.904168570211653e-8, -1.672768339464948e-10, -2.166492522990356e-13}},
    {Hayford.name, 6367654.500057584,
     {0.0008412759910095695, 7.673066862840951e-7, 1.212912295773697e-9, 2.485082278782614e-12},
     {-0.0008412763388185985, -5.956192977992159e-8, -1.694852087629486e-10, -2.204738964065929e-13}},
}};
// clang-format on

} // namespace

KruegerSeries SeriesOf(const Ellipsoid& ellipsoid)
{
    // The result then has an unset radius and zero terms. An ellipsoid outside the table needs a
    // name too, but any will do.
    if (ellipsoid.name.empty() || !IsSet(ellipsoid.semiMajorAxis) || !IsSet(ellipsoid.inverseFlattening))
        return {};
    // The latitude always comes from the flattening itself: it has to undo the conformal latitude exactly.
    KruegerSeries series = ComputeSeries(ellipsoid.semiMajorAxis, ellipsoid.SemiMinorAxis());
    // The name alone decides, so axes passed under a table name have to be those of the header's
    // constant.
    const auto found = std::ranges::find(namedEllipsoids, ellipsoid.name, &FixedSeries::ellipsoid);
    if (found != namedEllipsoids.end()) {
        series.radius = found->radius;
        series.forward = found->forward;
        series.backward = found->backward;
    }
    return series;
}

KruegerSeries ComputeSeries(double semiMajorAxis, double semiMinorAxis)
{
    const double ratio = semiMinorAxis / semiMajorAxis;
    // Third flattening, (a - b) / (a + b): about 0.0016792 for GRS-80. The first forward term is
    // then 0.00083961 - 0.00000188 = 0.00083773, as in the table. A sphere gives 0, hence radius a
    // and zero terms.
    const double n = (1 - ratio) / (1 + ratio);
    const double n2 = n * n;
    const double n3 = n2 * n;
    const double n4 = n2 * n2;
    // The backward terms carry their own sign: the first is about -n/2 where the forward one is
    // n/2.
    return {
        .radius = semiMajorAxis / (1 + n) * (1 + n2 / 4 + n4 / 64 + n4 * n2 / 256 + n4 * n4 / 65536),
        .forward = {n / 2 - 2 * n2 / 3 + 5 * n3 / 16 + 41 * n4 / 180, 13 * n2 / 48 - 3 * n3 / 5 + 557 * n4 / 1440,
                    61 * n3 / 240 - 103 * n4 / 140, 49561 * n4 / 161280},
        .latitude = {2 * n - 2 * n2 / 3 - 2 * n3 + 116 * n4 / 45, 7 * n2 / 3 - 8 * n3 / 5 - 227 * n4 / 45,
                     56 * n3 / 15 - 136 * n4 / 35, 4279 * n4 / 630},
        .backward = {2 * n2 / 3 - n / 2 - 37 * n3 / 96 + n4 / 360, 437 * n4 / 1440 - n3 / 15 - n2 / 48,
                     37 * n4 / 840 - 17 * n3 / 480, -4397 * n4 / 161280},
    };
}

} // namespace qv
