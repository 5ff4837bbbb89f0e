// A rectangle along the axes. It begins empty and grows around what is put into it.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <algorithm>

// Holds the least and greatest coordinates and starts with them the wrong way round, so the first
// point put in replaces all four and adding an empty rectangle changes nothing. This needs
// coordinates between -NotSet and NotSet. A single point is not empty, and borders count as
// inside, so rectangles that just touch overlap.
struct CQvRect
{
    double minX = qv::NotSet;
    double minY = qv::NotSet;
    double maxX = -qv::NotSet;
    double maxY = -qv::NotSet;

    constexpr bool IsEmpty() const { return minX > maxX || minY > maxY; }
    constexpr void Include(const CQvPoint2& point) { Include({point.x, point.y, point.x, point.y}); }
    constexpr void Include(const CQvRect& other)
    {
        minX = std::min(minX, other.minX);
        minY = std::min(minY, other.minY);
        maxX = std::max(maxX, other.maxX);
        maxY = std::max(maxY, other.maxY);
    }
    constexpr bool Contains(const CQvPoint2& point) const
    {
        return point.x >= minX && point.x <= maxX && point.y >= minY && point.y <= maxY;
    }
    constexpr bool Overlaps(const CQvRect& other) const
    {
        return minX <= other.maxX && other.minX <= maxX && minY <= other.maxY && other.minY <= maxY;
    }
    constexpr CQvRect Enlarged(double by) const { return {minX - by, minY - by, maxX + by, maxY + by}; }
    friend constexpr bool operator==(const CQvRect&, const CQvRect&) = default;
};
