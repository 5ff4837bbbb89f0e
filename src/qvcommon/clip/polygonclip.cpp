/*
 * Offers the Boolean operations for three forms of polygons. The overloads for point lists convert
 * their operands to PO_POLYGON, call the first overload, which hands them to Clip, and turn the
 * result back. With an empty operand RestOf answers without any conversion, except for Xor.
 */
#include "qvcommon/clip/polygonclip.h"

#include "qvcommon/clip/operations.h"
#include "qvcommon/clip/polygonpoints.h"

namespace {

// What an operation with an empty operand leaves of the other one.
template <typename Point>
std::vector<Point> RestOf(QvPoOp operation, std::span<const Point> subject, std::span<const Point> clip)
{
    // Difference with an empty clip polygon and Union go on to copy the other operand; when both
    // are empty, so is the copy.
    if (operation == QvPoOp::Intersection || (operation == QvPoOp::Difference && subject.empty()))
        return {};
    const std::span<const Point> rest = subject.empty() ? clip : subject;
    return {rest.begin(), rest.end()};
}

} // namespace

PO_POLYGON POPolygonClip(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip)
{
    return qv::clip::Clip(operation, subject, clip, qv::clip::Detail::OfMaps);
}

QvPoints3 POPolygonClip(QvPoOp operation, std::span<const CQvPoint3> subject, std::span<const CQvPoint3> clip)
{
    if ((subject.empty() || clip.empty()) && operation != QvPoOp::Xor)
        return RestOf(operation, subject, clip);
    return qv::clip::AreaOf(POPolygonClip(operation, POGetPolygon(subject), POGetPolygon(clip)));
}

QvPoints2 POPolygonClip(QvPoOp operation, std::span<const CQvPoint2> subject, std::span<const CQvPoint2> clip)
{
    if ((subject.empty() || clip.empty()) && operation != QvPoOp::Xor)
        return RestOf(operation, subject, clip);
    const PO_POLYGON subjectPolygon{{{subject.begin(), subject.end()}}};
    const PO_POLYGON clipPolygon{{{clip.begin(), clip.end()}}};
    QvPoints2 result;
    for (const PO_VERTEX_LIST& contour : POPolygonClip(operation, subjectPolygon, clipPolygon)) {
        result.insert(result.end(), contour.vertices.begin(), contour.vertices.end());
        // This form has no marks, so the repeated first vertex shows where a contour ends: a
        // square becomes five points.
        result.push_back(contour.vertices.front());
    }
    return result;
}
