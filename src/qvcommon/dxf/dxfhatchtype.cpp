/*
 * Carries the line families of a fill pattern from their definition into a drawing and back,
 * changing them in place. The second method undoes the steps of the first in reverse order, so a
 * change to one needs its mirror in the other.
 */
#include "qvcommon/dxf/dxfhatchtype.h"

#include "qvcommon/geometry/vectors.h"

namespace {

void Turn(CQvPoint2& vector, double angle)
{
    if (angle != 0)
        vector = GMRotatePoint({0, 0}, angle, vector);
}

void Move(CQvDxfHatchType::Line& line, const CQvPoint2& origin, int sign)
{
    if (origin.IsNull())
        return;
    line.basePoint.x += sign * origin.x;
    line.basePoint.y += sign * origin.y;
}

void Scale(CQvDxfHatchType::Line& line, double scale)
{
    for (double* value : {&line.basePoint.x, &line.basePoint.y, &line.offset.x, &line.offset.y})
        *value *= scale;
    for (double& dash : line.dashes)
        dash *= scale;
}

} // namespace

void CQvDxfHatchType::CalculateHatchDef(double scale, double angle, const CQvPoint2& origin)
{
    for (Line& line : lines) {
        Scale(line, scale);
        Turn(line.basePoint, angle);
        line.angle += angle;
        // The angle must hold the turn by now: a line at 45 in a pattern turned by 30 turns its
        // offset by 75.
        Turn(line.offset, line.angle);
        Move(line, origin, 1);
    }
}

void CQvDxfHatchType::RecalculateHatchDef(double scale, double angle, const CQvPoint2& origin)
{
    for (Line& line : lines) {
        Move(line, origin, -1);
        Turn(line.offset, -line.angle);
        line.angle -= angle;
        Turn(line.basePoint, -angle);
        // A scale of 0 cannot be divided out, so the sizes then stay.
        if (scale != 0)
            Scale(line, 1 / scale);
    }
}
