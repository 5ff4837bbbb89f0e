// A plane transformation computed by least squares from points that are known in both systems.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/result.h"
#include "qvcommon/ucs/pointblocks.h"
#include "qvcommon/ucs/qvhausbrandt.h"

#include <span>
#include <vector>

class QvCommonPointsTransformation
{
public:
    enum class TransformationType
    {
        Conformal = 1, // shift, rotation and scale (Helmert)
        Affine = 2,
    };
    struct Accuracy
    {
        QvPoints2 residuals; // secondary less transformed primary points
        std::vector<double> pointErrors;
        double meanError = 0;
        double meanErrorOfTransformation = 0; // the mean error over the root of the number of points
    };

    QvCommonPointsTransformation() = default;

    // The points of both systems in the same order.
    CQvError SetTransParam(std::span<const CQvPoint2> primary, std::span<const CQvPoint2> secondary,
                           TransformationType type, bool useHausbrandt);
    // A failure leaves the parameters of the last computation.
    qv::Result<Accuracy> CalculateTransParam();

    // Fail before the computation. Unset points stay unset.
    qv::Result<CQvPoint2> TransXY(const CQvPoint2& point) const;
    // Many points on all processors; a cancelled result when `progress` says no.
    qv::Result<QvPoints2> TransXY(std::span<const CQvPoint2> points, const qv::ProgressFunction& progress) const;

    void SetHausbrandt(bool use) { useHausbrandt_ = use; }
    const CQvHausbrandt& GetHausbrandt() const { return hausbrandt_; }
    TransformationType GetType() const { return type_; }

    // The parameters, unset before the first computation. a and b shift the centroids; u and v are the sine and the
    // cosine of the rotation times the scale, the latter less one.
    double Get_a() const { return a_; }
    double Get_b() const { return b_; }
    double Get_x0() const { return primaryCentre_.x; }
    double Get_y0() const { return primaryCentre_.y; }
    double Get_X0() const { return secondaryCentre_.x; }
    double Get_Y0() const { return secondaryCentre_.y; }
    double Get_u() const { return u_; }
    double Get_v() const { return v_; }
    // The clockwise turn of directions, grads.
    double Get_dr() const { return rotation_; }
    double Get_A1() const { return a1_; }
    double Get_A2() const { return a2_; }
    double Get_A3() const { return a3_; }
    double Get_A4() const { return a4_; }

private:
    CQvError CheckPoints() const;
    void ComputeConformal(CQvPoint2 primaryCentre, CQvPoint2 secondaryCentre);
    CQvError ComputeAffine(CQvPoint2 primaryCentre, CQvPoint2 secondaryCentre);
    CQvPoint2 Transform(const CQvPoint2& point) const;
    Accuracy Assess() const;
    CQvError CheckComputed() const;

    CQvHausbrandt hausbrandt_;
    QvPoints2 primary_;
    QvPoints2 secondary_;
    TransformationType type_ = TransformationType::Conformal;
    bool useHausbrandt_ = true;
    bool computed_ = false;
    CQvPoint2 primaryCentre_;
    CQvPoint2 secondaryCentre_;
    double a_ = qv::NotSet;
    double b_ = qv::NotSet;
    double u_ = qv::NotSet;
    double v_ = qv::NotSet;
    double rotation_ = qv::NotSet;
    double a1_ = qv::NotSet;
    double a2_ = qv::NotSet;
    double a3_ = qv::NotSet;
    double a4_ = qv::NotSet;
};
