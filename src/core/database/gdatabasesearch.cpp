// Finding objects by code, number and place: all that the job holds, or only what is there.
#include "core/database/gdatabasecontent.h"

#include <algorithm>

// --- With what the surveyor has removed

std::size_t CGDatabase::SearchWithRemoved::CountObjects(OBJSEL selector, bool withVertexPoints) const
{
    std::size_t count = 0;
    // The bool adds 1 or 0. With `withVertexPoints` false, an object that is a vertex point adds
    // 0.
    ForEachObject(selector, [&](const MapObject& object) { count += withVertexPoints || !object.IsVertexPoint(); });
    return count;
}

std::vector<OBJHANDLE> CGDatabase::SearchWithRemoved::GetObjectsOfCode(const CODESTC& code) const
{
    const qv::ObjectStore& store = database_.content_->store;
    // The store keeps present and removed objects of a code in two separate lists, so both have to
    // be asked.
    const std::span<const OBJHANDLE> present = store.ObjectsOfCode(code, true),
                                     removed = store.ObjectsOfCode(code, false);
    std::vector<OBJHANDLE> all(present.size() + removed.size());
    // The merge needs both lists in ascending order and then gives one ascending list: 2, 5 and 3
    // become 2, 3, 5. Its target must already have the full size, because nothing is appended.
    std::ranges::merge(present, removed, all.begin());
    return all;
}

std::size_t CGDatabase::SearchWithRemoved::CountObjectsOfCode(const CODESTC& code) const
{
    const qv::ObjectStore& store = database_.content_->store;
    // Equals the size of what GetObjectsOfCode returns, without building the merged list.
    return store.ObjectsOfCode(code, true).size() + store.ObjectsOfCode(code, false).size();
}

std::vector<OBJHANDLE> CGDatabase::SearchWithRemoved::FindByNumber(const CODESTC& code, std::string_view number,
                                                                   bool previousNumber) const
{
    return database_.content_->store.FindByNumber(code, number, previousNumber);
}

std::vector<OBJHANDLE> CGDatabase::SearchWithRemoved::FindInExtent(const CQvRect& window, OBJSEL selector) const
{
    std::vector<OBJHANDLE> found;
    // The result is grouped by kind, points before lines before areas; it is not sorted by handle
    // across kinds.
    for (const ObjectKind kind : {ObjectKind::Point, ObjectKind::Line, ObjectKind::Area}) {
        if (!Selects(selector, kind))
            continue;
        const std::vector<OBJHANDLE> ofKind = database_.content_->store.FindInWindow(kind, window);
        found.insert(found.end(), ofKind.begin(), ofKind.end());
    }
    return found;
}

std::vector<OBJHANDLE> CGDatabase::SearchWithRemoved::FindPointsNear(const CQvPoint2& position, double tolerance) const
{
    // The window is a square around the position, not a circle. With a tolerance of 1, a point at
    // an offset of 0.9 in both directions lies inside it although it is 1.27 away, so a caller
    // that needs the true distance must measure it.
    return database_.content_->store.FindInWindow(ObjectKind::Point, {position.x - tolerance, position.y - tolerance,
                                                                      position.x + tolerance, position.y + tolerance});
}

std::vector<OBJHANDLE> CGDatabase::SearchWithRemoved::FindObjectsOnPoint(OBJHANDLE point, OBJSEL selector,
                                                                         CodeRights rights, bool withOriginals) const
{
    // The point itself must be live, even though the objects found on it may have been removed.
    if (point.Kind() != ObjectKind::Point || !database_.content_->FindLive(point))
        return {};
    std::vector<OBJHANDLE> users = database_.content_->store.UsersOfPoint(point.Index());
    std::erase_if(users, [&](OBJHANDLE handle) {
        const MapObject& user = *database_.GetObjectByHandle(handle);
        // `withOriginals` bypasses both tests, that for live objects and that for rights; `rights`
        // then has no effect.
        const bool isWanted = withOriginals || (user.IsLive() && database_.HasRights(user, rights));
        // The store's list of users is narrowed to objects whose topology vertices name the point.
        // An object that uses it elsewhere does not stand on it.
        return !Selects(selector, handle.Kind()) || !isWanted ||
               std::ranges::none_of(user.TopologyVertices(),
                                    [&](const VERTSTC& vertex) { return vertex.point == point.Index(); });
    });
    return users;
}

std::vector<OBJHANDLE> CGDatabase::SearchWithRemoved::FindObjectsOnSegment(OBJHANDLE a, OBJHANDLE b, OBJSEL selector,
                                                                           CodeRights rights) const
{
    // A segment between a and b has a as one of its ends, so the objects on a are the only
    // candidates. This call also checks that a is live.
    std::vector<OBJHANDLE> users = FindObjectsOnPoint(a, selector, rights);
    std::erase_if(users, [&](OBJHANDLE handle) {
        const std::span<const VERTSTC> vertices = database_.GetObjectByHandle(handle)->TopologyVertices();
        // A file may bring rings that do not end where they begin; a line never closes by itself.
        const bool isArea = handle.Kind() == ObjectKind::Area;
        std::size_t start = 0; // of the contour
        for (std::size_t i = 0; i < vertices.size(); ++i) {
            const bool isLast = i + 1 == vertices.size() || vertices[i + 1].flags.HasAny(ContourStart);
            const std::uint32_t from = vertices[i].point;
            // The last vertex of an area's contour leads back to its start: the points 5, 6, 7
            // give 5-6, 6-7 and 7-5. For a line, `to` equals `from` there, and the next test drops
            // it, as it does where a contour already repeats its first point.
            const std::uint32_t to = !isLast ? vertices[i + 1].point : isArea ? vertices[start].point : from;
            // The direction in which the object runs along the segment does not matter.
            if (from != to && ((from == a.Index() && to == b.Index()) || (from == b.Index() && to == a.Index())))
                return false;
            if (isLast)
                start = i + 1;
        }
        return true;
    });
    return database_.content_->FindLive(b) ? users : std::vector<OBJHANDLE>();
}

// --- What is there

namespace {

// Filters in place, so the order of the search is kept. The handles must belong to objects of this
// database, because the result of the lookup is used without a test for null.
std::vector<OBJHANDLE> WithoutRemoved(const CGDatabase& database, std::vector<OBJHANDLE> found)
{
    std::erase_if(found, [&](OBJHANDLE handle) { return !database.GetObjectByHandle(handle)->active; });
    return found;
}

} // namespace

std::size_t CGDatabase::CountObjects(OBJSEL selector, bool withVertexPoints) const
{
    std::size_t count = 0;
    ForEachObject(selector, [&](const MapObject& object) { count += withVertexPoints || !object.IsVertexPoint(); });
    return count;
}

std::span<const OBJHANDLE> CGDatabase::GetObjectsOfCode(const CODESTC& code) const
{
    // This is a view of the store's own list, not a copy. Copy it before changes to objects that
    // could alter the list.
    return content_->store.ObjectsOfCode(code, true);
}

std::vector<OBJHANDLE> CGDatabase::FindByNumber(const CODESTC& code, std::string_view number, bool previousNumber) const
{
    return WithoutRemoved(*this, WithRemoved().FindByNumber(code, number, previousNumber));
}

std::vector<OBJHANDLE> CGDatabase::FindInExtent(const CQvRect& window, OBJSEL selector) const
{
    return WithoutRemoved(*this, WithRemoved().FindInExtent(window, selector));
}

std::vector<OBJHANDLE> CGDatabase::FindPointsNear(const CQvPoint2& position, double tolerance) const
{
    return WithoutRemoved(*this, WithRemoved().FindPointsNear(position, tolerance));
}

std::vector<OBJHANDLE> CGDatabase::FindObjectsOnPoint(OBJHANDLE point, OBJSEL selector, CodeRights rights) const
{
    return WithoutRemoved(*this, WithRemoved().FindObjectsOnPoint(point, selector, rights));
}

std::vector<OBJHANDLE> CGDatabase::FindObjectsOnSegment(OBJHANDLE a, OBJHANDLE b, OBJSEL selector,
                                                        CodeRights rights) const
{
    // The search covers removed objects as well, and they are taken out at the end; both variants
    // thus share one rule for what lies on a segment.
    return WithoutRemoved(*this, WithRemoved().FindObjectsOnSegment(a, b, selector, rights));
}
