#include "qvcommon/ucs/qvglobaltransformation.h"

#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <array>

using qv::GeodeticPoint;
using qv::TransformationType;

namespace {

constexpr int textNoCoordinates = 5183;
constexpr int textNoCorrections = 9650;

// The mean height of the country's ground above the source ellipsoid, for the pairs where it was ever taken into
// account.
double AssumedHeight(const qv::Ellipsoid& source, const qv::Ellipsoid& target)
{
    const bool fromGrs80 = source.name == qv::Grs80.name || source.name == qv::Wgs84.name;
    if (fromGrs80 && target.name == qv::Krasowski.name)
        return 34;
    if (fromGrs80 && target.name == qv::Hayford.name)
        return 92;
    return source.name == qv::Krasowski.name && target.name == qv::Hayford.name ? 58 : 0;
}

CQvError NoCoordinates(std::source_location where = std::source_location::current())
{
    return CQvError(qv::CommonText(textNoCoordinates)).SetErrFileAndLine(where);
}

} // namespace

CQvError CQvGlobalTransformation::SetTransParam(std::string_view name, const CQvUcs& source, const CQvUcs& target,
                                                Corrections corrections, CQvHausbrandt hausbrandt)
{
    const auto found = CQvUcsTransformation::GetQvUcsTransformation(name);
    if (found.IsError()) {
        *this = {};
        return CQvError(found.error).SetErrFileAndLine();
    }
    return SetTransParam(found.value, source, target, std::move(corrections), std::move(hausbrandt));
}

CQvError CQvGlobalTransformation::SetTransParam(const CQvUcsTransformation& transformation, const CQvUcs& source,
                                                const CQvUcs& target, Corrections corrections, CQvHausbrandt hausbrandt)
{
    *this = {};
    source_ = source;
    target_ = target;
    if (CQvError error = Prepare(transformation); error.IsError()) {
        *this = {};
        return error;
    }
    corrections_ = std::move(corrections);
    hausbrandt_ = std::move(hausbrandt);
    const bool has1965Zone = source.GetUcsZone() != 0 || target.GetUcsZone() != 0;
    lacksCorrections_ = method_ == Method::Geodetic && has1965Zone && corrections_ && !corrections_->HasCoefficients();
    return lacksCorrections_ ? CQvError::Warning(qv::CommonText(textNoCorrections)) : CQvError();
}

CQvError CQvGlobalTransformation::Prepare(const CQvUcsTransformation& transformation)
{
    const auto parameters = transformation.GetParamArr();
    switch (transformation.GetType()) {
    case TransformationType::PlanarConformal:
        polynomial_ = qv::PlanePolynomial::Conformal(parameters);
        break;
    case TransformationType::ComplexCorrection:
        polynomial_ = qv::PlanePolynomial::Correction(parameters);
        break;
    case TransformationType::Conformal2:
        polynomial_ = qv::PlanePolynomial::Conformal2(parameters);
        break;
    default:
        return PrepareGeodetic(transformation);
    }
    if (!polynomial_)
        return NoCoordinates();
    method_ = Method::Plane;
    return {};
}

CQvError CQvGlobalTransformation::PrepareGeodetic(const CQvUcsTransformation& transformation)
{
    const qv::Ellipsoid& source = source_.GetEllipsoid();
    const qv::Ellipsoid& target = target_.GetEllipsoid();
    if (source.name.empty() || target.name.empty())
        return NoCoordinates();

    double height = 0;
    std::optional<qv::GeocentricMap> datum;
    switch (transformation.GetType()) {
    case TransformationType::GeocentricShift:
        datum = qv::GeocentricMap::Shift(transformation.GetParamArr());
        break;
    case TransformationType::Helmert7:
        datum = qv::GeocentricMap::Helmert7(transformation.GetParamArr());
        break;
    default:
        datum = qv::GeocentricMap::BetweenDatums(source, target);
        height = AssumedHeight(source, target);
        if (source_.GetName() == target_.GetName())
            method_ = Method::Same;
    }
    if (!datum)
        return NoCoordinates();
    if (source.name != target.name)
        ellipsoidChange_ = qv::EllipsoidChange{source, target, *datum, height};
    if (method_ == Method::Same)
        return {};
    method_ = Method::Geodetic;
    if (const auto window = source_.UcsWindow(); !window.error.IsError())
        projected_ = qv::WindowPolynomial::Fit(window.value, [this](const CQvPoint2& point) { return Project(point); });
    return {};
}

CQvPoint2 CQvGlobalTransformation::Project(const CQvPoint2& point) const
{
    const GeodeticPoint geodetic = source_.GeodesicXYZ2BLH(point);
    return target_.GeodesicBLH2XYZ(ellipsoidChange_ ? ellipsoidChange_->Apply(geodetic) : geodetic);
}

void CQvGlobalTransformation::Transform(std::span<CQvPoint2> points) const
{
    for (CQvPoint2& point : points) {
        if (method_ == Method::Plane)
            point = (*polynomial_)(point);
        if (method_ != Method::Geodetic)
            continue;
        if (corrections_)
            point = corrections_->CorrectionXYFrom1965(source_.GetUcsZone(), point);
        point = projected_ && projected_->Covers(point) ? (*projected_)(point) : Project(point);
        if (corrections_)
            point = corrections_->CorrectionXYTo1965(target_.GetUcsZone(), point);
    }
    hausbrandt_.HausbrandtProcedure(points);
}

CQvError CQvGlobalTransformation::TransXY(std::span<CQvPoint2> points) const
{
    if (!IsSet())
        return NoCoordinates();
    Transform(points);
    return {};
}

qv::Result<CQvPoint2> CQvGlobalTransformation::TransXY(const CQvPoint2& point) const
{
    if (!IsSet())
        return NoCoordinates();
    CQvPoint2 moved = point;
    Transform({&moved, 1});
    return moved;
}

qv::Result<QvPoints2> CQvGlobalTransformation::TransXY(std::span<const CQvPoint2> points,
                                                       const qv::ProgressFunction& progress) const
{
    if (!IsSet())
        return NoCoordinates();
    QvPoints2 moved(points.begin(), points.end());
    if (!qv::TransformInBlocks(
            moved, [this](std::span<CQvPoint2> block) { Transform(block); }, progress))
        return CQvError::Cancelled();
    return moved;
}

double CQvGlobalTransformation::Rotation(const CQvPoint2& point) const
{
    if (method_ != Method::Geodetic || point.IsNull())
        return 0;
    const CQvPoint2 plane = corrections_ ? corrections_->CorrectionXYFrom1965(source_.GetUcsZone(), point) : point;
    GeodeticPoint geodetic = source_.GeodesicXYZ2BLH(plane);
    const double sourceConvergence = source_.Convergence(geodetic);
    if (ellipsoidChange_)
        geodetic = ellipsoidChange_->Apply(geodetic);
    return target_.Convergence(geodetic) - sourceConvergence;
}

qv::Result<GeodeticPoint> CQvGlobalTransformation::TransBL(GeodeticPoint point) const
{
    const std::string_view source = source_.GetSpheroidName();
    const std::string_view target = target_.GetSpheroidName();
    if (!IsSet() || source.empty() || target.empty())
        return NoCoordinates();
    if (method_ == Method::Plane && source != target)
        return NoCoordinates();
    return ellipsoidChange_ ? ellipsoidChange_->Apply(point) : point;
}

qv::Result<CQvHausbrandt> qv::LoadHausbrandtFile(std::string_view fileName,
                                                 const CQvGlobalTransformation& transformation, const CQvUcs& source,
                                                 const CQvUcs& target, const TransformationMaker& between)
{
    HausbrandtUse use;
    use.source = source.GetName();
    use.target = target.GetName();
    use.targetIsLocal = target.IsLocal();
    use.transform = [&](const CQvPoint2& point) { return transformation.TransXY(point); };
    if (between)
        use.between = [&](std::string_view from, std::string_view to) -> Result<PointTransformation> {
            auto made = between(from, to);
            if (made.IsError())
                return made.error;
            return PointTransformation(
                [onward = std::move(made.value)](const CQvPoint2& point) { return onward.TransXY(point); });
        };
    return LoadHausbrandtFile(fileName, use);
}
