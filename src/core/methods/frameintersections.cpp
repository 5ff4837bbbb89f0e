#include "core/methods/frameintersections.h"

#include "core/database/geometry.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace {

bool IsAt(const CQvPoint2& a, const CQvPoint2& b, double tolerance)
{
    return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance;
}

// Whether no segment leads from the vertex before to this one.
bool BeginsContour(const QvPoints3& line, std::size_t vertex, ObjectKind kind)
{
    const VertexFlags flags = line[vertex].flags, before = line[vertex - 1].flags;
    if (kind == ObjectKind::Area)
        return flags.HasAny(ContourStart);
    return before.Has(VertexFlag::Gap) || (flags.Has(VertexFlag::FirstEdge) != before.Has(VertexFlag::FirstEdge) &&
                                           flags.Has(VertexFlag::SecondEdge) != before.Has(VertexFlag::SecondEdge));
}

class CrossingFinder
{
public:
    CrossingFinder(const CGDatabase& database, const MapObject& object, double tolerance)
        : database_(database), object_(object), tolerance_(tolerance),
          line_(VerticesToPolyline(database, object.DrawnVertices(), object.Kind(), qv::Degree))
    {
    }

    std::vector<qv::FrameCrossing> Find(const std::vector<qv::SheetOutline>& sheets)
    {
        const std::vector<Frame> frames = FramesNear(sheets);
        std::size_t start = 0;
        for (std::size_t end = 1; end < line_.size(); ++end) {
            if (BeginsContour(line_, end, object_.Kind())) {
                start = end;
                continue;
            }
            CQvRect box;
            box.Include(line_[end - 1]);
            box.Include(line_[end]);
            for (const Frame& frame : frames)
                if (frame.extent.Overlaps(box))
                    MeetSheet(*frame.sheet, start, end);
        }
        return std::move(found_);
    }

private:
    struct Frame
    {
        const qv::SheetOutline* sheet;
        CQvRect extent;
    };

    // Most objects lie on one of many sheets.
    std::vector<Frame> FramesNear(const std::vector<qv::SheetOutline>& sheets) const
    {
        CQvRect box;
        for (const CQvPoint3& point : line_)
            box.Include(point);
        std::vector<Frame> frames;
        for (const qv::SheetOutline& sheet : sheets) {
            CQvRect extent;
            for (const CQvPoint2& corner : sheet.corners)
                extent.Include(corner);
            extent = extent.Enlarged(tolerance_);
            if (extent.Overlaps(box))
                frames.push_back({&sheet, extent});
        }
        return frames;
    }

    void MeetSheet(const qv::SheetOutline& sheet, std::size_t start, std::size_t end)
    {
        for (std::size_t corner = 0; corner < 4; ++corner) {
            const CQvPoint2 &from = sheet.corners[corner], &to = sheet.corners[(corner + 1) % 4];
            const GMIntersection meeting =
                GMInters(line_[end - 1], line_[end], from, to, GMLineMode::Segments, tolerance_);
            if (meeting.meeting != GMMeeting::Crossing && meeting.meeting != GMMeeting::EndPoint)
                continue;
            if (IsAt(meeting.point, line_[end], tolerance_) && !CountsAtEnd(start, end))
                continue;
            Add(sheet, corner, from, to, meeting.point);
        }
    }

    // A vertex is told with the segment that begins there; only a last one has none.
    bool CountsAtEnd(std::size_t start, std::size_t end) const
    {
        const bool isLast = end + 1 == line_.size() || BeginsContour(line_, end + 1, object_.Kind());
        return isLast && CQvPoint2(line_[end]) != CQvPoint2(line_[start]);
    }

    void Add(const qv::SheetOutline& sheet, std::size_t corner, const CQvPoint2& from, const CQvPoint2& to,
             CQvPoint2 place)
    {
        const MapObject* vertex = nullptr;
        for (const VERTSTC& one : object_.DrawnVertices())
            if (const MapObject* point = database_.GetVertexPoint(one);
                point && IsAt(point->position, place, tolerance_)) {
                vertex = point;
                place = point->position;
                break;
            }
        const bool isNearStart = GMVectLen(from, place) <= GMVectLen(to, place);
        const CQvPoint2& near = isNearStart ? from : to;
        found_.push_back({place, vertex, &sheet, isNearStart ? corner : (corner + 1) % 4, std::abs(place.x - near.x),
                          std::abs(place.y - near.y)});
    }

    const CGDatabase& database_;
    const MapObject& object_;
    double tolerance_;
    QvPoints3 line_;
    std::vector<qv::FrameCrossing> found_;
};

} // namespace

qv::Result<qv::SheetOutline> qv::GetSheetOutline(const CQvUcs& ucs, const std::string& name)
{
    const auto corners = ucs.GetVertex(name);
    if (corners.IsError())
        return corners.error;
    return SheetOutline{
        name, {corners.value.upperLeft, corners.value.upperRight, corners.value.lowerRight, corners.value.lowerLeft}};
}

std::vector<qv::FrameCrossing> qv::FindFrameCrossings(const CGDatabase& database, const MapObject& object,
                                                      const std::vector<SheetOutline>& sheets, double tolerance)
{
    return CrossingFinder(database, object, tolerance).Find(sheets);
}
