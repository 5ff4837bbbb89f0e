/*
 * Keeps a list of ticks in which no two cross, and measures single ticks against a polyline. A new
 * tick is weighed against the whole list before anything is removed. The free functions share no
 * state with the list; they find out whether a tick runs into a line, stretch it, or look for the
 * nearest cut.
 */
#include "qvcommon/geometry/ticklist.h"

#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace qv {

namespace {

double Length(const GMStroke& tick)
{
    return GMVectLen(tick.from, tick.to);
}

GMIntersection Meeting(const GMStroke& tick, const CQvPoint2& from, const CQvPoint2& to)
{
    return GMInters(tick.from, tick.to, from, to, GMLineMode::Segments);
}

} // namespace

bool TickList::Add(const GMStroke& tick)
{
    const auto crosses = [&tick](const GMStroke& other) {
        return Meeting(tick, other.from, other.to).meeting == GMMeeting::Crossing;
    };
    const auto isShorter = [&](const GMStroke& other) { return crosses(other) && Length(other) < Length(tick); };
    // This must come before the removal: a new tick of 3 that crosses ticks of 2 and 5 is refused
    // and both stay. Against ticks of 3 and 5 it replaces both, as equal length favours the
    // newcomer.
    if (std::any_of(ticks_.begin(), ticks_.end(), isShorter))
        return false;
    std::erase_if(ticks_, crosses);
    ticks_.push_back(tick);
    return true;
}

bool MeetsLine(const GMStroke& tick, std::span<const CQvPoint3> line)
{
    for (std::size_t i = 1; i < line.size(); ++i) {
        const CQvPoint2 point = Meeting(tick, line[i - 1], line[i]).point;
        if (!point.IsNull() && GMVectLen(point, tick.from) > SamePlace)
            return true;
    }
    return false;
}

GMStroke Lengthened(const GMStroke& tick, double minLength)
{
    const double length = Length(tick);
    // A tick without length has no direction to grow in. Otherwise only the far end moves: length
    // 2 with a minimum of 5 gives a share of 2.5.
    if (length >= minLength || length == 0)
        return tick;
    const double share = minLength / length;
    return {tick.from,
            {tick.from.x + share * (tick.to.x - tick.from.x), tick.from.y + share * (tick.to.y - tick.from.y)}};
}

CQvPoint2 NearestCut(std::span<const CQvPoint3> line, const CQvPoint2& from, const CQvPoint2& ahead)
{
    // Stays null, which the caller must check, when nothing is cut farther than SamePlace from
    // `from`.
    CQvPoint2 nearest;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const auto cut = CutByLine(line[i - 1], line[i], from, ahead);
        if (cut && GMVectLen(from, *cut) > SamePlace &&
            (nearest.IsNull() || GMVectLen(from, *cut) < GMVectLen(from, nearest)))
            nearest = *cut;
    }
    return nearest;
}

} // namespace qv
