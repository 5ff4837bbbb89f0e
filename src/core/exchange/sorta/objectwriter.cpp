/*
 * Writes one map object as lines of a SORTA file, each led by the letter of its record. Append
 * calls the other methods in a fixed order on one text, then measures what was added against the
 * limits of the format. The kind decides how much is told: Pqv gets flags, empty fields,
 * placements of all scales and own primitives, the other kind a reduced form with the symbol angle
 * in the head. Names outside the code set are written only as far as TellsUnknown and the set in
 * atCentre_ allow.
 */
#include "core/exchange/sorta/objectwriter.h"

#include "core/attributes/attributes.h"
#include "core/database/exportrounding.h"
#include "core/database/unknownvalues.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/packageties.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/report/qvnilreason.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <array>

namespace {

// AppendValues leaves these out, because AppendAuxiliaryPosition joins them into one B record.
constexpr std::string_view auxiliaryFields[] = {SystemField::OtherSystem, SystemField::OtherX, SystemField::OtherY,
                                                SystemField::OtherHeight};

// The flags mark every vertex of an edge, the file just the first and last of a run. With
// FirstEdge on vertices 2, 3 and 4, vertex 2 gets the start bit, 4 the end bit and 3 neither; a
// run of one vertex gets both.
std::uint32_t BitsOf(PartList<VERTSTC> list, std::size_t i)
{
    using namespace qv::VertexBits;
    const VertexFlags flags = list[i].flags;
    std::uint32_t bits = 0;
    const auto add = [&bits](bool isSet, std::uint32_t bit) { bits |= isSet ? bit : 0; };
    add(!flags.Has(VertexFlag::Gap), Drawn);
    add(flags.Has(VertexFlag::ArcStart), ArcStart);
    add(flags.Has(VertexFlag::OuterContour), OuterContour);
    add(flags.Has(VertexFlag::Hole), Hole);
    for (const auto& [edge, start, end] : {std::tuple(VertexFlag::FirstEdge, FirstEdgeStart, FirstEdgeEnd),
                                           {VertexFlag::SecondEdge, SecondEdgeStart, SecondEdgeEnd}}) {
        if (!flags.Has(edge))
            continue;
        // The list is not treated as a ring: a run ends at the last vertex even if the first has
        // the same flag.
        add(i == 0 || !list[i - 1].flags.Has(edge), start);
        add(i + 1 == list.size() || !list[i + 1].flags.Has(edge), end);
    }
    return bits;
}

// NotSet keeps a missing height apart from a height of 0.
double HeightOf(const MapObject& point)
{
    const std::string_view height = point.ValueOf(SystemField::Height);
    return height.empty() ? qv::NotSet : qv::LeadingReal(height);
}

void AppendValueLine(std::string& text, std::string_view name, std::string_view value)
{
    text.append("C,").append(name) += '=';
    qv::AppendOnLine(text, value);
    text += '\n';
}

// Readers count the lines of each letter, and one value may take several.
bool HasTooManyLines(std::string_view text)
{
    // A letter and a line break. A text of n lines has at least 2n characters, so one of up to
    // twice MostRecords cannot exceed the limit and need not be counted.
    constexpr std::size_t shortestLine = 2;
    if (text.size() <= qv::MostRecords * shortestLine)
        return false;
    std::array<std::size_t, 256> counts{};
    qv::LineReader lines(text);
    // Only the first character matters. The cast keeps characters above 127 from becoming negative
    // indexes.
    for (std::string_view line; lines.Next(line);)
        if (!line.empty())
            ++counts[static_cast<unsigned char>(line.front())];
    return std::ranges::any_of(std::string_view("CDVM"), [&](char letter) {
        return counts[static_cast<unsigned char>(letter)] > qv::MostRecords;
    });
}

bool HasLineBeyond(std::string_view text, std::size_t longest)
{
    // As soon as the rest is no longer than the limit, no line in it can be, so the search ends
    // early.
    while (text.size() > longest) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        if (end > longest)
            return true;
        // There is a line break at `end` here: without one, `end` would be the size of the rest,
        // which is above the limit, and the function would have returned.
        text.remove_prefix(end + 1);
    }
    return false;
}

} // namespace

// Originals go by their handle even if they have an identifier; other objects fall back on it only
// when the identifier is empty. Vertices and relations use the same method as the head, so
// references match the object they mean.
std::string qv::SortaObjectWriter::IdentifierOf(const MapObject& object) const
{
    const std::string_view identifier =
        object.flags.Has(ObjectFlag::Original) ? std::string_view() : object.ValueOf(SystemField::Identifier);
    return identifier.empty() ? std::to_string(object.handle.Value()) : std::string(identifier);
}

double qv::SortaObjectWriter::Rounded(double coordinate) const
{
    return RoundCoordForExport(database_, coordinate, writing_.fullPrecision);
}

CQvError qv::SortaObjectWriter::Append(std::string& text, const MapObject& object) const
{
    constexpr std::size_t longestOldLine = 1023;
    // The text may already hold other objects; the checks below look only at what is added from
    // here. On an error the added lines stay in the text, so the caller has to deal with them.
    const std::size_t start = text.size();
    const PartsView parts = object.Parts();
    FieldWriter writer(text);
    AppendHead(text, writer, object);
    AppendVertices(text, writer, object);
    AppendAuxiliaryPosition(text, writer, object);
    AppendValues(text, object);
    AppendPlacements(text, writer, parts);
    if (writing_.kind == SortaKind::Pqv && parts.ownPrimitives)
        AppendOwnPrimitives(text, writer, *parts.ownPrimitives);
    AppendRelations(text, writer, object);
    text += '\n';
    const std::string_view written = std::string_view(text).substr(start);
    // The vertex lists are compared with the limit one by one, not by their sum. B lines are
    // therefore missing from the letters that HasTooManyLines counts.
    if (!writer.IsValid() || std::max(parts.visible.size(), parts.primary.size()) > qv::MostRecords ||
        HasTooManyLines(written))
        return CQvError(Format("Obiekt '%s' (%s) nie mieści się w formacie SORTA!"_pl, object.code->name,
                               IdentifierOf(object)),
                        {}, ErrorDamaged)
            .SetErrFileAndLine();
    // A line of exactly 1023 characters still passes. This is a mere warning, since the object
    // itself is complete in the text.
    if (HasLineBeyond(written, longestOldLine))
        return CQvError::Warning(Format("Obiekt '%s' (%s): starsze programy obetną wiersz dłuższy niż %i znaki."_pl,
                                        object.code->name, IdentifierOf(object), longestOldLine));
    return {};
}

void qv::SortaObjectWriter::AppendHead(std::string& text, FieldWriter& writer, const MapObject& object) const
{
    // The head may hold just a view of it, so the string has to live until TransferHead is done.
    const std::string identifier = IdentifierOf(object);
    SortaHead head{object.code->name, TypeOf(object.code->type), identifier, NotSet, 0};
    if (writing_.kind == SortaKind::Pqv)
        head.flags = FlagsToSorta(object.flags);
    else
        head.angle = PointSymbolAngle(object);
    text += 'A';
    TransferHead(writer, head, writing_.kind);
    text += '\n';
}

// The angle in grads of the point symbol as placed in the scale of the job, or NotSet if it was
// not moved or its angle is automatic. Stored angles are in radians: a quarter turn, about 1.5708,
// becomes 100. If several placements match, the last one decides, even when its angle is not set.
double qv::SortaObjectWriter::PointSymbolAngle(const MapObject& object) const
{
    constexpr std::uint8_t automaticAngle = 1;
    double angle = NotSet;
    for (const SYMBPLACESTC& placement : object.Parts().symbolPlacements)
        if (placement.scaleName.View() == database_.GetScaleName() && placement.kind == SYMBPLACESTC::Kind::Moved &&
            placement.key == PointSymbolKey && !(placement.flags & automaticAngle))
            angle = IsSet(placement.parameters[1]) ? placement.parameters[1] / RadiansPerGrad : NotSet;
    return angle;
}

// --- Geometry

void qv::SortaObjectWriter::AppendVertices(std::string& text, FieldWriter& writer, const MapObject& object) const
{
    if (object.Kind() == ObjectKind::Point) {
        if (object.position.IsNull())
            return;
        // For points, only texts name themselves in the vertex, too.
        const std::string identifier = object.code->type == CodeType::Text ? IdentifierOf(object) : std::string();
        text += 'B';
        TransferVertex(
            writer,
            SortaVertex{identifier, Rounded(object.position.x), Rounded(object.position.y), HeightOf(object), 0, {}});
        text += '\n';
        return;
    }
    const PartsView parts = object.Parts();
    // One vertex says enough without bits, as long as it can belong to one list only.
    const bool hasBits = parts.visible.size() + parts.primary.size() > 1 || !parts.primary.empty();
    const std::uint32_t both = VertexBits::VisibleList | VertexBits::PrimaryList;
    // The primary list comes first. If it is empty, the visible vertices carry both list bits and
    // stand for both geometries, so they are written once.
    AppendList(text, writer, parts.primary, VertexBits::PrimaryList, hasBits);
    AppendList(text, writer, parts.visible, parts.primary.empty() ? both : VertexBits::VisibleList, hasBits);
}

void qv::SortaObjectWriter::AppendList(std::string& text, FieldWriter& writer, PartList<VERTSTC> list,
                                       std::uint32_t listBits, bool hasBits) const
{
    for (std::size_t i = 0; i < list.size(); ++i) {
        const MapObject* point = database_.GetVertexPoint(list[i]);
        // A vertex whose point is gone or has no position gets no line.
        if (!point || point->position.IsNull())
            continue;
        // An identifier tells readers that the vertex lies on another object; a point that exists
        // merely as a vertex gets none.
        const std::string identifier = point->IsVertexPoint() ? std::string() : IdentifierOf(*point);
        text += 'B';
        TransferVertex(writer, SortaVertex{identifier,
                                           Rounded(point->position.x),
                                           Rounded(point->position.y),
                                           HeightOf(*point),
                                           hasBits ? BitsOf(list, i) | listBits : 0,
                                           {}});
        text += '\n';
    }
}

void qv::SortaObjectWriter::AppendAuxiliaryPosition(std::string& text, FieldWriter& writer,
                                                    const MapObject& object) const
{
    const std::string_view system = object.ValueOf(SystemField::OtherSystem);
    const std::string_view x = object.ValueOf(SystemField::OtherX), y = object.ValueOf(SystemField::OtherY),
                           height = object.ValueOf(SystemField::OtherHeight);
    // The height may be missing, the other three may not: the name of the system at the end of the
    // record is what sets it apart from an ordinary vertex.
    if (system.empty() || x.empty() || y.empty())
        return;
    text += 'B';
    TransferVertex(writer, SortaVertex{{},
                                       Rounded(LeadingReal(x)),
                                       Rounded(LeadingReal(y)),
                                       height.empty() ? NotSet : LeadingReal(height),
                                       0,
                                       system});
    text += '\n';
}

// --- Values

namespace {

// What one file name has in common with those of its description and its reason for having no value.
void AppendUnknown(std::string& text, std::string_view stem, const std::vector<ATTRVALSTC>& unknown)
{
    std::uint32_t last = 0;
    std::array<std::string_view, 4> names; // in the order of their lines
    // The position here is the index into `names`, so the reason has to stay last: the loop below
    // treats names.back() differently. UnknownName must yield one of these four endings, as the
    // index is not checked.
    constexpr std::array<std::string_view, 4> endings = {"", qv::ValueEnding, qv::DescriptionEnding, qv::NilEnding};
    for (const ATTRVALSTC& entry : unknown) {
        const qv::UnknownName name(entry.field->name);
        if (name.stem != stem)
            continue;
        last = std::max(last, entry.occurrence);
        names[static_cast<std::size_t>(std::ranges::find(endings, name.ending) - endings.begin())] = entry.field->name;
    }
    // Readers count the lines of the values.
    if (last > 0 && names[0].empty() && names[1].empty() && names[2].empty())
        names[0] = stem;
    // Gaps get empty lines so that later values keep their repetition. A stem with just a reason
    // at occurrence 2 gives three empty value lines and then the reason. A missing reason gets no
    // line: behind a filled value, even an empty one would make NextOccurrence open another
    // repetition.
    for (std::uint32_t i = 0; i <= last; ++i)
        for (const std::string_view name : names) {
            const auto entry = std::ranges::find_if(
                unknown, [&](const ATTRVALSTC& one) { return one.occurrence == i && one.field->name == name; });
            if (entry != unknown.end())
                AppendValueLine(text, name, entry->value);
            else if (!name.empty() && name != names.back())
                AppendValueLine(text, name, {});
        }
}

} // namespace

// The centre sent what it knows of its objects.
bool qv::SortaObjectWriter::TellsUnknown(const MapObject& object) const
{
    // Without a package there is no restriction.
    return !writing_.package || IsKnownToCentre(object.flags);
}

// A new one has such values from somebody with another code set. That may be newer than the centre's, or older.
std::vector<ATTRVALSTC> qv::SortaObjectWriter::UnknownToTell(const MapObject& object) const
{
    std::vector<ATTRVALSTC> values = UnknownValues(object);
    // What is left are values whose field the set of the centre has for this code.
    if (!TellsUnknown(object))
        std::erase_if(values, [&](const ATTRVALSTC& value) { return !atCentre_.HasField(*object.code, *value.field); });
    return values;
}

void qv::SortaObjectWriter::AppendValues(std::string& text, const MapObject& object) const
{
    const FieldNames& names = names_[*object.code];
    std::vector<ATTRVALSTC> unknown = UnknownToTell(object);
    // What has been written is erased, so the loop at the end of the method finds only stems that
    // have no place among the known fields.
    const auto appendUnknown = [&](std::string_view stem) {
        AppendUnknown(text, stem, unknown);
        std::erase_if(unknown, [stem](const ATTRVALSTC& entry) { return UnknownName(entry.field->name).stem == stem; });
    };
    for (const NamedField& named : names.InFileOrder()) {
        const std::string& name = named.field->name;
        if (std::ranges::find(auxiliaryFields, name) != std::end(auxiliaryFields))
            continue;
        // The set knows the field otherwise than the centre: as a text in place of a list, or without reasons.
        const auto isOfField = [&name](const ATTRVALSTC& entry) { return UnknownName(entry.field->name).stem == name; };
        const auto hasValue = [&] {
            return std::ranges::find(object.Parts().attributes, named.field, &ATTRVALSTC::field) !=
                   object.Parts().attributes.end();
        };
        if (std::ranges::none_of(unknown, isOfField)) {
            AppendField(text, object, named, {});
        } else if (hasValue()) {
            // The known value takes precedence: AppendField picks just the reasons from the
            // unknown entries, for repetitions without a value, and the others are dropped with
            // them.
            AppendField(text, object, named, unknown);
            std::erase_if(unknown, isOfField);
        } else {
            appendUnknown(name);
        }
    }
    // Ends because each call erases at least the front entry, whose stem it was given.
    while (!unknown.empty())
        appendUnknown(std::string(UnknownName(unknown.front().field->name).stem));
}

void qv::SortaObjectWriter::AppendField(std::string& text, const MapObject& object, const NamedField& named,
                                        std::span<const ATTRVALSTC> unknown) const
{
    const FIELDDEFSTC& field = *named.field;
    const PartsView parts = object.Parts();
    // The status comes from the object, not from an attribute, and always has a line;
    // ObjectValues::Set reads "0" back as inactive.
    if (field.name == SystemField::Status)
        return AppendValueLine(text, named.value, object.active ? "1" : "0");
    std::size_t count = 0;
    // Repetitions of a group are counted over the object, so this field may get lines for
    // repetitions in which it is empty itself.
    if (!field.group.empty())
        count = ObjCountFieldValues(object, field);
    else if (std::ranges::find(parts.attributes, &field, &ATTRVALSTC::field) != parts.attributes.end() ||
             std::ranges::find(parts.nilReasons, &field, &NILREASONSTC::field) != parts.nilReasons.end())
        count = 1;
    if (count == 0) {
        // In a Pqv file an empty line says that the field is known but has no value;
        // FindFieldsWithoutLine depends on that. Fields that the program keeps itself would only
        // look like a loss, so they are left out.
        const bool isKeptByProgram = field.name == SystemField::Identifier || field.name.starts_with("_s.");
        if (writing_.kind == SortaKind::Pqv && !isKeptByProgram)
            AppendValueLine(text, named.value, {});
        return;
    }
    for (std::uint32_t i = 0; i < count; ++i) {
        const auto value = FindEntry(parts.attributes, field.name, i);
        // Readers count the lines, so a repetition without a value has one too.
        AppendValueLine(text, named.value, value ? value->value.View() : std::string_view());
        if (!named.description.empty())
            AppendValueLine(text, named.description, value ? value->description.View() : std::string_view());
        if (value)
            continue;
        // Reasons must follow the empty value line: NextOccurrence then counts them to that
        // repetition instead of opening a new one.
        for (const ATTRVALSTC& entry : unknown)
            if (entry.occurrence == i && entry.field->name == field.name + std::string(NilEnding))
                AppendValueLine(text, entry.field->name, entry.value);
        if (named.nilReason.empty())
            continue;
        for (const NILREASONSTC& nil : parts.nilReasons)
            if (nil.field == &field && nil.occurrence == i)
                AppendValueLine(text, named.nilReason,
                                CQvNilReason::GetGmlCode(static_cast<CQvNilReason::Reason>(nil.reason), true));
    }
}

// --- Placements and relations

void qv::SortaObjectWriter::AppendPlacements(std::string& text, FieldWriter& writer, const PartsView& parts) const
{
    const bool isExport = writing_.kind == SortaKind::Pqv;
    for (const DESCPLACESTC& placement : parts.descriptionPlacements) {
        // The reduced form has no Y record to name a scale, so only placements in the scale of the
        // job, without a second name, can be told.
        if (!isExport && (placement.scaleName.View() != database_.GetScaleName() || !placement.secondName.IsEmpty()))
            continue;
        // Older readers do not know the label of the name and shall pass over it.
        const std::string_view hidden =
            isExport && placement.key.View() == NameLabelKey && placement.number == 0 ? ";" : "";
        text.append(hidden) += 'D';
        TransferDescription(writer, placement, writing_.kind);
        text += '\n';
        if (!isExport)
            continue;
        // A Y record belongs to the placement right before it, so nothing may come between the
        // two. It is hidden along with its D line, or older readers would tie it to an earlier
        // record.
        text.append(hidden) += 'Y';
        writer.Name(placement.scaleName);
        writer.Name(placement.secondName);
        text += '\n';
    }
    // Of the symbols, the other kind tells just the angle that AppendHead has put into the head.
    if (!isExport)
        return;
    for (const SYMBPLACESTC& placement : parts.symbolPlacements) {
        text += 'V';
        TransferSymbol(writer, placement);
        text += "\nY";
        writer.Name(placement.scaleName);
        text += '\n';
    }
}

void qv::SortaObjectWriter::AppendRelations(std::string& text, FieldWriter& writer, const MapObject& object) const
{
    const PartsView parts = object.Parts();
    const bool isExport = writing_.kind == SortaKind::Pqv;
    // Only Pqv says which of the two objects comes first. The other kind has no room for that, so
    // the loop below leaves out relations in which the other object is first.
    const auto append = [&](std::string_view other, std::string_view name, bool otherIsFirst) {
        text += 'E';
        writer.Text(other);
        writer.Text(name);
        if (isExport)
            writer.Integer(otherIsFirst);
        text += '\n';
    };
    // Relations of the code set may always be named. An unknown one needs the set of the centre to
    // have it, or both objects to pass TellsUnknown; for a reason there is no second object and
    // `other` is null.
    const auto mayName = [&](const RELATIONSTC& relation, const MapObject* other) {
        return !relation.isUnknown || atCentre_.HasRelation(relation) ||
               (TellsUnknown(object) && (!other || TellsUnknown(*other)));
    };
    // Objects that are no longer live are skipped, and in a package also those that cannot be tied
    // there, so that no line refers to them.
    for (const OBJRELSTC& entry : parts.relations)
        if (const MapObject* other = database_.GetLiveObject(entry.other);
            other && mayName(*entry.relation, other) && (isExport || !entry.otherIsFirst) &&
            (!writing_.package || CanBeTiedInPackage(database_, *other, *writing_.package)))
            append(IdentifierOf(*other), entry.relation->name, entry.otherIsFirst);
    // The reason takes the place of the other object's identifier, and the ending ".v" on the name
    // tells the two kinds of line apart.
    for (const NILREASONSTC& nil : parts.nilReasons)
        if (nil.relation && mayName(*nil.relation, nullptr))
            append(CQvNilReason::GetGmlCode(static_cast<CQvNilReason::Reason>(nil.reason), true),
                   nil.relation->name + ".v", false);
}
