#include "qvcommon/clip/cleaning.h"

#include "qvcommon/clip/exactclip.h"
#include "qvcommon/geometry/tolerances.h"

#include <algorithm>
#include <bit>
#include <cstdint>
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
        // Every vertex is looked up several times, and the library's hash of a double takes longer than the rest.
        std::size_t operator()(const CQvPoint2& point) const
        {
            constexpr std::uint64_t mixer = 0x9E3779B97F4A7C15;
            const std::uint64_t mixed = BitsOf(point.x) * mixer + BitsOf(point.y);
            return static_cast<std::size_t>((mixed * mixer) >> 20);
        }

        static std::uint64_t BitsOf(double value) { return std::bit_cast<std::uint64_t>(value + 0.0); } // -0 is 0
    };

    CQvPoint2 Current(CQvPoint2 point) const
    {
        for (auto found = replacements_.find(point); found != replacements_.end(); found = replacements_.find(point))
            point = found->second;
        return point;
    }

    std::unordered_map<CQvPoint2, CQvPoint2, Hash> replacements_;
};

// A run of close vertices bends on its way: each one is compared with the last that stays, or the whole run would go.
void RemoveDuplicates(QvPoints2& vertices, Replacements& replacements)
{
    std::size_t left = vertices.size();
    const auto isRepeated = [&](const CQvPoint2& vertex, const CQvPoint2& kept) {
        if (left <= 2 || !IsSamePlace(vertex, kept))
            return false;
        replacements.Replace(vertex, kept);
        --left;
        return true;
    };
    std::size_t kept = 0;
    for (const CQvPoint2& vertex : vertices)
        if (kept == 0 || !isRepeated(vertex, vertices[kept - 1]))
            vertices[kept++] = vertex;
    while (kept > 2 && isRepeated(vertices[kept - 1], vertices[0]))
        --kept;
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

// Returns whether it removed anything.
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

} // namespace

PO_POLYGON Cleaned(PO_POLYGON polygon)
{
    // Moving vertices by a millimetre can make narrow parts overlap, so what was cleaned is united once more.
    constexpr int MostRepetitions = 10;
    for (int left = MostRepetitions; Clean(polygon) && left > 0; --left)
        polygon = ClipExactly(QvPoOp::Union, polygon, {});
    return polygon;
}

} // namespace qv::clip
