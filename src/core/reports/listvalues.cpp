/*
 * Produces the texts of a list's cells. GetCellValue sends vertex columns to VertexValue; for
 * object columns FieldOf finds the field, FieldValue makes its text and Explain notes it for the
 * legend. The state of a column remembers fields already looked up and values already met, so
 * legends grow as cells are read. No value means that the occurrence does not exist, an empty text
 * that it has nothing to show.
 */
#include "core/reports/listvalues.h"

#include "core/attributes/attributes.h"
#include "core/attributes/nilreasons.h"
#include "core/attributes/objectdescformat.h"
#include "core/attributes/units.h"
#include "core/database/geometry.h"
#include "core/editing/vertexlists.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace qv {

// columns_ is declared before state_, so it is already filled when its size is taken.
ListValues::ListValues(const CGDatabase& database, std::vector<CReportFld> columns)
    : database_(database), columns_(std::move(columns)), state_(columns_.size())
{
}

const FIELDDEFSTC* ListValues::FieldOf(std::size_t column, const MapObject& object)
{
    // Null is remembered as well, so a code without the field is looked up just once per column.
    const auto [found, isNew] = state_[column].fields.try_emplace(object.code);
    if (isNew)
        found->second = database_.GetRegister().GetCodeFieldDef(columns_[column].key, object.code);
    return found->second;
}

std::string ListValues::FieldValue(const MapObject& object, const FIELDDEFSTC& field, const CReportFld& column,
                                   std::uint32_t occurrence) const
{
    // A template that fails is no error for the list; the stored value is used instead.
    if (!field.displayTemplate.IsEmpty())
        if (const auto [text, error] = FormatObject(database_, object, field.displayTemplate, int(occurrence));
            !error.IsError())
            return text;
    const std::optional<std::string> stored = ObjGetAttrValue(object, field.name, occurrence);
    if (!stored) {
        const NILREASON reason = ObjGetNilReason(object, field.name, occurrence);
        return reason == NILREASON::None ? std::string() : NilReasonLabel(reason);
    }
    // Only text that reads as a number is converted from the base unit and rounded; anything else
    // in a real column is shown as stored.
    const std::optional<double> number = column.type == FieldType::Real ? ParseReal(*stored) : std::nullopt;
    return number ? FormatFixed(ValueFromBaseUnit(column.unit, *number), column.decimals) : *stored;
}

void ListValues::Explain(std::size_t column, const FIELDDEFSTC& field, const std::string& value)
{
    // A value is looked up on its first appearance only, which keeps repeats out of the legend and
    // leaves it in the order of the cells.
    if (!columns_[column].hasLegend || !state_[column].met.insert(value).second)
        return;
    const auto known = std::ranges::find(field.values, value, &FIELDVALUESTC::value);
    if (known != field.values.end())
        state_[column].legend.emplace_back(value, known->description);
}

std::optional<std::string> ListValues::GetCellValue(const MapObject& object, std::size_t column, std::size_t position,
                                                    std::uint32_t occurrence)
{
    const CReportFld& wanted = columns_[column];
    if (wanted.kind == CReportFld::Kind::Vertex)
        return VertexValue(object, column, occurrence);
    if (wanted.key == "_Lp.")
        return occurrence == 0 ? std::optional(std::to_string(position + 1)) : std::nullopt;
    const FIELDDEFSTC* field = FieldOf(column, object);
    // Occurrence 0 exists for any field the code has, even an empty one, so the object keeps its
    // first row. Later ones need a group, and with three values occurrence 3 is already past the
    // end.
    if (!field || (occurrence > 0 && (field->group.empty() || occurrence >= ObjCountFieldValues(object, *field))))
        return std::nullopt;
    std::string value = FieldValue(object, *field, wanted, occurrence);
    Explain(column, *field, value);
    return value;
}

std::string ListValues::SideLength(std::span<const VERTSTC> vertices, std::uint32_t vertex, int decimals) const
{
    // A side runs from the vertex before, so the first vertex of a contour has none.
    if (vertex == 0 || vertices[vertex].flags.HasAny(ContourStart))
        return {};
    const MapObject* from = database_.GetVertexPoint(vertices[vertex - 1]);
    const MapObject* to = database_.GetVertexPoint(vertices[vertex]);
    return from && to ? FormatFixed(GetGroundDistance(database_, from->position, to->position), decimals)
                      : std::string();
}

std::optional<std::string> ListValues::VertexValue(const MapObject& object, std::size_t column, std::uint32_t vertex)
{
    const CReportFld& wanted = columns_[column];
    const std::span<const VERTSTC> vertices = object.DrawnVertices();
    // Going past the last vertex is what ends the rows. A missing point further down gives an
    // empty text instead, so that the vertices behind it are still listed.
    if (vertex >= vertices.size())
        return std::nullopt;
    if (wanted.key == "_Typ")
        return VertexEdgeFlagsName(vertices[vertex].flags, false);
    if (wanted.key == "_Bok")
        return SideLength(vertices, vertex, wanted.decimals);
    const MapObject* point = database_.GetVertexPoint(vertices[vertex]);
    if (!point)
        return std::string();
    // Such a point takes its coordinates from its position and leaves the columns of other fields
    // empty.
    if (point->IsVertexPoint())
        return wanted.key == SystemField::X   ? FormatFixed(point->position.x, wanted.decimals)
               : wanted.key == SystemField::Y ? FormatFixed(point->position.y, wanted.decimals)
                                              : std::string();
    const FIELDDEFSTC* field = FieldOf(column, *point);
    if (!field)
        return std::string();
    std::string value = FieldValue(*point, *field, wanted, 0);
    Explain(column, *field, value);
    return value;
}

} // namespace qv
