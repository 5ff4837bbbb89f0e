/*
 * Lays out chosen fields of objects in a report, either as one table for the whole list or as an
 * attribute table and a vertex table for each object. WriteListReport puts down the head and the
 * name, narrows the objects with PresentOrAll and hands them to a ListWriter. Cell texts come from
 * ListValues, which also gathers the values to be explained, so their legends follow the tables.
 * Rows add summed columns to shared totals, which WriteTotals prints and sets back to zero.
 */
#include "core/reports/listreport.h"

#include "core/attributes/attributes.h"
#include "core/reports/listvalues.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace qv {

namespace {

using Border = CQvReport::Border;
using Cells = std::vector<std::optional<std::string>>;

CQvReport::HAllign AlignOf(FieldType type)
{
    const bool isText = type == FieldType::Text || type == FieldType::List || type == FieldType::Dictionary;
    return isText ? CQvReport::Left : CQvReport::Right;
}

// What was removed counts no more, say the whole beside its parts. Whoever chose nothing else wants to see just that.
std::vector<OBJHANDLE> PresentOrAll(const CGDatabase& database, std::span<const OBJHANDLE> objects)
{
    std::vector<OBJHANDLE> present;
    std::ranges::copy_if(objects, std::back_inserter(present), [&](OBJHANDLE handle) {
        const MapObject* object = database.GetLiveObject(handle);
        return object && object->active;
    });
    return present.empty() ? std::vector<OBJHANDLE>(objects.begin(), objects.end()) : present;
}

class ListWriter
{
public:
    // `columns` is moved away before the totals are sized, so the size comes from values_, which
    // must stay declared ahead of totals_.
    ListWriter(CQvReport& report, const CGDatabase& database, std::vector<CReportFld> columns,
               const ListReportOptions& options)
        : report_(report), database_(database), values_(database, std::move(columns)), options_(options),
          totals_(values_.Columns().size())
    {
    }

    CQvError Write(std::span<const OBJHANDLE> objects, OperationHost& host);

private:
    const std::vector<CReportFld>& Columns() const { return values_.Columns(); }
    bool IsObjectColumn(std::size_t column) const { return Columns()[column].kind == CReportFld::Kind::Object; }

    void WriteColumnLegend();
    void WriteValueLegends();

    void BeginTable();
    void WriteGroupedHeader();
    void AddRows(const MapObject& object, std::size_t position);

    void WriteObject(const MapObject& object, std::size_t position);
    std::size_t EndOfGroup(std::size_t first) const;
    void WriteGroup(const MapObject& object, std::size_t position, std::size_t first, std::size_t last, bool& isOpen);
    void WriteVertices(const MapObject& object, std::size_t position);

    // Of the columns from `first` on; the values count for the totals.
    void WriteRow(const Cells& cells, Flags<Border> borders, const std::vector<std::size_t>& columns);
    void WriteTotals(const std::vector<std::size_t>& columns);
    // False when no column has the occurrence.
    bool ReadCells(const MapObject& object, std::size_t position, std::uint32_t occurrence,
                   const std::vector<std::size_t>& columns, Cells& cells);

    CQvReport& report_;
    const CGDatabase& database_;
    ListValues values_;
    const ListReportOptions& options_;
    std::vector<double> totals_;
    std::vector<std::size_t> all_, ofVertices_; // places of columns
};

CQvError ListWriter::Write(std::span<const OBJHANDLE> objects, OperationHost& host)
{
    // Both vectors hold places in Columns(), so a row may show a part of the columns and still
    // find their totals. A second call would append the places again, so a writer serves one list.
    for (std::size_t column = 0; column < Columns().size(); ++column) {
        all_.push_back(column);
        if (!IsObjectColumn(column))
            ofVertices_.push_back(column);
    }
    if (options_.hasColumnLegend && options_.isSingleTable)
        WriteColumnLegend();
    if (options_.isSingleTable)
        BeginTable();
    for (std::size_t position = 0; position < objects.size(); ++position) {
        // Four objects report 0, 25, 50 and 75. Stopping leaves the rows written so far in the
        // report, without totals or value legends.
        if (!host.Progress(100.0 * double(position) / double(objects.size())))
            return CQvError::Cancelled();
        const MapObject* object = database_.GetLiveObject(objects[position]);
        if (!object)
            continue;
        if (options_.isSingleTable)
            AddRows(*object, position);
        else
            WriteObject(*object, position);
    }
    if (options_.isSingleTable)
        WriteTotals(all_);
    // The legends hold only values met while cells were read, so this has to come last.
    WriteValueLegends();
    return {};
}

void ListWriter::WriteColumnLegend()
{
    report_.Table(CQvReport::TableStyle::Plain);
    for (std::size_t column = 0; column < Columns().size(); ++column) {
        report_.Row();
        report_.Cell(std::to_string(column + 1) + ".", {.across = CQvReport::Right});
        report_.Cell(Columns()[column].label);
    }
    report_.PutText("");
}

void ListWriter::BeginTable()
{
    report_.Table();
    const bool hasGroups = std::ranges::any_of(Columns(), [](const CReportFld& field) { return !field.group.empty(); });
    // Only groups need a second header row; with numbered columns the legend above the table
    // already gives the labels.
    if (hasGroups && !options_.hasColumnLegend)
        return WriteGroupedHeader();
    report_.Row(CQvReport::HeaderGrey);
    for (std::size_t column = 0; column < Columns().size(); ++column)
        report_.Cell(options_.hasColumnLegend ? std::to_string(column + 1) : Columns()[column].label,
                     {.across = CQvReport::Centre});
}

// Neighbours of one group stand under its name.
void ListWriter::WriteGroupedHeader()
{
    // Say Lp. has no group while A and B share G: this row gets Lp. over two rows and G over two
    // columns. The next row gets only A and B, since Lp. already reaches into it.
    report_.Row(CQvReport::HeaderGrey);
    for (std::size_t column = 0; column < Columns().size();) {
        const std::size_t end = EndOfGroup(column);
        if (Columns()[column].group.empty())
            report_.Cell(Columns()[column].label, {.across = CQvReport::Centre, .rowSpan = 2});
        else
            report_.Cell(Columns()[column].group, {.across = CQvReport::Centre, .columnSpan = int(end - column)});
        column = end;
    }
    report_.Row(CQvReport::HeaderGrey);
    for (const CReportFld& field : Columns())
        if (!field.group.empty())
            report_.Cell(field.label, {.across = CQvReport::Centre});
}

// Gives the place behind the last neighbour of the same group. Without a group that is first + 1,
// so loops that jump to it always move on. Columns of one group with another column between them
// form two groups.
std::size_t ListWriter::EndOfGroup(std::size_t first) const
{
    std::size_t end = first + 1;
    if (!Columns()[first].group.empty())
        while (end < Columns().size() && IsObjectColumn(end) && Columns()[end].group == Columns()[first].group)
            ++end;
    return end;
}

// An empty text and no value differ here: a field left empty still makes a row, while a row
// without a single value tells the caller that the occurrences are used up.
bool ListWriter::ReadCells(const MapObject& object, std::size_t position, std::uint32_t occurrence,
                           const std::vector<std::size_t>& columns, Cells& cells)
{
    cells.clear();
    for (const std::size_t column : columns)
        cells.push_back(values_.GetCellValue(object, column, position, occurrence));
    return std::ranges::any_of(cells, [](const auto& cell) { return cell.has_value(); });
}

void ListWriter::WriteRow(const Cells& cells, Flags<Border> borders, const std::vector<std::size_t>& columns)
{
    report_.Row();
    for (std::size_t i = 0; i < cells.size(); ++i) {
        const CReportFld& field = Columns()[columns[i]];
        // A column whose occurrences ran out before the others gets an empty cell, so that the row
        // keeps its width.
        const std::string text = cells[i].value_or(std::string());
        report_.Cell(text, {.across = AlignOf(field.type), .borders = borders});
        // The sum takes the number from the cell's text, thus the rounded one: 1.004 and 1.004
        // shown with two decimals add up to 2.00.
        if (field.isSummed)
            totals_[columns[i]] += LeadingReal(text);
    }
}

// An object takes as many rows as its longest column: a group repeated twice beside five vertices
// gives five rows. Fields without a group and the row number fill the first one only.
void ListWriter::AddRows(const MapObject& object, std::size_t position)
{
    const int interval = options_.separatorInterval;
    // With an interval of 3 the line stands above the objects at positions 0, 3 and 6. Testing for
    // zero first also keeps the remainder from dividing by it.
    const bool isSeparated = interval > 0 && position % std::size_t(interval) == 0;
    Cells cells;
    for (std::uint32_t occurrence = 0; ReadCells(object, position, occurrence, all_, cells); ++occurrence)
        WriteRow(cells, isSeparated && occurrence == 0 ? Border::Sides | Border::Top : Flags(Border::Sides), all_);
}

void ListWriter::WriteTotals(const std::vector<std::size_t>& columns)
{
    if (std::ranges::none_of(columns, [&](std::size_t column) { return Columns()[column].isSummed; }))
        return;
    report_.Row();
    for (const std::size_t column : columns) {
        const CReportFld& field = Columns()[column];
        // The exchange sets the total back to zero; without it the vertex table of the next object
        // would start from this sum.
        if (field.isSummed)
            report_.Cell(std::exchange(totals_[column], 0), field.decimals,
                         {.across = CQvReport::Right, .borders = Border::All});
        else
            report_.Cell("", {.borders = Border::Top | Border::Bottom});
    }
}

// Vertex columns are passed over in the loop, as WriteVertices gives them a table of their own.
// isOpen is shared by the calls, so that the first group with a value writes the heading and the
// later ones do not.
void ListWriter::WriteObject(const MapObject& object, std::size_t position)
{
    bool isOpen = false;
    for (std::size_t column = 0; column < Columns().size();) {
        const std::size_t end = EndOfGroup(column);
        if (IsObjectColumn(column))
            WriteGroup(object, position, column, end, isOpen);
        column = end;
    }
    WriteVertices(object, position);
    report_.PutText("");
}

// The first column decides for the whole group: when the object's code lacks its field, or the
// field has no values, no row of the group is written. Otherwise two columns and three occurrences
// make six rows.
void ListWriter::WriteGroup(const MapObject& object, std::size_t position, std::size_t first, std::size_t last,
                            bool& isOpen)
{
    const FIELDDEFSTC* field = values_.FieldOf(first, object);
    const std::size_t count = field ? ObjCountFieldValues(object, *field) : 0;
    if (count > 0 && !std::exchange(isOpen, true)) {
        report_.Table();
        report_.Row(CQvReport::HeaderGrey);
        report_.Cell("Atrybut", {.columnSpan = 2});
        report_.Cell("Wartość"_pl);
    }
    const std::string& group = Columns()[first].group;
    for (std::uint32_t occurrence = 0; occurrence < count; ++occurrence)
        for (std::size_t column = first; column < last; ++column) {
            report_.Row();
            // The group's name spans the rows of one occurrence, numbered from 1, which is why the
            // labels beside it take one column instead of two.
            if (!group.empty() && column == first)
                report_.Cell(Format("%s (%u)", group, occurrence + 1), {.rowSpan = int(last - first)});
            report_.Cell(Columns()[column].label, {.columnSpan = group.empty() ? 2 : 1});
            report_.Cell(values_.GetCellValue(object, column, position, occurrence).value_or(std::string()));
        }
}

// The head waits until the first vertex has been read, so an object without vertices gets no empty
// table.
void ListWriter::WriteVertices(const MapObject& object, std::size_t position)
{
    Cells cells;
    for (std::uint32_t vertex = 0; ReadCells(object, position, vertex, ofVertices_, cells); ++vertex) {
        if (vertex == 0) {
            report_.PutText("");
            report_.Table();
            report_.Row(CQvReport::HeaderGrey);
            for (const std::size_t column : ofVertices_)
                report_.Cell(Columns()[column].label);
        }
        WriteRow(cells, Border::Sides, ofVertices_);
    }
    // After the loop the cells hold the read that failed: none at all without vertex columns,
    // otherwise cells without values. The vertices are therefore tested too, or an object without
    // them would get a totals row with no table.
    if (!cells.empty() && !object.DrawnVertices().empty())
        WriteTotals(ofVertices_);
}

void ListWriter::WriteValueLegends()
{
    bool isOpen = false;
    for (std::size_t column = 0; column < Columns().size(); ++column) {
        const ListValues::Legend& legend = values_.LegendOf(column);
        // isOpen stays false until the first legend with entries, which writes the heading for all
        // of them.
        if (!legend.empty() && !std::exchange(isOpen, true)) {
            report_.PutText("");
            report_.PutText("Atrybuty słownikowe:"_pl);
            report_.Table();
            report_.Row(CQvReport::HeaderGrey);
            for (const char* title : {"Nazwa", "Wartość"_pl, "Opis"})
                report_.Cell(title);
        }
        for (std::size_t i = 0; i < legend.size(); ++i) {
            const CQvReport::CellForm form{.borders = i == 0 ? Border::Sides | Border::Top : Flags(Border::Sides)};
            report_.Row();
            report_.Cell(i == 0 ? Columns()[column].label : std::string(), form);
            report_.Cell(legend[i].first, form);
            report_.Cell(legend[i].second, form);
        }
    }
}

} // namespace

CQvError WriteListReport(CQvReport& report, const CGDatabase& database, std::span<const OBJHANDLE> objects,
                         const std::vector<CReportFld>& columns, const ListReportOptions& options,
                         std::string_view head, OperationHost& host)
{
    report.PutText(head, {.lineBreak = false});
    if (!options.name.empty()) {
        report.PutText(options.name, {.style = CQvReport::Bold});
        report.PutText("");
    }
    return ListWriter(report, database, columns, options).Write(PresentOrAll(database, objects), host);
}

} // namespace qv
