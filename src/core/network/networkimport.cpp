/*
 * Feeds points and field book observations into a network model through EnterRow, so that repeated
 * points and contradictions are settled by the model's own rules. Records of a field book are
 * first condensed by RowsOfFieldBook; then each row enters its point and after it the observation.
 * The first change that is not done ends the import, and what was entered before it stays in the
 * model.
 */
#include "core/network/networkimport.h"

#include "core/network/fieldbookrows.h"
#include "core/network/networkentry.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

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

// Where an instrument believes to have seen a point depends on how its circle was set.
RESULT_STC ApproximateOf(const REGISTERDATA_STC& record)
{
    if (record.recorded)
        return {.code = record.code, .number = record.number};
    return {.code = record.code, .number = record.number, .xApprox = ValueOf(record.x), .yApprox = ValueOf(record.y)};
}

} // namespace

NetworkImport AddFieldBookObservations(NetworkModel& model, const Observations& records, const ConflictQuestion& ask)
{
    NetworkImport result;
    FieldBookRows book = RowsOfFieldBook(records);
    if (!model.Has(NetworkTable::Directions)) {
        result.withoutList = book.rows.size();
        return result;
    }
    for (const auto& [row, record] : book.rows) {
        RESULT_STC point = ApproximateOf(records[record]);
        if (model.FindFixed(point.number))
            point.code.clear(); // the field has one code for all targets, the list that of the map
        // The point goes in before its row. The other way round, the row would create a bare point
        // through Use, and the point itself would then be merged and missing from
        // `computedPoints`. When the point is not accepted, its row is not tried.
        if (!Count(result, EnterRow(model, point, ask), result.computedPoints) ||
            !Count(result, EnterRow(model, row, ask), result.directions))
            break;
    }
    model.AddRemarks(book.averaged);
    if (book.withoutNumber > 0)
        result.loss = Format("Pominięto celowe bez numeru punktu: %i."_pl, book.withoutNumber);
    return result;
}

NetworkImport AddPoints(NetworkModel& model, const Observations& records, ImportedPoints kind,
                        const ConflictQuestion& ask)
{
    NetworkImport result;
    for (const REGISTERDATA_STC& record : records) {
        // An approximate point whose number is already fixed is compared with the fixed one and
        // does not raise `computedPoints`.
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
