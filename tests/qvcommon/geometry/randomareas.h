// Random areas with holes: each contour goes once round a centre, so that none crosses itself or another. Its distance
// from the centre wanders by steps about as long as an edge, as a surveyed boundary does.
#pragma once

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"

#include <random>

namespace shapes {

class RandomAreas
{
public:
    explicit RandomAreas(unsigned seed) : random_(seed) {}

    double Number(double from, double to) { return std::uniform_real_distribution<double>(from, to)(random_); }

    CQvPoint2 PointNear(const CQvPoint2& centre, double reach)
    {
        return {centre.x + Number(-reach, reach), centre.y + Number(-reach, reach)};
    }

    // One outer contour of radius 0.5 to 1 times `size` and up to three holes in it, each closed.
    QvPoints3 Area(const CQvPoint2& centre, double size, int vertices)
    {
        QvPoints3 area;
        AppendStar(area, centre, size / 2, size, vertices, VertexFlag::OuterContour);
        const int holes = static_cast<int>(Number(0, 4));
        for (int i = 0; i < holes; ++i)
            AppendStar(area, GMPolar(centre, i * qv::FullCircle / 3, size / 4), size / 20, size / 6,
                       std::max(3, vertices / 5), VertexFlag::Hole);
        return area;
    }

private:
    void AppendStar(QvPoints3& area, const CQvPoint2& centre, double inner, double outer, int vertices, VertexFlag kind)
    {
        const std::size_t start = area.size();
        const double step = outer * qv::FullCircle / vertices;
        double radius = Number(inner, outer);
        for (int i = 0; i < vertices; ++i) {
            area.emplace_back(GMPolar(centre, i * qv::FullCircle / vertices, radius));
            radius = std::clamp(radius + Number(-step, step), inner, outer);
        }
        area[start].flags = kind;
        area.push_back(area[start]);
        area.back().flags = {};
    }

    std::mt19937 random_;
};

} // namespace shapes
