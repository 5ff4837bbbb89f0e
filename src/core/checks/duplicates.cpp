#include "core/checks/duplicates.h"

#include "core/coretext.h"

#include <algorithm>

namespace {

constexpr int pointExists = 4;
constexpr std::string_view boundaryPoints = "Punkty graniczne";

// Whether another object is compared with this one.
using Counts = std::function<bool(OBJHANDLE other)>;

std::vector<const MapObject*> FindNamesakes(const CGDatabase& database, const MapObject& object, std::string_view field,
                                            const Counts& counts)
{
    std::vector<const MapObject*> found;
    const std::string_view number = object.ValueOf(field);
    if (number.empty())
        return found;
    for (const OBJHANDLE handle : database.FindByNumber(*object.code, number, field == "NRI")) {
        const MapObject* other = database.GetObjectByHandle(handle);
        // The index takes small and capital letters as one.
        if (counts(handle) && other->ValueOf(field) == number)
            found.push_back(other);
    }
    return found;
}

template <typename Wanted>
bool HasPointNear(const CGDatabase& database, const CQvPoint2& position, Wanted isWanted)
{
    if (position.IsNull())
        return false;
    return std::ranges::any_of(database.FindPointsNear(position, database.GetSettings().checkPrecision),
                               [&](OBJHANDLE handle) {
                                   const MapObject& point = *database.GetObjectByHandle(handle);
                                   return point.active && isWanted(point);
                               });
}

// Boundary points of all kinds share their places.
bool ShareTheirPlaces(const CODESTC& a, const CODESTC& b)
{
    const auto isBoundary = [](const CODESTC& code) { return code.table && code.table->name == boundaryPoints; };
    return &a == &b || (isBoundary(a) && isBoundary(b));
}

bool HasSameVertices(const MapObject& a, const MapObject& b)
{
    const auto isSame = [](const std::vector<VERTSTC>& first, const std::vector<VERTSTC>& second) {
        return std::ranges::equal(first, second, {}, &VERTSTC::point, &VERTSTC::point);
    };
    return isSame(a.Parts().visible, b.Parts().visible) && isSame(a.Parts().primary, b.Parts().primary);
}

bool HasTwinLine(const CGDatabase& database, const MapObject& line, const Counts& counts)
{
    if (line.Parts().visible.empty())
        return false;
    const OBJHANDLE start(ObjectKind::Point, line.TopologyVertices().front().point);
    return std::ranges::any_of(database.FindObjectsOnPoint(start, OBJSEL::Lines), [&](OBJHANDLE handle) {
        const MapObject& other = *database.GetObjectByHandle(handle);
        return counts(handle) && other.code == line.code && HasSameVertices(line, other);
    });
}

// Areas may lie upon each other, so only one that also has both numbers is the same.
bool HasTwinArea(std::span<const MapObject* const> namesakes, const MapObject& area)
{
    return std::ranges::any_of(namesakes, [&](const MapObject* other) {
        return other->ValueOf("_number") == area.ValueOf("_number") && other->ValueOf("NRI") == area.ValueOf("NRI") &&
               HasSameVertices(area, *other);
    });
}

CQvError Describe(qv::Flags<Duplicate> kinds)
{
    std::string message;
    for (const auto& [kind, text] : {std::pair(Duplicate::Number, 1181),
                                     {Duplicate::PreviousNumber, 1182},
                                     {Duplicate::Position, 1183},
                                     {Duplicate::Shape, 1184}})
        if (kinds.Has(kind))
            message += (message.empty() ? "" : "\n") + std::string(qv::CoreText(text));
    return message.empty() ? CQvError() : CQvError(message);
}

} // namespace

FoundDuplicates CheckObjectDuplicates(const CGDatabase& database, const MapObject& object, const Counts& isOther)
{
    const Counts counts = [&](OBJHANDLE other) { return other != object.handle && (!isOther || isOther(other)); };
    const ObjectKind kind = object.Kind();
    if (kind < ObjectKind::Point || object.IsVertexPoint() || (kind == ObjectKind::Point && object.position.IsNull()))
        return {};
    qv::Flags<Duplicate> found;
    const std::vector<const MapObject*> byNumber = FindNamesakes(database, object, "_number", counts);
    const std::vector<const MapObject*> byPrevious = FindNamesakes(database, object, "NRI", counts);
    found.Set(Duplicate::Number, !byNumber.empty());
    found.Set(Duplicate::PreviousNumber, !byPrevious.empty());
    if (kind == ObjectKind::Point)
        found.Set(Duplicate::Position, HasPointNear(database, object.position, [&](const MapObject& point) {
                      return counts(point.handle) && ShareTheirPlaces(*point.code, *object.code);
                  }));
    const bool hasNumber = !object.ValueOf("_number").empty() || !object.ValueOf("NRI").empty();
    if (kind == ObjectKind::Line && hasNumber)
        found.Set(Duplicate::Shape, HasTwinLine(database, object, counts));
    if (kind == ObjectKind::Area)
        found.Set(Duplicate::Shape, HasTwinArea(byNumber, object) || HasTwinArea(byPrevious, object));
    return {found, Describe(found)};
}

CQvError CheckPointExists(const CGDatabase& database, const CQvPoint2& position)
{
    const bool exists = HasPointNear(database, position, [](const MapObject& point) { return !point.IsVertexPoint(); });
    return exists ? CQvError(qv::CoreText(1183), {}, pointExists) : CQvError();
}
