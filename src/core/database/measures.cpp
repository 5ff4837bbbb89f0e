// The fields that the program fills from the geometry: lengths, areas, and the map sheet at a point.
#include "core/database/geometry.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <string>

namespace {

class FieldWriter
{
public:
    FieldWriter(const CGDatabase& database, MapObject& object) : database_(database), object_(object) {}

    bool Has(std::string_view field) const { return Definition(field) != nullptr; }

    // An object whose value stays needs no writing, and so no copy of its texts.
    void Set(std::string_view field, std::string_view text)
    {
        const FIELDDEFSTC* definition = Definition(field);
        if (definition && object_.ValueOf(field) != text)
            SetEntry(object_.EditParts().attributes, *definition, database_.Texts().Add(text));
    }

    void SetMeasure(std::string_view field, std::string_view groundField, const std::optional<Measure>& measure)
    {
        Set(field, measure ? qv::FormatGeneral(measure->value) : std::string());
        Set(groundField, measure ? qv::FormatGeneral(measure->value - measure->correction) : std::string());
    }

private:
    const FIELDDEFSTC* Definition(std::string_view field) const
    {
        return database_.GetRegister().GetCodeFieldDef(field, object_.code);
    }

    const CGDatabase& database_;
    MapObject& object_;
};

bool HasEdges(std::span<const VERTSTC> vertices)
{
    return std::ranges::any_of(vertices, [](const VERTSTC& vertex) {
        return vertex.flags.HasAny(VertexFlag::FirstEdge | VertexFlag::SecondEdge);
    });
}

} // namespace

void RefreshMeasures(const CGDatabase& database, MapObject& object)
{
    FieldWriter fields(database, object);
    if (object.Kind() == ObjectKind::Line && fields.Has("_length")) {
        const bool hasShape = !object.MeasuredVertices().empty();
        fields.SetMeasure("_length", "_geodesy_length",
                          hasShape ? std::optional(GetObjectLength(database, object)) : std::nullopt);
    }
    if (object.Kind() == ObjectKind::Line && fields.Has("_area")) {
        // Only a line that is drawn as an outline covers ground.
        const bool isOutline = HasEdges(object.Parts().visible);
        fields.SetMeasure("_area", "_geodesy_area", isOutline ? GetOutlineArea(database, object) : Measure());
    }
    if (object.Kind() == ObjectKind::Area && fields.Has("_area")) {
        const bool hasShape = !object.MeasuredVertices().empty();
        fields.SetMeasure("_area", "_geodesy_area",
                          hasShape ? std::optional(GetObjectArea(database, object)) : std::nullopt);
    }
}
