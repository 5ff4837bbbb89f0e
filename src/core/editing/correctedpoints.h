// A computation that was corrected gives its points other places than those that the map has from it. They are moved
// there, with all that stands on them: whoever removed and stored them anew would lose the houses.
#pragma once

#include "core/database/gdatabase.h"

#include <map>
#include <span>
#include <string>
#include <vector>

namespace qv {

// The point that a computed one means, by code and number, when the map has it in another place. Of several the one
// that lies clearly nearer: numbers may begin again each day, and each village has its own 115. One that the centre has
// accepted is given, too, but stays where it is.
const MapObject* FindMisplaced(const CGDatabase& database, const MapObject& computed);

struct MisplacedPoint
{
    std::string name;
    OBJHANDLE point;
    double distance; // metres
};

// Areas of this job that such points pull out of shape, each with a corner that stays: the hidden one of a house was
// constructed from the others and is in no field book.
std::vector<std::string> FindMovedInPart(const CGDatabase& database, std::span<const MisplacedPoint> points);

// Points that move in one step. Those that a line or area joins move together or not at all.
class CorrectedPoints
{
public:
    // False: this point is to move already.
    bool Add(const MapObject& point, const CQvPoint2& to);
    // To be done once, when all points are known: two may change places. Labels that were placed by hand come along.
    void Move(CGDatabase& database);
    // Why the point has stayed where it was.
    CQvError GetRefusal(OBJHANDLE point) const;

private:
    struct Course
    {
        CQvPoint2 from, to;
        CQvError refusal = {};
    };
    using Group = std::vector<OBJHANDLE>;

    std::vector<Group> FindGroups(const CGDatabase& database) const;
    CQvError MoveGroup(CGDatabase& database, const Group& group) const;
    CQvError MovePoint(CGDatabase& database, OBJHANDLE point) const;
    CQvError CheckPlace(const CGDatabase& database, OBJHANDLE point) const;
    CQvError TakeLabelsAlong(CGDatabase& database, std::span<const OBJHANDLE> objects) const;
    const Course* CourseOf(const VERTSTC& vertex) const; // none when it stays
    bool HasMoved(std::span<const VERTSTC> vertices) const;
    void MoveAlong(CQvPoint2& place, std::span<const VERTSTC> vertices) const;

    std::map<OBJHANDLE, Course> courses_;
};

} // namespace qv
