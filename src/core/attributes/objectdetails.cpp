/*
 * Turns an object's attribute values into labelled rows of text. CollectValuePlaces decides which
 * field and occurrence each row shows and in what order; DescribeObject formats these places
 * through Describe, so rows and places match one to one.
 */
#include "core/attributes/objectdetails.h"

#include "core/attributes/attributes.h"
#include "core/attributes/recordfields.h"
#include "core/attributes/units.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace {

DetailRow Describe(const CGDatabase& database, const MapObject& object, const FIELDDEFSTC& field,
                   std::uint32_t occurrence)
{
    DetailRow row{field.label, FormatAttrValue(database, object, field.name, occurrence)};
    // Occurrences count from 0 but are shown from 1: occurrence 0 of a grouped field labelled
    // "Owner" reads "Owner (1)".
    if (!field.group.empty())
        row.label = qv::Format("%s (%u)", field.label, occurrence + 1);
    if (const std::string_view unit = UnitName(field.unit); !unit.empty())
        row.value.append(" ").append(unit);
    return row;
}

} // namespace

std::vector<ValuePlace> CollectValuePlaces(const MapObject& object)
{
    std::vector<FieldCount> fields = CollectAttrFields(object);
    std::erase_if(fields,
                  [](const FieldCount& one) { return qv::FindRecordField(one.field->name) == qv::RecordField::Code; });
    std::vector<ValuePlace> places;
    for (auto first = fields.begin(); first != fields.end();) {
        // A run of neighbouring fields with one group is walked occurrence by occurrence, and the
        // count of its first field serves for the whole run: A and B with two occurrences give A0,
        // B0, A1, B1. A field without a group is a run of its own.
        const std::string& group = first->field->group;
        const auto last = group.empty() ? first + 1 : std::find_if(first, fields.end(), [&](const FieldCount& one) {
            return one.field->group != group;
        });
        for (std::uint32_t occurrence = 0; occurrence < first->count; ++occurrence)
            for (auto one = first; one != last; ++one)
                places.push_back({one->field, occurrence});
        first = last;
    }
    return places;
}

std::vector<DetailRow> DescribeObject(const CGDatabase& database, const MapObject& object)
{
    std::vector<DetailRow> rows;
    for (const auto& [field, occurrence] : CollectValuePlaces(object))
        rows.push_back(Describe(database, object, *field, occurrence));
    return rows;
}
