#include "core/exchange/missingfields.h"

#include "core/attributes/attributes.h"

#include <algorithm>
#include <cstdint>
#include <optional>

namespace {

// The repetition of the file that is this one of the job, by what both sides have of it. Where as many are there, the
// other one may have changed just that.
std::optional<std::uint32_t> FindRepetition(const MapObject& next, const MapObject& known, const FIELDDEFSTC* shared,
                                            std::uint32_t occurrence)
{
    if (!shared)
        return occurrence;
    const auto count = static_cast<std::uint32_t>(ObjCountFieldValues(next, *shared));
    if (count == ObjCountFieldValues(known, *shared))
        return occurrence;
    for (std::uint32_t i = 0; i < count; ++i)
        if (ObjGetAttrValue(next, shared->name, i) == ObjGetAttrValue(known, shared->name, occurrence))
            return i;
    return {};
}

} // namespace

void qv::KeepMissingFields(ImportedObject& imported, const MapObject& known)
{
    const std::vector<const FIELDDEFSTC*>& missing = imported.missingFields;
    if (missing.empty())
        return;
    const MapObject received = imported.object;
    for (const FIELDDEFSTC* field : missing) {
        const auto isShared = [&](const ATTRVALSTC& value) {
            return !field->group.empty() && value.field->group == field->group &&
                   std::ranges::find(missing, value.field) == missing.end();
        };
        const PartsView parts = received.Parts();
        const auto found = std::ranges::find_if(parts.attributes, isShared);
        const FIELDDEFSTC* shared = found != parts.attributes.end() ? (*found).field : nullptr;
        for (const ATTRVALSTC& value : known.Parts().attributes)
            if (value.field->name == field->name)
                if (const auto i = FindRepetition(received, known, shared, value.occurrence))
                    SetEntry(imported.object.EditParts().attributes, *field, value.value, *i, value.description);
        for (NILREASONSTC reason : known.Parts().nilReasons)
            if (reason.field && reason.field->name == field->name)
                if (const auto i = FindRepetition(received, known, shared, reason.occurrence)) {
                    reason.field = field;
                    reason.occurrence = *i;
                    imported.object.EditParts().nilReasons.push_back(reason);
                }
    }
}
