/*
 * Fits conformal and affine transformations to pairs of common points and checks the parameters,
 * the residuals and the refusals. The calls have a fixed order: SetTransParam takes both point
 * lists, CalculateTransParam solves for the parameters, and only then does TransXY move points.
 * The expected values come from a known turn, from a single displaced point, or from layouts that
 * leave the solution undetermined.
 */
#include "qvcommon/ucs/qvcommonpointstransformation.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

using Type = QvCommonPointsTransformation::TransformationType;

namespace {

// Four points that do not lie on one line give eight equations for the six unknowns of an affine
// fit, so residuals can appear there as well as in the conformal fit.
const QvPoints2 Primary{{100, 200}, {400, 250}, {150, 700}, {500, 600}};

// Turned clockwise about the origin, scaled and shifted to another part of the country.
QvPoints2 Turned(const QvPoints2& points, double angle, double scale)
{
    QvPoints2 result;
    // Here x points north and y east, so a positive angle turns north towards east, which is
    // clockwise. At coordinates of millions of metres neighbouring doubles lie about 1e-9 apart,
    // which sets the floor for the tolerances used later.
    for (const CQvPoint2& p : points)
        result.push_back({5500000 + scale * (std::cos(angle) * p.x - std::sin(angle) * p.y),
                          6500000 + scale * (std::sin(angle) * p.x + std::cos(angle) * p.y)});
    return result;
}

} // namespace

TEST(CommonPoints, BothMethodsFindATurn)
{
    constexpr double scale = 1.0005;
    // The last two angles are obtuse and have a negative cosine, so an angle taken from the sine
    // or the tangent alone would come back wrong.
    for (const double angle : {0.3, -0.3, 2.5, std::numbers::pi - 1e-3})
        for (const Type type : {Type::Conformal, Type::Affine}) {
            const QvPoints2 secondary = Turned(Primary, angle, scale);
            QvCommonPointsTransformation transformation;
            ASSERT_FALSE(transformation.SetTransParam(Primary, secondary, type, false).IsError());
            const auto [accuracy, error] = transformation.CalculateTransParam();
            ASSERT_FALSE(error.IsError());
            EXPECT_LT(accuracy.meanError, 1e-8);
            // The angle comes back in grads, 200 to a half turn: 0.3 radians is about 19.0986.
            EXPECT_NEAR(transformation.Get_dr(), angle * 200 / std::numbers::pi, 1e-9);
            // This point lies well outside the common ones, where an error in the angle or the
            // scale would grow with the distance.
            const QvPoints2 other{{-1000, 3000}};
            const CQvPoint2 expected = Turned(other, angle, scale)[0];
            const CQvPoint2 found = transformation.TransXY(other[0]).value;
            EXPECT_NEAR(found.x, expected.x, 1e-7);
            EXPECT_NEAR(found.y, expected.y, 1e-7);
        }
}

TEST(CommonPoints, ResidualsAndHausbrandt)
{
    // One point is 4 cm off to the north: every point keeps a share of it.
    QvPoints2 secondary = Primary;
    secondary[0].x += 0.04;
    for (const Type type : {Type::Conformal, Type::Affine}) {
        QvCommonPointsTransformation transformation;
        ASSERT_FALSE(transformation.SetTransParam(Primary, secondary, type, true).IsError());
        const auto accuracy = transformation.CalculateTransParam().value;
        CQvPoint2 sum{0, 0};
        double errors = 0;
        for (std::size_t i = 0; i < Primary.size(); ++i) {
            // A residual is the known coordinate minus the computed one. The affine fit leaves
            // about 0.0086 of the 0.04 at the displaced point and spreads the rest over the
            // parameters.
            const CQvPoint2 residual = accuracy.residuals[i];
            sum = {sum.x + residual.x, sum.y + residual.y};
            EXPECT_NEAR(accuracy.pointErrors[i], std::hypot(residual.x, residual.y) / 2, 1e-12);
            errors += accuracy.pointErrors[i];
            // With the correction, common points keep their known coordinates.
            const CQvPoint2 moved = transformation.TransXY(Primary[i]).value;
            EXPECT_NEAR(moved.x, secondary[i].x, 1e-9);
            EXPECT_NEAR(moved.y, secondary[i].y, 1e-9);
        }
        EXPECT_GT(accuracy.residuals[0].x, 0.005);
        // Both fits have a free shift along each axis, so least squares makes the residuals cancel
        // out.
        EXPECT_NEAR(sum.x, 0, 1e-9);
        EXPECT_NEAR(sum.y, 0, 1e-9);
        // The mean error is the plain average of the four point errors, not a root of squares.
        EXPECT_NEAR(accuracy.meanError, errors / 4, 1e-12);
        EXPECT_NEAR(accuracy.meanErrorOfTransformation, errors / 8, 1e-12);
        // The correction can be switched off after the solve without solving again. The point then
        // falls short of its known place by exactly its residual.
        transformation.SetHausbrandt(false);
        EXPECT_NEAR(transformation.TransXY(Primary[0]).value.x, secondary[0].x - accuracy.residuals[0].x, 1e-9);
    }
}

TEST(CommonPoints, RefusesWhatCannotBeComputed)
{
    struct
    {
        QvPoints2 primary;
        Type type;
        bool works;
    } const cases[] = {
        {{{1, 1}, {2, 2}}, Type::Conformal, true},
        {{{1, 1}, {1, 1}, {2, 2}}, Type::Conformal, true},
        {{{1, 1}}, Type::Conformal, false},
        {{{1, 1}, {1, 1}, {1, 1}}, Type::Conformal, false},
        {{{1, 1}, {2, 2}}, Type::Affine, false},
        {{{5e6, 6e6}, {5e6 + 100, 6e6 + 300}, {5e6 + 200, 6e6 + 600}}, Type::Affine, false},
        {{{5e6, 6e6}, {5e6, 6e6 + 300}, {5e6, 6e6 + 700}}, Type::Affine, false},
        {{{5e6, 6e6}, {5e6 + 0.1, 6e6 + 300}, {5e6, 6e6 + 700}}, Type::Affine, true},
    };
    for (const auto& c : cases) {
        QvCommonPointsTransformation transformation;
        // The points serve as both lists, so only their layout decides the outcome. SetTransParam
        // accepts even the hopeless rows, and the refusal comes from CalculateTransParam.
        ASSERT_FALSE(transformation.SetTransParam(c.primary, c.primary, c.type, false).IsError());
        EXPECT_TRUE(transformation.TransXY(CQvPoint2{1, 1}).IsError());
        EXPECT_EQ(transformation.CalculateTransParam().IsError(), !c.works);
        // A failed solve must leave the transformation unusable, not moving points with leftover
        // parameters.
        const auto moved = transformation.TransXY(CQvPoint2{3, 4});
        EXPECT_EQ(moved.IsError(), !c.works);
    }
    QvCommonPointsTransformation transformation;
    // Lists of different lengths are refused at once, and so is the solve that follows.
    EXPECT_TRUE(transformation.SetTransParam(Primary, QvPoints2{{1, 1}}, Type::Conformal, false).IsError());
    EXPECT_TRUE(transformation.CalculateTransParam().IsError());
    EXPECT_TRUE(transformation.SetTransParam({}, {}, Type::Conformal, false).IsError());
}
