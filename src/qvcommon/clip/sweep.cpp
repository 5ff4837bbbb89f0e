#include "qvcommon/clip/sweep.h"

#include "qvcommon/clip/exactside.h"

#include <algorithm>
#include <array>
#include <cassert>

namespace qv::clip {

namespace {

// Whether a place belongs to the result, by the bits of the polygons that it lies in.
using Membership = std::array<bool, 4>;

Membership MembershipFor(QvPoOp operation)
{
    switch (operation) {
    case QvPoOp::Difference:
        return {false, true, false, false};
    case QvPoOp::Intersection:
        return {false, false, false, true};
    case QvPoOp::Xor:
        return {false, true, true, false};
    case QvPoOp::Union:
        return {false, true, true, true};
    }
    return {};
}

// An edge as the sweep meets it, from west to east. Edges of both polygons in one place are one segment.
struct Segment
{
    CQvPoint2 west;
    CQvPoint2 east;
    std::int32_t westVertex;
    std::int32_t eastVertex;
    std::array<std::int32_t, 2> sources{-1, -1}; // original edges of the subject and of the clip polygon
    std::uint8_t polygons;                       // whose boundary this is
    std::uint8_t south = 0;                      // the polygons that the place to its south lies in
    bool isBoundary = false;                     // of the result
    bool runsEast = false;                       // the result lies to the left of its boundary
    bool startsAtTouch = false;                  // other parts of the boundary pass the start, too
    std::int32_t next = -1;                      // the boundary goes on with this segment

    std::uint8_t North() const { return south ^ polygons; }
    std::int32_t StartVertex() const { return runsEast ? westVertex : eastVertex; }
    const CQvPoint2& Start() const { return runsEast ? west : east; }
    const CQvPoint2& End() const { return runsEast ? east : west; }
    bool IsOneLineWith(const Segment& other) const
    {
        return (sources[0] >= 0 && sources[0] == other.sources[0]) ||
               (sources[1] >= 0 && sources[1] == other.sources[1]) ||
               (west.y == east.y && other.west.y == other.east.y);
    }
};

// Moves a line that runs from south to north over the plane from west to east, and keeps the segments that it crosses
// in their order. Only the segments that begin or end in a vertex are touched there.
class Sweep
{
public:
    Sweep(Membership isInResult, const Rings& rings) : isInResult_(isInResult), rings_(rings)
    {
        segments_.reserve(rings.size());
    }

    std::vector<Segment> Run()
    {
        const std::vector<std::int32_t> order = SortVertices();
        for (std::size_t first = 0, last = 0; first < order.size(); first = last) {
            const std::int32_t vertex = vertexOf_[order[first]];
            while (last < order.size() && vertexOf_[order[last]] == vertex)
                ++last;
            PassVertex(vertex, {order.data() + first, last - first});
        }
        assert(crossed_.empty());
        return std::move(segments_);
    }

private:
    // Numbers the places of vertices in the order of the sweep.
    std::vector<std::int32_t> SortVertices()
    {
        struct Entry
        {
            CQvPoint2 point;
            std::int32_t index;
        };
        std::vector<Entry> entries;
        entries.reserve(rings_.size());
        for (const RingVertex& vertex : rings_)
            entries.push_back({vertex.point, static_cast<std::int32_t>(entries.size())});
        std::sort(entries.begin(), entries.end(),
                  [](const Entry& a, const Entry& b) { return IsBefore(a.point, b.point); });
        std::vector<std::int32_t> order;
        order.reserve(entries.size());
        vertexOf_.resize(entries.size());
        std::int32_t vertex = 0;
        for (std::size_t i = 0; i < entries.size(); ++i) {
            if (i > 0 && entries[i].point != entries[i - 1].point)
                ++vertex;
            vertexOf_[entries[i].index] = vertex;
            order.push_back(entries[i].index);
        }
        return order;
    }

    void PassVertex(std::int32_t vertex, std::span<const std::int32_t> visits)
    {
        const CQvPoint2& point = rings_[visits[0]].point;
        const auto ending = std::partition_point(crossed_.begin(), crossed_.end(), [&](std::int32_t segment) {
            return Side(segments_[segment].west, segments_[segment].east, point) > 0;
        });
        auto endOfEnding = ending;
        while (endOfEnding != crossed_.end() && segments_[*endOfEnding].eastVertex == vertex)
            ++endOfEnding;

        const std::int32_t firstNew = AddBeginning(vertex, visits);
        std::uint8_t inside = ending == crossed_.begin() ? 0 : segments_[ending[-1]].North();
        for (std::size_t i = firstNew; i < segments_.size(); ++i) {
            Segment& segment = segments_[i];
            segment.south = inside;
            inside = segment.North();
            segment.isBoundary = isInResult_[segment.south] != isInResult_[inside];
            segment.runsEast = isInResult_[inside];
        }
        JoinBoundary(firstNew, {ending, endOfEnding});
        Replace(ending, endOfEnding, firstNew);
    }

    // Adds the segments that begin in a vertex, from south to north.
    std::int32_t AddBeginning(std::int32_t vertex, std::span<const std::int32_t> visits)
    {
        const auto firstNew = static_cast<std::int32_t>(segments_.size());
        for (const std::int32_t visit : visits) {
            const RingVertex& here = rings_[visit];
            if (vertexOf_[here.next] > vertex)
                AddSegment(firstNew, vertex, here, here.next, here.source);
            if (vertexOf_[here.previous] > vertex)
                AddSegment(firstNew, vertex, here, here.previous, rings_[here.previous].source);
        }
        // Two edges of one polygon in one place take each other away.
        segments_.erase(std::remove_if(segments_.begin() + firstNew, segments_.end(),
                                       [](const Segment& segment) { return segment.polygons == 0; }),
                        segments_.end());
        return firstNew;
    }

    void AddSegment(std::int32_t firstNew, std::int32_t vertex, const RingVertex& from, std::int32_t to,
                    std::int32_t source)
    {
        Segment added{.west = from.point,
                      .east = rings_[to].point,
                      .westVertex = vertex,
                      .eastVertex = vertexOf_[to],
                      .polygons = from.polygon};
        const std::size_t side = from.polygon == SubjectBit ? 0 : 1;
        added.sources[side] = source;
        auto place = segments_.end();
        while (place != segments_.begin() + firstNew) {
            Segment& southern = place[-1];
            if (southern.eastVertex == added.eastVertex) {
                southern.polygons ^= added.polygons;
                southern.sources[side] = source;
                return;
            }
            if (Side(southern.west, southern.east, added.east) > 0)
                break;
            --place;
        }
        segments_.insert(place, added);
    }

    // Leads the boundary of the result through a vertex so that it turns left as far as it can: parts of the result
    // that only touch there stay apart.
    void JoinBoundary(std::int32_t firstNew, std::span<const std::int32_t> ending)
    {
        around_.clear(); // counter-clockwise on the map
        for (std::size_t i = firstNew; i < segments_.size(); ++i)
            if (segments_[i].isBoundary)
                around_.push_back(static_cast<std::int32_t>(i));
        const std::size_t beginning = around_.size();
        for (std::size_t i = ending.size(); i-- > 0;)
            if (segments_[ending[i]].isBoundary)
                around_.push_back(ending[i]);
        for (std::size_t i = 0; i < around_.size(); ++i) {
            const bool leavesVertex = segments_[around_[i]].runsEast == (i < beginning);
            if (leavesVertex) {
                segments_[around_[i]].startsAtTouch = around_.size() > 2;
                segments_[around_[i + 1 < around_.size() ? i + 1 : 0]].next = around_[i];
            }
        }
    }

    void Replace(std::vector<std::int32_t>::iterator first, std::vector<std::int32_t>::iterator last,
                 std::int32_t firstNew)
    {
        auto added = firstNew;
        const auto end = static_cast<std::int32_t>(segments_.size());
        for (; first != last && added != end; ++first, ++added)
            *first = added;
        if (first != last)
            crossed_.erase(first, last);
        for (; added != end; ++added)
            first = crossed_.insert(first, added) + 1;
    }

    Membership isInResult_;
    const Rings& rings_;
    std::vector<std::int32_t> vertexOf_;
    std::vector<Segment> segments_;
    std::vector<std::int32_t> crossed_; // the segments that the line crosses now, from south to north
    std::vector<std::int32_t> around_;
};

// Follows the boundary and cuts it wherever it comes back to a vertex, so that no contour touches itself.
class ContourBuilder
{
public:
    explicit ContourBuilder(std::vector<Segment> segments) : segments_(std::move(segments))
    {
        std::int32_t vertices = 0;
        for (const Segment& segment : segments_)
            vertices = std::max(vertices, segment.eastVertex + 1);
        placeInPath_.assign(vertices, -1);
    }

    PO_POLYGON Build()
    {
        for (std::size_t i = 0; i < segments_.size(); ++i)
            if (segments_[i].isBoundary)
                Follow(static_cast<std::int32_t>(i));
        std::sort(contours_.begin(), contours_.end(),
                  [](const Contour& a, const Contour& b) { return a.firstSegment > b.firstSegment; });
        PO_POLYGON polygon;
        polygon.reserve(contours_.size());
        for (Contour& contour : contours_)
            polygon.push_back(std::move(contour.outline));
        return polygon;
    }

private:
    struct Contour
    {
        std::int32_t firstSegment; // the southern one at its westernmost vertex
        PO_VERTEX_LIST outline;
    };

    void Follow(std::int32_t segment)
    {
        path_.clear();
        while (segments_[segment].isBoundary) {
            segments_[segment].isBoundary = false;
            placeInPath_[segments_[segment].StartVertex()] = static_cast<std::int32_t>(path_.size());
            path_.push_back(segment);
            segment = segments_[segment].next;
            const std::int32_t start = placeInPath_[segments_[segment].StartVertex()];
            if (start >= 0) {
                AddContour(std::span(path_).subspan(start));
                path_.resize(start);
            }
        }
    }

    void AddContour(std::span<const std::int32_t> ring)
    {
        std::size_t easternmost = 0;
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const std::int32_t vertex = segments_[ring[i]].StartVertex();
            placeInPath_[vertex] = -1;
            if (vertex > segments_[ring[easternmost]].StartVertex())
                easternmost = i;
        }
        Contour contour{*std::min_element(ring.begin(), ring.end()), {}};
        contour.outline.isHole = !segments_[contour.firstSegment].runsEast;
        QvPoints2& vertices = contour.outline.vertices;
        vertices.reserve(ring.size());
        for (std::size_t i = 1; i <= ring.size(); ++i) {
            const Segment& before = segments_[ring[(easternmost + i - 1) % ring.size()]];
            const Segment& segment = segments_[ring[(easternmost + i) % ring.size()]];
            if (segment.startsAtTouch || !GoesOnStraight(before, segment))
                vertices.push_back(segment.Start());
        }
        if (vertices.size() > 2)
            contours_.push_back(std::move(contour));
    }

    // True when the vertex between the two is none of the result: another contour put it into the middle of an edge, or
    // it lies on a line from south to north.
    static bool GoesOnStraight(const Segment& before, const Segment& segment)
    {
        return segment.IsOneLineWith(before) && Side(before.Start(), segment.Start(), segment.End()) == 0;
    }

    std::vector<Segment> segments_;
    std::vector<std::int32_t> placeInPath_; // of every vertex; -1 for those off the path
    std::vector<std::int32_t> path_;
    std::vector<Contour> contours_;
};

} // namespace

PO_POLYGON SweepRings(QvPoOp operation, const Rings& rings)
{
    return ContourBuilder(Sweep(MembershipFor(operation), rings).Run()).Build();
}

} // namespace qv::clip
