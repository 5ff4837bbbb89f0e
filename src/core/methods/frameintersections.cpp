/*
 * Cuts an object's polyline against the frames of map sheets. Each drawn segment asks the grid in
 * SheetFrames for sheets near its box and is then intersected with the four sides of each of them.
 * A meeting becomes a record with the place, the object's own point there if one is found, and the
 * distances to the nearer corner. Records hold pointers into the caller's sheets and database, so
 * both must outlive them.
 */
#include "core/methods/frameintersections.h"

#include "core/database/geometry.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int smallestSheet = 7; // 128 m; one at 1:500 has 250 m by 400 m

// Compares each axis on its own: with a tolerance of 0.01, points that differ by 0.01 in x and in
// y still match, though they lie 0.014 apart.
bool IsAt(const CQvPoint2& a, const CQvPoint2& b, double tolerance)
{
    return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance;
}

// Whether no segment leads from the vertex before to this one.
bool BeginsContour(const QvPoints3& line, std::size_t vertex, ObjectKind kind)
{
    // Reads the vertex before, so `vertex` must be at least 1.
    const VertexFlags flags = line[vertex].flags, before = line[vertex - 1].flags;
    if (kind == ObjectKind::Area)
        return flags.HasAny(ContourStart);
    // One changed edge flag does not break a line, two do: from FirstEdge alone to SecondEdge
    // alone begins a contour, from FirstEdge alone to both does not.
    return before.Has(VertexFlag::Gap) || (flags.Has(VertexFlag::FirstEdge) != before.Has(VertexFlag::FirstEdge) &&
                                           flags.Has(VertexFlag::SecondEdge) != before.Has(VertexFlag::SecondEdge));
}

class CrossingFinder
{
public:
    CrossingFinder(const CGDatabase& database, const MapObject& object, const qv::SheetFrames& frames)
        : database_(database), object_(object), frames_(frames), tolerance_(frames.Tolerance()),
          line_(VerticesToPolyline(database, object.DrawnVertices(), object.Kind(), qv::Degree))
    {
    }

    // Moves the result out, so a finder serves for one call.
    std::vector<qv::FrameCrossing> Find()
    {
        // First vertex of the current contour; CountsAtEnd needs it to tell whether the contour is
        // closed.
        std::size_t start = 0;
        for (std::size_t end = 1; end < line_.size(); ++end) {
            if (BeginsContour(line_, end, object_.Kind())) {
                start = end;
                continue;
            }
            // The box needs no margin, because the extents of the sheets are already enlarged by
            // the tolerance.
            CQvRect box;
            box.Include(line_[end - 1]);
            box.Include(line_[end]);
            for (const qv::SheetOutline* sheet : frames_.FindNear(box))
                MeetSheet(*sheet, start, end);
        }
        return std::move(found_);
    }

private:
    void MeetSheet(const qv::SheetOutline& sheet, std::size_t start, std::size_t end)
    {
        // Sides run from each corner to the next, and the remainder closes the ring from corner 3
        // to corner 0. Sheets with a common side each get their own record.
        for (std::size_t corner = 0; corner < 4; ++corner) {
            const CQvPoint2 &from = sheet.corners[corner], &to = sheet.corners[(corner + 1) % 4];
            const GMIntersection meeting =
                GMInters(line_[end - 1], line_[end], from, to, GMLineMode::Segments, tolerance_);
            if (meeting.meeting != GMMeeting::Crossing && meeting.meeting != GMMeeting::EndPoint)
                continue;
            // The next segment begins at this vertex and finds the same meeting, so taking it here
            // too would count it twice.
            if (IsAt(meeting.point, line_[end], tolerance_) && !CountsAtEnd(start, end))
                continue;
            Add(sheet, corner, from, to, meeting.point);
        }
    }

    // A vertex is told with the segment that begins there; only a last one has none.
    bool CountsAtEnd(std::size_t start, std::size_t end) const
    {
        // The test for the end of the line must come first: it keeps BeginsContour from reading
        // past the last vertex.
        const bool isLast = end + 1 == line_.size() || BeginsContour(line_, end + 1, object_.Kind());
        // In a closed contour the last vertex repeats the first, whose meeting the first segment
        // has already told. With vertices 0 to 4 and 4 equal to 0, the end of segment 3-4 is left
        // out.
        return isLast && CQvPoint2(line_[end]) != CQvPoint2(line_[start]);
    }

    void Add(const qv::SheetOutline& sheet, std::size_t corner, const CQvPoint2& from, const CQvPoint2& to,
             CQvPoint2 place)
    {
        const MapObject* vertex = nullptr;
        // The first point within the tolerance wins, and the place snaps to it, so the distances
        // below are those of the surveyed point. Without such a point `vertex` stays null.
        for (const VERTSTC& one : object_.DrawnVertices())
            if (const MapObject* point = database_.GetVertexPoint(one);
                point && IsAt(point->position, place, tolerance_)) {
                vertex = point;
                place = point->position;
                break;
            }
        // A tie goes to `from`. On side 3 the other end is corner (3 + 1) % 4 = 0.
        const bool isNearStart = GMVectLen(from, place) <= GMVectLen(to, place);
        const CQvPoint2& near = isNearStart ? from : to;
        // The distances have no sign: from a corner at (100, 200) to a place at (100, 230) they
        // are 0 and 30.
        found_.push_back({place, vertex, &sheet, isNearStart ? corner : (corner + 1) % 4, std::abs(place.x - near.x),
                          std::abs(place.y - near.y)});
    }

    const CGDatabase& database_;
    const MapObject& object_;
    const qv::SheetFrames& frames_;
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
    // MeetSheet takes neighbours in this list as the ends of a side, so the corners must stay in
    // order around the sheet.
    return SheetOutline{
        name, {corners.value.upperLeft, corners.value.upperRight, corners.value.lowerRight, corners.value.lowerLeft}};
}

qv::SheetFrames::SheetFrames(std::span<const SheetOutline> sheets, double tolerance)
    : sheets_(sheets), tolerance_(tolerance), grid_(smallestSheet, false)
{
    // The grid knows sheets by their places in `sheets_`, which FindNear turns back into pointers.
    grid_.Build(sheets_.size(), [this](std::uint32_t sheet) { return ExtentOf(sheet); });
}

CQvRect qv::SheetFrames::ExtentOf(std::size_t sheet) const
{
    CQvRect extent;
    for (const CQvPoint2& corner : sheets_[sheet].corners)
        extent.Include(corner);
    return extent.Enlarged(tolerance_);
}

std::vector<const qv::SheetOutline*> qv::SheetFrames::FindNear(const CQvRect& window) const
{
    std::vector<const SheetOutline*> found;
    const auto meet = [&](std::size_t sheet) {
        if (ExtentOf(sheet).Overlaps(window))
            found.push_back(&sheets_[sheet]);
    };
    // When the grid does not answer for this window, all sheets are tried one by one.
    if (!grid_.ForEachNear(window, meet))
        for (std::size_t sheet = 0; sheet < sheets_.size(); ++sheet)
            meet(sheet);
    // Addresses within one span rise with the place, so this restores the given order and brings
    // repeated sheets together for `unique`.
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    return found;
}

std::vector<qv::FrameCrossing> qv::FindFrameCrossings(const CGDatabase& database, const MapObject& object,
                                                      const SheetFrames& frames)
{
    return CrossingFinder(database, object, frames).Find();
}

std::vector<qv::FrameCrossing> qv::FindFrameCrossings(const CGDatabase& database, const MapObject& object,
                                                      const std::vector<SheetOutline>& sheets, double tolerance)
{
    // The SheetFrames lives only for this call, but the records point into `sheets`, not into it.
    // Its grid is built anew each time, which is wasteful for many objects.
    return FindFrameCrossings(database, object, SheetFrames(sheets, tolerance));
}
