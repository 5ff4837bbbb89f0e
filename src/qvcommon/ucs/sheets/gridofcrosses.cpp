// The grid of crosses on a map, one every 10 cm of paper, with short ticks at its frame.
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/ucs/qvucs.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

using Vectors = std::vector<CQvVector>;

// Metres of ground.
struct CrossSizes
{
    explicit CrossSizes(CQvBaseScale::QvScales scale)
        : spacing(CQvScale::GetScaleDenom(scale) * 0.1), arm(CQvScale::GetScaleDenom(scale) * 0.005)
    {
    }
    double spacing;
    double arm;
};

CQvVector Vector(double x1, double y1, double x2, double y2)
{
    return {CQvPoint3(x1, y1, 0), CQvPoint3(x2, y2, 0)};
}

// From the lower left corner of a frame that is so many spacings high and wide.
Vectors Crosses(const CQvPoint2& corner, int rows, int columns, const CrossSizes& sizes)
{
    const auto [spacing, arm] = sizes;
    const double top = corner.x + rows * spacing, right = corner.y + columns * spacing;
    Vectors vectors;
    for (int row = 1; row < rows; ++row) {
        const double x = corner.x + row * spacing;
        vectors.push_back(Vector(x, corner.y, x, corner.y + arm));
        for (int column = 1; column < columns; ++column) {
            const double y = corner.y + column * spacing;
            vectors.push_back(Vector(x, y - arm, x, y + arm));
        }
        vectors.push_back(Vector(x, right, x, right - arm));
    }
    for (int column = 1; column < columns; ++column) {
        const double y = corner.y + column * spacing;
        vectors.push_back(Vector(corner.x, y, corner.x + arm, y));
        for (int row = 1; row < rows; ++row) {
            const double x = corner.x + row * spacing;
            vectors.push_back(Vector(x - arm, y, x + arm, y));
        }
        vectors.push_back(Vector(top, y, top - arm, y));
    }
    return vectors;
}

// The part that lies in the area, when at least one end does.
std::optional<CQvVector> CutToArea(CQvVector vector, std::span<const CQvPoint3> area, const qv::AreaLocator& locator)
{
    const bool fromInside = locator.Locate(vector.from) != GMPosition::Outside;
    const bool toInside = locator.Locate(vector.to) != GMPosition::Outside;
    if (!fromInside && !toInside)
        return std::nullopt;
    if (fromInside && toInside)
        return vector;
    qv::VisitEdges(area, [&](const CQvPoint3& a, const CQvPoint3& b) {
        const GMIntersection meeting = GMInters(vector.from, vector.to, a, b, GMLineMode::Segments);
        if (meeting.point.IsNull())
            return true;
        (fromInside ? vector.to : vector.from) = CQvPoint3(meeting.point.x, meeting.point.y, 0);
        return false;
    });
    return vector;
}

} // namespace

std::vector<CQvVector> CQvUcs::GridOfCrosses(const SheetCorners& sheet, CQvBaseScale::QvScales scale) const
{
    // Lines of the grid do not follow the edges of such a sheet.
    if (IsTopography())
        return GridOfCrosses4Area(sheet.Outline(), scale);
    constexpr int spacing = 100; // as sections are sheets of 1:1000
    return Crosses(sheet.lowerLeft, static_cast<int>(GetXSectionSize()) / spacing,
                   static_cast<int>(GetYSectionSize()) / spacing, CrossSizes(scale));
}

std::vector<CQvVector> CQvUcs::GridOfCrosses4Area(std::span<const CQvPoint3> area, CQvBaseScale::QvScales scale) const
{
    const CrossSizes sizes(scale);
    if (area.size() < 3 || sizes.spacing == 0 || std::ranges::any_of(area, &CQvPoint3::IsNull))
        return {};
    const QvPoints3 contour = GMArcPoly2Poly(area, qv::Degree);
    const CQvRect box = GMPolyBoundaryRect(contour);
    // The next lines around the area; whole numbers of spacings from the origin of the system.
    const double bottom = std::ceil((box.minX - GetFalseNorthing()) / sizes.spacing) - 1;
    const double top = std::floor((box.maxX - GetFalseNorthing()) / sizes.spacing) + 1;
    const double left = std::ceil((box.minY - GetFalseEasting()) / sizes.spacing) - 1;
    const double right = std::floor((box.maxY - GetFalseEasting()) / sizes.spacing) + 1;
    const CQvPoint2 corner{GetFalseNorthing() + bottom * sizes.spacing, GetFalseEasting() + left * sizes.spacing};

    const qv::AreaLocator locator(contour, 0.001);
    Vectors inside;
    for (const CQvVector& vector :
         Crosses(corner, static_cast<int>(top - bottom), static_cast<int>(right - left), sizes))
        if (const auto part = CutToArea(vector, contour, locator))
            inside.push_back(*part);
    return inside;
}
