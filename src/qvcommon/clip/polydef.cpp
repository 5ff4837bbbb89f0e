/*
 * Checks the contours of an area one by one, then against each other, and stops at the first
 * fault. GMCheckPolyDef cuts the structure into CheckedRings and hands each to CheckRing.
 * CheckPairs then gathers the contacts between different contours in one sorted list, from which
 * CheckPair tells crossing contours from nested ones and sets `parent`. The marks are compared
 * with the nesting last, when the parents are final.
 */
#include "qvcommon/clip/polydef.h"

#include "qvcommon/clip/cleaning.h"
#include "qvcommon/clip/edgetree.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/measures.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <tuple>

namespace {

using qv::Vertices;
using Fault = std::optional<GMPolyDefinition>;

// Shares of an area that only rounding explains.
constexpr double roundingOfArea = 1e-5;

// `points` is a view of the structure under test, and `parent` points into the vector of rings,
// which must not grow once CheckPairs has begun.
struct CheckedRing
{
    Vertices points; // without a repeated first one
    std::size_t start = 0;
    VertexFlags kind;
    double area = 0;
    CQvRect extent;
    const CheckedRing* parent = nullptr;
};

// Where edges of two contours meet.
struct Contact
{
    std::size_t ring;
    std::size_t otherRing;
    std::size_t edge;
    std::size_t otherEdge;
    GMMeeting meeting;

    // Sorted this way, contacts follow the two loops of CheckPairs, and the first match in a pair
    // has the lowest edge of its first ring.
    auto Order() const { return std::tie(ring, otherRing, edge, otherEdge); }
};

void AddRing(qv::clip::Rings& rings, const CheckedRing& ring, std::size_t number)
{
    const std::size_t start = rings.size();
    for (const CQvPoint3& point : ring.points)
        rings.push_back({.point = point, .source = static_cast<std::int32_t>(number)});
    CloseRing(rings, start);
}

// `a` and `b` must be edges, not closing vertices: the vertex behind each is read as its end.
GMMeeting Meeting(const qv::clip::Rings& rings, std::int32_t a, std::int32_t b)
{
    return GMInters(rings[a].point, rings[a + 1].point, rings[b].point, rings[b + 1].point, GMLineMode::Segments)
        .meeting;
}

// The first edge that meets a later one of the same contour where it must not.
std::optional<std::size_t> FirstSelfContact(const CheckedRing& ring)
{
    qv::clip::Rings edges;
    AddRing(edges, ring, 0);
    const auto closing = static_cast<std::int32_t>(ring.points.size()) - 1;
    // The number of the last edge stands for "nothing found": a contact is noted under the lower
    // of its two edges, which is below that.
    std::int32_t first = closing;
    const qv::clip::EdgeTree tree(edges, qv::CoordinateNoise(ring.points.front()));
    tree.VisitPairs(edges, [&](std::int32_t i, std::int32_t j) {
        const auto [a, b] = std::minmax(i, j);
        if (a >= first)
            return;
        const GMMeeting meeting = Meeting(edges, a, b);
        // Neighbours share a vertex: of the edges 0 to 3 of a square, 0 meets 1 in one and the
        // closing edge 3 in another.
        const bool mayTouch = b == a + 1 || b == closing;
        if (meeting != GMMeeting::None &&
            !(mayTouch && (meeting == GMMeeting::EndPoint || meeting == GMMeeting::Overlap)))
            first = a;
    });
    return first == closing ? std::nullopt : std::optional<std::size_t>(first);
}

std::optional<std::size_t> FirstRepeatedPoint(const CheckedRing& ring)
{
    for (std::size_t i = 0; i < ring.points.size(); ++i)
        if (ring.points[i].EqualsXY(ring.points[i + 1 < ring.points.size() ? i + 1 : 0], qv::SamePoint))
            return i;
    return std::nullopt;
}

Fault CheckRing(const CheckedRing& ring, std::size_t pointCount)
{
    const auto at = [&](GMPolyFault fault, std::size_t point) { return GMPolyDefinition{fault, ring.start + point}; };
    const bool mayBeHole = ring.start > 0;
    if (ring.kind != VertexFlag::OuterContour && !(mayBeHole && ring.kind == VertexFlag::Hole))
        return at(GMPolyFault::WrongKind, 0);
    // A closing vertex counts here, so a closed contour of two places has 3 and is left to the
    // test of the area.
    if (pointCount <= 2)
        return at(GMPolyFault::TooFewPoints, 0);
    if (ring.area < qv::clip::SmallestArea)
        return at(GMPolyFault::NoArea, 0);
    // For an area of 100, a difference above 0.001 makes the whole contour faulty, reported at its
    // start. With a smaller one the tests below name the point or edge.
    const std::optional<std::size_t> contact = FirstSelfContact(ring);
    // Only a contour that meets itself can wind around some place more than once or the other way.
    if (contact && std::abs(qv::ContourIntArea(ring.points, ring.points) - ring.area) > roundingOfArea * ring.area)
        return at(GMPolyFault::Crossing, 0);
    // A repeated point makes an edge of no length, which may be what caused the contact, so it is
    // named first.
    if (const std::optional<std::size_t> repeated = FirstRepeatedPoint(ring))
        return at(GMPolyFault::RepeatedPoint, *repeated);
    if (contact)
        return at(GMPolyFault::Crossing, *contact);
    return {};
}

std::vector<Contact> ContactsBetween(const std::vector<CheckedRing>& rings)
{
    qv::clip::Rings edges;
    std::vector<std::size_t> starts;
    for (const CheckedRing& ring : rings) {
        // Closing vertices count, too: two rings of 4 points start at 0 and 5, and edge 6 is edge
        // 1 of the second.
        starts.push_back(edges.size());
        AddRing(edges, ring, starts.size() - 1);
    }
    std::vector<Contact> contacts;
    const qv::clip::EdgeTree tree(edges, qv::CoordinateNoise(rings[0].points[0]));
    tree.VisitPairs(edges, [&](std::int32_t i, std::int32_t j) {
        if (edges[i].source == edges[j].source)
            return;
        // Rings are added by number, so the lower edge belongs to the lower ring, and `ring` <
        // `otherRing` holds.
        const auto [a, b] = std::minmax(i, j);
        const GMMeeting meeting = Meeting(edges, a, b);
        const std::size_t ringA = edges[a].source;
        const std::size_t ringB = edges[b].source;
        if (meeting != GMMeeting::None)
            contacts.push_back({ringA, ringB, a - starts[ringA], b - starts[ringB], meeting});
    });
    std::sort(contacts.begin(), contacts.end(),
              [](const Contact& a, const Contact& b) { return a.Order() < b.Order(); });
    return contacts;
}

// Which share of the smaller ring lies in the other one.
double CommonShare(const CheckedRing& a, const CheckedRing& b, bool doMeet)
{
    const CheckedRing& inner = a.area < b.area ? a : b;
    const CheckedRing& outer = a.area < b.area ? b : a;
    // When the boundaries do not meet, one vertex speaks for the whole inner ring, as tested
    // below.
    if (doMeet)
        return qv::ContourIntArea(a.points, b.points) / inner.area;
    // Without a tolerance: a ring close beside the other one is not inside it.
    return GMInPoly(outer.points, inner.points.front(), 0) == GMPosition::Outside ? 0 : 1;
}

Fault CheckPair(CheckedRing& a, CheckedRing& b, std::span<const Contact> contacts)
{
    const double share = CommonShare(a, b, !contacts.empty());
    if (share > roundingOfArea && share < 1 - roundingOfArea)
        return GMPolyDefinition{GMPolyFault::Crossing, a.start};
    // Of two rings with equal area neither is the inner one. Otherwise the smallest surrounding
    // ring wins: with nested areas of 100, 50 and 10 the last gets 50, in whatever order the pairs
    // come.
    if (share >= 1 - roundingOfArea && a.area != b.area) {
        CheckedRing& inner = a.area < b.area ? a : b;
        const CheckedRing& outer = a.area < b.area ? b : a;
        if (!inner.parent || outer.area < inner.parent->area)
            inner.parent = &outer;
    }
    // Where a shared piece ends, one contour also ends inside an edge of the other: the piece is what to report.
    const auto first = [&](auto... meetings) {
        return std::ranges::find_if(contacts,
                                    [&](const Contact& contact) { return ((contact.meeting == meetings) || ...); });
    };
    if (const auto shared = first(GMMeeting::OneLine, GMMeeting::Overlap); shared != contacts.end())
        return GMPolyDefinition{GMPolyFault::SharedEdge, a.start + shared->edge};
    if (const auto crossing = first(GMMeeting::Crossing); crossing != contacts.end())
        return GMPolyDefinition{GMPolyFault::Crossing, a.start + crossing->edge};
    return {};
}

Fault CheckPairs(std::vector<CheckedRing>& rings)
{
    const std::vector<Contact> contacts = ContactsBetween(rings);
    auto first = contacts.begin();
    for (std::size_t a = 0; a < rings.size(); ++a)
        for (std::size_t b = a + 1; b < rings.size(); ++b) {
            // The contacts of a pair stand together, and pairs are sorted as they are visited
            // here, so one pass is enough. `first` has to move on even when the extents do not
            // overlap.
            const auto last = std::find_if(first, contacts.end(), [&](const Contact& contact) {
                return contact.ring != a || contact.otherRing != b;
            });
            if (rings[a].extent.Overlaps(rings[b].extent))
                if (const Fault fault = CheckPair(rings[a], rings[b], {first, last}))
                    return fault;
            first = last;
        }
    return {};
}

} // namespace

GMPolyDefinition GMCheckPolyDef(std::span<const CQvPoint3> structure)
{
    // A lone point passes when it has no flags. An empty structure skips the loops and passes,
    // too.
    if (structure.size() == 1)
        return {structure[0].flags.IsEmpty() ? GMPolyFault::None : GMPolyFault::WrongKind, 0};
    std::vector<CheckedRing> rings;
    for (std::size_t start = 0; start < structure.size();) {
        const Vertices points = qv::ContourAt(structure, start);
        const bool isClosed = points.size() > 1 && points.front().EqualsXY(points.back(), qv::SamePlace);
        const CheckedRing ring{.points = points.first(points.size() - (isClosed ? 1 : 0)),
                               .start = start,
                               .kind = points.front().flags & ContourStart,
                               .area = GMPolyArea(points, 0),
                               .extent = GMPolyBoundaryRect(points)};
        if (const Fault fault = CheckRing(ring, points.size()))
            return *fault;
        rings.push_back(ring);
        start += points.size();
    }
    if (rings.size() > 1)
        if (const Fault fault = CheckPairs(rings))
            return *fault;
    for (const CheckedRing& ring : rings) {
        // A ring without a parent is treated as if it lay in a hole, so it must be an outer one;
        // from there inwards the marks have to alternate.
        const VertexFlags surrounding = ring.parent ? ring.parent->kind : VertexFlags(VertexFlag::Hole);
        if (ring.kind == surrounding)
            return {GMPolyFault::WrongKind, ring.start};
    }
    return {};
}
