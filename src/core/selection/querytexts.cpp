/*
 * Writes a query back as text in two forms. QueryGetSelectText gives a SELECT statement with field
 * names, signs and values as the conditions hold them; QueryGetFilterText gives the conditions for
 * the user, with labels, words and values in the unit of the field. Both go through the conditions
 * in order, and each condition carries the connector that follows it.
 */
#include "core/attributes/nilreasons.h"
#include "core/attributes/units.h"
#include "core/selection/query.h"
#include "core/selection/querywords.h"
#include "qvcommon/text/numbers.h"

namespace {

// The number of the enumerator is the index of the row, so the rows of QueryComparisons must stand
// in the order of QueryOperator.
const qv::QueryComparison& WordsOf(const QUERYCONDSTC& condition)
{
    return qv::QueryComparisons[static_cast<std::size_t>(condition.comparison)];
}

// A quote within a value would end the literal early: a'b becomes a''b.
std::string DoubleQuotes(std::string_view text)
{
    std::string doubled;
    for (const char character : text)
        doubled.append(character == '\'' ? 2 : 1, character);
    return doubled;
}

// With the unit in which the user knows the field.
std::string ShownValue(const QUERYCONDSTC& condition)
{
    const FIELDDEFSTC& field = *condition.field;
    if (condition.nilReason != NILREASON::None)
        return "'" + NilReasonLabel(condition.nilReason) + "'";
    if (field.type != FieldType::Real || field.unit == 0 || condition.value.empty())
        return "'" + condition.value + "'";
    const double value = ValueFromBaseUnit(field.unit, qv::LeadingReal(condition.value));
    std::string shown = qv::FormatFixed(value, field.decimals);
    constexpr int digits = 10; // beyond them stands what changing the unit left
    // The rounded text stays only if it reads as the same number: with two decimals 2.5 gives
    // 2.50, which is kept.
    if (const std::string exact = qv::FormatGeneral(value, digits); qv::ParseReal(shown) != qv::ParseReal(exact))
        shown = exact; // who asks for more than 100.5 must not read 101
    return "'" + shown + "' " + std::string(UnitName(field.unit));
}

} // namespace

std::string QueryGetSelectText(const QUERYSTC& query)
{
    // A category goes before the table; without one the table must be set.
    std::string text = "SELECT * FROM \"" + (query.category ? query.category->name : query.table->name) + "\" ";
    if (!query.conditions.empty())
        text += "WHERE ";
    for (const QUERYCONDSTC& condition : query.conditions) {
        // Values are not converted here, unlike in ShownValue. The keyword of a nil reason takes
        // the place of the value, within the same quotes.
        const std::string value = condition.nilReason == NILREASON::None ? DoubleQuotes(condition.value)
                                                                         : NilReasonKeyword(condition.nilReason);
        text += condition.field->name + " " + std::string(WordsOf(condition).sign) + " '" + value + "' ";
        text += condition.connector == QueryConnector::And  ? "AND "
                : condition.connector == QueryConnector::Or ? "OR "
                                                            : " ";
    }
    // DESC is written once, after the last field: two fields a and b give "ORDER BY a,b DESC".
    for (std::size_t i = 0; i < query.sortFields.size(); ++i)
        text += (i == 0 ? "ORDER BY " : ",") + query.sortFields[i]->name;
    if (!query.sortFields.empty() && query.descending)
        text += " DESC";
    return text;
}

std::string QueryGetFilterText(const QUERYSTC& query, bool oneLine)
{
    std::string text;
    for (const QUERYCONDSTC& condition : query.conditions) {
        text += condition.field->label + " " + std::string(WordsOf(condition).word) + " " + ShownValue(condition) + " ";
        text += condition.connector == QueryConnector::And  ? "ORAZ "
                : condition.connector == QueryConnector::Or ? "LUB "
                                                            : " ";
        if (!oneLine)
            text += "\r\n";
    }
    return text;
}
