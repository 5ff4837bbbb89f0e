// The fields that the program fills from the geometry.
#include "core/database/gdatabasecontent.h"
#include "core/database/geometry.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace {

void SetMeasure(const qv::JobBasis& job, MapObject& object, std::string_view field, std::string_view groundField,
                const std::optional<Measure>& measure)
{
    SetFieldText(job, object, field, measure ? qv::FormatGeneral(measure->value) : std::string());
    SetFieldText(job, object, groundField,
                 measure ? qv::FormatGeneral(measure->value - measure->correction) : std::string());
}

bool HasEdges(std::span<const VERTSTC> vertices)
{
    return std::ranges::any_of(vertices, [](const VERTSTC& vertex) { return vertex.flags.HasAny(AnyEdge); });
}

// Points of some groups are filed under the base cadastral sheet on which they lie.
void RefreshSheet(const qv::JobBasis& job, MapObject& point)
{
    constexpr int kindWithSheets = 2;
    if (!point.code->table || point.code->table->kind != kindWithSheets || point.position.IsNull() || !job.ucs.IsSet())
        return;
    // Outside the sheets there is none, and the one from before a move would be wrong.
    SetFieldText(job, point, "_s.Jednostka_segregująca.n"_pl, job.ucs.MapNameJS(point.position).value);
}

} // namespace

void RefreshMeasures(const qv::JobBasis& job, MapObject& object)
{
    const auto has = [&](std::string_view field) { return job.codes.GetCodeFieldDef(field, object.code) != nullptr; };
    const bool hasShape = !object.MeasuredVertices().empty();
    if (object.Kind() == ObjectKind::Point) {
        RefreshSheet(job, object);
    } else if (object.Kind() == ObjectKind::Line) {
        if (has(SystemField::Length))
            SetMeasure(job, object, SystemField::Length, SystemField::GeodesyLength,
                       hasShape ? std::optional(GetObjectLength(job, object)) : std::nullopt);
        // Only a line that is drawn as an outline covers ground.
        if (has(SystemField::Area))
            SetMeasure(job, object, SystemField::Area, SystemField::GeodesyArea,
                       HasEdges(object.Parts().visible) ? GetOutlineArea(job, object) : Measure());
    } else if (object.Kind() == ObjectKind::Area && has(SystemField::Area)) {
        SetMeasure(job, object, SystemField::Area, SystemField::GeodesyArea,
                   hasShape ? std::optional(GetObjectArea(job, object)) : std::nullopt);
    }
}
