// Points that a corrected field book moves. The houses and pipes that stand on them follow by themselves, their labels
// do not: those that the surveyor placed would stay beside nothing.
#pragma once

#include "core/database/gdatabase.h"

#include <map>

namespace qv {

class MovedPoints
{
public:
    void Add(OBJHANDLE point, const CQvPoint2& from, const CQvPoint2& to);
    bool Has(OBJHANDLE point) const { return moves_.contains(point.Index()); }

    // Of what has moved as a whole. To be done when all points are in their places.
    void TakeLabelsAlong(CGDatabase& database) const;

private:
    struct Move
    {
        CQvPoint2 from, to;
    };

    bool HaveAllMoved(std::span<const VERTSTC> vertices) const;
    void MoveAlong(CQvPoint2& place, std::span<const VERTSTC> vertices) const;

    std::map<std::size_t, Move> moves_; // by the index of the point
};

} // namespace qv
