#include "core/checks/duplicates.h"

#include "core/coretext.h"
#include "qvcommon/text/format.h"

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
const MapObject* FindPointNear(const CGDatabase& database, const CQvPoint2& position, Wanted isWanted)
{
    if (position.IsNull())
        return nullptr;
    for (const OBJHANDLE handle : database.FindPointsNear(position, database.GetSettings().checkPrecision))
        if (const MapObject& point = *database.GetObjectByHandle(handle); point.active && isWanted(point))
            return &point;
    return nullptr;
}

// Boundary points of all kinds share their places.
bool ShareTheirPlaces(const CODESTC& a, const CODESTC& b)
{
    const auto isBoundary = [](const CODESTC& code) { return code.table && code.table->name == boundaryPoints; };
    return &a == &b || (isBoundary(a) && isBoundary(b));
}

bool HasSameVertices(const MapObject& a, const MapObject& b)
{
    const auto isSame = [](PartList<VERTSTC> first, PartList<VERTSTC> second) {
        return std::ranges::equal(first, second, {}, &VERTSTC::point, &VERTSTC::point);
    };
    return isSame(a.Parts().visible, b.Parts().visible) && isSame(a.Parts().primary, b.Parts().primary);
}

const MapObject* FindTwinLine(const CGDatabase& database, const MapObject& line, const Counts& counts)
{
    if (line.Parts().visible.empty())
        return nullptr;
    const OBJHANDLE start(ObjectKind::Point, line.TopologyVertices().front().point);
    for (const OBJHANDLE handle : database.FindObjectsOnPoint(start, OBJSEL::Lines))
        if (const MapObject& other = *database.GetObjectByHandle(handle);
            counts(handle) && other.code == line.code && HasSameVertices(line, other))
            return &other;
    return nullptr;
}

// Areas may lie upon each other, so only one that also has both numbers is the same.
const MapObject* FindTwinArea(std::span<const MapObject* const> namesakes, const MapObject& area)
{
    const auto twin = std::ranges::find_if(namesakes, [&](const MapObject* other) {
        return other->ValueOf("_number") == area.ValueOf("_number") && other->ValueOf("NRI") == area.ValueOf("NRI") &&
               HasSameVertices(area, *other);
    });
    return twin == namesakes.end() ? nullptr : *twin;
}

// Says what is twice, and names the objects that have it already.
class Findings
{
public:
    explicit Findings(const CGDatabase& database) : database_(database) {}

    void Add(Duplicate kind, int text, const MapObject* other)
    {
        if (!other)
            return;
        found_.kinds |= kind;
        message_ += (message_.empty() ? "" : "\n") + std::string(qv::CoreText(text));
        if (std::exchange(named_, other) == other)
            return;
        const CQvRect extent = database_.GetExtent(*other);
        message_ +=
            qv::Format("\n%s %s (X = %.2lf, Y = %.2lf)", other->code->description, database_.GetObjectName(*other),
                       (extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2);
    }

    FoundDuplicates Take()
    {
        if (!message_.empty())
            found_.error = CQvError(message_);
        return std::move(found_);
    }

private:
    const CGDatabase& database_;
    FoundDuplicates found_;
    std::string message_;
    const MapObject* named_ = nullptr; // the last one
};

} // namespace

FoundDuplicates CheckObjectDuplicates(const CGDatabase& database, const MapObject& object, const Counts& isOther)
{
    const Counts counts = [&](OBJHANDLE other) { return other != object.handle && (!isOther || isOther(other)); };
    const ObjectKind kind = object.Kind();
    if (kind < ObjectKind::Point || object.IsVertexPoint() || (kind == ObjectKind::Point && object.position.IsNull()))
        return {};
    const std::vector<const MapObject*> byNumber = FindNamesakes(database, object, "_number", counts);
    const std::vector<const MapObject*> byPrevious = FindNamesakes(database, object, "NRI", counts);
    const auto firstOf = [](const std::vector<const MapObject*>& objects) {
        return objects.empty() ? nullptr : objects.front();
    };
    Findings found(database);
    found.Add(Duplicate::Number, 1181, firstOf(byNumber));
    found.Add(Duplicate::PreviousNumber, 1182, firstOf(byPrevious));
    if (kind == ObjectKind::Point)
        found.Add(Duplicate::Position, 1183, FindPointNear(database, object.position, [&](const MapObject& point) {
                      return counts(point.handle) && ShareTheirPlaces(*point.code, *object.code);
                  }));
    const bool hasNumber = !object.ValueOf("_number").empty() || !object.ValueOf("NRI").empty();
    if (kind == ObjectKind::Line && hasNumber)
        found.Add(Duplicate::Shape, 1184, FindTwinLine(database, object, counts));
    if (kind == ObjectKind::Area) {
        const MapObject* twin = FindTwinArea(byNumber, object);
        found.Add(Duplicate::Shape, 1184, twin ? twin : FindTwinArea(byPrevious, object));
    }
    return found.Take();
}

CQvError CheckPointExists(const CGDatabase& database, const CQvPoint2& position)
{
    return FindPointNear(database, position, [](const MapObject& point) { return !point.IsVertexPoint(); })
               ? CQvError(qv::CoreText(1183), {}, pointExists)
               : CQvError();
}
