#include "core/checks/duplicates.h"

#include "core/attributes/parcelidentifier.h"
#include "core/attributes/precincts.h"
#include "core/coretext.h"
#include "core/register/codes.h"
#include "qvcommon/text/codepage.h"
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
    for (const OBJHANDLE handle :
         database.WithRemoved().FindByNumber(*object.code, number, field == SystemField::PreviousNumber)) {
        const MapObject* other = database.GetObjectByHandle(handle);
        // The index takes small and capital letters as one.
        if (counts(handle) && other->ValueOf(field) == number && qv::MayShareNumbers(database, object, *other))
            found.push_back(other);
    }
    return found;
}

// A parcel that already has the identifier. Buildings may name the parcel on which they stand: there it is no number
// of their own.
const MapObject* FindSameParcel(const CGDatabase& database, const MapObject& object, const Counts& counts)
{
    const FIELDDEFSTC* field = FindParcelIdentifierField(*object.code);
    const std::string_view identifier = field ? object.ValueOf(field->name) : std::string_view();
    if (identifier.empty())
        return nullptr;
    const std::string_view number = identifier.substr(identifier.rfind('.') + 1);
    for (const OBJHANDLE handle : database.WithRemoved().FindByNumber(*object.code, number)) {
        const MapObject* other = database.GetObjectByHandle(handle);
        if (counts(handle) && other->ValueOf(field->name) == identifier && MakeParcelIdentifier(*other) == identifier)
            return other;
    }
    return nullptr;
}

template <typename Wanted>
const MapObject* FindPointNear(const CGDatabase& database, const CQvPoint2& position, Wanted isWanted)
{
    if (position.IsNull())
        return nullptr;
    for (const OBJHANDLE handle : database.FindPointsNear(position, database.GetSettings().checkPrecision))
        if (const MapObject& point = *database.GetObjectByHandle(handle); isWanted(point))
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

bool HaveSameNumbers(const MapObject& a, const MapObject& b)
{
    return a.ValueOf(SystemField::Number) == b.ValueOf(SystemField::Number) &&
           a.ValueOf(SystemField::PreviousNumber) == b.ValueOf(SystemField::PreviousNumber);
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
        return other->active && HaveSameNumbers(*other, area) && HasSameVertices(area, *other);
    });
    return twin == namesakes.end() ? nullptr : *twin;
}

// Says what is twice, and names the objects that have it already.
class Findings
{
public:
    explicit Findings(const CGDatabase& database) : database_(database) {}

    void Add(Duplicate kind, std::string_view text, const MapObject* other)
    {
        if (!other)
            return;
        found_.kinds |= kind;
        message_ += (message_.empty() ? "" : "\n") + std::string(text);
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

FoundDuplicates CheckObjectDuplicates(const CGDatabase& database, const MapObject& object, const Counts& isOther,
                                      const MapObject* before)
{
    const Counts counts = [&](OBJHANDLE other) { return other != object.handle && (!isOther || isOther(other)); };
    const ObjectKind kind = object.Kind();
    if (kind < ObjectKind::Point || object.IsVertexPoint() || (kind == ObjectKind::Point && object.position.IsNull()))
        return {};
    const std::vector<const MapObject*> byNumber = FindNamesakes(database, object, SystemField::Number, counts);
    const std::vector<const MapObject*> byPrevious =
        FindNamesakes(database, object, SystemField::PreviousNumber, counts);
    const auto hadSame = [&](const MapObject& other, std::string_view field) {
        return before && before->code == object.code && before->ValueOf(field) == other.ValueOf(field);
    };
    const auto firstNew = [&](std::span<const MapObject* const> objects, std::string_view field) {
        const auto found = std::ranges::find_if(objects, [&](const MapObject* one) {
            return !hadSame(*one, field) || !qv::MayShareNumbers(database, *before, *one);
        });
        return found == objects.end() ? nullptr : *found;
    };
    Findings found(database);
    found.Add(Duplicate::Number, qv::CoreText(1181), firstNew(byNumber, SystemField::Number));
    found.Add(Duplicate::PreviousNumber, qv::CoreText(1182), firstNew(byPrevious, SystemField::PreviousNumber));
    if (const MapObject* parcel = FindSameParcel(database, object, counts);
        parcel && !hadSame(*parcel, FindParcelIdentifierField(*object.code)->name))
        found.Add(Duplicate::Identifier, "Istnieje już działka o tym identyfikatorze."_pl, parcel);
    const bool hasMoved = !before || before->position != object.position || before->code != object.code;
    if (kind == ObjectKind::Point && hasMoved)
        found.Add(Duplicate::Position, qv::CoreText(1183),
                  FindPointNear(database, object.position, [&](const MapObject& point) {
                      return counts(point.handle) && ShareTheirPlaces(*point.code, *object.code);
                  }));
    if (before && HasSameVertices(*before, object) && HaveSameNumbers(*before, object))
        return found.Take();
    const bool hasNumber =
        !object.ValueOf(SystemField::Number).empty() || !object.ValueOf(SystemField::PreviousNumber).empty();
    if (kind == ObjectKind::Line && hasNumber)
        found.Add(Duplicate::Shape, qv::CoreText(1184), FindTwinLine(database, object, counts));
    if (kind == ObjectKind::Area) {
        const MapObject* twin = FindTwinArea(byNumber, object);
        found.Add(Duplicate::Shape, qv::CoreText(1184), twin ? twin : FindTwinArea(byPrevious, object));
    }
    return found.Take();
}

CQvError CheckPointExists(const CGDatabase& database, const CQvPoint2& position)
{
    return FindPointNear(database, position, [](const MapObject& point) { return !point.IsVertexPoint(); })
               ? CQvError(qv::CoreText(1183), {}, pointExists)
               : CQvError();
}
