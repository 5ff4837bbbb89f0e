#include "qvcommon/clip/cleaning.h"

#include "qvcommon/geometry/tolerances.h"

namespace qv::clip {

namespace {

bool IsSamePlace(const CQvPoint2& a, const CQvPoint2& b)
{
    return std::abs(a.x - b.x) < SamePlace && std::abs(a.y - b.y) < SamePlace;
}

void RemoveDuplicates(QvPoints2& vertices)
{
    std::size_t kept = 0;
    std::size_t left = vertices.size();
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const CQvPoint2& next = i + 1 < vertices.size() ? vertices[i + 1] : vertices[0];
        if (left > 2 && IsSamePlace(vertices[i], next))
            --left;
        else
            vertices[kept++] = vertices[i];
    }
    vertices.resize(kept);
}

void RemoveSpikes(QvPoints2& vertices)
{
    for (std::size_t i = 0; i < vertices.size() && vertices.size() > 2;) {
        const std::size_t tip = (i + 1) % vertices.size();
        if (!IsSamePlace(vertices[i], vertices[(i + 2) % vertices.size()])) {
            ++i;
            continue;
        }
        vertices.erase(vertices.begin() + std::max(i, tip));
        vertices.erase(vertices.begin() + std::min(i, tip));
        i = i == 0 ? 0 : i - 1;
    }
}

} // namespace

bool CleanContour(QvPoints2& vertices)
{
    const std::size_t before = vertices.size();
    std::size_t last = 0;
    while (last != vertices.size()) {
        last = vertices.size();
        RemoveDuplicates(vertices);
        RemoveSpikes(vertices);
    }
    return vertices.size() != before;
}

} // namespace qv::clip
