// The permissible difference of an area's two computations depends on how well its boundary points are known.
#include "core/database/geometry.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/areatolerance.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

qv::Result<double> GetDpMaxAreaObj(const CGDatabase& database, const MapObject& area)
{
    constexpr int pointGone = 3;
    constexpr int noAccuracy = -1;
    std::vector<GMSurveyedVertex> vertices;
    for (const VERTSTC& vertex : area.TopologyVertices()) {
        const MapObject* point = database.GetVertexPoint(vertex);
        if (!point)
            return CQvError("Błąd wczytywania wierzchołka!"_pl, {}, pointGone).SetErrFileAndLine();
        if (point->IsVertexPoint())
            return CQvError("Wczytany wierzchołek jest punktem XY!"_pl, {}, noAccuracy).SetErrFileAndLine();
        if (!database.GetRegister().GetCodeFieldDef("BLP", point->code))
            return CQvError("Wczytywany wierzchołek nie ma atrybutu BLP!"_pl, {}, noAccuracy).SetErrFileAndLine();
        vertices.push_back({CQvPoint3(point->position.x, point->position.y, vertex.flags),
                            static_cast<int>(qv::LeadingInteger(point->ValueOf("BLP")))});
    }
    const std::optional<double> difference = GetDpMaxArea2012(vertices);
    return difference ? qv::Result<double>(*difference)
                      : CQvError("Nie można obliczyć dopuszczalnej odchyłki powierzchni!"_pl).SetErrFileAndLine();
}
