/*
 * Picks the spot for a label on a line or in an area, and on a line its azimuth too. GMInsPntLine2
 * looks for a straight vertex and hands lines of fewer than two points to GMInsPntLine, which goes
 * by segment length. GMInsPntPoly cuts the area along one line from south to north and tests the
 * pieces between the cuts.
 */
#include "qvcommon/geometry/labelpoints.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/gmround.h"

#include <algorithm>

namespace {

// Symbols are drawn in units of their own and may measure less than a millimetre, so the usual limits shrink for them.
constexpr double symbolScale = 10000;

double SmallAzimuth(const CQvPoint2& from, const CQvPoint2& to)
{
    return GMVectAngle({0, 0}, {(to.x - from.x) * symbolScale, (to.y - from.y) * symbolScale});
}

bool IsSymbol(qv::Vertices points)
{
    constexpr double shortEdge = 0.01;
    return std::abs(points[0].x - points[1].x) < shortEdge && std::abs(points[0].y - points[1].y) < shortEdge;
}

bool IsGap(const CQvPoint3& point)
{
    // The mark belongs to the segment that leaves the vertex, so line[i - 1] tells about the
    // segment up to line[i].
    return point.flags.Has(VertexFlag::Gap);
}

// Readable from the south or the east: an azimuth that would stand on its head is turned round.
double Upright(double azimuth)
{
    // West, 3 * Pi / 2, becomes 5 * Pi / 2 and is normalized to Pi / 2, which is east; Pi / 2
    // itself stays.
    const bool pointsSouth = azimuth > qv::Pi / 2 && azimuth <= 3 * qv::Pi / 2;
    return GMNormalizeAngle(pointsSouth ? azimuth + qv::Pi : azimuth);
}

} // namespace

std::optional<GMLabelPoint> GMInsPntLine(std::span<const CQvPoint3> line)
{
    if (line.empty())
        return {};
    if (line.size() == 1)
        return GMLabelPoint{line[0], qv::Pi / 2};
    // When no segment has a length or all are gaps, the first one is still the answer.
    std::size_t best = 1;
    double longest = 0;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const double length = IsGap(line[i - 1]) ? 0 : GMVectLen(line[i - 1], line[i]);
        if (length > longest) {
            longest = length;
            best = i;
        }
    }
    return GMLabelPoint{qv::Middle(line[best - 1], line[best]), SmallAzimuth(line[best - 1], line[best])};
}

std::optional<GMLabelPoint> GMInsPntLine2(std::span<const CQvPoint3> line)
{
    constexpr double enoughLine = 6;
    constexpr int angleDecimals = -4;
    if (line.size() < 2)
        return GMInsPntLine(line);
    std::optional<GMLabelPoint> best;
    double bestTurn = 0;
    for (std::size_t i = 1; i + 1 < line.size(); ++i) {
        const bool hasRoom = GMVectLen(line[i], line[i - 1]) + GMVectLen(line[i], line[i + 1]) >= enoughLine;
        // The first inner vertex is a candidate even without room, but it leaves bestTurn at 0, as
        // far from straight as can be, so a later vertex with room can replace it.
        if (!hasRoom && i > 1)
            continue;
        const double back = GMVectAngle(line[i], line[i - 1]);
        const double ahead = GMVectAngle(line[i], line[i + 1]);
        const double turn = GMRound(GMNormalizeAngle(ahead - back), angleDecimals);
        const bool isStraighter = std::abs(turn - qv::Pi) < std::abs(bestTurn - qv::Pi);
        if ((i > 1 && !isStraighter) || (IsGap(line[i - 1]) && IsGap(line[i])))
            continue;
        // Going east, back is 3 * Pi / 2 and ahead Pi / 2: their mean less a quarter turn is Pi /
        // 2. Going west the two swap and the azimuth is the same.
        best = GMLabelPoint{line[i], GMNormalizeAngle((back + ahead) / 2 - qv::Pi / 2)};
        if (hasRoom)
            bestTurn = turn;
    }
    return best ? best : GMLabelPoint{qv::Middle(line[0], line[1]), Upright(GMVectAngle(line[0], line[1]))};
}

std::optional<CQvPoint2> GMInsPntPoly(std::span<const CQvPoint3> area)
{
    if (area.empty())
        return {};
    if (area.size() < 3)
        return qv::Middle(area.front(), area.back());
    const CQvRect extent = GMPolyBoundaryRect(qv::ContourAt(area, 0));
    const double east = extent.minY + (extent.maxY - extent.minY) / 2;
    std::vector<double> cuts;
    qv::VisitEdges(area, [&](const CQvPoint2& from, const CQvPoint2& to) {
        const auto [west, farEast] = std::minmax(from.y, to.y);
        if (west > east || farEast < east)
            return true;
        // An edge along the cutting line would divide by zero below, so both its ends count as
        // cuts.
        if (west == farEast)
            cuts.insert(cuts.end(), {from.x, to.x});
        else
            cuts.push_back(from.x + (to.x - from.x) * (east - from.y) / (to.y - from.y));
        return true;
    });
    if (cuts.empty())
        return {};
    std::sort(cuts.begin(), cuts.end());
    const double tolerance = IsSymbol(area) ? qv::SamePlace / symbolScale : qv::SamePlace;
    CQvPoint2 best{cuts[0], east};
    double widest = 0;
    for (std::size_t i = 1; i < cuts.size(); ++i) {
        const CQvPoint2 middle{cuts[i - 1] + (cuts[i] - cuts[i - 1]) / 2, east};
        // Cuts can't simply be paired, since two edges may cut at one vertex. With cuts 0, 3, 5
        // and 10 and a hole from 3 to 5, the last piece wins with its middle at 7.5.
        if (cuts[i] - cuts[i - 1] > widest && GMInPoly(area, middle, tolerance) == GMPosition::Inside) {
            widest = cuts[i] - cuts[i - 1];
            best = middle;
        }
    }
    return best;
}
