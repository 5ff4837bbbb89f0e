// Finds the points that stand in one place. Files repeat the place of a point at each of its lines, so there are many
// times more questions than points, and hardly ever a second point within reach.
#pragma once

#include "qvcommon/base/hash.h"
#include "qvcommon/geometry/qvrect.h"

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace qv {

class PointPlaces
{
public:
    // Questions that reach much farther look at too many places.
    static constexpr double CellSize = 0.001;

    // Points come in the order of their indexes; one without a position is in no place.
    void Add(const CQvPoint2& position)
    {
        if (places_.size() >= heads_.size())
            Rehash(std::max<std::size_t>(1024, heads_.size() * 2));
        places_.push_back({position, None});
        Link(static_cast<std::uint32_t>(places_.size() - 1));
    }
    // The index stays taken.
    void Erase(std::uint32_t index) { places_[index].position = {}; }

    template <typename Visit>
    void ForEachNear(const CQvPoint2& position, double tolerance, Visit visit) const
    {
        if (heads_.empty() || position.IsNull())
            return;
        const CQvRect window{position.x - tolerance, position.y - tolerance, position.x + tolerance,
                             position.y + tolerance};
        // Mostly one cell: places are written in whole millimetres, and these lie in the middle of the cells.
        for (std::int64_t x = CellOf(window.minX); x <= CellOf(window.maxX); ++x)
            for (std::int64_t y = CellOf(window.minY); y <= CellOf(window.maxY); ++y)
                for (std::uint32_t index = heads_[Bucket(x, y)]; index != None; index = places_[index].next)
                    if (window.Contains(places_[index].position))
                        visit(index);
    }

private:
    static constexpr std::uint32_t None = 0xFFFFFFFF;

    struct Place
    {
        CQvPoint2 position;
        std::uint32_t next;
    };

    static std::int64_t CellOf(double coordinate)
    {
        return static_cast<std::int64_t>(std::floor(coordinate / CellSize + 0.5));
    }
    std::size_t Bucket(std::int64_t x, std::int64_t y) const { return HashOf(x, y) & (heads_.size() - 1); }
    void Link(std::uint32_t index)
    {
        Place& place = places_[index];
        if (place.position.IsNull())
            return;
        std::uint32_t& head = heads_[Bucket(CellOf(place.position.x), CellOf(place.position.y))];
        place.next = head;
        head = index;
    }
    void Rehash(std::size_t size)
    {
        heads_.assign(size, None);
        for (std::uint32_t index = 0; index < places_.size(); ++index)
            Link(index);
    }

    std::vector<std::uint32_t> heads_;
    std::vector<Place> places_;
};

} // namespace qv
