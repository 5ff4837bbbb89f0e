#include "core/database/erasedobjects.h"

#include "core/database/gdatabase.h"

#include <algorithm>

std::vector<std::string> qv::CollectErased(const CGDatabase& database)
{
    std::vector<std::string> erased = database.GetJob().erasedObjects;
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
        for (std::size_t i = 0; i < database.TableSize(kind); ++i) {
            const MapObject& object = *database.GetObjectByHandle(OBJHANDLE(kind, i));
            if (object.code && object.flags.Has(ObjectFlag::Erased) && !object.flags.Has(ObjectFlag::Original) &&
                !object.IsVertexPoint())
                erased.emplace_back(object.ValueOf(SystemField::Identifier));
        }
    std::ranges::sort(erased);
    erased.erase(std::ranges::unique(erased).begin(), erased.end());
    // Some came back since, and some became something of another kind.
    std::erase_if(erased, [&database](const std::string& identifier) {
        return identifier.empty() || database.FindByIdentifier(identifier);
    });
    return erased;
}
