/*
 * Shifts a line along its perpendicular and intersects two lines, either as segments or as endless
 * lines.
 */
#include "core/methods/lineintersection.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/vectors.h"

qv::Line qv::MovedSideways(const Line& line, double distance)
{
    // A quarter turn added to the azimuth points right: for a line to the north, -2 moves it 2 to
    // the west.
    const double right = GMVectAngle(line.from, line.to) + Pi / 2;
    return {GMPolar(line.from, right, distance), GMPolar(line.to, right, distance)};
}

std::optional<CQvPoint2> qv::Intersect(const Line& reference, const Line& cutting, Crossing where)
{
    const auto [meeting, place] = GMInters(reference.from, reference.to, cutting.from, cutting.to,
                                           where == Crossing::WithinBoth ? GMLineMode::Segments : GMLineMode::Lines);
    // Touching at an end counts as crossing.
    return meeting == GMMeeting::Crossing || meeting == GMMeeting::EndPoint ? std::optional(place) : std::nullopt;
}
