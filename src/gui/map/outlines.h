// Lines and areas of the map as points of the device: split where a line has gaps, arcs as chords too fine to see,
// and cut to what can be seen before the painter gets them.
#pragma once

#include "gui/map/mapstyle.h"

#include <QLineF>
#include <QPolygonF>
#include <QRectF>

#include <optional>
#include <span>
#include <vector>

namespace qv {

// The pieces of a line that are drawn in one go.
std::vector<QPolygonF> LineRuns(std::span<const CQvPoint3> line, const MapToDevice& toDevice);

// Every contour, closed or not, for filling.
std::vector<QPolygonF> Contours(std::span<const CQvPoint3> outline, const MapToDevice& toDevice);

// Where a segment enters and leaves the rectangle, as parts of its length. Nothing when it stays outside.
struct VisiblePart
{
    double from = 0;
    double to = 1;
};
std::optional<VisiblePart> ClipSegment(const QLineF& segment, const QRectF& clip);

// The visible pieces of a polyline. A line that is closed and wholly visible stays in one piece.
std::vector<QPolygonF> ClipLine(const QPolygonF& line, const QRectF& clip);

// For filling by the odd-even rule: looks the same inside the rectangle.
QPolygonF ClipContour(const QPolygonF& contour, const QRectF& clip);

// Lays a pattern (dash, gap ...) along a line that is walked from its start.
class DashPattern
{
public:
    explicit DashPattern(std::span<const double> lengths) : lengths_(lengths)
    {
        for (const double length : lengths)
            total_ += length;
    }
    // The part of the pattern at this distance from the start of the line.
    void Find(double distance);
    // Calls `draw(from, to)` for what is dashed in this part of the segment, and `end()` behind each dash and gap.
    template <typename Draw, typename End>
    void Walk(const QLineF& segment, double length, const VisiblePart& part, Draw draw, End end)
    {
        const double last = part.to * length;
        double position = part.from * length;
        while (position < last) {
            const bool endsHere = position + left_ <= last;
            const double next = endsHere ? position + left_ : last;
            if (index_ % 2 == 0)
                draw(segment.pointAt(position / length), segment.pointAt(next / length));
            // Counted by the case and not by the rest, which rounding may keep above 0 for ever.
            if (endsHere) {
                end();
                index_ = (index_ + 1) % lengths_.size();
                left_ = lengths_[index_];
            } else {
                left_ -= last - position;
            }
            position = next;
        }
    }

private:
    std::span<const double> lengths_;
    double total_ = 0;
    std::size_t index_ = 0;
    double left_ = 0;
};

// The dashes of a polyline that meet the rectangle. The pattern (dash, gap ...) starts with the line, wherever the
// rectangle lies, so neighbouring pictures fit together.
std::vector<QPolygonF> DashLine(const QPolygonF& line, std::span<const double> pattern, const QRectF& clip);

} // namespace qv
