// Carries points from one coordinate system to another. A transformation is set once; then any thread may use it.
#pragma once

#include "qvcommon/base/result.h"
#include "qvcommon/ucs/corrections1965.h"
#include "qvcommon/ucs/geocentric.h"
#include "qvcommon/ucs/hausbrandtfile.h"
#include "qvcommon/ucs/planepolynomial.h"
#include "qvcommon/ucs/pointblocks.h"
#include "qvcommon/ucs/qvhausbrandt.h"
#include "qvcommon/ucs/qvucs.h"
#include "qvcommon/ucs/qvucstransformation.h"
#include "qvcommon/ucs/windowpolynomial.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>

class CQvGlobalTransformation
{
public:
    using Corrections = std::shared_ptr<const qv::Corrections1965>;

    // `corrections` are applied to coordinates of the 1965 zones, none when empty. When a zone takes part and they
    // have no coefficients, the transformation works without them and the result is a warning. After a failure the
    // object refuses to transform.
    CQvError SetTransParam(const CQvUcsTransformation& transformation, const CQvUcs& source, const CQvUcs& target,
                           Corrections corrections = {}, CQvHausbrandt hausbrandt = {});
    // The built-in transformation of that name.
    CQvError SetTransParam(std::string_view name, const CQvUcs& source, const CQvUcs& target,
                           Corrections corrections = {}, CQvHausbrandt hausbrandt = {});

    bool IsSet() const { return method_ != Method::None; }
    // A zone of 1965 takes part whose corrections are missing; reports have to say so.
    bool LacksCorrections() const { return lacksCorrections_; }
    const CQvHausbrandt& GetHausbrandt() const { return hausbrandt_; }

    // Unset points stay unset.
    qv::Result<CQvPoint2> TransXY(const CQvPoint2& point) const;
    // All points in place, on the caller's thread.
    CQvError TransXY(std::span<CQvPoint2> points) const;
    // Many points on all processors; a cancelled result when `progress` says no.
    qv::Result<QvPoints2> TransXY(std::span<const CQvPoint2> points, const qv::ProgressFunction& progress) const;
    // How far directions turn at a point of the source system, grads.
    double Rotation(const CQvPoint2& point) const;

    // Between the ellipsoids of both systems.
    qv::Result<qv::GeodeticPoint> TransBL(qv::GeodeticPoint point) const;

private:
    enum class Method
    {
        None,
        Same,     // between a system and itself
        Plane,    // by a polynomial
        Geodetic, // through latitude and longitude
    };
    CQvError Prepare(const CQvUcsTransformation& transformation);
    CQvError PrepareGeodetic(const CQvUcsTransformation& transformation);
    // Between the planes of both systems, through their ellipsoids.
    CQvPoint2 Project(const CQvPoint2& point) const;
    void Transform(std::span<CQvPoint2> points) const;

    Method method_ = Method::None;
    bool lacksCorrections_ = false;
    std::optional<qv::EllipsoidChange> ellipsoidChange_;
    std::optional<qv::WindowPolynomial> projected_; // what Project gives in the window of the source, much faster
    std::optional<qv::PlanePolynomial> polynomial_;
    CQvUcs source_;
    CQvUcs target_;
    Corrections corrections_;
    CQvHausbrandt hausbrandt_;
};

namespace qv {

// Makes the transformation between two systems that a parameter file asks for.
using TransformationMaker =
    std::function<Result<CQvGlobalTransformation>(std::string_view source, std::string_view target)>;

// The parameter file of Hausbrandt's correction for a transformation, which is set without such a correction.
Result<CQvHausbrandt> LoadHausbrandtFile(std::string_view fileName, const CQvGlobalTransformation& transformation,
                                         const CQvUcs& source, const CQvUcs& target,
                                         const TransformationMaker& between = {});

} // namespace qv
