#include "core/exchange/olderwork.h"

#include "core/editing/drawingchanges.h"
#include "core/editing/versioncomparison.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>

namespace {

struct Corner
{
    std::string_view point; // a point with a record of its own is the same wherever it lies
    CQvPoint2 place;

    bool operator==(const Corner& other) const
    {
        constexpr double exported = 0.01; // files hold centimetres
        const bool isNear =
            std::abs(place.x - other.place.x) < exported && std::abs(place.y - other.place.y) < exported;
        return point == other.point && (!point.empty() || isNear);
    }
};

// One version of an object, whether it stands in a file or in the job.
struct Content
{
    explicit Content(const qv::ImportedObject& imported) : object(imported.object)
    {
        for (const auto* list : {&imported.visible, &imported.primary})
            for (const qv::ImportedVertex& vertex : *list)
                shape.push_back({vertex.point, vertex.position});
        for (const qv::ImportedRelation& relation : imported.relations)
            if (relation.nilReason == NILREASON::None)
                links.emplace(relation.name, relation.other);
    }
    Content(const CGDatabase& database, const MapObject& stored) : object(stored)
    {
        for (const PartList<VERTSTC> list : {stored.Parts().visible, stored.Parts().primary})
            for (const VERTSTC& vertex : list)
                if (const MapObject* point = database.GetVertexPoint(vertex))
                    shape.push_back({point->ValueOf(SystemField::Identifier), point->position});
        for (const OBJRELSTC& relation : stored.Parts().relations)
            if (const MapObject* other = database.GetLiveObject(relation.other))
                links.emplace(relation.relation->name, other->ValueOf(SystemField::Identifier));
    }

    bool HasPlaceOf(const Content& other) const
    {
        return shape == other.shape &&
               (object.Kind() != ObjectKind::Point || Corner{{}, object.position} == Corner{{}, other.object.position});
    }

    const MapObject& object;
    std::vector<Corner> shape;
    std::set<std::pair<std::string_view, std::string_view>> links; // relations and their other objects
};

bool Names(const std::vector<qv::AttributeDifference>& differences, const qv::AttributeDifference& wanted)
{
    return std::ranges::any_of(differences, [&](const qv::AttributeDifference& one) {
        return one.field == wanted.field && one.occurrence == wanted.occurrence;
    });
}

} // namespace

std::string qv::DescribeMissingWork(const CGDatabase& database, const ImportedObject& older,
                                    const ImportedObject* before, bool hasRelations)
{
    const MapObject* stored = database.FindByIdentifier(older.object.ValueOf(SystemField::Identifier));
    if (!stored)
        return {};
    const MapObject* original = database.GetLiveObject(stored->original);
    const Content now(database, *stored), theirs(older);
    const std::optional<Content> first = before     ? std::optional<Content>(*before)
                                         : original ? std::optional<Content>(std::in_place, database, *original)
                                                    : std::nullopt;
    std::string text;
    const auto add = [&text](const std::string& what) { text += (text.empty() ? "" : ", ") + what; };

    if (theirs.object.code != now.object.code && (!first || first->object.code != theirs.object.code))
        add("kod " + theirs.object.code->name);
    if (!theirs.HasPlaceOf(now) && (!first || !theirs.HasPlaceOf(*first)))
        add(stored->Kind() == ObjectKind::Point ? "położenie"_pl : "geometria");
    const std::vector<AttributeDifference> changed =
        first ? CompareAttributes(database, first->object, theirs.object) : std::vector<AttributeDifference>();
    for (const AttributeDifference& missing : CompareAttributes(database, now.object, theirs.object))
        if (!first || Names(changed, missing))
            add(missing.label + " „"_pl + missing.received.text + "”"_pl);
    // The job may have his places and others that were arranged since.
    const MapObject joined =
        first ? WithOwnDrawing(now.object, theirs.object, first->object, now.object, MovedByBoth::IsReceived)
              : theirs.object;
    if (!HasSameDrawing(joined, now.object))
        add("redakcja");
    if (hasRelations && theirs.links != now.links && (!first || theirs.links != first->links))
        add("relacje");
    return text;
}
