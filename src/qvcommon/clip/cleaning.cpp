#include "qvcommon/clip/cleaning.h"

#include "qvcommon/geometry/tolerances.h"

#include <algorithm>
#include <unordered_map>

namespace qv::clip {

namespace {

bool IsSamePlace(const CQvPoint2& a, const CQvPoint2& b)
{
    return std::abs(a.x - b.x) < SamePlace && std::abs(a.y - b.y) < SamePlace;
}

// Remembers which vertex took the place of a removed one. Contours that touched there must go on touching: otherwise
// they would cross by less than a millimetre, and creep on with every further operation.
class Replacements
{
public:
    void Replace(const CQvPoint2& removed, const CQvPoint2& kept)
    {
        const CQvPoint2 from = Current(removed);
        const CQvPoint2 to = Current(kept);
        if (from != to)
            replacements_.emplace(from, to);
    }

    void ApplyTo(QvPoints2& vertices) const
    {
        if (!replacements_.empty())
            for (CQvPoint2& vertex : vertices)
                vertex = Current(vertex);
    }

private:
    struct Hash
    {
        std::size_t operator()(const CQvPoint2& point) const
        {
            return std::hash<double>()(point.x) * 31 + std::hash<double>()(point.y);
        }
    };

    CQvPoint2 Current(CQvPoint2 point) const
    {
        for (auto found = replacements_.find(point); found != replacements_.end(); found = replacements_.find(point))
            point = found->second;
        return point;
    }

    std::unordered_map<CQvPoint2, CQvPoint2, Hash> replacements_;
};

void RemoveDuplicates(QvPoints2& vertices, Replacements& replacements)
{
    std::size_t kept = 0;
    std::size_t left = vertices.size();
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const CQvPoint2& next = i + 1 < vertices.size() ? vertices[i + 1] : vertices[0];
        if (left > 2 && IsSamePlace(vertices[i], next)) {
            replacements.Replace(vertices[i], next);
            --left;
        } else {
            vertices[kept++] = vertices[i];
        }
    }
    vertices.resize(kept);
}

void RemoveSpikes(QvPoints2& vertices, Replacements& replacements)
{
    for (std::size_t i = 0; i < vertices.size() && vertices.size() > 2;) {
        const std::size_t tip = (i + 1) % vertices.size();
        const CQvPoint2& next = vertices[(i + 2) % vertices.size()];
        if (!IsSamePlace(vertices[i], next)) {
            ++i;
            continue;
        }
        replacements.Replace(vertices[i], next);
        vertices.erase(vertices.begin() + static_cast<std::ptrdiff_t>(std::max(i, tip)));
        vertices.erase(vertices.begin() + static_cast<std::ptrdiff_t>(std::min(i, tip)));
        i = i == 0 ? 0 : i - 1;
    }
}

bool CleanContour(QvPoints2& vertices, Replacements& replacements)
{
    const std::size_t before = vertices.size();
    std::size_t last = 0;
    while (last != vertices.size()) {
        last = vertices.size();
        RemoveDuplicates(vertices, replacements);
        RemoveSpikes(vertices, replacements);
    }
    return vertices.size() != before;
}

} // namespace

bool Clean(PO_POLYGON& polygon)
{
    Replacements replacements;
    bool isChanged = false;
    for (bool goesOn = true; goesOn; isChanged |= goesOn) {
        goesOn = false;
        for (PO_VERTEX_LIST& contour : polygon) {
            replacements.ApplyTo(contour.vertices);
            goesOn |= CleanContour(contour.vertices, replacements);
        }
    }
    if (isChanged)
        std::erase_if(polygon, [](const PO_VERTEX_LIST& contour) { return contour.vertices.size() < 3; });
    return isChanged;
}

} // namespace qv::clip
