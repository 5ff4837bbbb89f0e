/*
 * Finds what a command may offer and filters the results of a query by it. FindSelectionOffer
 * turns the limits into codes, tables and categories; RunOfferedQuery takes that offer back, but
 * uses only its codes and its flag for removed objects. The last step is LiesInRegion, where the
 * number of points in the region decides which geometric test applies.
 */
#include "core/selection/selectionoffer.h"

#include "core/database/geometry.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/measures.h"

#include <algorithm>

namespace {

// Areas that share less than this count as apart, so that neighbours along a common edge are not
// taken for overlapping.
constexpr double leastCommonArea = 0.01;
constexpr double pointTolerance = 0.001;

bool Holds(const auto& list, const auto& value)
{
    return std::ranges::find(list, value) != list.end();
}

// Codes of vertices never pass, whatever the limits say.
bool IsOffered(const CODESTC& code, const SelectionLimits& limits)
{
    const CodeRights rights = code.settings.rights;
    return code.type != CodeType::Vertex && Selects(limits.kind, CodeTypeToKind(code.type)) &&
           (rights.Has(limits.rights) || rights.Has(CodeRight::Insert)) &&
           (limits.codes.empty() || Holds(limits.codes, code.number)) &&
           (limits.tables.empty() || Holds(limits.tables, code.table)) &&
           (limits.codeTypes.IsEmpty() || limits.codeTypes.Has(code.type));
}

// A region of one point asks for exactly the same coordinates; for an area, a point on the
// boundary counts as inside.
bool LiesInRegion(const CQvPoint2& point, const QvPoints3& region)
{
    if (region.size() == 1)
        return point.x == region.front().x && point.y == region.front().y;
    return GMInPoly(region, point, pointTolerance) != GMPosition::Outside;
}

bool CrossesSegment(const QvPoints3& outline, const CQvPoint2& from, const CQvPoint2& to)
{
    // A vertex that starts a contour is not joined to the one before it. Without this check the
    // jump between two contours would count as an edge.
    for (std::size_t i = 1; i < outline.size(); ++i)
        if (!qv::StartsContour(outline[i]) &&
            GMInters(outline[i - 1], outline[i], from, to, GMLineMode::Segments).meeting != GMMeeting::None)
            return true;
    return false;
}

} // namespace

SelectionOffer FindSelectionOffer(const CGCodeRegister& codes, const SelectionLimits& limits)
{
    SelectionOffer offer{.withRemoved = limits.withRemoved};
    for (const auto& code : codes.GetCodes())
        if (IsOffered(*code, limits)) {
            offer.codes.push_back(code->number);
            // A code may have no table, and several codes may share one, which is then listed
            // once.
            if (code->table && !Holds(offer.tables, code->table))
                offer.tables.push_back(code->table);
        }
    if (offer.tables.size() < 2)
        return offer;
    // One offered table is enough for a category to be listed.
    for (const auto& category : codes.GetCategories())
        if (std::ranges::any_of(offer.tables, [&](const TABLESTC* table) { return Holds(category->tables, table); }))
            offer.categories.push_back(category.get());
    if (offer.categories.size() == 1)
        offer.categories.clear();
    // The last table of the register stands for all groups. It is added only after the categories
    // were sought, so that it cannot bring in any of them.
    offer.tables.insert(offer.tables.begin(), codes.GetTables().back().get());
    return offer;
}

std::vector<OBJHANDLE> RunOfferedQuery(const CGDatabase& database, const QUERYSTC& query, const SelectionOffer& offer,
                                       const SelectionCriteria& criteria)
{
    // QueryScope keeps only a view of the date, so this string has to live until the query has
    // run.
    const std::string since = criteria.modifiedSince.value_or(std::string());
    std::vector<OBJHANDLE> found = RunSelectQuery(database, query,
                                                  {.visibleCodesOnly = criteria.visibleCodesOnly,
                                                   .modifiedSince = since,
                                                   .flags = criteria.changedOnly ? AnyChange : ObjectFlags(),
                                                   .withRemoved = offer.withRemoved});
    // The binary search below needs sorted numbers, and the offer itself keeps its order.
    std::vector<int> codes = offer.codes;
    std::ranges::sort(codes);
    std::erase_if(found, [&](OBJHANDLE handle) {
        const MapObject& object = *database.GetObjectByHandle(handle);
        // The code is compared first, so that an outline is built only for objects that are
        // offered.
        return !std::ranges::binary_search(codes, object.code->number) ||
               (criteria.region && !LiesInRegion(database, object, *criteria.region));
    });
    return found;
}

bool LiesInRegion(const CGDatabase& database, const MapObject& object, const QvPoints3& region)
{
    if (region.empty() || object.Kind() == ObjectKind::Info)
        return false;
    if (object.Kind() == ObjectKind::Point)
        return LiesInRegion(object.position, region);
    const QvPoints3 outline = VerticesToPolyline(database, object.DrawnVertices(), object.Kind(), qv::UsualArcStep);
    // An outline of a single vertex is tested like a point.
    if (outline.size() < 2)
        return !outline.empty() && LiesInRegion(outline.front(), region);
    const bool isArea = object.Kind() == ObjectKind::Area;
    // The roles change here: the area has to contain the point of the region. Lines never match a
    // region of one point.
    if (region.size() == 1)
        return isArea && GMInPoly(outline, region.front()) != GMPosition::Outside;
    if (region.size() == 2)
        return CrossesSegment(outline, region[0], region[1]);
    return isArea ? GMPolyIntArea(outline, region) >= leastCommonArea : GMLineInPoly(outline, region);
}
