// A rectangle along the axes that grows around what is put into it.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <algorithm>

struct Extent
{
    double minX = qv::NotSet, minY = qv::NotSet, maxX = -qv::NotSet, maxY = -qv::NotSet;

    bool IsEmpty() const { return minX > maxX; }
    void Add(const CQvPoint2& point) { Add(Extent{point.x, point.y, point.x, point.y}); }
    void Add(const Extent& other)
    {
        minX = std::min(minX, other.minX);
        minY = std::min(minY, other.minY);
        maxX = std::max(maxX, other.maxX);
        maxY = std::max(maxY, other.maxY);
    }
    bool Meets(const Extent& other) const
    {
        return minX <= other.maxX && other.minX <= maxX && minY <= other.maxY && other.minY <= maxY;
    }
    bool Contains(const CQvPoint2& point) const { return Meets({point.x, point.y, point.x, point.y}); }
    friend bool operator==(const Extent&, const Extent&) = default;
};
