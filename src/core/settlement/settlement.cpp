#include "core/settlement/settlement.h"

#include "core/database/spatialgrid.h"
#include "core/settlement/settledlines.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/gmround.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

namespace {

using qv::ParcelPart;

struct Piece
{
    ParcelPart part;
    PO_POLYGON polygon; // near zero, where clipping is exact
    bool isCovered = false;
};

bool IsLine(const qv::ParcelToSettle& parcel)
{
    return parcel.object.Kind() == ObjectKind::Line;
}

PO_POLYGON Shifted(std::span<const CQvPoint3> outline, const CQvPoint2& origin)
{
    PO_POLYGON polygon;
    for (const CQvPoint3& point : outline) {
        if (polygon.empty() || point.flags.HasAny(VertexFlag::OuterContour | VertexFlag::Hole))
            polygon.push_back({{}, point.flags.Has(VertexFlag::Hole)});
        polygon.back().vertices.push_back({point.x - origin.x, point.y - origin.y});
    }
    for (PO_VERTEX_LIST& contour : polygon)
        if (contour.vertices.size() > 1 && contour.vertices.front() == contour.vertices.back())
            contour.vertices.pop_back();
    return polygon;
}

PO_POLYGON Moved(PO_POLYGON polygon, const CQvPoint2& by)
{
    for (PO_VERTEX_LIST& contour : polygon)
        for (CQvPoint2& vertex : contour.vertices)
            vertex = {vertex.x + by.x, vertex.y + by.y};
    return polygon;
}

double LengthOf(const PO_POLYGON& lines)
{
    double length = 0;
    for (const PO_VERTEX_LIST& line : lines)
        for (std::size_t i = 1; i < line.vertices.size(); ++i)
            length += GMVectLen(line.vertices[i - 1], line.vertices[i]);
    return length;
}

double AreaOf(const PO_POLYGON& polygon)
{
    double area = 0;
    for (const PO_VERTEX_LIST& contour : polygon) {
        double doubled = 0;
        for (std::size_t i = 0; i < contour.vertices.size(); ++i) {
            const CQvPoint2 &a = contour.vertices[i], &b = contour.vertices[(i + 1) % contour.vertices.size()];
            doubled += a.x * b.y - b.x * a.y;
        }
        area += std::abs(doubled) / 2 * (contour.isHole ? -1 : 1);
    }
    return area;
}

// Keeps what lies on one side of a straight border. Where a contour leaves and comes back it runs along the border.
QvPoints2 CutBehind(const QvPoints2& contour, const std::function<double(const CQvPoint2&)>& depth)
{
    QvPoints2 kept;
    for (std::size_t i = 0; i < contour.size(); ++i) {
        const CQvPoint2 &here = contour[i], &next = contour[(i + 1) % contour.size()];
        const double a = depth(here), b = depth(next);
        if (a >= 0)
            kept.push_back(here);
        if ((a < 0) != (b < 0)) {
            const double part = a / (a - b);
            kept.push_back({here.x + (next.x - here.x) * part, here.y + (next.y - here.y) * part});
        }
    }
    return kept;
}

// The contour of a forest reaches over hundreds of parcels: only what lies around this one is clipped with it.
PO_POLYGON CutToBox(const PO_POLYGON& polygon, const CQvRect& box)
{
    PO_POLYGON cut;
    for (const PO_VERTEX_LIST& contour : polygon) {
        QvPoints2 kept = CutBehind(contour.vertices, [&](const CQvPoint2& point) { return point.x - box.minX; });
        kept = CutBehind(kept, [&](const CQvPoint2& point) { return box.maxX - point.x; });
        kept = CutBehind(kept, [&](const CQvPoint2& point) { return point.y - box.minY; });
        kept = CutBehind(kept, [&](const CQvPoint2& point) { return box.maxY - point.y; });
        if (kept.size() > 2)
            cut.push_back({std::move(kept), contour.isHole});
    }
    return cut;
}

CQvRect ExtentOf(std::span<const CQvPoint3> outline)
{
    CQvRect extent;
    for (const CQvPoint3& point : outline)
        extent.Include(point);
    return extent;
}

// The classified areas by their place.
class ClassifiedMap
{
public:
    explicit ClassifiedMap(std::span<const qv::ClassifiedArea> areas) : areas_(areas), grid_(3, false)
    {
        grid_.Reserve(areas.size());
        for (std::size_t i = 0; i < areas.size(); ++i) {
            extents_.push_back(ExtentOf(areas[i].outline));
            grid_.Insert(static_cast<std::uint32_t>(i), extents_.back());
        }
    }

    // In the order of the layers, and within a layer in the order given.
    std::vector<std::size_t> Near(const CQvRect& box) const
    {
        std::vector<std::size_t> found;
        const auto take = [&](std::size_t i) {
            if (extents_[i].Overlaps(box))
                found.push_back(i);
        };
        if (!grid_.ForEachNear(box, [&](std::uint32_t i) { take(i); }))
            for (std::size_t i = 0; i < areas_.size(); ++i)
                take(i);
        std::ranges::sort(found, {}, [this](std::size_t i) { return std::pair(areas_[i].layer, i); });
        found.erase(std::ranges::unique(found).begin(), found.end());
        return found;
    }
    const qv::ClassifiedArea& operator[](std::size_t i) const { return areas_[i]; }

private:
    std::span<const qv::ClassifiedArea> areas_;
    std::vector<CQvRect> extents_;
    qv::SpatialGrid grid_;
};

// One layer over the pieces: what it covers gets its keys, the rest stays as it was.
std::vector<Piece> CutByLayer(std::vector<Piece> pieces, std::span<const std::size_t> layer, const ClassifiedMap& map,
                              const CQvPoint2& origin, const CQvRect& box)
{
    std::vector<Piece> covered;
    for (const std::size_t i : layer) {
        const qv::ClassifiedArea& area = map[i];
        const PO_POLYGON clip = CutToBox(Shifted(area.outline, origin), box);
        for (const Piece& piece : pieces) {
            Piece common;
            common.polygon = POPolygonClip(QvPoOp::Intersection, piece.polygon, clip);
            if (common.polygon.empty())
                continue;
            common.isCovered = true;
            common.part.key = piece.part.key + area.key;
            if (!piece.isCovered && piece.part.key.empty()) {
                common.part.object = area.object;
                common.part.number = area.number;
            }
            covered.push_back(std::move(common));
        }
    }
    if (covered.empty())
        return pieces;
    const std::size_t found = covered.size();
    for (Piece& piece : pieces) {
        for (std::size_t i = 0; i < found && !piece.polygon.empty(); ++i)
            piece.polygon = POPolygonClip(QvPoOp::Difference, piece.polygon, covered[i].polygon);
        if (!piece.polygon.empty())
            covered.push_back(std::move(piece));
    }
    return covered;
}

std::vector<Piece> SplitObject(const qv::ParcelToSettle& parcel, const ClassifiedMap& map, const CQvPoint2& origin)
{
    constexpr double margin = 1; // metres, so that the border of the box meets no parcel
    const CQvRect extent = ExtentOf(parcel.outline);
    const CQvRect box{extent.minX - origin.x - margin, extent.minY - origin.y - margin, extent.maxX - origin.x + margin,
                      extent.maxY - origin.y + margin};
    std::vector<Piece> pieces(1);
    pieces.front().polygon = Shifted(parcel.outline, origin);
    const std::vector<std::size_t> near = map.Near(extent);
    for (auto first = near.begin(); first != near.end();) {
        const auto last =
            std::find_if(first, near.end(), [&](std::size_t i) { return map[i].layer != map[*first].layer; });
        pieces = CutByLayer(std::move(pieces), {first, last}, map, origin, box);
        first = last;
    }
    return pieces;
}

// What no area covers is no part of a settled line, and every layer cuts the whole line.
std::vector<Piece> SplitLineObject(const qv::ParcelToSettle& line, const ClassifiedMap& map, const CQvPoint2& origin)
{
    std::vector<Piece> pieces;
    for (const std::size_t i : map.Near(ExtentOf(line.outline)))
        for (QvPoints2& part : ClipPolylineByPolygon(map[i].outline, line.outline)) {
            Piece piece;
            piece.part.object = map[i].object;
            piece.part.key = map[i].key;
            piece.part.number = map[i].number;
            piece.polygon = Moved({{std::move(part)}}, {-origin.x, -origin.y});
            pieces.push_back(std::move(piece));
        }
    return pieces;
}

void ComputeAreas(std::vector<Piece>& pieces, const qv::ParcelToSettle& parcel, const qv::SettlementRules& rules)
{
    // Every part bears its share of the correction.
    const double share = rules.isCorrected && parcel.planeArea > 0 ? parcel.correctedArea / parcel.planeArea : 1;
    for (Piece& piece : pieces) {
        const double size = IsLine(parcel) ? LengthOf(piece.polygon) : AreaOf(piece.polygon);
        piece.part.computedArea = size * rules.unit * share;
        piece.part.area = GMRound(piece.part.computedArea, -rules.decimals);
    }
}

// What is too small to be shown goes to a larger part, if possible one with the same key. Where all parts are small
// they grow together until one of them can be seen.
void FoldSmallParts(std::vector<Piece>& pieces, double smallest, int decimals)
{
    const auto isSmall = [&](const Piece& piece) { return piece.part.area < smallest / 2; };
    const auto largestOther = [&](const Piece& small, bool sameKey) {
        Piece* largest = nullptr;
        for (Piece& other : pieces)
            if (&other != &small && !other.part.key.empty() &&
                (!sameKey || (other.part.key == small.part.key && !isSmall(other))) &&
                (!largest || other.part.area >= largest->part.area))
                largest = &other;
        return largest;
    };
    for (std::size_t i = pieces.size(); i-- > 0;) {
        Piece& small = pieces[i];
        if (small.part.key.empty() || !isSmall(small))
            continue;
        Piece* receiver = largestOther(small, true);
        if (!receiver)
            receiver = largestOther(small, false);
        if (!receiver)
            continue;
        receiver->part.computedArea += std::exchange(small.part.computedArea, 0);
        receiver->part.area = GMRound(receiver->part.computedArea, -decimals);
    }
    std::erase_if(pieces, [&](const Piece& piece) { return piece.part.key.empty() || isSmall(piece); });
}

void Distribute(qv::SettledParcel& settled, const qv::SettlementRules& rules)
{
    std::vector<double> computed;
    for (const ParcelPart& part : settled.pieces)
        computed.push_back(part.computedArea);
    const GMRoundedAreas rounded = GMRoundAreasInArea(settled.area, computed, rules.rounding, -rules.decimals);
    settled.isDistributed = rounded.result == GMRoundResult::Done;
    for (std::size_t i = 0; settled.isDistributed && i < computed.size(); ++i)
        settled.pieces[i].area = rounded.parts[i];
}

void SumByKey(qv::SettledParcel& settled, const CQvPoint2& origin, const std::vector<Piece>& pieces, bool areLines)
{
    std::vector<std::size_t> order(settled.pieces.size());
    for (std::size_t i = 0; i < order.size(); ++i)
        order[i] = i;
    std::ranges::stable_sort(order, [&](std::size_t a, std::size_t b) {
        const std::string &x = settled.pieces[a].key, &y = settled.pieces[b].key;
        const auto alphabetical = qv::ComparePolish(x, y);
        return alphabetical != 0 ? alphabetical < 0 : x < y;
    });
    PO_POLYGON joined;
    for (const std::size_t i : order) {
        const ParcelPart& part = settled.pieces[i];
        if (settled.summed.empty() || settled.summed.back().key != part.key) {
            joined = pieces[i].polygon;
            settled.summed.push_back(part);
            continue;
        }
        ParcelPart& sum = settled.summed.back();
        if (areLines)
            joined.insert(joined.end(), pieces[i].polygon.begin(), pieces[i].polygon.end());
        else
            joined = POPolygonClip(QvPoOp::Union, joined, pieces[i].polygon);
        sum.polygon = Moved(joined, origin);
        sum.area += part.area;
        sum.computedArea += part.computedArea;
    }
}

qv::SettledParcel Settle(qv::ParcelToSettle parcel, const ClassifiedMap& map, const qv::SettlementRules& rules)
{
    qv::SettledParcel settled;
    settled.area = GMRound(rules.isCorrected ? parcel.correctedArea : parcel.planeArea, -rules.decimals);
    const bool isLine = IsLine(parcel);
    if (parcel.outline.size() > (isLine ? 1 : 2)) {
        const CQvPoint2 origin = parcel.outline.front();
        const double smallest = std::pow(10, -rules.decimals);
        std::vector<Piece> pieces = isLine ? SplitLineObject(parcel, map, origin) : SplitObject(parcel, map, origin);
        ComputeAreas(pieces, parcel, rules);
        FoldSmallParts(pieces, smallest, rules.decimals);
        for (const Piece& piece : pieces) {
            settled.pieces.push_back(piece.part);
            settled.pieces.back().polygon = Moved(piece.polygon, origin);
        }
        Distribute(settled, rules);
        SumByKey(settled, origin, pieces, isLine);
        const auto isNothing = [&](const ParcelPart& part) { return part.area < smallest / 2; };
        std::erase_if(settled.pieces, isNothing);
        std::erase_if(settled.summed, isNothing);
    }
    settled.parcel = std::move(parcel);
    return settled;
}

} // namespace

std::optional<std::vector<qv::SettledParcel>> qv::SettleAreas(std::vector<ParcelToSettle> parcels,
                                                              std::span<const ClassifiedArea> classified,
                                                              const SettlementRules& rules,
                                                              const ProgressFunction& progress)
{
    const ClassifiedMap map(classified);
    std::vector<SettledParcel> settled(parcels.size());
    constexpr std::size_t blockSize = 16;
    const bool isDone = ForBlocks(
        parcels.size(), blockSize,
        [&](std::size_t first, std::size_t last) {
            for (std::size_t i = first; i < last; ++i)
                settled[i] = Settle(std::move(parcels[i]), map, rules);
        },
        progress);
    if (!isDone)
        return std::nullopt;
    return settled;
}
