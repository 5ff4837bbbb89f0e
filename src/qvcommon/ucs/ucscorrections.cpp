// Corrections of lengths and areas, and the origin of the map sheets.
#include "qvcommon/ucs/qvucs.h"

#include <cmath>
#include <numbers>

using qv::MapEmblemType;
using qv::UcsDefinition;

namespace {

// 1/(2R²) at the centre of each quasi-stereographic zone, per square kilometre.
constexpr double zoneCurvature[] = {6.13184706e-9, 6.13514556e-9, 6.13434346e-9, 6.13699929e-9};
// 1/(2R²) for all Gauss-Krüger systems, per square kilometre.
constexpr double curvature = 1.227e-8;

// Scale of an area in the zones of the 2000 system, less one.
double AreaScale2000(double x, double yFromMeridian)
{
    constexpr double scale = 0.999923;
    const double u = (x / scale - 5800000) * 2e-6;
    const double v = yFromMeridian / scale * 2e-6;
    const double m =
        1 + 1e-5 * ((306.752873 - 0.312616 * u + 0.006382 * u * u + 0.158591 * v * v) * scale * v * v - 7.7);
    return m * m - 1;
}

} // namespace

double CQvUcs::ScaleDeviation(const CQvPoint2& point) const
{
    if (!IsCorrection())
        return 0;
    const double x = (point.x - GetFalseNorthing()) / 1000;
    const double y = (point.y - GetFalseEasting()) / 1000;
    const double scale = definition_.parameters[UcsDefinition::Scale];
    const int zone = GetUcsZone();
    if (zone >= 1 && zone <= std::ssize(zoneCurvature))
        return (x * x + y * y) * zoneCurvature[zone - 1] + scale - 1;
    return y * y * curvature + scale - 1;
}

double CQvUcs::LenCorrection(const CQvPoint2& point, double length) const
{
    return ScaleDeviation(point) * length;
}

double CQvUcs::AreaCorrection(const CQvPoint2& point, double area) const
{
    if (definition_.emblemType == MapEmblemType::System2000)
        return AreaScale2000(point.x, point.y - GetFalseEasting()) * area;
    return 2 * ScaleDeviation(point) * area;
}

CQvPoint2 CQvUcs::LeftUpUcs() const
{
    switch (definition_.emblemType) {
    case MapEmblemType::System1992:
        return {0, 500000};
    case MapEmblemType::System1965Zone1:
        return {5680000, 4352000};
    case MapEmblemType::System1965Zone2:
        return {6000000, 4352000};
    case MapEmblemType::System1965Zone3:
        return {6160000, 3264000};
    case MapEmblemType::System1965Zone4:
        return {5800000, 3520000};
    case MapEmblemType::System1965Zone5:
        return {1000000, 128000};
    case MapEmblemType::Topographic:
        return {0, 0};
    default:
        return {GetFalseNorthing(), GetFalseEasting()};
    }
}
