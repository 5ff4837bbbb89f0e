#include "core/editing/objectparts.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/attributes/parcelidentifier.h"
#include "core/attributes/units.h"
#include "core/database/geometry.h"
#include "core/editing/vertexlists.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

bool IsOneOf(std::span<const std::string_view> names, std::string_view name)
{
    return std::ranges::any_of(names, [name](std::string_view known) { return qv::EqualNoCase(known, name); });
}

bool IsNumberField(std::string_view name)
{
    static constexpr std::array<std::string_view, 2> fields = {SystemField::Number, SystemField::PreviousNumber};
    return IsOneOf(fields, name);
}

bool IsKeptByProgram(std::string_view name)
{
    static constexpr std::array<std::string_view, 8> fields = {SystemField::Code,
                                                               SystemField::Identifier,
                                                               SystemField::CreationDate,
                                                               SystemField::ModificationDate,
                                                               "ISW",
                                                               SystemField::Counter,
                                                               SystemField::VersionNumber,
                                                               SystemField::Status};
    return IsOneOf(fields, name);
}

// The area in the land register, or such a one: it is entered, and holds for one shape. The area of a flat stands in a
// repeatable group, and goes with the building.
bool IsEnteredArea(const FIELDDEFSTC& field)
{
    return field.group.empty() && IsAreaUnit(field.unit) && !IsGeometryValueField(field.name);
}

// Copies values between two objects whose codes may define different fields.
class ValueCopier
{
public:
    ValueCopier(const CGDatabase& database, MapObject& target, const MapObject& source)
        : database_(database), codes_(database.GetRegister()), target_(target), source_(source)
    {
    }

    void CopyValues()
    {
        for (const ATTRVALSTC& value : source_.Parts().attributes) {
            const std::string& name = value.field->name;
            const FIELDDEFSTC* field = UsableField(name);
            if (!field || IsKeptByProgram(name) || IsNumberField(name))
                continue;
            SetValue(*field, value.value, value.occurrence, value.description);
            ClearStaleCompanion(value);
        }
        CopyNilReasons([](const FIELDDEFSTC& field) { return !IsNumberField(field.name); });
    }

    // A code with a previous number keeps the old number there; one without takes it as its number.
    void CopyNumber()
    {
        if (codes_.GetCodeFieldDef(SystemField::Number, source_.code)) {
            const bool sourceHasPrevious = codes_.GetCodeFieldDef(SystemField::PreviousNumber, source_.code) != nullptr;
            const FIELDDEFSTC* number = UsableField(SystemField::Number);
            const FIELDDEFSTC* previous = UsableField(SystemField::PreviousNumber);
            const bool isFree = target_.ValueOf(SystemField::Number).empty();
            if (number && isFree && (sourceHasPrevious || !previous))
                SetFrom(*number, sourceHasPrevious && !previous ? SystemField::PreviousNumber : SystemField::Number);
            if (number && previous)
                SetFrom(*previous, sourceHasPrevious ? SystemField::PreviousNumber : SystemField::Number);
        }
        CopyNilReasons([](const FIELDDEFSTC& field) { return IsNumberField(field.name); });
    }

    void SetFrom(const FIELDDEFSTC& field, std::string_view sourceField)
    {
        const auto value = FindEntry(source_.Parts().attributes, sourceField);
        SetValue(field, value ? value->value : qv::PooledText());
    }

    const FIELDDEFSTC* UsableField(std::string_view name) const
    {
        const FIELDDEFSTC* field = codes_.GetCodeFieldDef(name, target_.code);
        return field && !field->flags.Has(FieldFlag::NotEditable) ? field : nullptr;
    }

private:
    std::vector<ATTRVALSTC>& Values() { return target_.EditParts().attributes; }

    // A value and a reason for having none exclude each other.
    void SetValue(const FIELDDEFSTC& field, qv::PooledText value, std::uint32_t occurrence = 0,
                  qv::PooledText description = {})
    {
        // Each code has lists of its own: the same value may be called otherwise there, or not stand in the list. Then
        // a description would make it look allowed.
        if (field.type == FieldType::List && !value.IsEmpty()) {
            const StoredText listed = LookupDictValue(database_, &target_, field, value);
            description = listed.isAccepted ? database_.Texts().Add(listed.description) : qv::PooledText();
            value = listed.isAccepted ? database_.Texts().Add(listed.value) : value;
        }
        SetEntry(Values(), field, value, occurrence, description);
        if (!value.IsEmpty())
            std::erase_if(target_.EditParts().nilReasons, [&](const NILREASONSTC& reason) {
                return reason.field == &field && reason.occurrence == occurrence;
            });
    }

    // "KRG.d" describes "KRG.n": without a new description the old one would belong to another value.
    void ClearStaleCompanion(const ATTRVALSTC& value)
    {
        std::string companion = value.field->name;
        if (value.field->type != FieldType::Dictionary || !companion.ends_with(".n"))
            return;
        companion.back() = 'd';
        const FIELDDEFSTC* field = codes_.GetCodeFieldDef(companion, target_.code);
        if (field && !FindEntry(source_.Parts().attributes, companion, value.occurrence))
            SetEntry(Values(), *field, {}, value.occurrence);
    }

    template <typename Filter>
    void CopyNilReasons(Filter isWanted)
    {
        for (const NILREASONSTC& reason : source_.Parts().nilReasons) {
            if (!reason.field || !isWanted(*reason.field))
                continue;
            const FIELDDEFSTC* field = UsableField(reason.field->name);
            if (!field || !field->flags.Has(FieldFlag::NilReasons) ||
                FindEntry(target_.Parts().attributes, field->name, reason.occurrence))
                continue;
            std::vector<NILREASONSTC>& reasons = target_.EditParts().nilReasons;
            std::erase_if(reasons, [&](const NILREASONSTC& old) {
                return old.field == field && old.occurrence == reason.occurrence;
            });
            reasons.push_back({field, nullptr, reason.occurrence, reason.reason});
        }
    }

    const CGDatabase& database_;
    const CGCodeRegister& codes_;
    MapObject& target_;
    const MapObject& source_;
};

void CopyRelations(const CGDatabase& database, MapObject& target, const MapObject& source, bool withUnknown)
{
    target.EditParts().relations = source.Parts().relations;
    if (!withUnknown)
        std::erase_if(target.EditParts().relations, [](const OBJRELSTC& entry) { return entry.relation->isUnknown; });
    target = PurgeDisallowedLinks(database, std::move(target));
    std::vector<NILREASONSTC>& reasons = target.EditParts().nilReasons;
    std::erase_if(reasons, [](const NILREASONSTC& reason) { return reason.relation != nullptr; });
    for (const NILREASONSTC& reason : source.Parts().nilReasons)
        if (reason.relation &&
            (reason.relation->isUnknown ? withUnknown
                                        : CGCodeRegister::CanHaveNilReason(*target.code, *reason.relation)))
            reasons.push_back(reason);
}

void CopyGeometry(CGDatabase& database, MapObject& target, const MapObject& source)
{
    if (target.Kind() == ObjectKind::Point) {
        target.position = source.position;
        ValueCopier copier(database, target, source);
        if (const FIELDDEFSTC* height = copier.UsableField(SystemField::Height))
            copier.SetFrom(*height, SystemField::Height);
        return;
    }
    if (target.Kind() < ObjectKind::Line)
        return;
    target.EditParts().visible = source.Parts().visible;
    target.EditParts().primary = source.Parts().primary;
    target = ReplaceForeignVertexPoints(database, MoveAreaVertexLists(std::move(target), *source.code));
}

// A parcel that has another number than its pattern must not go by the identifier of that one.
void KeepOwnIdentifier(const CGDatabase& database, MapObject& target, const MapObject& source)
{
    constexpr std::string_view number = SystemField::Number;
    const FIELDDEFSTC* field = FindParcelIdentifierField(source);
    if (field && !target.ValueOf(field->name).empty() && target.ValueOf(field->name) == source.ValueOf(field->name) &&
        target.ValueOf(number) != source.ValueOf(number))
        SetAttrValue(database, target, field->name, MakeParcelIdentifier(target));
}

bool IsAdmitted(const CODESTC& code, const MapObject& point)
{
    return std::ranges::find(code.vertexCodes, point.code->number) != code.vertexCodes.end();
}

// Where every foreign vertex could become a plain one.
bool TakesPlainVertices(const CGDatabase& database, const MapObject& object)
{
    const CODESTC* plain = database.GetRegister().GetVertexPointCode(*object.code);
    return object.Kind() >= ObjectKind::Line && plain &&
           std::ranges::find(object.code->vertexCodes, plain->number) != object.code->vertexCodes.end();
}

} // namespace

MapObject CopyObjectParts(CGDatabase& database, MapObject target, const MapObject& source, ObjectPartSet parts)
{
    if (!target.code || !source.code)
        return target;
    if (parts.Has(ObjectPart::Relations))
        CopyRelations(database, target, source, parts.Has(ObjectPart::AllRelations));
    if (parts.Has(ObjectPart::Geometry))
        CopyGeometry(database, target, source);
    ValueCopier copier(database, target, source);
    if (parts.Has(ObjectPart::Values))
        copier.CopyValues();
    if (parts.Has(ObjectPart::Number))
        copier.CopyNumber();
    if (parts.Has(ObjectPart::Values))
        KeepOwnIdentifier(database, target, source);
    if (parts.Has(ObjectPart::JobNumber))
        StampJobNumber(database, target);
    RefreshMeasures(database, target);
    return target;
}

void RemoveSystemAttrs(MapObject& object)
{
    static constexpr std::array<std::string_view, 11> ofOneObject = {SystemField::Number,
                                                                     SystemField::PreviousNumber,
                                                                     SystemField::Identifier,
                                                                     SystemField::CreationDate,
                                                                     SystemField::ModificationDate,
                                                                     SystemField::Area,
                                                                     SystemField::GeodesyArea,
                                                                     "KRG.n",
                                                                     "KRG.d",
                                                                     "ISW",
                                                                     "KRUSKK"};
    // Registers know further ones.
    const auto isOfOneObject = [](const ATTRVALSTC& value) {
        const FIELDDEFSTC& field = *value.field;
        return field.isUnknown || IsOneOf(ofOneObject, field.name) || IsParcelIdentifier(field) || IsEnteredArea(field);
    };
    if (!object.Parts().attributes.empty())
        std::erase_if(object.EditParts().attributes, isOfOneObject);
}

MapObject PurgeDisallowedLinks(const CGDatabase& database, MapObject object)
{
    const CGCodeRegister& codes = database.GetRegister();
    if (!object.Parts().relations.empty())
        std::erase_if(object.EditParts().relations, [&](const OBJRELSTC& entry) {
            const MapObject* other = database.GetLiveObject(entry.other);
            if (!other || !other->IsLive())
                return true;
            return !(entry.otherIsFirst ? codes.IsRelationAllowed(*other->code, *object.code, *entry.relation)
                                        : codes.IsRelationAllowed(*object.code, *other->code, *entry.relation));
        });
    if (!object.Parts().attributes.empty())
        std::erase_if(object.EditParts().attributes, [&](const ATTRVALSTC& value) {
            return !value.field->isUnknown && !codes.GetCodeFieldDef(value.field->name, object.code);
        });
    return object;
}

MapObject RebindNilReasons(const CGDatabase& database, MapObject object)
{
    if (object.Parts().nilReasons.empty())
        return object;
    std::erase_if(object.EditParts().nilReasons, [&](NILREASONSTC& reason) {
        if (!reason.field)
            return false;
        reason.field = database.GetRegister().GetCodeFieldDef(reason.field->name, object.code);
        return !reason.field || !reason.field->flags.Has(FieldFlag::NilReasons);
    });
    return object;
}

MapObject MoveAreaVertexLists(MapObject area, const CODESTC& oldCode)
{
    if (area.Kind() != ObjectKind::Area)
        return area;
    const bool isDirectional = area.code->flags.Has(CodeFlag::Directional);
    const bool wasDirectional = oldCode.flags.Has(CodeFlag::Directional);
    if (isDirectional == wasDirectional)
        return area;
    ObjectParts& parts = area.EditParts();
    if (wasDirectional) {
        parts.visible = std::exchange(parts.primary, {});
    } else if (parts.primary.empty()) {
        parts.primary = std::exchange(parts.visible, {});
        for (VERTSTC& vertex : parts.primary)
            vertex.flags = vertex.flags.Without(VertexFlag::Gap);
    }
    return area;
}

bool HasForeignVertexPoints(const CGDatabase& database, const MapObject& object)
{
    if (!TakesPlainVertices(database, object))
        return false;
    const auto isForeign = [&](const VERTSTC& vertex) {
        const MapObject* point = database.GetVertexPoint(vertex);
        return point && !IsAdmitted(*object.code, *point);
    };
    return std::ranges::any_of(object.Parts().visible, isForeign) ||
           std::ranges::any_of(object.Parts().primary, isForeign);
}

MapObject ReplaceForeignVertexPoints(CGDatabase& database, MapObject object)
{
    if (!HasForeignVertexPoints(database, object))
        return object;
    for (std::vector<VERTSTC>* list : {&object.EditParts().visible, &object.EditParts().primary}) {
        for (VERTSTC& vertex : *list) {
            const MapObject* point = database.GetVertexPoint(vertex);
            if (!point || IsAdmitted(*object.code, *point))
                continue;
            const OBJHANDLE plain = database.AddVertexPoint(point->position, {.checkPosition = true}, object.code);
            if (!plain)
                break; // outside the working area, and so is the rest
            vertex.point = plain.Index();
        }
    }
    return object;
}

// --- Joining geometries

namespace {

void DropForbiddenMarks(const CODESTC& code, std::vector<VERTSTC>& list, bool isPrimary, bool hasPrimary)
{
    const bool allowsEdges =
        isPrimary ? code.flags.Has(CodeFlag::EdgesPrimary)
                  : code.flags.Has(CodeFlag::EdgesVisible) && (hasPrimary || code.flags.Has(CodeFlag::EdgesPrimary));
    VertexFlags forbidden;
    if (!allowsEdges)
        forbidden |= AnyEdge;
    if (!code.flags.Has(CodeFlag::Arcs))
        forbidden |= VertexFlag::ArcStart;
    if (!isPrimary && !code.flags.Has(CodeFlag::Gaps))
        forbidden |= VertexFlag::Gap;
    for (VERTSTC& vertex : list)
        vertex.flags = vertex.flags.Without(forbidden);
}

} // namespace

std::optional<MapObject> TakeGeometryFromObject(const CGDatabase& database, MapObject target, const MapObject& source,
                                                std::optional<double> maximumGap)
{
    if (target.Kind() < ObjectKind::Line || source.Kind() < ObjectKind::Line)
        return {};
    const bool isArea = target.Kind() == ObjectKind::Area;
    const bool isDirectional = target.code->flags.Has(CodeFlag::Directional);
    const bool sourceIsDirectional = source.code->flags.Has(CodeFlag::Directional);
    bool isChanged = false;
    const bool hadGeometry = !target.Parts().visible.empty() || !target.Parts().primary.empty();
    const auto join = [&](std::vector<VERTSTC>& list, const std::vector<VERTSTC>& added) {
        if (!hadGeometry) {
            list = isArea ? qv::NormalizedRings(database, added) : added;
            isChanged |= !list.empty();
            return;
        }
        const auto joined = qv::MergeVertexLists(database, isArea ? qv::NormalizedRings(database, list) : list, added,
                                                 isArea, maximumGap);
        if (joined) {
            list = isArea ? qv::NormalizedRings(database, joined->vertices) : joined->vertices;
            isChanged = true;
        }
    };
    ObjectParts& parts = target.EditParts();
    if (!isDirectional)
        join(parts.visible, sourceIsDirectional ? source.Parts().primary : source.Parts().visible);
    if (target.code->flags.Has(CodeFlag::PrimaryList))
        join(parts.primary, isDirectional && !sourceIsDirectional ? source.Parts().visible : source.Parts().primary);
    if (!isChanged)
        return {};
    DropForbiddenMarks(*target.code, parts.visible, false, !parts.primary.empty());
    DropForbiddenMarks(*target.code, parts.primary, true, true);
    return target;
}
