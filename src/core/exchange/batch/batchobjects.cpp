#include "core/exchange/batch/batchobjects.h"

#include "core/attributes/attributes.h"
#include "core/attributes/recordfields.h"
#include "core/database/faults.h"
#include "core/exchange/batch/batchkeys.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr int noCoordinates = 112, ValueNotAccepted = 107;

double Number(std::string_view text)
{
    return ParseReal(WithPoint(text)).value_or(NotSet);
}

std::size_t FindColumn(const BatchColumns& columns, std::string_view name)
{
    const auto found = std::ranges::find_if(columns, [name](std::string_view one) { return EqualNoCase(one, name); });
    return found == columns.end() ? 0 : static_cast<std::size_t>(found - columns.begin());
}

} // namespace

const std::vector<BatchObjectReader::Meaning>& BatchObjectReader::MeaningsOf(const BatchColumns& columns,
                                                                             const CODESTC& code)
{
    const auto [place, isNew] = meanings_.try_emplace({&columns, &code});
    if (!isNew)
        return place->second;
    const CGCodeRegister& codes = database_.GetRegister();
    for (std::size_t i = 1; i < columns.size(); ++i) {
        const std::string_view name = columns[i];
        const FIELDDEFSTC* field = codes.GetCodeFieldDef(name, &code);
        std::size_t description = 0;
        if (!field && name.ends_with(".n")) {
            const std::string_view plain = name.substr(0, name.size() - 2);
            field = codes.GetCodeFieldDef(plain, &code);
            description = FindColumn(columns, std::string(plain) + ".d");
        }
        if (field && FindRecordField(field->name) != RecordField::Code)
            place->second.push_back({field, i, description});
    }
    return place->second;
}

void BatchObjectReader::Set(ImportedObject& imported, const Meaning& meaning, const BatchLine& line)
{
    const std::string_view given = line.At(meaning.value);
    const std::string value = meaning.field->type == FieldType::Real ? WithPoint(given) : std::string(given);
    const RecordField member = FindRecordField(meaning.field->name);
    if (member == RecordField::Status)
        imported.object.active = value != "0"; // whatever is not "removed" is there
    if (member != RecordField::None || value.empty())
        return;
    const std::string_view description = meaning.description == 0 ? std::string_view() : line.At(meaning.description);
    const StoredText stored = LookupDictValue(database_, nullptr, *meaning.field, value, description);
    if (!stored.isAccepted)
        imported.warnings.push_back(
            CQvError(Format("Błędna lub zbyt długa wartość atrybutu '%s=%s'."_pl, meaning.field->name, value), {},
                     ValueNotAccepted));
    if (!stored.value.empty())
        imported.object.EditParts().attributes.push_back(
            {meaning.field, texts_.Add(stored.value), texts_.Add(stored.description), 0});
}

ImportedObject BatchObjectReader::Make(const BatchLine& line, const BatchColumns& columns, const CODESTC& code)
{
    ImportedObject imported;
    imported.object.code = &code;
    for (const Meaning& meaning : MeaningsOf(columns, code))
        Set(imported, meaning, line);
    if (CodeTypeToKind(code.type) != ObjectKind::Point)
        return imported;
    constexpr double farthest = 1e8;
    const CQvPoint2 position = PositionOf(line);
    if (!position.IsNull() && std::max(std::abs(position.x), std::abs(position.y)) <= farthest)
        imported.object.position = position;
    else if (!position.IsNull())
        imported.error = CQvError("Błędne współrzędne punktu."_pl, {}, faults::WrongPosition);
    else if (!code.flags.Has(CodeFlag::NoGeometry))
        imported.error = CQvError("Brak współrzędnych w nagłówku obiektu!"_pl, {}, noCoordinates);
    return imported;
}

ImportedObject BatchObjectReader::Read(const BatchObject& object)
{
    const BatchColumns& columns = object.part->objectColumns;
    ImportedObject imported = Make(BatchLine(object.line, columns, object.part->separator), columns, *object.code);
    imported.line = object.number;
    imported.name = imported.object.ValueOf(SystemField::Identifier);
    return imported;
}

ImportedObject BatchObjectReader::ReadPoint(const BatchObject& user, const BatchPoint& point)
{
    const BatchColumns& columns = user.part->pointColumns;
    ImportedObject imported = Make(BatchLine(point.line, columns, user.part->separator), columns, *point.code);
    imported.line = user.number;
    return imported;
}

void BatchObjectReader::KeepWithoutColumn(MapObject& next, const MapObject& stored, const BatchColumns& columns)
{
    const std::vector<Meaning>& meanings = MeaningsOf(columns, *next.code);
    // Where the first flat is another one now, nothing of the former one fits it.
    const auto isOfOther = [&](const FIELDDEFSTC& inFile) {
        return next.ValueOf(inFile.name) != stored.ValueOf(inFile.name);
    };
    const auto isLacking = [&](const FIELDDEFSTC& field) {
        return std::ranges::none_of(meanings, [&](const Meaning& meaning) {
            return meaning.field == &field ||
                   (!field.group.empty() && meaning.field->group == field.group && isOfOther(*meaning.field));
        });
    };
    for (const ATTRVALSTC& value : stored.Parts().attributes) {
        // The date is the version's own: without one it is unknown how old the file is.
        const bool isKept = value.occurrence == 0 && !EqualNoCase(value.field->name, SystemField::ModificationDate);
        const FIELDDEFSTC* field =
            isKept ? database_.GetRegister().GetCodeFieldDef(value.field->name, next.code) : nullptr;
        if (field && isLacking(*field))
            SetEntry(next.EditParts().attributes, *field, value.value, 0, value.description);
    }
}

// --- Vertices

CQvPoint2 PositionOf(const BatchLine& line)
{
    return {Number(line[SystemField::X]), Number(line[SystemField::Y])};
}

static bool HasHeight(const MapObject& point, double height, double tolerance)
{
    return !IsSet(height) || std::abs(LeadingReal(point.ValueOf(SystemField::Height)) - height) <= tolerance;
}

OBJHANDLE FindBatchPointAt(const ImportTarget& job, const CODESTC& user, const CODESTC& code,
                           const ImportedVertex& vertex, double tolerance)
{
    // One of the code itself goes first, then one that was not removed, then the older one.
    std::tuple best(true, user.vertexCodes.end(), false, OBJHANDLE());
    job.ForEachPointNear(vertex.position, tolerance, [&](const MapObject& point) {
        if (!HasHeight(point, vertex.height, tolerance))
            return;
        const bool isOther = point.code != &code;
        const auto rank = isOther ? std::ranges::find(user.vertexCodes, point.code->number) : user.vertexCodes.begin();
        best = std::min(best, std::tuple(isOther, rank, !point.active, point.handle));
    });
    return std::get<OBJHANDLE>(best);
}

static BatchVertex ReadVertex(const BatchPart& part, const BatchPoint& point)
{
    const BatchLine line(point.line, part.pointColumns, part.separator);
    const std::string_view type = line[batchkey::VertexType];
    const auto has = [type](char letter) { return type.find(letter) != std::string_view::npos; };
    BatchVertex read{&point, {}, has(batchkey::Primary)};
    ImportedVertex& vertex = read.vertex;
    vertex.position = PositionOf(line);
    vertex.height = Number(line[SystemField::Height]);
    vertex.flags.Set(VertexFlag::Gap, has(batchkey::Gap));
    vertex.flags.Set(VertexFlag::ArcStart, has(batchkey::ArcStart));
    vertex.flags.Set(VertexFlag::FirstEdge, has(batchkey::FirstEdge));
    vertex.flags.Set(VertexFlag::SecondEdge, has(batchkey::SecondEdge));
    return read;
}

std::vector<BatchVertex> ReadBatchVertices(const BatchObject& object)
{
    std::vector<BatchVertex> vertices;
    vertices.reserve(object.points.size());
    for (const BatchPoint& point : object.points)
        vertices.push_back(ReadVertex(*object.part, point));
    return vertices;
}

} // namespace qv
