/*
 * Works out which columns a list of the given objects can offer. CollectReportFields passes the
 * live objects to a FieldCollector, which reads the field table of a code once and, for lines and
 * areas, also looks at the points of their vertices. Object fields and vertex fields gather in two
 * vectors without duplicates. Finish joins them, object fields first, and moves the result out, so
 * it has to come after the last Add.
 */
#include "core/reports/listfields.h"

#include "core/attributes/attributes.h"
#include "core/attributes/units.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <unordered_set>

namespace qv {

namespace {

using Kind = CReportFld::Kind;

constexpr int metres = 11;

std::string WithoutUnderscore(std::string_view text)
{
    // The comparison yields 0 or 1, the number of characters to skip: "_Lp." becomes "Lp.".
    return std::string(text.substr(text.starts_with('_')));
}

class FieldCollector
{
public:
    explicit FieldCollector(const CGDatabase& database) : database_(database) {}

    void Add(const MapObject& object)
    {
        // The row number is added with the first object, ahead of the other columns, so a list
        // without live objects offers no columns at all.
        if (objectFields_.empty())
            AddTo(objectFields_, {.key = "_Lp.", .label = "Lp.", .type = FieldType::Integer}, {});
        // insert tells whether the code is new; a second object of the same code has no further
        // fields to add.
        if (codes_.insert(object.code).second && object.code->table)
            for (const FIELDDEFSTC& field : object.code->table->fields)
                AddField(objectFields_, field, Kind::Object, field.group);
        if (object.Kind() != ObjectKind::Line && object.Kind() != ObjectKind::Area)
            return;
        hasVertices_ = true;
        for (const VERTSTC& vertex : object.DrawnVertices())
            if (const MapObject* point = database_.GetVertexPoint(vertex);
                point && pointCodes_.insert(point->code).second)
                AddPointFields(*point->code);
    }

    std::vector<CReportFld> Finish()
    {
        // Side length and vertex type belong to no code, so they are added here, behind the fields
        // of the points.
        if (hasVertices_) {
            AddTo(vertexFields_,
                  {.key = "_Bok",
                   .label = "Bok",
                   .kind = Kind::Vertex,
                   .type = FieldType::Real,
                   .unit = metres,
                   .decimals = 2},
                  "Pkt");
            AddTo(vertexFields_, {.key = "_Typ", .label = "Typ", .kind = Kind::Vertex}, "Pkt");
        }
        std::ranges::move(vertexFields_, std::back_inserter(objectFields_));
        return std::move(objectFields_);
    }

private:
    void AddPointFields(const CODESTC& code)
    {
        // Points of this type offer their coordinates in place of a field table.
        if (code.type == CodeType::Vertex) {
            for (const std::string_view key : {SystemField::X, SystemField::Y})
                AddTo(vertexFields_,
                      {.key = std::string(key),
                       .label = std::string(key.substr(1)),
                       .kind = Kind::Vertex,
                       .type = FieldType::Real},
                      "Pkt");
        } else if (code.table)
            for (const FIELDDEFSTC& field : code.table->fields)
                AddField(vertexFields_, field, Kind::Vertex, "Pkt");
    }
    void AddField(std::vector<CReportFld>& fields, const FIELDDEFSTC& field, Kind kind, std::string_view prefix)
    {
        // Vertex fields lose their group: in a list their repetitions are the vertices.
        if (!field.flags.Has(FieldFlag::NotOffered))
            AddTo(fields,
                  {.key = field.name,
                   .group = kind == Kind::Object ? field.group : std::string(),
                   .label = field.label,
                   .kind = kind,
                   .type = field.type,
                   .unit = field.unit,
                   .decimals = field.decimals},
                  prefix);
    }
    // Within one vector the first field with a key wins, whatever the case of its letters. The
    // same key may still stand once for objects and once for vertices.
    void AddTo(std::vector<CReportFld>& fields, CReportFld field, std::string_view prefix) const
    {
        if (std::ranges::any_of(fields, [&](const CReportFld& other) { return EqualNoCase(other.key, field.key); }))
            return;
        if (IsCoordinateField(field.key))
            field.decimals = database_.GetSettings().coordinateDecimals;
        else if (IsHeightField(field.key))
            field.decimals = database_.GetSettings().heightDecimals;
        // The path is built from the bare label, then the label from the path: "Bok" with the
        // prefix "Pkt" gives "Pkt.Bok" for both, and only the label gets the unit in brackets.
        field.path = WithoutUnderscore(field.label);
        if (!prefix.empty())
            field.path = WithoutUnderscore(prefix) + "." + field.path;
        field.label = field.path;
        if (const std::string_view unit = UnitName(field.unit); !unit.empty())
            field.label.append(" [").append(unit).append("]");
        fields.push_back(std::move(field));
    }

    const CGDatabase& database_;
    // Kept apart because a code met on an object may still have to fill the vertex fields.
    std::unordered_set<const CODESTC*> codes_, pointCodes_;
    std::vector<CReportFld> objectFields_, vertexFields_;
    bool hasVertices_ = false;
};

} // namespace

std::vector<CReportFld> CollectReportFields(const CGDatabase& database, std::span<const OBJHANDLE> objects)
{
    FieldCollector collector(database);
    for (const OBJHANDLE handle : objects)
        if (const MapObject* object = database.GetLiveObject(handle))
            collector.Add(*object);
    return collector.Finish();
}

} // namespace qv
