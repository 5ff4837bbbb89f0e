/*
 * Gives the permitted difference between two area computations by two independent rules. The older
 * one needs the area alone. The newer one sums the squared diagonals of each contour and
 * multiplies the root by a point error, which the worst accuracy class among all vertices decides.
 */
#include "qvcommon/geometry/areatolerance.h"

#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/vectors.h"

namespace {

// Takes a closed, non-empty contour. The diagonal at a vertex joins its two neighbours; the first
// vertex has the last distinct one before it.
double SquaredDiagonals(qv::Vertices contour)
{
    const std::size_t distinct = contour.size() - 1; // the last vertex repeats the first
    double sum = 0;
    for (std::size_t i = 0; i < distinct; ++i) {
        const CQvPoint2 diagonal = qv::Difference(contour[i == 0 ? distinct - 1 : i - 1], contour[i + 1]);
        sum += qv::Dot(diagonal, diagonal);
    }
    return sum;
}

} // namespace

double GMDpMaxArea2005(double area)
{
    // For 10000 this is 20 + 10 = 30.
    return 0.2 * std::sqrt(area) + 0.001 * area;
}

std::optional<double> GetDpMaxArea2012(std::span<const GMSurveyedVertex> vertices)
{
    if (vertices.size() < 4)
        return {};
    int worst = 1;
    QvPoints3 area;
    for (const GMSurveyedVertex& vertex : vertices) {
        if (vertex.accuracyClass != 1 && vertex.accuracyClass != 2)
            return {};
        worst = std::max(worst, vertex.accuracyClass);
        area.push_back(vertex.point);
    }
    double sum = 0;
    for (const qv::Vertices contour : qv::ContoursOf(area))
        sum += SquaredDiagonals(contour);
    const double pointError = worst == 1 ? 0.1 : 0.3;
    // A square with sides of 10 has four squared diagonals of 200, so class 1 gives 0.1 * sqrt(800
    // / 8) = 1.
    return pointError * std::sqrt(sum / 8);
}
