/*
 * Builds the parallel from its corners in passes that each rely on the one before. Segments
 * between neighbouring corners are cut where they cross or touch, the resulting links are tested
 * at their middles, doubled ones are taken out, and the rest are chained into pieces. A link
 * remembers the index of the corner that begins its segment, and through it finds its run and the
 * given vertices it belongs to. Chaining looks up starting points by exact coordinates, so both
 * segments at a cut must receive the very same point.
 */
#include "qvcommon/geometry/parallel.h"

#include "qvcommon/geometry/clearance.h"
#include "qvcommon/geometry/crossing.h"
#include "qvcommon/geometry/lines.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <set>
#include <tuple>

namespace qv {

namespace {

constexpr int cutVertex = -1; // as the arc of a vertex that came in by cutting

// A piece of the parallel between two cuts.
struct Link
{
    OffsetVertex from;
    OffsetVertex to;
    std::size_t segment;
    bool isUsed = false;
};

class LinkMaker
{
public:
    // Keeps a reference to the corners, which have to outlive the maker. An open line passes one
    // segment fewer than it has corners, so its last corner is not joined to the first.
    explicit LinkMaker(const std::vector<Corner>& corners, std::size_t segments) : corners_(corners), cuts_(segments)
    {
        std::vector<CQvRect> boxes;
        for (std::size_t i = 0; i < segments; ++i)
            boxes.push_back(BoxOf(std::array{From(i), To(i)}));
        const BoxTree tree(boxes);
        for (std::size_t i = 0; i < segments; ++i)
            tree.VisitTouching(boxes[i], [&](std::size_t j) {
                // Cuts a pair once, although each of its segments may find the other, and does not
                // cut a segment with itself.
                if (i < j)
                    Cut(i, j);
            });
    }

    std::vector<Link> Links()
    {
        std::vector<Link> links;
        for (std::size_t i = 0; i < cuts_.size(); ++i) {
            std::vector<CQvPoint2>& cuts = cuts_[i];
            // Cuts arrive in the order of the pairs, not along the segment: those at 7 and 3 of a
            // segment 10 long must give 0-3, 3-7 and 7-10.
            std::sort(cuts.begin(), cuts.end(), [this, i](const CQvPoint2& a, const CQvPoint2& b) {
                return GMVectLen(From(i), a) < GMVectLen(From(i), b);
            });
            OffsetVertex from = VertexAt(i);
            const auto add = [&](const OffsetVertex& to) {
                if (to.at != from.at)
                    links.push_back({from, to, i});
                // Moves on even when the points coincide, so the next link starts with the flags
                // and arc of the later vertex.
                from = to;
            };
            for (const CQvPoint2& cut : cuts)
                add({cut, from.flags, cutVertex});
            add(VertexAt((i + 1) % corners_.size()));
        }
        return links;
    }

private:
    const CQvPoint2& From(std::size_t i) const { return corners_[i].at; }
    const CQvPoint2& To(std::size_t i) const { return corners_[(i + 1) % corners_.size()].at; }
    OffsetVertex VertexAt(std::size_t i) const
    {
        return {corners_[i].at, corners_[i].vertex.flags, corners_[i].vertex.arc};
    }

    // Where an end of one segment lies on the other, that is cut exactly there: recesses in a straight wall give
    // parallels on one line, and their pieces must match.
    void Cut(std::size_t i, std::size_t j)
    {
        // Both calls are needed, as each cuts just one of the two segments. Neighbours share a
        // corner and so end here without a computed crossing.
        const bool touchesI = CutAtEnds(i, j);
        const bool touchesJ = CutAtEnds(j, i);
        if (touchesI || touchesJ)
            return;
        const auto crossing = CrossingOf(From(i), To(i), From(j), To(j));
        if (crossing && crossing->IsInner()) {
            cuts_[i].push_back(crossing->point);
            cuts_[j].push_back(crossing->point);
        }
    }

    bool CutAtEnds(std::size_t i, std::size_t j)
    {
        bool touches = false;
        for (const CQvPoint2& end : {From(j), To(j)}) {
            if (GMVectLen(end, From(i)) < SameCorner || GMVectLen(end, To(i)) < SameCorner) {
                touches = true;
            } else if (GMVectLen(end, GMPointProjectionOnSegment(From(i), To(i), end, false).point) < SameCorner) {
                cuts_[i].push_back(end);
                touches = true;
            }
        }
        return touches;
    }

    const std::vector<Corner>& corners_;
    std::vector<std::vector<CQvPoint2>> cuts_;
};

// Parallels of one line cover each other, and one of them is enough. Where they run against each other, a bay is just
// closed and none is left.
void RemoveDoubles(std::vector<Link>& links)
{
    using Key = std::array<double, 4>;
    std::set<Key> seen;
    std::erase_if(links, [&seen](const Link& link) {
        return !seen.insert(Key{link.from.at.x, link.from.at.y, link.to.at.x, link.to.at.y}).second;
    });
    // The set is complete and no longer changes, so of two opposite links both find their twin and
    // both go.
    std::erase_if(links, [&seen](const Link& link) {
        return seen.contains(Key{link.to.at.x, link.to.at.y, link.from.at.x, link.from.at.y});
    });
}

class Joiner
{
public:
    explicit Joiner(std::vector<Link> links) : links_(std::move(links))
    {
        for (std::size_t i = 0; i < links_.size(); ++i)
            byStart_.emplace(links_[i].from.at, i);
    }

    std::vector<OffsetPiece> Pieces()
    {
        std::vector<OffsetPiece> pieces;
        // A chain entered in its middle is not followed backwards: what leads up to it becomes a
        // piece of its own.
        for (std::size_t i = 0; i < links_.size(); ++i)
            if (!links_[i].isUsed)
                pieces.push_back(PieceFrom(i));
        return pieces;
    }

private:
    struct Before
    {
        bool operator()(const CQvPoint2& a, const CQvPoint2& b) const
        {
            return std::tie(a.x, a.y) < std::tie(b.x, b.y);
        }
    };

    OffsetPiece PieceFrom(std::size_t index)
    {
        OffsetPiece piece{links_[index].from};
        for (std::optional<std::size_t> next = index; next; next = NextAfter(piece)) {
            links_[*next].isUsed = true;
            piece.push_back(links_[*next].to);
        }
        return piece;
    }

    std::optional<std::size_t> NextAfter(const OffsetPiece& piece) const
    {
        // A piece that is back at its start is finished, even if unused links begin there.
        if (piece.front().at == piece.back().at)
            return {};
        const auto [first, last] = byStart_.equal_range(piece.back().at);
        const auto link = std::find_if(first, last, [this](const auto& entry) { return !links_[entry.second].isUsed; });
        return link == last ? std::nullopt : std::optional(link->second);
    }

    std::vector<Link> links_;
    std::multimap<CQvPoint2, std::size_t, Before> byStart_;
};

// Cuts that turned out to cut nothing, and corners of a bay that closed.
void RemoveStraightVertices(OffsetPiece& piece)
{
    OffsetPiece kept;
    for (std::size_t i = 0; i < piece.size(); ++i) {
        const bool isInner = i > 0 && i + 1 < piece.size();
        const bool mayGo = piece[i].arc == cutVertex || (piece[i].arc == 0 && piece[i].flags.IsEmpty());
        // The line tested starts at the last vertex kept, as the one just before may already be
        // gone. The first vertex always stays, so `kept` is not empty here.
        if (isInner && mayGo && GMPntFromLineDistance(piece[i].at, kept.back().at, piece[i + 1].at) < SameCorner)
            continue;
        kept.push_back(piece[i]);
    }
    piece = std::move(kept);
}

} // namespace

std::vector<OffsetPiece> PiecesOfParallel(const OffsetLine& line, double distance)
{
    const Corners corners = CornersOf(line, distance, true);
    const std::size_t count = corners.list.size();
    const Clearance clearance(line, corners, distance);
    const auto isKept = [&](const Link& link) {
        const Corner& corner = corners.list[link.segment];
        // One point speaks for the whole link, which is why the cutting has to come before this
        // test.
        const CQvPoint2 middle = Middle(link.from.at, link.to.at);
        if (corner.run == Corner::Run::Joint || !clearance.IsFarEnough(middle))
            return false;
        // A side runs on the outline itself, so it has to pass the test of distance but not those
        // of where a parallel may lie.
        return corner.run == Corner::Run::Side ||
               (clearance.IsOnWantedSide(middle) &&
                !clearance.IsBehind(middle, corner.vertex.at, corners.list[(link.segment + 1) % count].vertex.at));
    };
    std::vector<Link> links = LinkMaker(corners.list, line.isClosed ? count : count - 1).Links();
    std::erase_if(links, [&](const Link& link) { return !isKept(link); });
    // Comes after the tests: a joint lying backwards over a good link would otherwise take that
    // link away with it.
    RemoveDoubles(links);
    std::vector<OffsetPiece> pieces = Joiner(std::move(links)).Pieces();
    for (OffsetPiece& piece : pieces)
        RemoveStraightVertices(piece);
    return pieces;
}

} // namespace qv
