#include "core/network/networkimport.h"

#include "core/fieldbook/sight.h"
#include "core/network/networkentry.h"

namespace qv {

namespace {

double ValueOf(std::string_view text)
{
    return NumberIn(text).value_or(NotSet);
}

// Takes one change into account; false ends the import.
bool Count(NetworkImport& result, const NetworkChange& change, std::size_t& count)
{
    count += change.outcome == NetworkChange::Outcome::Added;
    if (change.outcome == NetworkChange::Outcome::Refused)
        result.refusal = change.text;
    return change.IsDone();
}

RESULT_STC ApproximateOf(const REGISTERDATA_STC& record)
{
    return {.code = record.code, .number = record.number, .xApprox = ValueOf(record.x), .yApprox = ValueOf(record.y)};
}

DIRECTIONDATA_STC RowOf(const REGISTERDATA_STC& record)
{
    const Sight sight = SightOf(record);
    DIRECTIONDATA_STC row;
    row.isFirst = record.kind == RegisterKind::Station;
    row.number = record.number;
    row.length = sight.length.value_or(NotSet);
    row.angle = sight.direction.value_or(NotSet);
    return row;
}

} // namespace

NetworkImport AddFieldBookObservations(NetworkModel& model, const Observations& records, const ConflictQuestion& ask)
{
    NetworkImport result;
    if (!model.Has(NetworkTable::Directions))
        return result;
    for (const REGISTERDATA_STC& record : records) {
        if (record.number.empty())
            continue;
        const NetworkChange point = Settle(
            [&](OnConflict conflict) {
                return model.AddComputed(ApproximateOf(record), CodeComparison::WhenGiven, conflict);
            },
            ask);
        if (!Count(result, point, result.computedPoints) ||
            !Count(result, EnterRow(model, RowOf(record), ask), result.directions))
            break;
    }
    return result;
}

NetworkImport AddPoints(NetworkModel& model, const Observations& records, ImportedPoints kind,
                        const ConflictQuestion& ask)
{
    NetworkImport result;
    for (const REGISTERDATA_STC& record : records) {
        const bool goesOn =
            kind == ImportedPoints::Fixed
                ? Count(result,
                        EnterRow(model, CONSTPNT_STC{record.code, record.number, ValueOf(record.x), ValueOf(record.y)},
                                 ask),
                        result.fixedPoints)
                : Count(result, EnterRow(model, ApproximateOf(record), ask), result.computedPoints);
        if (!goesOn)
            break;
    }
    return result;
}

} // namespace qv
