/*
 * Fits a conformal or an affine transformation to points known in two systems by least squares,
 * then applies it to other points. SetTransParam stores the points, CalculateTransParam checks
 * them and computes the parameters, and only then does TransXY give results. Both fits work on
 * coordinates reduced to the centroids, so that the shift separates from rotation and scale. The
 * residuals at the common points measure the accuracy and also feed Hausbrandt's correction, which
 * is applied after the transformation if asked for.
 */
#include "qvcommon/ucs/qvcommonpointstransformation.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int textCountsDiffer = 3160;
constexpr int textTwoPoints = 3161;
constexpr int textThreePoints = 3162;
constexpr int textSamePoints = 3163;
constexpr int textNotSet = 3164;
constexpr int textNotComputed = 3165;
constexpr int textStraightLine = 9652;

// The default argument is evaluated at the call, so the error names the place that calls Failure.
CQvError Failure(int text, std::source_location where = std::source_location::current())
{
    return CQvError(qv::CommonText(text)).SetErrFileAndLine(where);
}

CQvPoint2 Centroid(std::span<const CQvPoint2> points)
{
    // Set to 0 explicitly, as a default point counts as unset. An empty span would divide by 0;
    // CheckPoints rules that out before.
    CQvPoint2 sum{0, 0};
    for (const CQvPoint2& point : points)
        sum = {sum.x + point.x, sum.y + point.y};
    const auto count = static_cast<double>(points.size());
    return {sum.x / count, sum.y / count};
}

} // namespace

CQvError QvCommonPointsTransformation::SetTransParam(std::span<const CQvPoint2> primary,
                                                     std::span<const CQvPoint2> secondary, TransformationType type,
                                                     bool useHausbrandt)
{
    primary_.assign(primary.begin(), primary.end());
    secondary_.assign(secondary.begin(), secondary.end());
    type_ = type;
    useHausbrandt_ = useHausbrandt;
    // Parameters of earlier points must not serve the new ones. The points are stored even when
    // their counts differ, which is why CheckPoints tests the counts again.
    computed_ = false;
    if (primary.size() != secondary.size())
        return Failure(textCountsDiffer);
    return primary.empty() ? Failure(textNotSet) : CQvError();
}

CQvError QvCommonPointsTransformation::CheckPoints() const
{
    if (primary_.size() != secondary_.size())
        return Failure(textCountsDiffer);
    if (type_ == TransformationType::Conformal && primary_.size() < 2)
        return Failure(textTwoPoints);
    if (type_ == TransformationType::Affine && primary_.size() < 3)
        return Failure(textThreePoints);
    // If any two points differ, some two neighbours do. At least one point then lies off the
    // centroid, so that ComputeConformal does not divide by 0.
    if (std::ranges::adjacent_find(primary_, std::not_equal_to()) == primary_.end())
        return Failure(textSamePoints);
    return {};
}

qv::Result<QvCommonPointsTransformation::Accuracy> QvCommonPointsTransformation::CalculateTransParam()
{
    if (CQvError error = CheckPoints(); error.IsError())
        return error;
    const CQvPoint2 primaryCentre = Centroid(primary_);
    const CQvPoint2 secondaryCentre = Centroid(secondary_);
    // ComputeAffine can still fail, for points on one line; computed_ is set only after that.
    if (type_ == TransformationType::Conformal)
        ComputeConformal(primaryCentre, secondaryCentre);
    else if (CQvError error = ComputeAffine(primaryCentre, secondaryCentre); error.IsError())
        return error;
    computed_ = true;
    // Assess uses the plain transformation without Hausbrandt's correction, so the residuals are
    // what that correction has to distribute. Their places are the secondary points, because it is
    // applied to points already moved there.
    Accuracy accuracy = Assess();
    hausbrandt_ = CQvHausbrandt(secondary_, accuracy.residuals);
    return accuracy;
}

void QvCommonPointsTransformation::ComputeConformal(CQvPoint2 primaryCentre, CQvPoint2 secondaryCentre)
{
    double squares = 0;
    double turn = 0;
    double growth = 0;
    for (std::size_t i = 0; i < primary_.size(); ++i) {
        const CQvPoint2 from = qv::Difference(primaryCentre, primary_[i]);
        // Fits the change of each vector instead of the vector itself: u_ and v_ stay near 0 for
        // similar systems, and Transform adds small amounts to the point.
        const CQvPoint2 change = qv::Difference(from, qv::Difference(secondaryCentre, secondary_[i]));
        squares += qv::Dot(from, from);
        turn += qv::Cross(from, change);
        growth += qv::Dot(from, change);
    }
    // u_ is scale times sine, v_ is scale times cosine less 1. If (1, 0) goes to (0, 1), the
    // change is (-1, 1), so u_ is 1, v_ is -1 and the rotation is atan2(1, 0), 100 grads.
    u_ = turn / squares;
    v_ = growth / squares;
    a_ = secondaryCentre.x - primaryCentre.x;
    b_ = secondaryCentre.y - primaryCentre.y;
    primaryCentre_ = primaryCentre;
    rotation_ = GMRad2Grad(std::atan2(u_, 1 + v_));
}

CQvError QvCommonPointsTransformation::ComputeAffine(CQvPoint2 primaryCentre, CQvPoint2 secondaryCentre)
{
    double xx = 0, yy = 0, xy = 0;         // sums over the primary points
    double xX = 0, yX = 0, xY = 0, yY = 0; // sums over both systems
    for (std::size_t i = 0; i < primary_.size(); ++i) {
        const CQvPoint2 from = qv::Difference(primaryCentre, primary_[i]);
        const CQvPoint2 to = qv::Difference(secondaryCentre, secondary_[i]);
        xx += from.x * from.x;
        yy += from.y * from.y;
        xy += from.x * from.y;
        xX += from.x * to.x;
        yX += from.y * to.x;
        xY += from.x * to.y;
        yY += from.y * to.y;
    }
    // Points that leave their common line by less than a ten-millionth of its length say nothing about the other
    // direction.
    constexpr double straight = 1e-14;
    const double determinant = xx * yy - xy * xy;
    // The bound grows with the square of the sums, so the unit and the extent of the points do not
    // matter. Points (0, 0), (1, 1) and (2, 2) give xx = yy = xy = 2 and determinant 0. The
    // negated form also refuses NaN.
    if (!(determinant > straight * (xx + yy) * (xx + yy)))
        return Failure(textStraightLine);

    // Solves two pairs of normal equations with the same determinant: x = a1_ * from.x - a2_ *
    // from.y and y = a4_ * from.x + a3_ * from.y. The minus sign belongs to a2_ and must match
    // Transform.
    a1_ = (yy * xX - xy * yX) / determinant;
    a2_ = (xy * xX - xx * yX) / determinant;
    a3_ = (xx * yY - xy * xY) / determinant;
    a4_ = (yy * xY - xy * yY) / determinant;
    primaryCentre_ = primaryCentre;
    secondaryCentre_ = secondaryCentre;
    // Both axes turn, each in its own way: the mean of the two directions.
    const double xLength = std::max(std::hypot(a1_, a4_), std::numeric_limits<double>::min());
    // The lower bound keeps an axis that shrinks to nothing from dividing by 0; it then adds
    // nothing to the mean direction.
    const double yLength = std::max(std::hypot(a2_, a3_), std::numeric_limits<double>::min());
    rotation_ = GMRad2Grad(std::atan2(a4_ / xLength + a2_ / yLength, a1_ / xLength + a3_ / yLength));
    return {};
}

CQvPoint2 QvCommonPointsTransformation::Transform(const CQvPoint2& point) const
{
    if (point.IsNull())
        return {};
    const CQvPoint2 from = qv::Difference(primaryCentre_, point);
    // The conformal form adds to the point itself, with a_ and b_ as the shift between the
    // centroids; the affine one builds on the secondary centroid.
    if (type_ == TransformationType::Conformal)
        return {point.x + a_ - from.y * u_ + from.x * v_, point.y + b_ + from.x * u_ + from.y * v_};
    return {secondaryCentre_.x + from.x * a1_ - from.y * a2_, secondaryCentre_.y + from.x * a4_ + from.y * a3_};
}

QvCommonPointsTransformation::Accuracy QvCommonPointsTransformation::Assess() const
{
    const auto count = static_cast<double>(primary_.size());
    Accuracy accuracy;
    for (std::size_t i = 0; i < primary_.size(); ++i) {
        const CQvPoint2 residual = qv::Difference(Transform(primary_[i]), secondary_[i]);
        // Two points fix the four conformal parameters exactly, and the divisor would be 0. With
        // four points it is the root of 4: a residual of (3, 4) gives 5 / 2 = 2.5.
        const double error = count < 3 ? 0 : std::sqrt(qv::Dot(residual, residual) / (2 * count - 4));
        accuracy.residuals.push_back(residual);
        accuracy.pointErrors.push_back(error);
        accuracy.meanError += error / count;
    }
    accuracy.meanErrorOfTransformation = accuracy.meanError / std::sqrt(count);
    return accuracy;
}

CQvError QvCommonPointsTransformation::CheckComputed() const
{
    if (computed_)
        return {};
    // Tells a missing SetTransParam from a missing or failed calculation.
    return Failure(primary_.empty() ? textNotSet : textNotComputed);
}

qv::Result<CQvPoint2> QvCommonPointsTransformation::TransXY(const CQvPoint2& point) const
{
    if (CQvError error = CheckComputed(); error.IsError())
        return error;
    const CQvPoint2 moved = Transform(point);
    return useHausbrandt_ ? hausbrandt_.HausbrandtProcedure(moved) : moved;
}

qv::Result<QvPoints2> QvCommonPointsTransformation::TransXY(std::span<const CQvPoint2> points,
                                                            const qv::ProgressFunction& progress) const
{
    if (CQvError error = CheckComputed(); error.IsError())
        return error;
    // Works on a copy, so the caller's points stay as they are, even after a stop halfway.
    QvPoints2 moved(points.begin(), points.end());
    // Runs on several threads at once: it writes only to its own block and just reads the
    // parameters.
    const auto transform = [&](std::span<CQvPoint2> block) {
        for (CQvPoint2& point : block)
            point = Transform(point);
        if (useHausbrandt_)
            hausbrandt_.HausbrandtProcedure(block);
    };
    // After a stop some points are moved and others are not, so the whole copy is dropped.
    if (!qv::TransformInBlocks(moved, transform, progress))
        return CQvError::Cancelled();
    return moved;
}
