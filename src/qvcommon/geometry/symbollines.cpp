/*
 * Computes the strokes of small symbols from the marked edges of an outline. Crossings pair the
 * vertices of the two edges by index, a veranda halves the way round the outline that avoids its
 * marked edge, and a ford is drawn from one cross-section to the next along its axis. The two
 * edges of crossings and fords run against each other, so the first vertex of one faces the last
 * of the other, and the pairing rests on that. Where the needed marks are absent, the result is
 * empty.
 */
#include "qvcommon/geometry/symbollines.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/stations.h"

#include <algorithm>
#include <array>
#include <optional>

namespace {

GMStrokes Rungs(std::span<const CQvPoint3> outline, bool withCrosses)
{
    const GMMarkedEdges edges = GMFindEdges(outline);
    GMStrokes strokes;
    if (!edges.AreComplete())
        return strokes;
    const auto add = [&](std::ptrdiff_t from, std::ptrdiff_t to) {
        strokes.push_back({outline[static_cast<std::size_t>(from)], outline[static_cast<std::size_t>(to)]});
    };
    const std::ptrdiff_t steps1 = edges.last1 - edges.first1;
    const std::ptrdiff_t steps2 = edges.last2 - edges.first2;
    // With edges 0..2 and 3..5 the rungs are 0-5, 1-4 and 2-3, and the cross between the first two
    // is 0-4 and 1-5.
    for (std::ptrdiff_t i = 0; i <= std::min(steps1, steps2); ++i) {
        add(edges.first1 + i, edges.last2 - i);
        if (withCrosses && i > 0) {
            add(edges.first1 + i - 1, edges.last2 - i);
            add(edges.first1 + i, edges.last2 - i + 1);
        }
    }
    // One edge has vertices left over, and a last rung joins the far ends: with 0..1 and 2..5 it
    // is 1-2, after 0-5 and 1-4.
    if (steps1 != steps2)
        add(edges.last1, edges.first2);
    return strokes;
}

CQvPoint2 MiddleOf(const QvPoints3& line)
{
    double rest = GMPolyLen(line) / 2;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const double length = GMVectLen(line[i - 1], line[i]);
        // Segments without length are passed over because PointAlong divides by the length. For
        // segments of 3 and 7 the rest is 5, then 2, and the middle lies 2 along the second.
        if (length > 0 && rest <= length)
            return qv::PointAlong(line[i - 1], line[i], rest);
        rest -= length;
    }
    // Reached when rounding leaves a remainder, or when the line has no length.
    return line.back();
}

class Ford
{
public:
    // The spans do not own their points, so outline and axis must outlive the object. Of several
    // runs of one kind the last one counts.
    Ford(std::span<const CQvPoint3> outline, std::span<const CQvPoint3> axis) : outline_(outline), axis_(axis)
    {
        for (const CQvEdgeLine& run : GMPartition2Edges(outline))
            if (run.kind != GMEdgeKind::Side)
                (run.kind == GMEdgeKind::First ? bank1_ : bank2_) = run;
    }

    GMStrokes Lines(double lineLength) const
    {
        if (!bank1_ || !bank2_ || bank1_->first == bank1_->last || bank2_->first == bank2_->last ||
            bank1_->first == bank2_->last || bank2_->first == bank1_->last || axis_.size() < 2)
            return {};
        const CQvPoint2 start1 = outline_[bank1_->first];
        const CQvPoint2 start2 = outline_[bank2_->last];
        const CQvPoint2 end1 = outline_[bank1_->last];
        const CQvPoint2 end2 = outline_[bank2_->first];
        GMStrokes strokes;
        const auto addShortLines = [&](const CQvPoint2& from, const CQvPoint2& to, double azimuth) {
            // The centres of three equal parts: across a width of 12 the short lines stand at 2, 6
            // and 10, and the two long ones start between them at 4 and 8.
            for (const double share : {1.0 / 6, 3.0 / 6, 5.0 / 6}) {
                const CQvPoint2 place = Between(from, to, share);
                strokes.push_back({place, GMPolar(place, azimuth, lineLength)});
            }
        };
        addShortLines(start1, start2, GMVectAngle(axis_[0], axis_[1]));
        // Measured backwards from the end of the axis, so these lines point into the ford too. The
        // axis has to run the same way as the first edge.
        addShortLines(end1, end2, GMVectAngle(axis_.back(), axis_[axis_.size() - 2]));

        std::array<CQvPoint2, 2> running{Between(start1, start2, 1.0 / 3), Between(start1, start2, 2.0 / 3)};
        const auto advance = [&](const CQvPoint2& from, const CQvPoint2& to) {
            for (std::size_t i = 0; i < 2; ++i) {
                const CQvPoint2 next = Between(from, to, static_cast<double>(i + 1) / 3);
                strokes.push_back({running[i], next});
                running[i] = next;
            }
        };
        const QvPoints3 bends = Thinned((GMVectLen(start1, start2) + GMVectLen(end1, end2)) / 12);
        for (std::size_t i = 1; i + 1 < bends.size(); ++i) {
            // The mean azimuth lies on the line that halves the bend, though it may point to
            // either side: azimuths of 0 and pi on a straight axis give pi / 2, square to it.
            const double across = (GMVectAngle(bends[i], bends[i - 1]) + GMVectAngle(bends[i], bends[i + 1])) / 2;
            const GMWidth width = GMDistanceBeetwenEdge(outline_, bends[i], across, false, false);
            // A bend without a width is left out, and the lines run straight on to the next
            // cross-section.
            if (width.width > 0)
                advance(width.onEdge1, width.onEdge2);
        }
        advance(end1, end2);
        return strokes;
    }

private:
    static CQvPoint2 Between(const CQvPoint2& from, const CQvPoint2& to, double share)
    {
        return {from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)};
    }

    // The axis without short segments that hardly turn.
    QvPoints3 Thinned(double shortest) const
    {
        constexpr double sameDirection = 0.05;
        QvPoints3 kept{axis_[0]};
        for (std::size_t i = 1; i + 1 < axis_.size(); ++i) {
            const double turn = GMVectAngle(axis_[i], axis_[i + 1]) - GMVectAngle(kept.back(), axis_[i]);
            const bool isShort =
                GMVectLen(kept.back(), axis_[i]) < shortest || GMVectLen(axis_[i], axis_[i + 1]) < shortest;
            // Cosines make the sign of the turn and whole circles irrelevant: two azimuths just
            // either side of zero differ by nearly a full turn, yet count as one direction.
            if (!isShort || std::cos(turn) < std::cos(sameDirection))
                kept.push_back(axis_[i]);
        }
        kept.push_back(axis_.back());
        return kept;
    }

    std::span<const CQvPoint3> outline_;
    std::span<const CQvPoint3> axis_;
    std::optional<CQvEdgeLine> bank1_;
    std::optional<CQvEdgeLine> bank2_;
};

} // namespace

GMStrokes GMGetLines4CrossingTracks(std::span<const CQvPoint3> outline)
{
    return Rungs(outline, false);
}

GMStrokes GMGetLines4CrossingOverRailway(std::span<const CQvPoint3> outline)
{
    return Rungs(outline, true);
}

GMStrokes GMGetLines4Veranda(std::span<const CQvPoint3> outline)
{
    const auto isMarked = [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::FirstEdge); };
    const auto first = std::find_if(outline.begin(), outline.end(), isMarked);
    const auto last = std::find_if(outline.rbegin(), outline.rend(), isMarked).base();
    if (first == outline.end() || last - first < 2)
        return {};
    const CQvPoint2 start = *first;
    const CQvPoint2 end = *(last - 1);
    QvPoints3 rest(last - 1, outline.end());
    // The repeated vertex would come in again with the start of the outline. If it is alone in the
    // list, it is the end of the marked edge and has to stay.
    if (rest.size() > 1 && CQvPoint2(rest.back()) == CQvPoint2(outline.front()))
        rest.pop_back();
    // For vertices 0 to 3, a repeated 0 and the edge 1-2, this makes `rest` 2, 3, 0, 1.
    rest.insert(rest.end(), outline.begin(), first + 1);
    // Arcs become points before the measuring, so that the middle is found along the curve.
    rest = GMArcPoly2Poly(rest, qv::FineArcStep);
    if (GMPolyLen(rest) == 0)
        return {};
    const CQvPoint2 middle = MiddleOf(rest);
    return {{start, middle}, {middle, end}};
}

GMStrokes GMGetLines4Ford(std::span<const CQvPoint3> outline, std::span<const CQvPoint3> axis, double lineLength)
{
    return Ford(outline, axis).Lines(lineLength);
}
