/*
 * Works out which segment each label placement of a line belongs to after its vertices were
 * edited. Corners with the same coordinates in both lines serve as anchors, and from them a new
 * segment gets the number of the former one it came from, or none. Renumbering then goes through
 * the former placements: those that are not per segment pass unchanged, while those of a repeating
 * label are treated as one group, moved to their new numbers and filled up with placements by the
 * code. FollowSegments skips all this when the vertices are the same.
 */
#include "core/presentation/labelsegments.h"

#include "core/database/geometry.h"
#include "core/presentation/labels.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <tuple>

namespace qv {

namespace {

// Segment i runs from corner i to corner i + 1.
QvPoints3 CornersOf(const CGDatabase& database, const MapObject& object)
{
    QvPoints3 corners = GetObjectPolyline(database, object);
    // Without these points the stretch between two corners is one segment, however many points its
    // arc has.
    std::erase_if(corners, [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::OnArc); });
    return corners;
}

struct Anchor
{
    std::size_t before, after; // the same corner in both lines
};

// Corners that stayed, in the order of both lines.
std::vector<Anchor> FindAnchors(const QvPoints3& before, const QvPoints3& after)
{
    // Coordinates are compared exactly, so a moved corner is no anchor. Several corners may share
    // a place, as the first and last of a closed line do, hence the multimap.
    std::multimap<std::pair<double, double>, std::size_t> places;
    for (std::size_t i = 0; i < before.size(); ++i)
        places.emplace(std::pair(before[i].x, before[i].y), i);
    std::vector<Anchor> anchors;
    for (std::size_t i = 0; i < after.size(); ++i) {
        const auto [first, last] = places.equal_range({after[i].x, after[i].y});
        // Equal keys keep the order of insertion, so this is the earliest former corner beyond the
        // last anchor. Both indexes therefore grow from anchor to anchor, and the differences in
        // FindSources stay above zero.
        const auto next = std::find_if(
            first, last, [&](const auto& place) { return anchors.empty() || place.second > anchors.back().before; });
        if (next != last)
            anchors.push_back({next->second, i});
    }
    return anchors;
}

// Which segment each of the new ones was, or was a part of.
using Sources = std::vector<std::optional<std::size_t>>;

// Needs at least one point in `after`, or the size below wraps around. Without anchors the
// segments all count as new.
Sources FindSources(const QvPoints3& before, const QvPoints3& after)
{
    const std::vector<Anchor> anchors = FindAnchors(before, after);
    Sources sources(after.size() - 1);
    if (anchors.empty())
        return sources;
    // Beyond the outermost corners that stayed, segments count from there; further ones are new.
    const Anchor &first = anchors.front(), &last = anchors.back();
    // With the first anchor at former corner 2 and new corner 3, new segments 2 and 1 come from 1
    // and 0, and segment 0 stays without a source.
    for (std::size_t i = 1; i <= std::min(first.before, first.after); ++i)
        sources[first.after - i] = first.before - i;
    for (std::size_t i = 0; last.before + i + 1 < before.size() && last.after + i + 1 < after.size(); ++i)
        sources[last.after + i] = last.before + i;
    for (std::size_t i = 1; i < anchors.size(); ++i) {
        const Anchor &from = anchors[i - 1], &to = anchors[i];
        // Between two anchors the former segments are spread evenly over the new ones: 1 divided
        // into 3 gives its number to all three, while 3 merged into 2 pass on the first and the
        // second, and the third is lost.
        const std::size_t former = to.before - from.before, count = to.after - from.after;
        for (std::size_t segment = 0; segment < count; ++segment)
            sources[from.after + segment] = from.before + segment * former / count;
    }
    return sources;
}

// The edit may have turned the line around, so both directions are tried. The turned one wins only
// when it explains more segments.
Sources FindSourcesEitherWay(QvPoints3 before, const QvPoints3& after)
{
    const auto known = [](const Sources& sources) {
        return std::ranges::count_if(sources, [](const auto& source) { return source.has_value(); });
    };
    Sources sources = FindSources(before, after);
    const std::size_t last = before.size() - 2;
    std::ranges::reverse(before);
    Sources turned = FindSources(before, after);
    if (known(turned) <= known(sources))
        return sources;
    // Back to the numbers of the unturned line: with 4 corners `last` is 2, so turned segment 0
    // was segment 2.
    for (std::optional<std::size_t>& source : turned)
        if (source)
            source = last - *source;
    return turned;
}

class Renumbering
{
public:
    Renumbering(const CGDatabase& database, const MapObject& before, const MapObject& after)
        : database_(database), object_(after), placements_(before.Parts().descriptionPlacements),
          corners_(CornersOf(database, after))
    {
        const QvPoints3 former = CornersOf(database, before);
        if (former.size() >= 2 && corners_.size() >= 2)
            sources_ = FindSourcesEitherWay(former, corners_);
    }

    std::vector<DESCPLACESTC> Run()
    {
        if (sources_.empty())
            return placements_;
        std::vector<DESCPLACESTC> result;
        // AddLabels handles a label whole at its first placement, so the later ones must be
        // skipped or they would be added twice.
        std::vector<Label> done;
        for (const DESCPLACESTC& placement : placements_) {
            const Label label(placement.scaleName, placement.secondName, placement.key);
            if (!IsPerSegment(placement))
                result.push_back(placement);
            else if (std::ranges::find(done, label) == done.end())
                AddLabels(done.emplace_back(label), result);
        }
        return result;
    }

private:
    using Label = std::tuple<PooledText, PooledText, PooledText>;

    static bool IsOf(const Label& label, const DESCPLACESTC& placement)
    {
        return label == Label(placement.scaleName, placement.secondName, placement.key);
    }

    // Of other map scales only the placements tell.
    bool IsPerSegment(const DESCPLACESTC& placement) const
    {
        const CODEDESCSTC* definition = FindLabelDefinition(database_, object_, placement.key);
        // One placement with a number above 0 makes the whole label per segment; number 0 alone
        // decides nothing.
        return (definition && definition->placement == LabelPlacement::EverySegment) ||
               std::ranges::any_of(placements_, [&](const DESCPLACESTC& other) {
                   return other.number > 0 && IsOf({placement.scaleName, placement.secondName, placement.key}, other);
               });
    }

    // Where the end of a segment begins another contour, the segment would only join the two.
    bool IsDrawn(std::size_t segment) const
    {
        return !corners_[segment].flags.Has(VertexFlag::Gap) && !corners_[segment + 1].flags.HasAny(ContourStart);
    }

    double DistanceTo(std::size_t segment, const CQvPoint2& place) const
    {
        return GMVectLen(place,
                         GMPointProjectionOnSegment(corners_[segment], corners_[segment + 1], place, false).point);
    }

    void AddLabels(const Label& label, std::vector<DESCPLACESTC>& result) const
    {
        std::set<std::size_t> labelled;
        const auto add = [&](DESCPLACESTC placement, std::size_t segment) {
            placement.number = static_cast<std::int16_t>(segment);
            result.push_back(placement);
            labelled.insert(segment);
        };
        const DESCPLACESTC* any = nullptr;
        for (const DESCPLACESTC& placement : placements_) {
            if (!IsOf(label, placement))
                continue;
            any = &placement;
            std::vector<std::size_t> pieces;
            for (std::size_t segment = 0; segment < sources_.size(); ++segment)
                if (sources_[segment] == static_cast<std::size_t>(placement.number))
                    pieces.push_back(segment);
            // A hidden label stays hidden on all pieces of its segment. A shown one goes to a
            // single piece, the nearest to its position, or the first when it has none. With no
            // piece left the placement is dropped.
            if (!placement.flags.Has(DESCPLACESTC::Flag::Shown))
                for (const std::size_t piece : pieces)
                    add(placement, piece);
            else if (!pieces.empty())
                add(placement, placement.position.IsNull()
                                   ? pieces.front()
                                   : *std::ranges::min_element(pieces, {}, [&](std::size_t piece) {
                                         return DistanceTo(piece, placement.position);
                                     }));
        }
        // What is still free, new segments and the other pieces of divided ones, gets a label by
        // the code. `any` is set here, since Run passes only labels taken from the same
        // placements.
        for (std::size_t segment = 0; segment < sources_.size(); ++segment)
            if (!labelled.contains(segment) && IsDrawn(segment))
                add(ByCode(*any), segment);
    }

    // Leaves everything to the code.
    static DESCPLACESTC ByCode(DESCPLACESTC placement)
    {
        placement.position.SetNull();
        placement.leader.SetNull();
        placement.angle = placement.heightFactor = NotSet;
        placement.alignment = 0;
        placement.flags.Set(DESCPLACESTC::Flag::Shown, true);
        return placement;
    }

    const CGDatabase& database_;
    const MapObject& object_;
    const PartList<DESCPLACESTC> placements_;
    const QvPoints3 corners_;
    Sources sources_;
};

} // namespace

std::vector<DESCPLACESTC> FollowSegments(const CGDatabase& database, const MapObject& before, const MapObject& after)
{
    if (before.Parts().descriptionPlacements.empty() || before.Parts().visible == after.Parts().visible)
        return before.Parts().descriptionPlacements;
    return Renumbering(database, before, after).Run();
}

} // namespace qv
