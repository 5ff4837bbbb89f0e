/*
 * Turns the object records of a job file into MapObject values and back. A record is a head with
 * counts, attributes of varying length, lists of fixed-size entries and a block of own primitives;
 * the Transfer templates describe the pieces once for both directions. MeasureObjectRecord finds
 * the size of a record without building an object, while ObjectRecordReader::Read gathers the
 * contents in parts_ and packs them into the object. Before writing, names and file numbers must
 * have been collected over all objects, because WriteObjectRecord only looks them up.
 */
#include "core/exchange/pqf/objectrecord.h"

#include "core/attributes/listvalues.h"
#include "core/attributes/recordfields.h"
#include "core/database/place.h"
#include "core/database/unknownvalues.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/pqf/jobheader.h"
#include "core/exchange/pqf/ownprimitiverecord.h"
#include "qvcommon/report/qvnilreason.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace qv {

struct ObjectHead
{
    std::uint32_t code = 0;
    std::uint32_t handle = 0;
    std::uint32_t original = 0;
    std::uint16_t flags = 0;
    std::size_t attributes = 0;
    std::size_t visible = 0;
    std::size_t primary = 0;
    std::size_t relations = 0;
    std::size_t descriptionPlacements = 0;
    std::size_t symbolPlacements = 0;
    std::size_t ownPrimitives = 0; // bytes
    std::size_t nilReasons = 0;
};

} // namespace qv

namespace {

// These sizes must match what the Transfer functions below move, since MeasureObjectRecord skips
// the lists by them. A vertex has 4 bytes for the point and 2 for the flags.
constexpr std::size_t vertexSize = 6;
constexpr std::size_t relationSize = 7;
constexpr std::size_t nilReasonSize = 7;
// Three names, number and alignment, two floats, two positions and the flags: 6 + 4 + 8 + 32 + 2.
constexpr std::size_t descriptionPlacementSize = 52;
// All but the parameters take 25 bytes, which leaves 20 for parameters of 4 bytes each.
constexpr std::size_t symbolPlacementSize = 45;
// In bytes, with the zero byte and the description of a list value included.
constexpr std::size_t longestValue = 4000;
constexpr std::size_t longestKey = 15;

constexpr std::string_view removedStatus = "0";

constexpr int firstWithOccurrences = 8;
// Older programs stored list values as typed, and named some fields without the ending ".n".
constexpr int lastWithLooseValues = 8;

// The bits of a file and the flags that they stand for.
constexpr std::pair<std::uint16_t, ObjectFlag> fileFlags[] = {
    {0x001, ObjectFlag::Changed},         {0x002, ObjectFlag::ChangedExported},
    {0x004, ObjectFlag::Accepted},        {0x010, ObjectFlag::EdgeLengths},
    {0x020, ObjectFlag::RelationChanged}, {0x040, ObjectFlag::RelationChangedExported},
    {0x080, ObjectFlag::Graphic},         {0x100, ObjectFlag::Entered},
    {0x200, ObjectFlag::Original},        {0x400, ObjectFlag::GraphicExported},
};

// Value and description share one text, parted by a zero byte. Without a zero byte the whole text
// is the value and the description is empty; the start of the rest is clamped for this case,
// because substr throws when it begins beyond the end.
qv::StoredValue SplitValue(std::string_view text)
{
    const std::size_t end = std::min(text.find('\0'), text.size());
    const std::string_view rest = text.substr(std::min(end + 1, text.size()));
    return {text.substr(0, end), rest.substr(0, rest.find('\0'))};
}

// 0x005 sets Changed and Accepted. Bits without an entry in fileFlags, such as 0x008, are dropped.
ObjectFlags FlagsFromFile(std::uint16_t bits)
{
    ObjectFlags flags;
    for (const auto& [bit, flag] : fileFlags)
        flags.Set(flag, (bits & bit) != 0);
    return flags;
}

std::uint16_t FlagsToFile(ObjectFlags flags)
{
    std::uint16_t bits = 0;
    for (const auto& [bit, flag] : fileFlags)
        bits = static_cast<std::uint16_t>(bits | (flags.Has(flag) ? bit : 0));
    return bits;
}

// The head grew with the versions; what an older one lacks stays 0.
template <typename Stream, typename Head>
void TransferHead(Stream& stream, Head& head, int version)
{
    // The first two arguments serve only to name types: the width before the version "since" and
    // the width from that version on.
    const auto byVersion = [&]<typename Old, typename New>(Old, New, int since, auto& value) {
        if (version >= since)
            stream.template Number<New>(value);
        else
            stream.template Number<Old>(value);
    };
    // The order of these steps is the file format. Version 3 comes to 15 bytes this way, version
    // 12 to 34.
    byVersion(std::uint16_t(), std::uint32_t(), 7, head.code);
    stream.template Number<std::uint32_t>(head.handle);
    if (version >= 10)
        stream.template Number<std::uint32_t>(head.original);
    byVersion(std::uint8_t(), std::uint16_t(), 7, head.flags);
    byVersion(std::uint16_t(), std::int16_t(), 7, head.attributes);
    stream.template Number<std::int16_t>(head.visible);
    if (version >= 4)
        stream.template Number<std::int16_t>(head.primary);
    if (version < 5)
        stream.Skip(2);
    byVersion(std::int16_t(), std::int32_t(), 12, head.relations);
    if (version >= 5) {
        stream.template Number<std::int16_t>(head.descriptionPlacements);
        stream.template Number<std::int16_t>(head.symbolPlacements);
    }
    if (version >= 6)
        stream.template Number<std::uint32_t>(head.ownPrimitives);
    if (version >= 11)
        stream.template Number<std::int16_t>(head.nilReasons);
}

// Gives the bytes of everything behind the attributes. Lists that a version lacks have the count
// 0, so the version is not needed here. IsSane has to come first, as it keeps the products far
// below the limit of a 64-bit std::size_t.
std::size_t ListSizes(const qv::ObjectHead& head)
{
    return (head.visible + head.primary) * vertexSize + head.relations * relationSize +
           head.nilReasons * nilReasonSize + head.descriptionPlacements * descriptionPlacementSize +
           head.symbolPlacements * symbolPlacementSize + head.ownPrimitives;
}

// A negative count in the file became a huge one here.
bool IsSane(const qv::ObjectHead& head)
{
    // The size of the own primitives is not tested, because it is read from an unsigned field and
    // can't have been negative.
    constexpr std::size_t most = 0x7FFFFFFF;
    return std::max({head.attributes, head.visible, head.primary, head.relations, head.descriptionPlacements,
                     head.symbolPlacements, head.nilReasons}) <= most;
}

struct AttributeHead
{
    std::uint16_t name = 0;
    std::uint32_t occurrence = 0;
    std::size_t length = 0;
};

// Before version 8 a value had at most 255 bytes and no number of its repetition, so the
// occurrence stays 0.
template <typename Stream, typename Head>
void TransferAttributeHead(Stream& stream, Head& head, int version)
{
    stream.template Number<std::uint16_t>(head.name);
    if (version >= firstWithOccurrences) {
        stream.template Number<std::uint16_t>(head.occurrence);
        stream.template Number<std::uint16_t>(head.length);
    } else {
        stream.template Number<std::uint8_t>(head.length);
    }
}

// The flags travel as a plain number. Only a reader puts them back; the same pattern serves the
// description placements, where the writer passes const entries and the assignment would not
// compile.
template <typename Stream, typename Vertex>
void TransferVertex(Stream& stream, Vertex& vertex)
{
    std::uint16_t flags = vertex.flags.ToBits();
    stream.template Number<std::uint32_t>(vertex.point);
    stream.template Number<std::uint16_t>(flags);
    if constexpr (Stream::Reads)
        vertex.flags = VertexFlags::FromBits(flags);
}

struct RelationRecord
{
    std::uint32_t other = 0;
    std::string_view name;
    bool otherIsFirst = false;
};

template <typename Stream, typename Record>
void TransferRelation(Stream& stream, Record& record)
{
    stream.template Number<std::uint32_t>(record.other);
    stream.Name(record.name);
    stream.template Number<std::uint8_t>(record.otherIsFirst);
}

struct NilRecord
{
    std::uint16_t field = qv::NameTable::None;
    std::string_view relation;
    std::uint32_t occurrence = 0;
    NILREASON reason = NILREASON::None;
};

template <typename Stream, typename Record>
void TransferNilReason(Stream& stream, Record& record)
{
    stream.template Number<std::uint16_t>(record.field);
    stream.Name(record.relation);
    stream.template Number<std::uint16_t>(record.occurrence);
    stream.template Number<std::uint8_t>(record.reason);
}

template <typename Stream, typename Placement>
void TransferDescriptionPlacement(Stream& stream, Placement& placement)
{
    stream.Name(placement.scaleName);
    stream.Name(placement.secondName);
    stream.Name(placement.key);
    stream.template Number<std::int16_t>(placement.number);
    stream.template Number<std::int16_t>(placement.alignment);
    stream.template Measure<float>(placement.heightFactor);
    // The writer marks a missing coordinate by NotSet here, but by the largest double in a symbol
    // placement. A reader ignores this argument and understands both, since a measure that is not
    // below NotSet counts as missing.
    stream.Position(placement.position, qv::NotSet);
    stream.template Measure<float>(placement.angle);
    stream.Position(placement.leader, qv::NotSet);
    std::uint16_t flags = placement.flags.ToBits();
    stream.template Number<std::uint16_t>(flags);
    if constexpr (Stream::Reads)
        placement.flags = qv::Flags<DESCPLACESTC::Flag>::FromBits(flags);
}

template <typename Stream, typename Placement>
void TransferSymbolPlacement(Stream& stream, Placement& placement)
{
    stream.Name(placement.scaleName);
    stream.template Number<std::uint8_t>(placement.kind);
    stream.template Number<std::uint8_t>(placement.key);
    stream.Position(placement.position);
    for (auto& parameter : placement.parameters)
        stream.template Measure<float>(parameter);
    stream.template Number<std::uint8_t>(placement.flags);
    stream.template Number<std::int32_t>(placement.spare);
}

} // namespace

// The object must have a code, and its attributes must already be packed into it if the message is
// to show the identifier.
CQvError qv::DamagedObject(const MapObject& object, std::string_view message)
{
    return CQvError(
               Format("%s Obiekt '%s' (%s)."_pl, message, object.code->name, object.ValueOf(SystemField::Identifier)),
               {}, ErrorDamaged)
        .SetErrFileAndLine();
}

// Returns the size of the record at the start of the bytes, or 0 when it is damaged or runs past
// their end. Only the attributes are walked one by one, because each states its own length; the
// size of the lists follows from the head.
std::size_t qv::MeasureObjectRecord(ByteReader bytes, int version)
{
    const std::size_t start = bytes.Left();
    RecordReader stream(bytes);
    ObjectHead head;
    TransferHead(stream, head, version);
    if (!IsSane(head))
        return 0;
    for (std::size_t i = 0; i < head.attributes && stream.IsValid(); ++i) {
        AttributeHead attribute;
        TransferAttributeHead(stream, attribute, version);
        if (attribute.length > longestValue)
            return 0;
        stream.Skip(attribute.length);
    }
    stream.Skip(ListSizes(head));
    return stream.IsValid() ? start - stream.Bytes().Left() : 0;
}

// Asks the register once for each pair of code and name index. The cache also remembers that a
// field was not found: an entry not yet looked up is something else than one that holds nullptr.
// An index beyond the name table gives nullptr.
const FIELDDEFSTC* qv::ObjectRecordReader::FindField(const CODESTC& code, std::uint16_t name)
{
    if (name >= names_.Count())
        return nullptr;
    FieldsByName& fields = fields_[&code];
    fields.resize(names_.Count());
    if (!fields[name]) {
        const std::string_view wanted = names_[name];
        const FIELDDEFSTC* field = register_.GetCodeFieldDef(wanted, &code);
        if (!field && version_ <= lastWithLooseValues && wanted.ends_with(".n")) {
            field = register_.GetCodeFieldDef(wanted.substr(0, wanted.size() - 2), &code);
            field = field && field->type == FieldType::List ? field : nullptr;
        }
        fields[name] = field;
    }
    return *fields[name];
}

// Older files hold the values of lists as the user typed them.
qv::StoredValue qv::ObjectRecordReader::AsListed(const FIELDDEFSTC* field, const StoredValue& stored) const
{
    if (!field || field->type != FieldType::List || version_ > lastWithLooseValues)
        return stored;
    // A typed value that is not on the list is kept as it was stored.
    const FIELDVALUESTC* listed = FindListValue(*field, Trim(stored.value));
    return listed ? StoredValue{listed->value, listed->description} : stored;
}

// Takes the values that MapObject holds in members and returns true when the attribute is used up.
// members_ runs parallel to MemberNames, so the place where the name index is found gives the
// name. The code is passed over because the head decides it, and so are coordinates of an object
// that is no point. Whatever is not Status, Code or X lands in y, so a further member needs a
// branch of its own.
bool qv::ObjectRecordReader::ReadMember(MapObject& object, std::uint16_t name, std::string_view value)
{
    const auto member = std::ranges::find(members_, name);
    if (name == NameTable::None || member == members_.end())
        return false;
    const std::string_view memberName = MemberNames[static_cast<std::size_t>(member - members_.begin())];
    if (memberName == SystemField::Status) {
        // In files with loose values the status is first turned into its listed value. Any result
        // but "0" makes the object active.
        object.active = AsListed(FindField(*object.code, name), {value, {}}).value != removedStatus;
    } else if (memberName != SystemField::Code && object.Kind() == ObjectKind::Point)
        (memberName == SystemField::X ? object.position.x : object.position.y) = ParseReal(value).value_or(NotSet);
    return true;
}

// Sends one attribute to a member of the object, to the unknown values or to the attribute list.
// The text is read before anything is decided, so the stream stands at the next attribute
// whichever way is taken.
void qv::ObjectRecordReader::ReadAttribute(JobReader& stream, MapObject& object)
{
    AttributeHead head;
    TransferAttributeHead(stream, head, version_);
    const StoredValue stored = SplitValue(stream.Bytes().ReadText(head.length));
    // Of an unknown field the empty repetitions count, too.
    if (stored.value.empty() ? head.occurrence == 0 : ReadMember(object, head.name, stored.value))
        return;
    const FIELDDEFSTC* field = FindField(*object.code, head.name);
    if (!field)
        return KeepUnknown(std::string(names_[head.name].View()), head.occurrence, stored);
    if (stored.value.empty())
        return;
    const auto [value, description] = AsListed(field, stored);
    parts_.attributes.push_back({field, texts_.Add(value), texts_.Add(description), head.occurrence});
}

// Keeps a value under an unknown field of the register. One with a description becomes two
// attributes, the name with ValueEnding and the name with DescriptionEnding; one without keeps the
// bare name. A value without a name is only counted.
void qv::ObjectRecordReader::KeepUnknown(const std::string& name, std::uint32_t occurrence, const StoredValue& stored)
{
    if (name.empty()) {
        ++nameless_;
        return;
    }
    const auto keep = [&](std::string_view ending, std::string_view value) {
        parts_.attributes.push_back(
            {&register_.GetUnknownField(name + std::string(ending)), texts_.Add(value), {}, occurrence});
    };
    keep(stored.description.empty() ? std::string_view() : ValueEnding, stored.value);
    if (!stored.description.empty())
        keep(DescriptionEnding, stored.description);
}

const RELATIONSTC& qv::ObjectRecordReader::FindRelation(std::string_view name) const
{
    const RELATIONSTC* known = register_.GetRelation(name);
    return known ? *known : register_.GetUnknownRelation(name);
}

// Tries three places in this order. A known field that allows nil reasons gets the reason itself.
// Any other field with a name gets an unknown attribute, its name with NilEnding, that holds the
// GML code. Without a field name the reason goes to the relation, and without that as well it is
// dropped.
void qv::ObjectRecordReader::ReadNilReason(JobReader& stream, const CODESTC& code)
{
    NilRecord record;
    TransferNilReason(stream, record);
    // The reason comes from a raw byte and may be none of the known ones.
    if (record.reason < NILREASON::Inapplicable || record.reason > NILREASON::Withheld)
        return;
    const FIELDDEFSTC* field = FindField(code, record.field);
    if (field && field->flags.Has(FieldFlag::NilReasons))
        parts_.nilReasons.push_back({field, nullptr, record.occurrence, record.reason});
    else if (const std::string name(names_[record.field].View()); !name.empty())
        KeepUnknown(name + std::string(NilEnding), record.occurrence,
                    {CQvNilReason::GetGmlCode(static_cast<CQvNilReason::Reason>(record.reason), true), {}});
    else if (!record.relation.empty())
        parts_.nilReasons.push_back({nullptr, &FindRelation(record.relation), record.occurrence, record.reason});
}

// The lists stand in the order in which WriteLists writes them. Entries that are dropped are still
// read in full, or the next one would start at the wrong byte.
void qv::ObjectRecordReader::ReadLists(JobReader& stream, const CODESTC& code, const ObjectHead& head)
{
    for (auto [list, count] : {std::pair(&parts_.visible, head.visible), {&parts_.primary, head.primary}}) {
        // The count sizes the list before a single vertex is read. The record must therefore have
        // passed MeasureObjectRecord, which refuses negative counts and lists longer than the
        // data.
        list->resize(count);
        for (VERTSTC& vertex : *list)
            TransferVertex(stream, vertex);
    }
    for (std::size_t i = 0; i < head.relations; ++i) {
        RelationRecord record;
        TransferRelation(stream, record);
        if (record.name.empty())
            ++nameless_;
        else
            parts_.relations.push_back(
                {&FindRelation(record.name), OBJHANDLE::FromValue(record.other), record.otherIsFirst});
    }
    for (std::size_t i = 0; i < head.nilReasons; ++i)
        ReadNilReason(stream, code);
    for (std::size_t i = 0; i < head.descriptionPlacements; ++i) {
        DESCPLACESTC placement;
        TransferDescriptionPlacement(stream, placement);
        placement.key = texts_.Add(placement.key.View().substr(0, longestKey));
        if (!placement.scaleName.IsEmpty() && !placement.key.IsEmpty())
            parts_.descriptionPlacements.push_back(placement);
    }
    for (std::size_t i = 0; i < head.symbolPlacements; ++i) {
        SYMBPLACESTC placement;
        TransferSymbolPlacement(stream, placement);
        if (!placement.scaleName.IsEmpty())
            parts_.symbolPlacements.push_back(placement);
    }
}

// Builds the error for a code that the register does not know and notes in lostWork_ what the user
// loses by it. Fields can't be looked up without a code, so the attributes are compared by their
// names. The stream must stand right behind the head.
CQvError qv::ObjectRecordReader::UnknownCode(JobReader& stream, const ObjectHead& head)
{
    const ObjectFlags flags = FlagsFromFile(head.flags);
    if (!flags.Has(ObjectFlag::Original) &&
        flags.HasAny(ObjectFlag::Entered | ObjectFlag::Changed | ObjectFlag::ChangedExported)) {
        std::string number, identifier, status;
        for (std::size_t i = 0; i < head.attributes; ++i) {
            AttributeHead attribute;
            TransferAttributeHead(stream, attribute, version_);
            const std::string_view name = names_[attribute.name],
                                   value = SplitValue(stream.Bytes().ReadText(attribute.length)).value;
            if (name == SystemField::Number)
                number = value;
            else if (name == SystemField::Identifier)
                identifier = value;
            else if (name == SystemField::Status)
                status = value;
        }
        // What was made here and removed before anybody got it is no loss, and its code can't be changed any more.
        const bool isOver = status == "0" && flags.Has(ObjectFlag::Entered) && !flags.Has(ObjectFlag::ChangedExported);
        // An object entered here, with status "0" and without ChangedExported, is left out. One
        // that was only changed is listed even with that status.
        if (!isOver)
            lostWork_.push_back(Format("kod %i, numer '%s' (%s)", head.code, number, identifier));
    }
    return CQvError(Format("Błędny lub nieznany kod ('%i')!"_pl, head.code) + NameCodeSet(register_), {},
                    ErrorUnknownCode);
}

// A code given by the caller takes precedence over the number in the head. When neither leads to a
// code, the result holds both the error and an object with handles and flags but no code.
qv::Result<MapObject> qv::ObjectRecordReader::Read(ByteReader record, const CODESTC* code)
{
    JobReader stream(record, names_, pool_);
    ObjectHead head;
    TransferHead(stream, head, version_);
    if (!code)
        code = register_.GetCodeByNumber(static_cast<int>(head.code));
    MapObject object = code ? MapObject(*code) : MapObject();
    if (code && object.Kind() == ObjectKind::None)
        return DamagedFile();
    object.handle = OBJHANDLE::FromValue(head.handle);
    object.original = OBJHANDLE::FromValue(head.original);
    object.flags = FlagsFromFile(head.flags);
    if (!code)
        return {std::move(object), UnknownCode(stream, head).SetErrFileAndLine()};
    const auto damaged = [&](std::string_view message) {
        object.SetPackedParts(parts_, packer_); // the message names the object
        return DamagedObject(object, message);
    };
    // parts_ is used again for each record, so what the last one left has to go first.
    ForEachList(parts_, [](auto& list) { list.clear(); });
    parts_.ownPrimitives = nullptr;
    for (std::size_t i = 0; i < head.attributes; ++i)
        ReadAttribute(stream, object);
    // The coordinates come as attributes, so they can't be tested earlier. An object without a
    // position passes.
    if (!object.position.IsNull() && !IsOnEarth(object.position))
        return damaged("Błędne współrzędne punktu."_pl);
    ReadLists(stream, *code, head);
    // Has to follow ReadLists, which may have added nil reasons of unknown fields to the
    // attributes.
    SettleUnknownValues(register_, *code, parts_, [this](std::string_view text) { return texts_.Add(text); });
    if (head.ownPrimitives > 0) {
        // The block is a stream with its own end, so a bad primitive can't read on into other
        // data. The primitives of an Info object are read and tested but not kept.
        JobReader own(stream.Bytes().ReadBlock(head.ownPrimitives), names_, pool_);
        CPrimObjContainer primitives = ReadOwnPrimitives(own);
        if (!own.IsValid())
            return damaged("Błędne dane w pliku PQF!"_pl);
        if (object.Kind() != ObjectKind::Info)
            parts_.ownPrimitives = std::make_shared<CPrimObjContainer>(std::move(primitives));
    }
    object.SetPackedParts(parts_, packer_);
    CountUnknown(unknown_, object);
    return stream.IsValid() ? Result(std::move(object)) : DamagedFile();
}

// --- Writing

void qv::FileNumbering::Add(OBJHANDLE object)
{
    // Each kind is counted by itself, in the order of the calls. If the points with the indexes 7
    // and 3 are added in this order, they get consecutive numbers, and the slots between stay
    // NotWritten. A second call would give an object another number, so each may be added only
    // once.
    const auto kind = static_cast<std::size_t>(object.Kind());
    std::vector<std::uint32_t>& indexes = indexes_[kind];
    if (object.Index() >= indexes.size())
        indexes.resize(object.Index() + 1, NotWritten);
    indexes[object.Index()] = counts_[kind]++;
}

// Gives the handle that an object has in the file, or an empty one if it was not added.
// WriteObjectRecord drops relations and refuses vertices by this.
OBJHANDLE qv::FileNumbering::NumberOf(OBJHANDLE object) const
{
    const auto kind = static_cast<std::size_t>(object.Kind());
    if (kind >= indexes_.size() || object.Index() >= indexes_[kind].size() ||
        indexes_[kind][object.Index()] == NotWritten)
        return {};
    return {object.Kind(), indexes_[kind][object.Index()]};
}

// Must cover the names that the writing functions look up, because a name missing from the table
// is written as None and is lost. X, Y and Status, which OwnValues uses, are not added here and
// have to be in the table as well.
void qv::AddNames(NameTable& names, const MapObject& object)
{
    const PartsView parts = object.Parts();
    for (const ATTRVALSTC& value : parts.attributes)
        names.Add(value.field->name);
    for (const OBJRELSTC& entry : parts.relations)
        names.Add(entry.relation->name);
    for (const NILREASONSTC& nil : parts.nilReasons)
        names.Add(nil.field ? nil.field->name : nil.relation->name);
    for (const DESCPLACESTC& placement : parts.descriptionPlacements)
        for (const PooledText name : {placement.scaleName, placement.secondName, placement.key})
            names.Add(name);
    for (const SYMBPLACESTC& placement : parts.symbolPlacements)
        names.Add(placement.scaleName);
    if (parts.ownPrimitives)
        AddNames(names, *parts.ownPrimitives);
}

namespace {

// The counterpart of SplitValue. With an empty description the zero byte still ends the text.
std::string WithDescription(std::string_view value, std::string_view description)
{
    return std::string(value).append(1, '\0').append(description);
}

// The values that the record keeps in members of its own, as attributes again. Plain vertex points have no state.
std::vector<std::pair<std::string_view, std::string>> OwnValues(const MapObject& object)
{
    std::vector<std::pair<std::string_view, std::string>> values;
    if (object.Kind() == ObjectKind::Point && !object.position.IsNull()) {
        values.emplace_back(SystemField::X, qv::FormatGeneral(object.position.x));
        values.emplace_back(SystemField::Y, qv::FormatGeneral(object.position.y));
    }
    if (!object.IsVertexPoint())
        values.emplace_back(SystemField::Status, WithDescription(object.active ? "1" : removedStatus,
                                                                 qv::DescribeRecordField(object, SystemField::Status)));
    return values;
}

void WriteAttribute(qv::JobWriter& stream, std::string_view field, std::uint32_t occurrence, std::string_view text)
{
    // MeasureObjectRecord has the same limit, so a longer text would make the whole record
    // unreadable.
    stream.RefuseUnless(text.size() <= longestValue);
    const AttributeHead head{stream.IndexOf(field), occurrence, text.size()};
    TransferAttributeHead(stream, head, qv::JobHeader::CurrentVersion);
    stream.Raw(text);
}

void WriteLists(qv::JobWriter& stream, const PartsView& parts, const std::vector<OBJRELSTC>& relations,
                const qv::FileNumbering& numbers)
{
    // Works on a copy, as the point is replaced by its number in the file. The visible vertices
    // have to come before the primary ones, as ReadLists expects them.
    for (VERTSTC vertex : parts.Vertices()) {
        vertex.point = numbers.NumberOf({ObjectKind::Point, vertex.point}).Index();
        TransferVertex(stream, vertex);
    }
    for (const OBJRELSTC& entry : relations) {
        const RelationRecord record{numbers.NumberOf(entry.other).Value(), entry.relation->name, entry.otherIsFirst};
        TransferRelation(stream, record);
    }
    for (const NILREASONSTC& nil : parts.nilReasons) {
        // Of field and relation the unused one is written as None, by which ReadNilReason tells
        // the two cases apart.
        const NilRecord record{nil.field ? stream.IndexOf(nil.field->name) : qv::NameTable::None,
                               nil.relation ? std::string_view(nil.relation->name) : std::string_view(), nil.occurrence,
                               nil.reason};
        TransferNilReason(stream, record);
    }
    for (const DESCPLACESTC& placement : parts.descriptionPlacements)
        TransferDescriptionPlacement(stream, placement);
    for (const SYMBPLACESTC& placement : parts.symbolPlacements)
        TransferSymbolPlacement(stream, placement);
}

// WriteLists does not report a vertex whose point has no number in the file; this test does.
bool HasAllPoints(const PartsView& parts, const qv::FileNumbering& numbers)
{
    const auto isWritten = [&](const VERTSTC& vertex) {
        return static_cast<bool>(numbers.NumberOf({ObjectKind::Point, vertex.point}));
    };
    return std::ranges::all_of(parts.visible, isWritten) && std::ranges::all_of(parts.primary, isWritten);
}

} // namespace

// Returns an empty error on success. On failure some or all of the record is already in the
// stream, so its bytes must not be used.
CQvError qv::WriteObjectRecord(JobWriter& stream, const MapObject& object, const FileNumbering& numbers)
{
    const PartsView parts = object.Parts();
    const auto ownValues = OwnValues(object);
    std::vector<OBJRELSTC> relations = parts.relations;
    // Relations to objects outside the file are left out. This has to happen before the head is
    // filled, whose count must match what WriteLists writes.
    std::erase_if(relations, [&](const OBJRELSTC& entry) { return !numbers.NumberOf(entry.other); });
    std::string own;
    if (parts.ownPrimitives) {
        // The primitives are written to a stream of their own first, because the head states their
        // size in bytes. A failure there is passed on to the outer stream.
        JobWriter primitives = stream.Part();
        WriteOwnPrimitives(primitives, *parts.ownPrimitives);
        stream.RefuseUnless(primitives.IsValid());
        own = primitives.Take();
    }

    ObjectHead head;
    head.code = static_cast<std::uint32_t>(object.code->number);
    head.handle = numbers.NumberOf(object.handle).Value();
    head.original = numbers.NumberOf(object.original).Value();
    head.flags = FlagsToFile(object.flags);
    head.attributes = ownValues.size() + parts.attributes.size();
    head.visible = parts.visible.size();
    head.primary = parts.primary.size();
    head.relations = relations.size();
    head.nilReasons = parts.nilReasons.size();
    head.descriptionPlacements = parts.descriptionPlacements.size();
    head.symbolPlacements = parts.symbolPlacements.size();
    head.ownPrimitives = own.size();
    TransferHead(stream, head, JobHeader::CurrentVersion);

    for (const auto& [field, text] : ownValues)
        WriteAttribute(stream, field, 0, text);
    // Only list values carry a description; the text of other fields is written without a zero
    // byte.
    for (const ATTRVALSTC& value : parts.attributes)
        if (value.field->type == FieldType::List)
            WriteAttribute(stream, value.field->name, value.occurrence,
                           WithDescription(value.value, value.description));
        else
            WriteAttribute(stream, value.field->name, value.occurrence, value.value);
    WriteLists(stream, parts, relations, numbers);
    stream.Raw(own);
    if (stream.IsValid() && HasAllPoints(parts, numbers))
        return {};
    return DamagedObject(object, "Obiekt nie mieści się w formacie PQF!"_pl);
}
