// What an edit changed of one object, so that the same can be done to others.
#pragma once

#include "core/database/gdatabase.h"

#include <functional>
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

    std::vector<Value> values;
    std::vector<MissingRelation> relations;

    bool IsEmpty() const { return values.empty() && relations.empty(); }
    bool HasNumber() const;
    // For the question whether the others get them, too.
    std::string Describe() const;
};

// Of groups that repeat, the first repetition counts.
CarriedChanges FindChanges(const CGDatabase& database, const MapObject& before, const MapObject& after);

// All changes or none: an error tells what the object's code does not take. `accepts` may refuse the changed copy, too.
// An object that is so already is not touched.
CQvError CarryOver(CGDatabase& database, const CarriedChanges& changes, OBJHANDLE object,
                   const std::function<CQvError(const MapObject& changed)>& accepts);

} // namespace qv
