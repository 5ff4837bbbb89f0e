// What an edit changed of one object, so that the same can be done to others.
#pragma once

#include "core/database/gdatabase.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace qv {

struct CarriedChanges
{
    struct Value
    {
        const FIELDDEFSTC* field;
        std::string text; // as lists show it
        NILREASON reason = NILREASON::None;
    };
    struct MissingRelation
    {
        const RELATIONSTC* relation;
        NILREASON reason;
    };
    // One repetition of a group: a flat with its area. It is known by what it says, for the next object may have it in
    // another place.
    using Entry = std::vector<Value>;
    // The first of its group: how many others an object has is its own matter.
    struct ChangedEntry
    {
        std::vector<const FIELDDEFSTC*> fields; // of the group
        std::optional<Entry> before, after;     // only one of them: it was entered or taken away
    };

    std::vector<Value> values; // of fields that do not repeat
    std::vector<ChangedEntry> entries;
    std::vector<MissingRelation> relations;

    bool IsEmpty() const { return values.empty() && entries.empty() && relations.empty(); }
    bool HasNumber() const;
    // For the question whether the others get them, too.
    std::string Describe() const;
};

CarriedChanges FindChanges(const CGDatabase& database, const MapObject& before, const MapObject& after);

// All changes or none: an error tells what the object does not take. `accepts` may refuse the changed copy, too.
// An object that is so already is not touched.
CQvError CarryOver(CGDatabase& database, const CarriedChanges& changes, OBJHANDLE object,
                   const std::function<CQvError(const MapObject& changed)>& accepts);

} // namespace qv
