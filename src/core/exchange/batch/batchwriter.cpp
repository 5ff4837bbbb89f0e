/*
 * Writes the objects of a job, or a selection of them, as a batch file. WriteBatch first collects
 * the pairs of table and object kind that have something to write, because the header tells their
 * number, then lets BatchWriter make the text of one part after another and writes each to a
 * SafeFile, which is committed at the end. Within a part the column line and the object lines
 * follow one list of columns, so both must change together. BatchWriter also counts what it wrote
 * and which objects lost further values.
 */
#include "core/attributes/attributes.h"
#include "core/attributes/recordfields.h"
#include "core/database/exportrounding.h"
#include "core/database/objectset.h"
#include "core/exchange/batch/batchfile.h"
#include "core/exchange/batch/batchkeys.h"
#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "core/register/presentation.h"
#include "core/register/programtitle.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace {

using namespace qv;

// The column lines and the separator line of the header spell this character out themselves, so a
// change here must be made there too.
constexpr char divider = '|';

// A column of the objects; a value from a list has a second one for its description.
struct Column
{
    const FIELDDEFSTC* field;
    bool isDescribed;
};

class BatchWriter
{
public:
    // Keeps references to the database and the options, which must outlive the writer. Without a
    // selection chosen_ stays empty, and IsChosen then lets everything through.
    BatchWriter(const CGDatabase& database, const SaveOptions& options) : database_(database), options_(options)
    {
        if (options.selection)
            chosen_.Insert(*options.selection);
    }

    std::string Header(std::size_t partCount) const
    {
        const JobData& job = database_.GetJob();
        const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
        std::string text = Format("# %s wyd. %s     DATA: %02d-%02d-%d   GODZ: %02d:%02d\n",
                                  ProgramTitle(database_.GetRegister().GetOffice()), InstalledVersion.Text(),
                                  now.GetDay(), now.GetMonth(), now.GetYear(), now.GetHour(), now.GetMinute());
        text.append(batchkey::PartCount) += std::to_string(partCount) + "\n";
        // Values pass through AppendValue, so a line break in a name cannot start a new line of
        // the header.
        const auto add = [&text](std::string_view key, std::string_view value) {
            text.append("#").append(key) += '=';
            AppendValue(text, value);
            text += '\n';
        };
        add(batchkey::Letters, "WINDOWS");
        if (!job.ucs.GetName().empty())
            add(batchkey::Ucs, job.ucs.GetName());
        add(batchkey::Scale, Format("%i", ScaleDenominator(job.mapScale)));
        add(batchkey::Unit, job.cadastralUnit);
        add(batchkey::Precinct, job.cadastralPrecinct);
        add(batchkey::Sheet, job.cadastralSheet);
        add(batchkey::View, job.view.name);
        text.append("#").append(batchkey::Separator).append("=|\n");
        return text;
    }

    // Must accept the same codes and objects as ObjectsOf. Otherwise the number of parts in the
    // header would differ from the parts that follow.
    bool HasPart(const TABLESTC& table, ObjectKind kind) const
    {
        return std::ranges::any_of(table.codes, [&](const CODESTC* code) {
            const bool isOfKind = code->type != CodeType::Vertex && CodeTypeToKind(code->type) == kind;
            return isOfKind && std::ranges::any_of(database_.WithRemoved().GetObjectsOfCode(*code),
                                                   [this](OBJHANDLE object) { return IsChosen(object); });
        });
    }

    // The objects of one kind that the codes of a table have; nothing without any.
    std::string Part(const TABLESTC& table, ObjectKind kind)
    {
        // The caller has made sure that the table has a category, whose name opens the part.
        const std::vector<const MapObject*> objects = ObjectsOf(table, kind);
        if (objects.empty())
            return {};
        const std::vector<Column> columns = ColumnsOf(table, objects);
        std::string text = "#" + table.category->name + "=_code.n";
        // A described column takes two places, name.n for the value and name.d for its
        // description. AppendObject writes two values for it in the same order.
        for (const Column& column : columns) {
            text.append("|").append(column.field->name);
            if (column.isDescribed)
                text.append(".n|").append(column.field->name).append(".d");
        }
        text += '\n';
        // Compares by the order of ObjectKind, so a new or moved kind changes which parts get the
        // line of point columns.
        if (kind >= ObjectKind::Line)
            AppendPointColumns(text);
        for (const MapObject* object : objects) {
            AppendObject(text, *object, columns);
            AppendPoints(text, *object);
        }
        written_ += objects.size();
        // Counts objects, not values: one with three values of a field and two of another adds 1.
        cut_ += static_cast<std::size_t>(std::ranges::count_if(objects, [](const MapObject* object) {
            return std::ranges::any_of(object->Parts().attributes,
                                       [](const ATTRVALSTC& value) { return value.occurrence > 0; });
        }));
        return text.append("#").append(batchkey::End) += '\n';
    }

    std::size_t CountWritten() const { return written_; }
    // Objects with further values of a field: a line has room for one of each.
    std::size_t CountCut() const { return cut_; }

private:
    // Replaces one character by one space: a|b becomes a b. Left as they are, a divider would
    // shift the following columns and a line break would split the line.
    static void AppendValue(std::string& text, std::string_view value)
    {
        for (const char letter : value)
            text += letter == divider || letter == '\n' || letter == '\r' || letter == '\0' ? ' ' : letter;
    }

    bool IsChosen(OBJHANDLE object) const { return !options_.selection || chosen_.Contains(object); }

    // Gathers the objects of all codes of the table that have this kind. Sorting by handle mixes
    // the codes, so the order in the file does not depend on the order of the codes in the table.
    std::vector<const MapObject*> ObjectsOf(const TABLESTC& table, ObjectKind kind) const
    {
        std::vector<const MapObject*> objects;
        for (const CODESTC* code : table.codes) {
            if (code->type == CodeType::Vertex || CodeTypeToKind(code->type) != kind)
                continue;
            for (const OBJHANDLE handle : database_.WithRemoved().GetObjectsOfCode(*code))
                if (IsChosen(handle))
                    objects.push_back(database_.GetLiveObject(handle));
        }
        std::ranges::sort(objects, {}, &MapObject::handle);
        return objects;
    }

    // A field gets a column only when at least one of these objects has a value for it, so two
    // exports of the same table may differ in columns. The code is skipped, since every line
    // begins with it.
    static std::vector<Column> ColumnsOf(const TABLESTC& table, const std::vector<const MapObject*>& objects)
    {
        std::vector<Column> columns;
        for (const FIELDDEFSTC& field : table.fields) {
            const RecordField member = FindRecordField(field.name);
            const bool isUsed =
                member != RecordField::Code && std::ranges::any_of(objects, [&field](const MapObject* object) {
                    return ObjGetAttrValue(*object, field.name).has_value();
                });
            // Only list fields that are no members of the record itself have a description beside
            // the value.
            if (isUsed)
                columns.push_back({&field, field.type == FieldType::List && member == RecordField::None});
        }
        return columns;
    }

    // An unset coordinate becomes an empty text, which leaves its column empty instead of showing
    // a number.
    std::string Coordinate(double value) const
    {
        return IsSet(value) ? FormatGeneral(RoundCoordForExport(database_, value, options_.fullPrecision))
                            : std::string();
    }

    void AppendObject(std::string& text, const MapObject& object, const std::vector<Column>& columns) const
    {
        text += object.code->name;
        for (const Column& column : columns) {
            const std::string value = ObjGetAttrValue(object, column.field->name).value_or("");
            text += divider;
            // The value of a coordinate field is text, so it is read back as a number and rounded
            // like the coordinates of the vertices.
            if (IsCoordinateField(column.field->name) && !value.empty())
                text += Coordinate(LeadingReal(value));
            else
                AppendValue(text, value);
            if (!column.isDescribed)
                continue;
            text += divider;
            // The divider is already written, so a value without a stored entry leaves an empty
            // description and the later columns stay in place.
            if (const auto entry = FindAttrValue(object, column.field->name))
                AppendValue(text, entry->description.View());
        }
        text += '\n';
    }

    // The order of these columns must match what AppendPoint writes: code, both numbers, the place
    // fields, x, y, height and the letters of the vertex.
    static void AppendPointColumns(std::string& text)
    {
        text.append("#").append(batchkey::Points).append("=_code.n|_number|NRI");
        for (const std::string_view field : batchkey::PlaceFields)
            text.append("|").append(field);
        text.append("|_X|_Y|_H|").append(batchkey::VertexType) += '\n';
    }

    // Primary vertices come before the visible ones. An object with visible vertices alone marks
    // them with batchkey::Only, so the letter tells whether a second list exists.
    void AppendPoints(std::string& text, const MapObject& object) const
    {
        const PartsView parts = object.Parts();
        for (const VERTSTC& vertex : parts.primary)
            AppendPoint(text, vertex, batchkey::Primary);
        for (const VERTSTC& vertex : parts.visible)
            AppendPoint(text, vertex, parts.primary.empty() ? batchkey::Only : batchkey::Visible);
    }

    void AppendPoint(std::string& text, const VERTSTC& vertex, char list) const
    {
        const MapObject* point = database_.GetVertexPoint(vertex);
        // A vertex without a point object gets no line, since its code, numbers and coordinates
        // all come from that object.
        if (!point)
            return;
        text += point->code->name;
        const auto add = [&](std::string_view value) {
            text += divider;
            AppendValue(text, value);
        };
        add(point->ValueOf(SystemField::Number));
        add(point->ValueOf(SystemField::PreviousNumber));
        for (const std::string_view field : batchkey::PlaceFields)
            add(point->ValueOf(field));
        add(Coordinate(point->position.x));
        add(Coordinate(point->position.y));
        add(point->ValueOf(SystemField::Height));
        text += divider;
        // All letters share the last column without dividers: the gap first, then the letter of
        // the list, then those flags that are set. A plain vertex has the letter of the list only.
        if (vertex.flags.Has(VertexFlag::Gap))
            text += batchkey::Gap;
        text += list;
        for (const auto& [flag, letter] : {std::pair{VertexFlag::ArcStart, batchkey::ArcStart},
                                           {VertexFlag::FirstEdge, batchkey::FirstEdge},
                                           {VertexFlag::SecondEdge, batchkey::SecondEdge}})
            if (vertex.flags.Has(flag))
                text += letter;
        text += '\n';
    }

    const CGDatabase& database_;
    const SaveOptions& options_;
    ObjectSet chosen_;
    std::size_t written_ = 0, cut_ = 0;
};

} // namespace

// Returns the number of objects written. Every early return comes before Commit or from its
// failure, and the text reaches the file in the order header, then parts.
Result<std::size_t> qv::WriteBatch(const CGDatabase& database, const std::filesystem::path& path,
                                   const SaveOptions& options, OperationHost& host)
{
    host.BeginStep("Zapis obiektów..."_pl);
    SafeFile file(path, options.keepBackup ? Backup::KeepOldAsBak : Backup::None);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    // Points go first, so that whoever reads lines knows them already.
    BatchWriter writer(database, options);
    // Grouped by kind first and by table second, so a table with points and lines gives two
    // separate parts. Tables without a category or an identifier are passed over.
    std::vector<std::pair<const TABLESTC*, ObjectKind>> parts;
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
        for (const auto& table : database.GetRegister().GetTables())
            if (table->category && !table->identifier.empty() && writer.HasPart(*table, kind))
                parts.emplace_back(table.get(), kind);
    const auto write = [&file](const std::string& text) { file.Write(WithCarriageReturns(text)); };
    write(writer.Header(parts.size()));
    for (std::size_t i = 0; i < parts.size(); ++i) {
        // The share of the parts finished before this one. With 4 parts the second starts at 25
        // and the last at 75; the full 100 is shown while the file is prepared.
        const double percent = 100.0 * static_cast<double>(i) / static_cast<double>(parts.size());
        // One group may hold most of a county.
        if (!RunAside([&] { write(writer.Part(*parts[i].first, parts[i].second)); },
                      [&] { return host.Progress(percent); }) ||
            !host.Progress(percent))
            return StoppedByUser();
    }
    if (CQvError error = WaitForDisk(host, 100, [&] { return file.Prepare(); }); error.IsError())
        return error.SetErrFileAndLine();
    if (CQvError error = file.Commit(); error.IsError())
        return error.SetErrFileAndLine();
    // A warning after the file is committed, not an error: the objects themselves are in the file,
    // with one value for each field.
    if (const std::size_t cut = writer.CountCut(); cut > 0)
        host.ShowMessage(CQvError::Warning(Format("Plik ma miejsce na jedną wartość każdego pola. "
                                                  "Dalszych wartości nie zapisano w obiektach: %i."_pl,
                                                  cut)));
    return writer.CountWritten();
}
