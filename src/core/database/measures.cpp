// The fields that the program fills from the geometry.
#include "core/database/gdatabasecontent.h"
#include "core/database/geometry.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace {

void SetMeasure(const CGDatabase& database, MapObject& object, std::string_view field, std::string_view groundField,
                const std::optional<Measure>& measure)
{
    SetFieldText(database, object, field, measure ? qv::FormatGeneral(measure->value) : std::string());
    SetFieldText(database, object, groundField,
                 measure ? qv::FormatGeneral(measure->value - measure->correction) : std::string());
}

bool HasEdges(std::span<const VERTSTC> vertices)
{
    return std::ranges::any_of(vertices, [](const VERTSTC& vertex) { return vertex.flags.HasAny(AnyEdge); });
}

// Points of some groups are filed under the base cadastral sheet on which they lie.
void RefreshSheet(const CGDatabase& database, MapObject& point)
{
    constexpr int kindWithSheets = 2;
    const CQvUcs& ucs = database.GetJob().ucs;
    if (!point.code->table || point.code->table->kind != kindWithSheets || point.position.IsNull() || !ucs.IsSet())
        return;
    // Outside the sheets there is none, and the one from before a move would be wrong.
    SetFieldText(database, point, "_s.Jednostka_segregująca.n"_pl, ucs.MapNameJS(point.position).value);
}

} // namespace

void RefreshMeasures(const CGDatabase& database, MapObject& object)
{
    const auto has = [&](std::string_view field) {
        return database.GetRegister().GetCodeFieldDef(field, object.code) != nullptr;
    };
    const bool hasShape = !object.MeasuredVertices().empty();
    if (object.Kind() == ObjectKind::Point) {
        RefreshSheet(database, object);
    } else if (object.Kind() == ObjectKind::Line) {
        if (has(SystemField::Length))
            SetMeasure(database, object, SystemField::Length, SystemField::GeodesyLength,
                       hasShape ? std::optional(GetObjectLength(database, object)) : std::nullopt);
        // Only a line that is drawn as an outline covers ground.
        if (has(SystemField::Area))
            SetMeasure(database, object, SystemField::Area, SystemField::GeodesyArea,
                       HasEdges(object.Parts().visible) ? GetOutlineArea(database, object) : Measure());
    } else if (object.Kind() == ObjectKind::Area && has(SystemField::Area)) {
        SetMeasure(database, object, SystemField::Area, SystemField::GeodesyArea,
                   hasShape ? std::optional(GetObjectArea(database, object)) : std::nullopt);
    }
}
