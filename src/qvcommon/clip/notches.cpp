#include "qvcommon/clip/notches.h"

#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

namespace qv::clip {

namespace {

class Bridges
{
public:
    // What lies within the distance of a bridge, but of neither of its ends, is a strip along the border of the zone.
    // It is as wide as the height of an arc over the bridge.
    explicit Bridges(double distance) : longest_(8 * distance * SamePlace / 2) {}

    bool LeadsOver(const CQvPoint2& before, const CQvPoint2& corner, const CQvPoint2& after) const
    {
        const CQvPoint2 bridge = Difference(before, after);
        const double length = Dot(bridge, bridge);
        return length > 0 && length <= longest_ && Cross(Difference(before, corner), Difference(corner, after)) > 0;
    }

private:
    double longest_; // squared
};

} // namespace

QvPoints2 WithoutNotches(std::span<const CQvPoint2> way, double distance)
{
    const Bridges bridges(distance);
    QvPoints2 kept;
    kept.reserve(way.size());
    for (const CQvPoint2& corner : way) {
        while (kept.size() > 1 && bridges.LeadsOver(kept.end()[-2], kept.back(), corner))
            kept.pop_back();
        kept.push_back(corner);
    }
    auto start = kept.begin();
    while (kept.end() - start > 2) // where the end of the way meets its start
        if (bridges.LeadsOver(kept.end()[-2], kept.back(), *start))
            kept.pop_back();
        else if (bridges.LeadsOver(kept.back(), *start, start[1]))
            ++start;
        else
            break;
    return {start, kept.end()};
}

} // namespace qv::clip
