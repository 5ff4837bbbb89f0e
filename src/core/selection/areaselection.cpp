/*
 * Collects the objects a window hits, in passes from the easiest hit to the loosest. Near fetches
 * the candidates by kind, and Take runs a test over those not yet marked, marks the hits and
 * appends them, so the result keeps the order of the passes. Handles given at the start are marked
 * first and stay at the front. Between passes a single selection stops as soon as exactly one
 * object is held. The two query functions at the end decide by code, state and rights, without
 * looking at geometry.
 */
#include "core/selection/areaselection.h"

#include "core/database/geometry.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

class Selector
{
public:
    // Selection and database are held by reference, and window_ refers into the selection, so both
    // must outlive the selector.
    Selector(const CGDatabase& database, const AreaSelection& selection, std::vector<OBJHANDLE> selected)
        : database_(database), selection_(selection), window_(selection.window), selected_(std::move(selected))
    {
        for (const OBJHANDLE handle : selected_)
            Mark(handle);
    }

    std::vector<OBJHANDLE> Run()
    {
        const std::vector<OBJHANDLE> points = Near(OBJSEL::Points), lines = Near(OBJSEL::Lines),
                                     areas = Near(OBJSEL::Areas);
        Take(points, [&](const MapObject& point) { return window_.Contains(point.position); });
        if (IsEnough())
            return std::move(selected_);
        for (const std::vector<OBJHANDLE>& list : {lines, areas})
            Take(list, [&](const MapObject& object) { return HoldsLabelPoint(object); });
        if (IsEnough())
            return std::move(selected_);
        Take(lines, [&](const MapObject& line) { return CrossesOutline(Outline(line), VertexFlag::Gap); });
        if (IsEnough())
            return std::move(selected_);
        // A click that crosses the outlines of several areas ends here as well, though IsEnough
        // asks for exactly one. Areas that merely lie around the window are tried when no outline
        // was hit.
        const std::size_t before = selected_.size();
        Take(areas, [&](const MapObject& area) { return CrossesOutline(Outline(area), VertexFlag::Gap); });
        if (IsEnough() || (selection_.single && selected_.size() > before))
            return std::move(selected_);
        Take(areas, [&](const MapObject& area) { return Overlaps(Outline(area)); });
        // A member is not moved out by a plain return. The move leaves selected_ emptied, so Run
        // serves once for each selector.
        return std::move(selected_);
    }

private:
    std::vector<OBJHANDLE> Near(OBJSEL kind) const
    {
        // Removed objects are fetched too, and the filter below drops them unless the selection
        // asks for them.
        std::vector<OBJHANDLE> near = database_.WithRemoved().FindInExtent(window_, kind);
        std::erase_if(near, [&](OBJHANDLE handle) {
            return !AreaQueryMatchesObject(database_, selection_, *database_.GetObjectByHandle(handle));
        });
        return near;
    }

    template <typename Hits>
    void Take(const std::vector<OBJHANDLE>& objects, Hits hits)
    {
        for (const OBJHANDLE handle : objects)
            if (!IsTaken(handle) && hits(*database_.GetObjectByHandle(handle))) {
                Mark(handle);
                selected_.push_back(handle);
            }
    }

    bool IsTaken(OBJHANDLE handle) const
    {
        const std::vector<bool>& ofKind = taken_[static_cast<std::size_t>(handle.Kind())];
        // An index beyond the vector was never marked, so it counts as not taken.
        return handle.Index() < ofKind.size() && ofKind[handle.Index()];
    }
    void Mark(OBJHANDLE handle)
    {
        std::vector<bool>& ofKind = taken_[static_cast<std::size_t>(handle.Kind())];
        // Grows at once to the size of the table: index 7 in a table of 1000 makes room for 1000,
        // and later marks of that kind need no resize. Index + 1 wins if the table is reported
        // smaller.
        if (handle.Index() >= ofKind.size())
            ofKind.resize(std::max<std::size_t>(handle.Index() + 1, database_.TableSize(handle.Kind())));
        ofKind[handle.Index()] = true;
    }

    // The earlier selection counts as well. Two hits in one pass are not enough, and the following
    // passes go on adding.
    bool IsEnough() const { return selection_.single && selected_.size() == 1; }

    bool HoldsLabelPoint(const MapObject& object) const
    {
        const CQvRect extent = database_.GetExtent(object);
        // Two opposite corners suffice, since the window is a rectangle along the axes. The label
        // point is worked out when this fails.
        const bool holdsAll =
            window_.Contains({extent.minX, extent.minY}) && window_.Contains({extent.maxX, extent.maxY});
        return holdsAll || window_.Contains(GetLabelPoint(database_, object).position);
    }

    QvPoints3 Outline(const MapObject& object) const
    {
        return VerticesToPolyline(database_, object.DrawnVertices(), object.Kind(), 5 * qv::Degree);
    }

    bool CrossesOutline(const QvPoints3& points, VertexFlags hidden) const
    {
        // An outline of one point has no side to cross, so the point itself is tested. An empty
        // one falls through to false.
        if (points.size() == 1)
            return window_.Contains(points.front());
        // A side runs from point i - 1 to point i, and the flags of its first point tell whether
        // it is hidden. Where point i starts a contour, the two belong to different rings and no
        // side joins them.
        for (std::size_t i = 1; i < points.size(); ++i)
            if (!points[i - 1].flags.HasAny(hidden) && !qv::StartsContour(points[i]) &&
                GMVectCrossRect(points[i - 1], points[i], window_))
                return true;
        return false;
    }

    // An area has sides that are not drawn, too. Once no side crosses the window, one of its corners tells for all.
    bool Overlaps(const QvPoints3& area) const
    {
        // Empty flags hide nothing, so sides marked as gaps count here. A corner on the boundary
        // counts as inside.
        return CrossesOutline(area, {}) || GMInPoly(area, {window_.minX, window_.minY}) != GMPosition::Outside;
    }

    const CGDatabase& database_;
    const AreaSelection& selection_;
    const CQvRect& window_;
    std::vector<OBJHANDLE> selected_;
    // The numeric value of the kind is the index, so it must stay below 5.
    std::array<std::vector<bool>, 5> taken_; // by kind and index: a window may hold a county
};

} // namespace

bool AreaQueryMatchesCode(const AreaSelection& selection, const CODESTC& code)
{
    // An empty list restricts nothing: with codes 3 and 7 and no tables, code 7 passes in whatever
    // table it stands.
    const auto holds = [](const auto& list, const auto& value) {
        return list.empty() || std::ranges::find(list, value) != list.end();
    };
    return selection.codeTypes.HasAny(code.type) && holds(selection.codes, code.number) &&
           holds(selection.tables, code.table);
}

bool AreaQueryMatchesObject(const CGDatabase& database, const AreaSelection& selection, const MapObject& object)
{
    // The rights are worked out last, and not at all when none are asked for.
    return object.IsLive() && (object.active || selection.withRemoved) &&
           (!selection.visibleCodesOnly || object.code->settings.visible) &&
           AreaQueryMatchesCode(selection, *object.code) &&
           (selection.rights.IsEmpty() || database.GetObjectRights(object).Has(selection.rights));
}

std::vector<OBJHANDLE> SelectObjectsInArea(const CGDatabase& database, const AreaSelection& selection,
                                           std::vector<OBJHANDLE> selected)
{
    return Selector(database, selection, std::move(selected)).Run();
}
