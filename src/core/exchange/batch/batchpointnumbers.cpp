/*
 * Tells which point a line of a batch file means when it gives a number and no coordinates.
 * BatchPointNumbers indexes the lines of the file that have both a number and coordinates: its
 * constructor fills the index through Add, and Find asks it afterwards. FindBatchPointByNumber
 * puts the same question to the database. Both try the line's own number before the previous one,
 * drop candidates whose place fields contradict the line, and can answer that the number is
 * ambiguous.
 */
#include "core/exchange/batch/batchpointnumbers.h"

#include "core/exchange/batch/batchkeys.h"
#include "core/exchange/batch/batchobjects.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace qv {

namespace {

constexpr std::pair<NumberField, std::string_view> numberFields[] = {
    {NumberField::Own, SystemField::Number}, {NumberField::Previous, SystemField::PreviousNumber}};

// The line breaks keep the parts apart. Code and column belong to the key, so an own number does
// not meet an equal previous number. Numbers that differ only in letter case share a key: 12a and
// 12A both end in 12A.
std::string KeyOf(const CODESTC& code, std::string_view field, std::string_view number)
{
    return code.name + '\n' + std::string(field) + '\n' + ToUpper(number);
}

// What a line leaves open fits every place.
template <typename ValueOf>
bool LiesWhereSaid(const BatchLine& line, ValueOf valueOf)
{
    return std::ranges::all_of(batchkey::PlaceFields, [&](std::string_view field) {
        return line[field].empty() || line[field] == valueOf(field);
    });
}

} // namespace

MeantPoint FindBatchPointByNumber(const CGDatabase& database, const BatchPart& part, const BatchPoint& point)
{
    const BatchLine line(point.line, part.pointColumns, part.separator);
    for (const auto& [field, column] : numberFields) {
        std::vector<OBJHANDLE> points = FindPointsByNumber(database, *point.code, line[column], field);
        // Filtered before the test for emptiness, so that an own number found only in
        // contradicting places still lets the previous number be tried.
        std::erase_if(points, [&](OBJHANDLE handle) {
            const MapObject& known = *database.GetObjectByHandle(handle);
            return !LiesWhereSaid(line, [&](std::string_view name) { return known.ValueOf(name); });
        });
        if (!points.empty())
            return FindMeantPoint(database, points, database.GetSettings().checkPrecision);
    }
    return {};
}

// The entries keep pointers into `objects`, so the vector must not be reordered or destroyed while
// this index is in use.
BatchPointNumbers::BatchPointNumbers(const std::vector<BatchObject>& objects, double tolerance) : tolerance_(tolerance)
{
    for (const BatchObject& object : objects) {
        const BatchPart& part = *object.part;
        if (object.code->type == CodeType::Point)
            Add(BatchLine(object.line, part.objectColumns, part.separator), *object.code, {&object});
        for (const BatchPoint& point : object.points)
            if (point.code->type == CodeType::Point)
                Add(BatchLine(point.line, part.pointColumns, part.separator), *point.code, {&object, &point});
    }
}

void BatchPointNumbers::Add(const BatchLine& line, const CODESTC& code, BatchPointSource source)
{
    source.position = PositionOf(line);
    source.identifier = line[SystemField::Identifier];
    if (source.position.IsNull())
        return;
    std::vector<std::string_view> place;
    for (const std::string_view field : batchkey::PlaceFields)
        place.push_back(line[field]);
    // A line with both numbers gets two entries, one under each column.
    for (const auto& [field, column] : numberFields)
        if (!line[column].empty())
            entries_.emplace(KeyOf(code, column, line[column]), Entry{source, place});
}

BatchPointNumbers::Found BatchPointNumbers::Find(const BatchPart& part, const BatchPoint& point) const
{
    const BatchLine line(point.line, part.pointColumns, part.separator);
    const CQvPoint2 position = PositionOf(line); // of several with this number it tells the right one
    for (const auto& [field, column] : numberFields) {
        if (line[column].empty())
            continue;
        Found found;
        const auto [first, last] = entries_.equal_range(KeyOf(*point.code, column, line[column]));
        for (auto entry = first; entry != last; ++entry) {
            const auto& [source, place] = entry->second;
            const auto valueOf = [&place = place](std::string_view name) {
                return place[static_cast<std::size_t>(std::ranges::find(batchkey::PlaceFields, name) -
                                                      std::begin(batchkey::PlaceFields))];
            };
            const bool liesElsewhere = !position.IsNull() && GMVectLen(position, source.position) > tolerance_;
            if (liesElsewhere || !LiesWhereSaid(line, valueOf))
                continue;
            // Two matching entries farther apart than the tolerance end the search at once,
            // without a try of the previous number. With a tolerance of 0.1, lines at x 10.00 and
            // 10.05 count as one point, while 10.00 and 10.30 are ambiguous.
            if (found.source && GMVectLen(found.source->position, source.position) > tolerance_)
                return {nullptr, true};
            // The point itself knows more than a line of its vertices.
            if (!found.source || !source.line)
                found.source = &source;
        }
        if (found.source)
            return found;
    }
    return {};
}

} // namespace qv
