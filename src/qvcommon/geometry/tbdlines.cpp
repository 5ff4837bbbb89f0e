// Slopes and embankments of the topographic database, built from their axis alone.
#include "qvcommon/geometry/axes.h"
#include "qvcommon/geometry/hachures.h"

#include <algorithm>
#include <cmath>

namespace {

// Every part of the drawing ends with a gap.
void Append(QvPoints3& drawing, const QvPoints3& part)
{
    drawing.insert(drawing.end(), part.begin(), part.end());
    // An empty part has no last vertex of its own, so the flag would land on the part before it,
    // or on nothing at all in an empty drawing.
    if (!part.empty())
        drawing.back().flags |= VertexFlag::Gap;
}

} // namespace

// The axis and the line `width` away from it, reversed, make one ring, and the edge flags tell the
// two sides apart. A negative width puts the second edge on the other side of the axis. Strokes
// come back as pairs of vertices, the second of each pair with a gap.
QvPoints3 GMLinesInTBDSlope(std::span<const CQvPoint3> axis, double width, double minLength, double spacing)
{
    if (width == 0 || spacing == 0 || axis.size() < 2)
        return {};
    QvPoints3 outline(axis.begin(), axis.end());
    for (CQvPoint3& point : outline)
        point.flags |= VertexFlag::FirstEdge;
    QvPoints3 bottom = GMMakeDistLine(axis, width);
    std::reverse(bottom.begin(), bottom.end());
    for (CQvPoint3& point : bottom)
        point.flags = VertexFlag::SecondEdge;
    outline.insert(outline.end(), bottom.begin(), bottom.end());

    QvPoints3 strokes;
    for (const GMStroke& tick : GMGetLines4Slope(outline, GMMakeDistLine(axis, width / 2), spacing, minLength, false)) {
        // Both ends take the height of the first axis vertex, however the axis rises or falls.
        strokes.emplace_back(tick.from.x, tick.from.y, axis[0].z);
        strokes.emplace_back(tick.to.x, tick.to.y, axis[0].z, VertexFlag::Gap);
    }
    return strokes;
}

QvPoints3 GMLinesInTBDPit(std::span<const CQvPoint3> axis, double width, double minLength, double spacing)
{
    return GMLinesInTBDSlope(axis, -width, minLength, spacing);
}

QvPoints3 GMLinesInTBDDyke(std::span<const CQvPoint3> axis, double baseWidth, double minLength, double crestWidth,
                           double crestThreshold, double spacing)
{
    constexpr double leastCrest = 5; // a narrower one could not be told from a single line
    if (spacing == 0 || axis.size() < 2)
        return {};
    const bool hasCrest = crestWidth > crestThreshold;
    const double crest = hasCrest ? std::max(crestWidth, leastCrest) : 0;
    const double leastWidth = 2 * minLength + crest;
    // With minLength 2 and a crest raised from 3 to 5, the least width is 9, so a base of 7
    // becomes 9 and each slope is 2 wide. A crest of 8 leaves the base as given.
    const double width = !hasCrest || crest == leastCrest ? std::max(baseWidth, leastWidth) : baseWidth;
    // A base narrower than its crest gives 0, for which no strokes are made, and only the two
    // crest lines are drawn.
    const double slope = std::max(width - crest, 0.0) / 2;
    QvPoints3 drawing;
    if (!hasCrest) {
        Append(drawing, {axis.begin(), axis.end()});
        Append(drawing, GMLinesInTBDSlope(axis, slope, minLength, spacing));
        Append(drawing, GMLinesInTBDSlope(axis, -slope, minLength, spacing));
        return drawing;
    }
    const QvPoints3 right = GMMakeDistLine(axis, crest / 2);
    const QvPoints3 left = GMMakeDistLine(axis, -crest / 2);
    Append(drawing, right);
    Append(drawing, left);
    // The signs match those of the crest lines, so each slope leads away from the crest.
    Append(drawing, GMLinesInTBDSlope(right, slope, minLength, spacing));
    Append(drawing, GMLinesInTBDSlope(left, -slope, minLength, spacing));
    return drawing;
}
