/*
 * Turns an outline and its islands into one ring that runs along a straight pin to an island,
 * around it and back. GMConnStructuresByPinSeg takes off the closing points, lets ShortestPin look
 * for a free pin to an island still listed in `unjoined` and has Join insert that island. The
 * outline grows with each join, so later pins may start at islands joined before and must not
 * cross earlier pins. The indices in Pin count vertices of opened rings.
 */
#include "qvcommon/clip/pinsegments.h"

#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/reversal.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <numeric>
#include <optional>

namespace {

struct Pin
{
    std::size_t onOutline;
    std::size_t onIsland;
    double length;
};

bool IsClosed(std::span<const CQvPoint3> ring)
{
    return ring.size() > 1 && ring.front().EqualsXY(ring.back(), 0);
}

QvPoints3 Opened(QvPoints3 ring)
{
    if (IsClosed(ring))
        ring.pop_back();
    return ring;
}

bool IsMiddleOfArc(const QvPoints3& ring, std::size_t i)
{
    // A pin inserted behind this vertex would part it from the end of its arc.
    return ring[i == 0 ? ring.size() - 1 : i - 1].flags.Has(VertexFlag::ArcStart);
}

bool Crosses(const QvPoints3& ring, const CQvPoint3& from, const CQvPoint3& to)
{
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const CQvPoint3& next = ring[i + 1 < ring.size() ? i + 1 : 0];
        const GMMeeting meeting = GMInters(ring[i], next, from, to, GMLineMode::Segments).meeting;
        // A pin begins and ends in vertices, so meeting edges in end points is expected and does
        // not block it.
        if (meeting != GMMeeting::None && meeting != GMMeeting::EndPoint)
            return true;
    }
    return false;
}

std::optional<Pin> ShortestPin(const QvPoints3& outline, const std::vector<QvPoints3>& islands, std::size_t island)
{
    std::optional<Pin> best;
    for (std::size_t i = 0; i < outline.size(); ++i)
        for (std::size_t j = 0; j < islands[island].size(); ++j) {
            const CQvPoint3& from = outline[i];
            const CQvPoint3& to = islands[island][j];
            const double length = GMVectLen(from, to);
            if ((best && length >= best->length) || IsMiddleOfArc(outline, i) || IsMiddleOfArc(islands[island], j))
                continue;
            // Pins that are already placed are edges of the outline.
            if (!Crosses(outline, from, to) &&
                std::ranges::none_of(islands, [&](const QvPoints3& other) { return Crosses(other, from, to); }))
                best = Pin{i, j, length};
        }
    return best;
}

// The outline runs to the island, once around it and back.
void Join(QvPoints3& outline, QvPoints3 island, const Pin& pin)
{
    // Outline O0 O1 O2, island I0 I1 I2 and pin {1, 2} give O0 O1 I2 I0 I1 I2 O1 O2.
    std::rotate(island.begin(), island.begin() + static_cast<std::ptrdiff_t>(pin.onIsland), island.end());
    island.push_back(island.front());
    island.back().flags = {};
    // Copied before the flag below is cleared: the old edge now leaves from this copy and may be
    // an arc, while the first O1 starts the straight pin.
    island.push_back(outline[pin.onOutline]);
    outline[pin.onOutline].flags.Set(VertexFlag::ArcStart, false);
    outline.insert(outline.begin() + static_cast<std::ptrdiff_t>(pin.onOutline) + 1, island.begin(), island.end());
}

} // namespace

GMPinnedOutline GMConnStructuresByPinSeg(std::span<const CQvPoint3> outline, std::span<const QvPoints3> islands,
                                         GMIslandOrder order)
{
    GMPinnedOutline result{Opened({outline.begin(), outline.end()}), {}};
    std::vector<QvPoints3> rings;
    for (QvPoints3 island : islands) {
        if (order == GMIslandOrder::Reversed) {
            if (!IsClosed(island) && !island.empty())
                island.push_back(island.front());
            island = GMChngPolylineDirect(std::move(island));
        }
        rings.push_back(Opened(std::move(island)));
    }
    result.unjoined.resize(outline.empty() ? 0 : islands.size());
    std::iota(result.unjoined.begin(), result.unjoined.end(), std::size_t{0});

    // An island that nothing reaches may become reachable once another one is joined.
    for (auto island = result.unjoined.begin(); island != result.unjoined.end();) {
        // An island without vertices gets no pin and stays in the list.
        const std::optional<Pin> pin = ShortestPin(result.outline, rings, *island);
        if (!pin) {
            ++island;
            continue;
        }
        Join(result.outline, rings[*island], *pin);
        result.unjoined.erase(island);
        island = result.unjoined.begin();
    }
    // Marks that came with the islands would otherwise begin new contours within the ring.
    for (CQvPoint3& point : result.outline)
        point.flags.Set(ContourStart, false);
    if (IsClosed(outline)) {
        result.outline.push_back(result.outline.front());
        result.outline.back().flags = {};
    }
    return result;
}
