#include "core/editing/diffobjectengine.h"

#include "core/attributes/attributes.h"
#include "core/attributes/objectdetails.h"
#include "core/editing/vertexedit.h"
#include "core/register/coderegister.h"
#include "core/register/programtitle.h"
#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/report/reportfolder.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

namespace {

constexpr auto heading = CFilePartition::LineFormat::Heading;

std::string NameOf(const MapObject& object)
{
    std::string name = object.flags.Has(ObjectFlag::Original) ? "Obiekt oryginalny"
                       : object.active                        ? "Obiekt aktywny"
                                                              : "Obiekt usunięty"_pl;
    // A version that was never numbered by the centre has a zero.
    const std::string_view version = object.ValueOf(SystemField::VersionNumber);
    if (!version.empty() && version.front() != '0')
        name.append(" wersja ").append(version);
    return name + ".";
}

// The columns that the vertices of an object have.
struct VertexColumns
{
    bool points = false; // code and name
    bool geometry = false;

    std::string Line(std::string_view code, std::string_view name, std::string_view x, std::string_view y,
                     std::string_view kind, std::string_view type) const
    {
        std::string line = points ? qv::Format("%-6s %-10s ", code, name) : std::string();
        line += qv::Format("%10s %10s ", x, y);
        if (geometry)
            line += qv::Format("%6s ", kind);
        return line + qv::Format("%3s", type);
    }
};

} // namespace

CDiffObjectEngine::CDiffObjectEngine(const CGDatabase& database) : CDiffEngine(true), database_(database) {}

void CDiffObjectEngine::CompareObjects(const MapObject& first, const MapObject& second)
{
    SetTitles({},
              qv::Format("%s\nNa dzień: %s "_pl, qv::ProgramTitle(database_.GetRegister().GetOffice()),
                         CQvDateTime::GetCurrentDateTime()),
              {});
    Diff(RenderObject(first), RenderObject(second));
}

CFilePartition CDiffObjectEngine::RenderObject(const MapObject& object) const
{
    CFilePartition text;
    text.SetName(NameOf(object));
    text.SetOptions(CFilePartition::DiffOption::PassOverIndentation);
    text.AddString("Informacje:", heading);
    text.AddString(qv::Format("%s (%d) - %s", object.code->name, object.code->number, object.code->description));
    const std::string_view identifier = object.ValueOf(SystemField::Identifier);
    text.AddString(qv::Format("Identyfikator obiektu %s.", identifier.empty() ? "<brak>" : identifier));
    text.AddString(" ");

    text.AddString("Atrybuty:", heading);
    for (const auto& [field, occurrence] : CollectValuePlaces(object)) {
        if (qv::EqualNoCase(field->name, SystemField::Identifier))
            continue;
        const std::string label = field->group.empty() ? qv::Format("%-32s: ", field->label)
                                                       : qv::Format("%-28s (%d): ", field->label, occurrence + 1);
        text.AddString(label + FormatAttrValue(database_, object, field->name, occurrence));
    }
    if (object.Kind() >= ObjectKind::Line)
        RenderVertices(object, text);

    text.AddString(" ");
    text.AddString("Relacje:", heading);
    text.AddString(qv::Format("%-6s %-32s %s", "Kod", "Nazwa", "Relacja"));
    for (const OBJRELSTC& entry : object.Parts().relations) {
        const MapObject* other = database_.GetLiveObject(entry.other);
        const std::string& side = entry.otherIsFirst ? entry.relation->secondName : entry.relation->thirdName;
        text.AddString(qv::Format("%-6s %-32s %s - %s", other ? other->code->name : "*",
                                  other ? database_.GetObjectName(*other) : std::string(), entry.relation->name, side));
    }
    return text;
}

void CDiffObjectEngine::RenderVertices(const MapObject& object, CFilePartition& text) const
{
    const qv::VertexRules rules(database_.GetRegister(), *object.code);
    const VertexColumns columns{rules.takesPointObjects, rules.hasTwoLists};
    text.AddString(" ");
    text.AddString("Geometria:", heading);
    text.AddString(columns.Line("Kod", "Nazwa", "X", "Y", "Rdz", "Typ"));
    const auto addList = [&](PartList<VERTSTC> list, VertexGeometry geometry) {
        for (const VERTSTC& vertex : list) {
            const MapObject* point = database_.GetVertexPoint(vertex);
            const auto metres = [&](double value) {
                return point ? qv::Format("%.*lf", database_.GetSettings().coordinateDecimals, value) : std::string();
            };
            const CQvPoint2 place = point ? point->position : CQvPoint2();
            const bool isNamed = point && !point->IsVertexPoint();
            text.AddString(columns.Line(isNamed ? point->code->name
                                        : point ? ""
                                                : "*",
                                        isNamed ? database_.GetObjectName(*point) : std::string(), metres(place.x),
                                        metres(place.y), VertexGeometryName(geometry, *object.code, true),
                                        VertexArrowMark(vertex.flags) + VertexEdgeFlagsName(vertex.flags, true)));
        }
    };
    const PartsView parts = object.Parts();
    addList(parts.primary, VertexGeometry::Primary);
    addList(parts.visible, VertexGeometry::Visible);
}

qv::Result<std::filesystem::path> WriteComparison(const CGDatabase& database, const MapObject& first,
                                                  const MapObject& second)
{
    qv::Result<std::filesystem::path> file = qv::NewReportFile();
    if (file.IsError())
        return file;
    CDiffObjectEngine engine(database);
    engine.CompareObjects(first, second);
    if (CQvError error = engine.SerializeAsHtml(file.value); error.IsError())
        return error.SetErrFileAndLine();
    return file;
}
