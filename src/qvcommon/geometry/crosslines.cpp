/*
 * Places lines at equal steps along a path and drops those that fail a geometric test. For cross
 * lines the path is the trimmed reference: a walk takes it segment by segment, carries the
 * leftover offset past the bends and turns a place into a chord of the area. For centre lines the
 * path is the boundary, and a line stays when nothing blocks its way to the centre. Both end in
 * the same pass against crossings, which compares neighbours and so relies on the lines being in
 * path order.
 */
#include "qvcommon/geometry/crosslines.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/boxtree.h"
#include "qvcommon/geometry/chords.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/labelpoints.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/stations.h"

namespace {

// A drawing with more lines than this is a black spot, and takes long.
constexpr std::size_t mostLines = 10000;

// One for each segment between neighbouring vertices.
std::vector<CQvRect> BoxesOf(qv::Vertices line)
{
    // Box i covers vertices i and i + 1; the visitors below turn a box number back into a segment
    // by that rule.
    std::vector<CQvRect> boxes;
    for (std::size_t i = 1; i < line.size(); ++i)
        boxes.push_back(GMPolyBoundaryRect(line.subspan(i - 1, 2)));
    return boxes;
}

double Length(const CQvVector& line)
{
    return GMVectLen(line.from, line.to);
}

// Of two neighbours that cross, the longer one goes.
std::vector<CQvVector> WithoutCrossings(const std::vector<CQvVector>& lines)
{
    // Works as a stack, from the last line to the first. Lengths 5, 3 and 4 that all cross end as
    // 3 alone: 3 pushes out 4, then 5 is skipped. Of two equal lengths the later one in the list
    // stays.
    std::vector<CQvVector> kept;
    const auto crossesLast = [&kept](const CQvVector& line) {
        if (kept.empty())
            return false;
        const GMMeeting meeting =
            GMInters(line.from, line.to, kept.back().from, kept.back().to, GMLineMode::Segments).meeting;
        // Lines to a common centre touch there with their ends, which must not count as a
        // crossing.
        return meeting != GMMeeting::None && meeting != GMMeeting::EndPoint;
    };
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        while (crossesLast(*line) && Length(*line) < Length(kept.back()))
            kept.pop_back();
        if (!crossesLast(*line))
            kept.push_back(*line);
    }
    // The walk went backwards, so reading the stack from its top restores the input order.
    return {kept.rbegin(), kept.rend()};
}

// Ends of the reference that lie outside the area would only shift the lines.
qv::Vertices Trimmed(qv::Vertices reference, const qv::AreaLocator& area)
{
    const auto isOutside = [&area](const CQvPoint2& point) { return area.Locate(point) == GMPosition::Outside; };
    // A vertex goes only while its neighbour is outside too, so a segment that enters the area
    // keeps its outer end.
    while (reference.size() > 2 && isOutside(reference[0]) && isOutside(reference[1]))
        reference = reference.subspan(1);
    while (reference.size() > 2 && isOutside(reference.back()) && isOutside(reference[reference.size() - 2]))
        reference = reference.first(reference.size() - 1);
    return reference;
}

class CrossLineWalk
{
public:
    CrossLineWalk(qv::Vertices area, qv::Vertices reference, double spacing, const GMCrossLineBox& box)
        : area_(area), chords_(area), reference_(Trimmed(reference, qv::AreaLocator(area))),
          segments_(BoxesOf(reference_)), spacing_(spacing), box_(box)
    {
    }

    std::vector<CQvVector> Find()
    {
        double length = 0;
        for (std::size_t i = 1; i < reference_.size(); ++i)
            length += GMVectLen(reference_[i - 1], reference_[i]);
        const int count = qv::StepsIn(length, spacing_);
        if (count == 0)
            return {};
        // Splits what the steps leave over between both ends. With length 10, spacing 3 and three
        // steps the offset is 0.5 + 1.5 = 2, and on a straight reference the places are 2, 5 and
        // 8.
        double offset = (length - count * spacing_) / 2 + spacing_ / 2;
        for (std::size_t i = 1; i < reference_.size() && lines_.size() < mostLines; ++i)
            offset = WalkSegment(i, offset);
        return WithoutCrossings(lines_);
    }

private:
    // The result is the offset of the first place on the next segment.
    double WalkSegment(std::size_t end, double offset)
    {
        const CQvPoint2 from = reference_[end - 1];
        const CQvPoint2 to = reference_[end];
        const double length = GMVectLen(from, to);
        // A box that would reach back past the start of the segment moves the first place. With
        // spacing 10, box length 6 and offset 2 on a segment of 20, half the box is 3 > 2, so the
        // offset becomes 5.
        if (offset <= length && box_.length / 2 > offset && length >= spacing_)
            offset = spacing_ / 2;
        for (; offset <= length && lines_.size() < mostLines; offset += spacing_) {
            const CQvPoint2 place = qv::PointAlong(from, to, offset);
            // The segment's direction turned by a right angle, one unit long; together with the
            // place it fixes the line of the chord.
            const CQvPoint2 beside{place.x - (to.y - from.y) / length, place.y + (to.x - from.x) / length};
            const GMChord chord = chords_.Find(place, beside);
            if (chord.meeting != GMMeeting::Crossing)
                continue;
            const double boxLength = box_.isRelative ? box_.length * GMVectLen(chord.out1, chord.out2) : box_.length;
            if (!HasRoom(chord, from, to, boxLength)) {
                // Close to the end the rest of the segment is given up and the next one starts
                // afresh: with length 20, offset 15, box 4 and spacing 3, 5 < 7 returns 1.5.
                if (length - offset < boxLength + spacing_)
                    return spacing_ / 2;
                continue;
            }
            // The walked segment itself is exempt, since a chord may end on it when the reference
            // runs along the boundary.
            if (!MeetsReference(chord.out1, end) && !MeetsReference(chord.out2, end))
                lines_.push_back({CQvPoint3(chord.out1), CQvPoint3(chord.out2)});
        }
        // On a segment of 10 with offset 3 and spacing 4 the places are 3 and 7; 11 ends the loop
        // and 1 is carried over.
        return offset - length;
    }

    // On any segment but the one that ends at vertex `end`.
    bool MeetsReference(const CQvPoint2& point, std::size_t end) const
    {
        CQvRect box;
        box.Include(point);
        bool meets = false;
        // A single point has no extent, so the box grows by the same tolerance that the exact test
        // uses; otherwise segments just beside the point would not be visited.
        segments_.VisitTouching(box.Enlarged(qv::SamePlace), [&](std::size_t i) {
            meets =
                meets || (i + 1 != end && GMCheckPntInLineSect(reference_[i], reference_[i + 1], point, qv::SamePlace));
        });
        return meets;
    }

    bool HasRoom(const GMChord& chord, const CQvPoint2& from, const CQvPoint2& to, double boxLength) const
    {
        constexpr double noBox = 0.2;
        constexpr double mayStickOut = 0.1;
        if (box_.length <= noBox)
            return true;
        // The box is centred on the middle of the chord, not on the place where the reference is
        // crossed.
        const CQvPoint2 middle = qv::Middle(chord.out1, chord.out2);
        // For a box of 4 on a segment from (0, 0) to (10, 0) the share is 0.2 and the half (2, 0),
        // so the probe runs from 2 before the middle to 2 behind it.
        const double share = boxLength / 2 / GMVectLen(from, to);
        const CQvPoint2 half{share * (to.x - from.x), share * (to.y - from.y)};
        const double inside =
            GMPolyIntLen1Seg(area_, {middle.x - half.x, middle.y - half.y}, {middle.x + half.x, middle.y + half.y});
        return std::abs(inside - boxLength) <= mayStickOut;
    }

    qv::Vertices area_;
    qv::ChordFinder chords_;
    // Members are initialised in the order of declaration, and segments_ is built from reference_,
    // so it must stay below it. Both this and area_ are views: the caller's points must outlive
    // the walk.
    qv::Vertices reference_;
    qv::BoxTree segments_;
    double spacing_;
    GMCrossLineBox box_;
    std::vector<CQvVector> lines_;
};

// Tells whether the way from a place on the boundary to the centre meets the boundary again.
class Sight
{
public:
    explicit Sight(qv::Vertices area) : area_(area), tree_(BoxesOf(area)) {}

    bool IsFree(const CQvPoint2& place, const CQvPoint2& centre, std::size_t ownSegment) const
    {
        CQvRect box;
        box.Include(place);
        box.Include(centre);
        bool isFree = true;
        tree_.VisitTouching(box, [&](std::size_t i) {
            // ownSegment is numbered by its end vertex, hence i + 1. The step to a vertex that
            // starts a contour is a jump and blocks nothing.
            if (!isFree || i + 1 == ownSegment || qv::StartsContour(area_[i + 1]))
                return;
            // A meeting that has no single point counts as blocked.
            const GMIntersection meeting = GMInters(place, centre, area_[i], area_[i + 1], GMLineMode::Segments);
            // A place at a vertex touches the next segment, too.
            isFree = meeting.meeting == GMMeeting::None ||
                     (!meeting.point.IsNull() && GMVectLen(meeting.point, place) < qv::SamePlace);
        });
        return isFree;
    }

private:
    qv::Vertices area_;
    qv::BoxTree tree_;
};

CQvPoint3 CentreOf(qv::Vertices area)
{
    const CQvRect extent = GMPolyBoundaryRect(area);
    const CQvPoint2 middle = qv::Middle({extent.minX, extent.minY}, {extent.maxX, extent.maxY});
    // A middle that lies on the boundary is not Inside and gives way as well; if no inner point is
    // found, the middle is used after all.
    return CQvPoint3(GMInPoly(area, middle) == GMPosition::Inside ? middle : GMInsPntPoly(area).value_or(middle));
}

} // namespace

std::vector<CQvVector> GMLines4OneAreaPoliline(std::span<const CQvPoint3> area, std::span<const CQvPoint3> reference,
                                               double spacing, const GMCrossLineBox& box)
{
    // The smallest closed contour is a triangle with its first vertex repeated. The negated
    // comparison also refuses a spacing that is not a number.
    if (area.size() < 4 || reference.size() < 2 || !(spacing > 0))
        return {};
    return CrossLineWalk(area, reference, spacing, box).Find();
}

std::vector<CQvVector> GMLines4AreaPoliline(std::span<const CQvPoint3> area, std::span<const CQvPoint3> reference,
                                            double spacing, const GMCrossLineBox& box)
{
    std::vector<CQvVector> lines;
    std::size_t start = 0;
    // One step past the end hands over the last part. With outer contours at 0 and 8 of 15
    // vertices the parts are 0 to 7 and 8 to 14; holes stay with the outer contour before them.
    for (std::size_t i = 1; i <= area.size(); ++i) {
        if (i < area.size() && !area[i].flags.Has(VertexFlag::OuterContour))
            continue;
        const auto part = GMLines4OneAreaPoliline(area.subspan(start, i - start), reference, spacing, box);
        lines.insert(lines.end(), part.begin(), part.end());
        start = i;
    }
    return lines;
}

GMCentreLines GMLines2Center4OneArea(std::span<const CQvPoint3> area, double spacing, bool towardsContour,
                                     const CQvPoint3& centre)
{
    GMCentreLines result{centre, {}};
    if (area.size() < 4 || !(spacing > 0))
        return result;
    const QvPoints3 boundary = GMArcPoly2Poly(area, qv::FineArcStep);
    if (centre.IsNull())
        result.centre = CentreOf(boundary);
    const double length = GMPolyLen(boundary);
    const int count = qv::StepsIn(length, spacing);
    const Sight sight(boundary);
    double offset = (length - count * spacing) / 2 + spacing / 2;
    for (std::size_t i = 1; i < boundary.size() && count > 0; ++i) {
        // A jump between contours uses up none of the offset, so the spacing goes on at the next
        // contour.
        if (qv::StartsContour(boundary[i]))
            continue;
        const double segment = GMVectLen(boundary[i - 1], boundary[i]);
        for (; offset <= segment && result.lines.size() < mostLines; offset += spacing) {
            const CQvPoint3 place(qv::PointAlong(boundary[i - 1], boundary[i], offset));
            if (!sight.IsFree(place, result.centre, i))
                continue;
            result.lines.push_back(towardsContour ? CQvVector{place, result.centre} : CQvVector{result.centre, place});
        }
        offset -= segment;
    }
    result.lines = WithoutCrossings(result.lines);
    return result;
}
