// Enters rows into a network and settles on the spot what they contradict.
#pragma once

#include "core/network/networkfile.h"

namespace qv {

// `change(conflict)` tries a change; when it comes back as a question, the answer decides over a second try. An answer
// to stop leaves the question as it is.
template <typename Change>
NetworkChange Settle(Change change, const ConflictQuestion& ask)
{
    const NetworkChange first = change(OnConflict::Ask);
    if (first.outcome != NetworkChange::Outcome::Ask)
        return first;
    switch (ask(first.text)) {
    case ConflictAnswer::Replace:
        return change(OnConflict::Replace);
    case ConflictAnswer::Keep:
        return change(OnConflict::Keep);
    default:
        return first;
    }
}

template <typename Row>
NetworkChange EnterRow(NetworkModel& model, const Row& row, const ConflictQuestion& ask,
                       std::optional<std::size_t> place = {})
{
    return Settle(
        [&](OnConflict conflict) {
            if constexpr (std::is_same_v<Row, CONSTPNT_STC>)
                return model.AddFixed(row, place, conflict);
            else if constexpr (std::is_same_v<Row, RESULT_STC>)
                return model.AddComputed(row, conflict);
            else
                return model.Add(row, place, conflict);
        },
        ask);
}

} // namespace qv
