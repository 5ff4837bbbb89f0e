/*
 * Lays a regular grid over the bounding rectangle of an area and keeps the places where the whole
 * rectangle of the symbol fits. The outline is put into a tree of edge boxes once, and each place
 * then asks only the edges near it. Places come out column by column, x in the outer loop and y in
 * the inner one.
 */
#include "core/presentation/fillgrid.h"

#include "qvcommon/geometry/boxtree.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace qv {

namespace {

// A finer grid over a larger area is a fault of the code set, and would take the memory of everything else.
constexpr double mostPlaces = 1e6;

// Tells whether a rectangle lies in the area, without computing what both have in common.
class RoomFinder
{
public:
    explicit RoomFinder(std::span<const CQvPoint3> area) : locator_(area), tree_(BoxesOf(area, edges_)) {}

    bool HasRoom(const CQvRect& box) const
    {
        // Touching the outline does no harm.
        const CQvRect inner = box.Enlarged(-SamePlace);
        // A symbol with hardly any extent leaves nothing after shrinking. Its corner stands for it
        // and must lie strictly inside, not on the outline.
        if (inner.IsEmpty())
            return locator_.Locate({box.minX, box.minY}) == GMPosition::Inside;
        bool isFree = true;
        tree_.VisitTouching(
            inner, [&](std::size_t i) { isFree = isFree && !GMVectCrossRect(edges_[i].from, edges_[i].to, inner); });
        // When no edge crosses the rectangle, it lies wholly inside or wholly outside, so one
        // corner decides.
        return isFree && locator_.Locate({inner.minX, inner.minY}) != GMPosition::Outside;
    }

private:
    struct Edge
    {
        CQvPoint2 from, to;
    };

    // Fills `edges` as a side effect, in the same order as the boxes, because the tree reports
    // places in that order. `edges_` must therefore be declared before `tree_`, whose construction
    // writes into it.
    static std::vector<CQvRect> BoxesOf(std::span<const CQvPoint3> area, std::vector<Edge>& edges)
    {
        std::vector<CQvRect> boxes;
        VisitEdges(area, [&](const CQvPoint2& from, const CQvPoint2& to) {
            edges.push_back({from, to});
            CQvRect box;
            box.Include(from);
            box.Include(to);
            boxes.push_back(box);
            return true;
        });
        return boxes;
    }

    AreaLocator locator_;
    std::vector<Edge> edges_;
    BoxTree tree_;
};

} // namespace

QvPoints2 SymbolsInGrid(std::span<const CQvPoint3> area, const CQvPoint2& anchor, const FillGrid& grid,
                        const def_symbol& symbol)
{
    QvPoints2 places;
    const CQvRect extent = GMPolyBoundaryRect(area);
    // The steps are tested first, since the estimate of the number of places divides by them.
    if (grid.stepX <= 0 || grid.stepY <= 0 || anchor.IsNull() ||
        (extent.maxX - extent.minX) / grid.stepX * ((extent.maxY - extent.minY) / grid.stepY) > mostPlaces)
        return places;
    const RoomFinder room(area);
    // Goes back from the anchor by whole steps until the start is not above the minimum, then adds
    // the offset. With the anchor at 10, the minimum at 3 and a step of 4 that is two steps, to 2;
    // an anchor at 0 and a minimum at 10 give 8.
    const double startX = anchor.x - std::ceil((anchor.x - extent.minX) / grid.stepX) * grid.stepX + grid.offsetX;
    const double startY = anchor.y - std::ceil((anchor.y - extent.minY) / grid.stepY) * grid.stepY + grid.offsetY;
    for (int i = 0; startX + i * grid.stepX < extent.maxX; ++i)
        for (int k = 0; startY + k * grid.stepY < extent.maxY; ++k) {
            const CQvPoint2 place{startX + i * grid.stepX, startY + k * grid.stepY};
            if (room.HasRoom({place.x + symbol.lowest.x, place.y + symbol.lowest.y, place.x + symbol.highest.x,
                              place.y + symbol.highest.y}))
                places.push_back(place);
        }
    return places;
}

} // namespace qv
