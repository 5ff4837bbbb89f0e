/*
 * Keeps the points and observations of a network consistent while rows are added, changed and
 * removed. `points_` ties them together: for a number it holds the list that the point is in, its
 * row there and how often observations name it. Adding an observation counts its points with Use,
 * which creates computed points on first mention; changing or removing one releases them and drops
 * computed points that nothing names any more. When rows of points shift, Renumber must bring
 * `points_` up to date. SetApproximate and SetAdjusted store results and, unlike edits of the
 * input, do not call Changed().
 */
#include "core/network/networkmodel.h"

#include "core/coretext.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

namespace qv {

namespace {

using Outcome = NetworkChange::Outcome;

constexpr int textRepeatedInRow = 1405;
constexpr int textRepeatedPoint = 1413;
constexpr int textNumberTaken = 1414;
constexpr int textNoNumber = 1428;
constexpr int textRepeatedEdge = 1429;
constexpr int textRepeatedAngle = 1430;

// Only angles and sides are known by their points; directions and traverses may name one many times.
template <typename Row>
constexpr bool isKnownByPoints = std::is_same_v<Row, ANGLEDATA_STC> || std::is_same_v<Row, EDGEDATA_STC>;

// The line ends keep the numbers apart: without them 1 and 12 would give the same key as 11 and 2.
// The order counts, so a side from 1 to 2 and one from 2 to 1 have different keys and stay two
// rows.
template <typename Row>
std::string KeyOf(const Row& row)
{
    std::string key;
    VisitNumbers(row, [&](const std::string& number) { key += number + '\n'; });
    return key;
}

template <typename Row>
bool HasRepeatedNumber(const Row& row)
{
    std::vector<std::string_view> numbers;
    VisitNumbers(row, [&](const std::string& number) { numbers.push_back(number); });
    std::ranges::sort(numbers);
    return std::ranges::adjacent_find(numbers) != numbers.end();
}

// A missing place, or one beyond the end, means the end. The iterator holds until the list
// changes.
template <typename Element>
typename std::vector<Element>::iterator PlaceIn(std::vector<Element>& list, std::optional<std::size_t> place)
{
    return place && *place < list.size() ? list.begin() + static_cast<std::ptrdiff_t>(*place) : list.end();
}

// Marks first and erases in one pass, so the indexes need no order, may repeat and do not shift
// while rows go: {3, 1, 1} of five rows leaves 0, 2 and 4. Indexes beyond the end are ignored.
template <typename Element>
void EraseRows(std::vector<Element>& list, std::span<const std::size_t> rows)
{
    std::vector<bool> goes(list.size());
    for (const std::size_t row : rows)
        if (row < list.size())
            goes[row] = true;
    std::size_t index = 0;
    // Relies on the elements being visited once each, from first to last.
    std::erase_if(list, [&](const Element&) { return goes[index++]; });
}

// Gives a computed point the form of a fixed one, so that Compare, Complete and PointQuestion
// serve both lists.
CONSTPNT_STC WithApproximate(const RESULT_STC& point)
{
    return {point.code, point.number, point.xApprox, point.yApprox};
}

bool HasCoordinate(const CONSTPNT_STC& point)
{
    return IsSet(point.x) || IsSet(point.y);
}

enum class PointMatch
{
    Same,
    Completes,
    Contradicts
};

// What one of the two does not tell contradicts nothing.
PointMatch Compare(const CONSTPNT_STC& stored, const CONSTPNT_STC& given)
{
    const bool isOtherCode = !given.code.empty() && !EqualNoCase(stored.code, given.code);
    // Coordinates are compared exactly and as a pair: with x 100 and y 200 stored, a given x 100
    // without y is another place, and so a contradiction.
    const bool isOtherPlace = HasCoordinate(given) && (stored.x != given.x || stored.y != given.y);
    if ((isOtherCode && !stored.code.empty()) || (isOtherPlace && HasCoordinate(stored)))
        return PointMatch::Contradicts;
    return isOtherCode || isOtherPlace ? PointMatch::Completes : PointMatch::Same;
}

// Nor does it take anything away.
void Complete(std::string& code, double& x, double& y, const CONSTPNT_STC& given)
{
    // This also serves to replace, and even then an empty given code leaves the stored one.
    // Coordinates are taken as a pair, so that x and y do not come from two sources.
    if (!given.code.empty())
        code = given.code;
    if (HasCoordinate(given)) {
        x = given.x;
        y = given.y;
    }
}

} // namespace

// An intersection has no traverses and no sides, a network of traverses no directions. Angles and
// fixed points belong to every kind.
bool HasTable(NetworkKind kind, NetworkTable table)
{
    switch (table) {
    case NetworkTable::Directions:
        return kind != NetworkKind::Traverses;
    case NetworkTable::Traverses:
    case NetworkTable::Edges:
        return kind != NetworkKind::Intersection;
    default:
        return true;
    }
}

std::string WriteNetworkValue(double value, NetworkValue kind, const NetworkDecimals& decimals, bool isError)
{
    return IsSet(value) ? FormatFixed(value, decimals.Of(kind, isError)) : std::string();
}

NetworkModel::NetworkModel(NetworkKind kind, NetworkDecimals decimals) : kind_(kind), decimals_(decimals) {}

// Computed points, remarks and the terrain height do not count.
bool NetworkModel::IsEmpty() const
{
    return fixed_.empty() && std::apply([](const auto&... rows) { return (rows.empty() && ...); }, rows_);
}

std::optional<std::size_t> NetworkModel::FindFixed(std::string_view number) const
{
    const auto point = points_.find(std::string(number));
    return point != points_.end() && point->second.list == Point::List::Fixed ? std::optional(point->second.row)
                                                                              : std::nullopt;
}

std::optional<std::size_t> NetworkModel::FindComputed(std::string_view number) const
{
    const auto point = points_.find(std::string(number));
    return point != points_.end() && point->second.list == Point::List::Computed ? std::optional(point->second.row)
                                                                                 : std::nullopt;
}

bool NetworkModel::IsPointUsed(std::string_view number) const
{
    const auto point = points_.find(std::string(number));
    return point != points_.end() && point->second.uses > 0;
}

// Must follow a change that shifts rows of points, before the next lookup by number. Entries first
// lose their list, so that numbers gone from both lists are no longer found; their count of uses
// stays.
void NetworkModel::Renumber()
{
    for (auto& [number, point] : points_)
        point.list = Point::List::None;
    const auto enter = [&](const auto& list, Point::List kind) {
        for (std::size_t i = 0; i < list.size(); ++i) {
            Point& point = points_[list[i].number];
            point.list = kind;
            point.row = i;
        }
    };
    enter(fixed_, Point::List::Fixed);
    enter(computed_, Point::List::Computed);
}

// Changes the caller's string: it is trimmed, cut to NetworkTextLength, and trimmed again because
// the cut may leave a blank at the end.
NetworkChange NetworkModel::CheckNumber(std::string& number) const
{
    number = std::string(StrTrim(StrTrim(number).substr(0, NetworkTextLength)));
    if (number.empty())
        return {Outcome::Refused, CoreText(textNoNumber)};
    return {};
}

// The number of a computed point passes here: ChangeFixed takes such a point over, while
// ChangeComputed refuses it itself.
NetworkChange NetworkModel::CheckNewNumber(std::string& number) const
{
    NetworkChange check = CheckNumber(number);
    if (check.IsDone() && FindFixed(number))
        check = {Outcome::Refused, Format(CoreText(textNumberTaken), number)};
    return check;
}

std::string NetworkModel::PointQuestion(const CONSTPNT_STC& stored, const CONSTPNT_STC& given) const
{
    const auto written = [this](double value) { return WriteNetworkValue(value, NetworkValue::Metres, decimals_); };
    return Format(CoreText(textRepeatedPoint), given.number, stored.code, written(stored.x), written(stored.y),
                  given.code, written(given.x), written(given.y));
}

// A number new to the fixed list is inserted at `place`; a known one stays in its row and is kept,
// asked about or completed. With OnConflict::Replace a contradiction goes through Complete just as
// a missing value does.
NetworkChange NetworkModel::AddFixed(CONSTPNT_STC point, std::optional<std::size_t> place, OnConflict conflict)
{
    if (NetworkChange check = CheckNumber(point.number); !check.IsDone())
        return check;
    point.code.resize(std::min(point.code.size(), NetworkTextLength));
    if (const auto row = FindFixed(point.number)) {
        CONSTPNT_STC& stored = fixed_[*row];
        const PointMatch match = Compare(stored, point);
        if (match == PointMatch::Same || (match == PointMatch::Contradicts && conflict == OnConflict::Keep))
            return {Outcome::Kept};
        if (match == PointMatch::Contradicts && conflict == OnConflict::Ask)
            return {Outcome::Ask, PointQuestion(stored, point)};
        Complete(stored.code, stored.x, stored.y, point);
        Changed();
        return {Outcome::Merged};
    }
    // A computed point that becomes fixed leaves the other list, since a number stands in one list
    // at a time. Its approximate coordinates go with the row, but its count of uses stays in
    // `points_`, so its observations remain attached.
    const auto computed = FindComputed(point.number);
    if (computed)
        computed_.erase(computed_.begin() + static_cast<std::ptrdiff_t>(*computed));
    const bool isLast = PlaceIn(fixed_, place) == fixed_.end();
    Point& entry = points_[point.number];
    entry.list = Point::List::Fixed;
    // Right for an appended point. After an insertion further up, or when a computed row was
    // erased, Renumber corrects this row together with the shifted ones.
    entry.row = fixed_.size();
    fixed_.insert(PlaceIn(fixed_, place), std::move(point));
    if (computed || !isLast)
        Renumber();
    Changed();
    return {};
}

NetworkChange NetworkModel::AddComputed(RESULT_STC point, OnConflict conflict)
{
    if (NetworkChange check = CheckNumber(point.number); !check.IsDone())
        return check;
    point.code.resize(std::min(point.code.size(), NetworkTextLength));
    // The given coordinates are weighed against the fixed ones, and the point does not enter the
    // computed list.
    if (FindFixed(point.number))
        return AddFixed(WithApproximate(point), {}, conflict);
    if (const auto row = FindComputed(point.number)) {
        RESULT_STC& stored = computed_[*row];
        const PointMatch match = Compare(WithApproximate(stored), WithApproximate(point));
        if (match == PointMatch::Same || (match == PointMatch::Contradicts && conflict == OnConflict::Keep))
            return {Outcome::Kept};
        if (match == PointMatch::Contradicts && conflict == OnConflict::Ask)
            return {Outcome::Ask, PointQuestion(WithApproximate(stored), WithApproximate(point))};
        Complete(stored.code, stored.xApprox, stored.yApprox, WithApproximate(point));
        Changed();
        return {Outcome::Merged};
    }
    Point& entry = points_[point.number];
    entry.list = Point::List::Computed;
    // New computed points go to the end, so no other row shifts and Renumber is not needed.
    entry.row = computed_.size();
    computed_.push_back(std::move(point));
    Changed();
    return {};
}

// A new number must not belong to another fixed point. If a computed point has it, that one is
// absorbed: its row goes, and RenamePoint adds up the uses. A change of the code alone does not
// call Changed().
NetworkChange NetworkModel::ChangeFixed(std::size_t row, CONSTPNT_STC changed)
{
    const CONSTPNT_STC old = fixed_[row];
    if (changed.number != old.number) {
        if (NetworkChange check = CheckNewNumber(changed.number); !check.IsDone())
            return check;
        if (const auto computed = FindComputed(changed.number))
            computed_.erase(computed_.begin() + static_cast<std::ptrdiff_t>(*computed));
    }
    changed.code.resize(std::min(changed.code.size(), NetworkTextLength));
    const bool isSamePlace = changed.x == old.x && changed.y == old.y;
    // Comes before RenamePoint, whose Renumber takes the numbers from the lists. The old number
    // survives because `old` is a copy.
    fixed_[row] = changed;
    if (changed.number != old.number)
        RenamePoint(old.number, changed.number);
    if (changed.number != old.number || !isSamePlace)
        Changed();
    return {Outcome::Merged};
}

// Unlike a fixed point, a computed one cannot take the number of another computed point. Changed()
// is called for a new number or new approximate coordinates, not for the code or adjusted values.
NetworkChange NetworkModel::ChangeComputed(std::size_t row, const RESULT_STC& given)
{
    RESULT_STC changed = given;
    const RESULT_STC old = computed_[row];
    if (changed.number != old.number) {
        NetworkChange check = CheckNewNumber(changed.number);
        if (check.IsDone() && FindComputed(changed.number))
            check = {Outcome::Refused, Format(CoreText(textNumberTaken), changed.number)};
        if (!check.IsDone())
            return check;
    }
    changed.code.resize(std::min(changed.code.size(), NetworkTextLength));
    computed_[row] = changed;
    if (changed.number != old.number)
        RenamePoint(old.number, changed.number);
    if (changed.number != old.number || changed.xApprox != old.xApprox || changed.yApprox != old.yApprox)
        Changed();
    return {Outcome::Merged};
}

// Carries a new number into observations, remarks and `points_`; the point's own row must have it
// already. `from` must not view a string inside the model, because matches are overwritten while
// it is still being compared.
void NetworkModel::RenamePoint(std::string_view from, const std::string& to)
{
    std::apply(
        [&](auto&... rows) {
            const auto rename = [&](auto& list) {
                for (auto& row : list)
                    VisitNumbers(row, [&](std::string& number) {
                        if (number == from)
                            number = to;
                    });
            };
            (rename(rows), ...);
        },
        rows_);
    // The keys are made of point numbers, so the indexes must be rebuilt at the next FindRow.
    std::apply([](auto&... byPoints) { ((byPoints.isCurrent = false), ...); }, byPoints_);
    for (NetworkRemark& remark : remarks_)
        for (std::string* number : {&remark.from, &remark.to})
            if (*number == from)
                *number = to;
    if (const auto old = points_.find(std::string(from)); old != points_.end()) {
        const std::size_t uses = old->second.uses;
        points_.erase(old);
        // Adds instead of assigning: a point with 2 uses that takes the number of an absorbed one
        // with 3 ends up with 5.
        points_[to].uses += uses;
    }
    Renumber();
}

// Fixed points that observations still name move to the computed list with code and number but
// without coordinates; otherwise those observations would name a point that is in neither list.
void NetworkModel::RemoveFixed(std::span<const std::size_t> rows)
{
    std::vector<CONSTPNT_STC> stillUsed;
    for (const std::size_t row : rows)
        if (row < fixed_.size() && IsPointUsed(fixed_[row].number))
            stillUsed.push_back(fixed_[row]);
    EraseRows(fixed_, rows);
    for (const CONSTPNT_STC& point : stillUsed)
        computed_.push_back({.code = point.code, .number = point.number});
    Renumber();
    Changed();
}

// Each mention raises the count. A number in neither list becomes a computed point without
// coordinates; it is appended, so the other rows hold.
void NetworkModel::Use(const std::string& number)
{
    Point& point = points_[number];
    ++point.uses;
    if (point.list != Point::List::None)
        return;
    point.list = Point::List::Computed;
    point.row = computed_.size();
    computed_.push_back({.number = number});
}

// The point itself stays until DropUnused, so that a number can be released and used within one
// change without losing its coordinates.
void NetworkModel::Release(const std::string& number)
{
    if (const auto point = points_.find(number); point != points_.end() && point->second.uses > 0)
        --point->second.uses;
}

template <typename Row>
static void CollectNumbers(const Row& row, std::vector<std::string>& numbers)
{
    VisitNumbers(row, [&](const std::string& number) { numbers.push_back(number); });
}

// The rows that held these numbers have given them up.
void NetworkModel::DropUnused(std::span<const std::string> numbers)
{
    // Fixed points stay even when nothing names them. A number that occurs twice here gives its
    // row twice, which EraseRows allows.
    std::vector<std::size_t> rows;
    for (const std::string& number : numbers)
        if (const auto row = FindComputed(number); row && !IsPointUsed(number))
            rows.push_back(*row);
    if (rows.empty())
        return;
    EraseRows(computed_, rows);
    Renumber();
}

void NetworkModel::AddRemarks(std::span<const NetworkRemark> remarks)
{
    remarks_.insert(remarks_.end(), remarks.begin(), remarks.end());
}

// The report of a network says nothing about the observations of the one before.
void NetworkModel::DropRemarks()
{
    if (remarks_.empty())
        return;
    // Sights are pairs from station to target. Sides are entered in both directions, since a mean
    // length may come from both ends: a side from 101 to 102 also keeps a remark from 102 to 101.
    // The sets hold views into the rows and remarks must be checked before those change.
    std::set<std::pair<std::string_view, std::string_view>> sights, sides;
    std::string_view station;
    for (const DIRECTIONDATA_STC& row : Rows<DIRECTIONDATA_STC>()) {
        if (row.isFirst)
            station = row.number;
        else if (IsSet(row.angle))
            sights.emplace(station, row.number);
        if (IsSet(row.length))
            sides.insert({{station, row.number}, {row.number, station}});
    }
    // A remark stays as long as its pair is still observed; values are not compared.
    std::erase_if(remarks_, [&](const NetworkRemark& remark) {
        return !(remark.isSide ? sides : sights).contains({remark.from, remark.to});
    });
}

void NetworkModel::SetTerrainHeight(double height)
{
    if (std::exchange(terrainHeight_, height) != height)
        Changed();
}

template <typename Row>
std::string NetworkModel::QuestionOf(const Row& stored, const Row& given) const
{
    const auto grads = [this](double value) { return WriteNetworkValue(value, NetworkValue::Grads, decimals_); };
    const auto metres = [this](double value) { return WriteNetworkValue(value, NetworkValue::Metres, decimals_); };
    const auto error = [this](double value) { return WriteNetworkValue(value, NetworkValue::Metres, decimals_, true); };
    if constexpr (std::is_same_v<Row, ANGLEDATA_STC>)
        return Format(CoreText(textRepeatedAngle), given.left, given.centre, given.right, grads(stored.angle),
                      grads(stored.angleError), metres(stored.lengthLC), error(stored.lengthLCError),
                      metres(stored.lengthCP), error(stored.lengthCPError), grads(given.angle), grads(given.angleError),
                      metres(given.lengthLC), error(given.lengthLCError), metres(given.lengthCP),
                      error(given.lengthCPError));
    else
        return Format(CoreText(textRepeatedEdge), given.from, given.to, grads(stored.azimuth),
                      grads(stored.azimuthError), metres(stored.length), error(stored.lengthError),
                      grads(given.azimuth), grads(given.azimuthError), metres(given.length), error(given.lengthError));
}

// Missing values are filled in and the larger mean errors stay; two different values are a conflict.
template <typename Row>
NetworkChange NetworkModel::Merge(Row& stored, const Row& given, OnConflict conflict)
{
    // Works on a copy, so that Ask and Keep leave the stored row untouched, even where a blank
    // could have been filled.
    Row merged = stored;
    bool contradicts = false;
    for (const NetworkField<Row>& field : FieldsOf<Row>()) {
        if (field.IsText())
            continue;
        double& present = merged.*field.Value();
        const double value = given.*field.Value();
        if (!IsSet(value) || value == present)
            continue;
        // With length 150.25, error 0.01 and no azimuth stored, a given azimuth 50 and length
        // 150.25 with error 0.02 complete the row without a question: it gets azimuth 50 and error
        // 0.02.
        if (!IsSet(present))
            present = value;
        else if (field.isError)
            present = std::max(present, value);
        else
            contradicts = true;
    }
    if (contradicts && conflict == OnConflict::Ask)
        return {Outcome::Ask, QuestionOf(stored, given)};
    if (contradicts && conflict == OnConflict::Keep)
        return {Outcome::Kept};
    // Replacing takes the given row whole, with its unset values and its smaller errors.
    if (contradicts)
        merged = given;
    if (merged == stored)
        return {Outcome::Kept};
    stored = merged;
    Changed();
    return {Outcome::Merged};
}

// Stops at the first number that fails. Numbers are trimmed in place before they are compared, so
// "101" and "101 " in one row count as repeated.
template <typename Row>
NetworkChange NetworkModel::CheckRow(Row& row) const
{
    NetworkChange check;
    VisitNumbers(row, [&](std::string& number) {
        if (check.IsDone())
            check = CheckNumber(number);
    });
    if (check.IsDone() && HasRepeatedNumber(row))
        check = {Outcome::Refused, CoreText(textRepeatedInRow)};
    return check;
}

// Looks up the row by its points in an index that is rebuilt when it is marked as not current.
// Among equal keys emplace keeps the first row.
template <typename Row>
std::optional<std::size_t> NetworkModel::FindRow(const Row& row)
{
    auto& byPoints = std::get<RowsByPoints<Row>>(byPoints_);
    if (!byPoints.isCurrent) {
        byPoints.rows.clear();
        const std::vector<Row>& rows = Rows<Row>();
        for (std::size_t i = 0; i < rows.size(); ++i)
            byPoints.rows.emplace(KeyOf(rows[i]), i);
        byPoints.isCurrent = true;
    }
    const auto found = byPoints.rows.find(KeyOf(row));
    return found == byPoints.rows.end() ? std::nullopt : std::optional(found->second);
}

// The check comes first, so a refused row leaves the model as it was. Directions and traverses are
// inserted without a search for an equal row. Angles and sides whose points are known are merged
// into their row; `place` is then ignored, and no uses are counted because the points are the
// same.
template <typename Row>
NetworkChange NetworkModel::Add(Row row, std::optional<std::size_t> place, OnConflict conflict)
{
    if (NetworkChange check = CheckRow(row); !check.IsDone())
        return check;
    std::vector<Row>& rows = std::get<std::vector<Row>>(rows_);
    const auto position = PlaceIn(rows, place);
    if constexpr (isKnownByPoints<Row>) {
        if (const auto found = FindRow(row))
            return Merge(rows[*found], row, conflict);
        auto& byPoints = std::get<RowsByPoints<Row>>(byPoints_);
        // FindRow has just made the index current. An appended row shifts nothing, so one more
        // entry keeps it so; an insertion further up moves the rows behind it.
        if (position == rows.end())
            byPoints.rows.emplace(KeyOf(row), rows.size());
        else
            byPoints.isCurrent = false;
    }
    // Done before the insertion, which moves the numbers out of `row`. `position` stays valid, as
    // Use touches the points and not this list.
    VisitNumbers(row, [this](const std::string& number) { Use(number); });
    rows.insert(position, std::move(row));
    Changed();
    return {};
}

template <typename Row>
NetworkChange NetworkModel::Change(std::size_t index, Row changed)
{
    Row& row = std::get<std::vector<Row>>(rows_)[index];
    if (NetworkChange check = CheckRow(changed); !check.IsDone())
        return check;
    if (changed == row)
        return {Outcome::Kept};
    std::vector<std::string> left;
    CollectNumbers(row, left);
    VisitNumbers(changed, [this](const std::string& number) { Use(number); });
    for (const std::string& number : left)
        Release(number);
    row = std::move(changed);
    if constexpr (isKnownByPoints<Row>)
        std::get<RowsByPoints<Row>>(byPoints_).isCurrent = false;
    // Comes after both Use and Release: a point that the old and the new row name has a count
    // above 0 by then and keeps its coordinates.
    DropUnused(left);
    DropRemarks();
    Changed();
    return {Outcome::Merged};
}

template <typename Row>
void NetworkModel::Remove(std::span<const std::size_t> indexes)
{
    std::vector<Row>& rows = std::get<std::vector<Row>>(rows_);
    std::vector<std::string> left;
    // The numbers are collected before EraseRows takes the rows away. Indexes beyond the end are
    // passed over here as they are there.
    for (const std::size_t index : indexes)
        if (index < rows.size())
            CollectNumbers(rows[index], left);
    for (const std::string& number : left)
        Release(number);
    EraseRows(rows, indexes);
    if constexpr (isKnownByPoints<Row>)
        std::get<RowsByPoints<Row>>(byPoints_).isCurrent = false;
    DropUnused(left);
    DropRemarks();
    Changed();
}

// Positions follow the order of the computed points. Each row is built anew from code, number and
// approximate coordinates, so adjusted values of an earlier computation are reset.
void NetworkModel::SetApproximate(std::span<const CQvPoint2> positions)
{
    for (std::size_t i = 0; i < computed_.size() && i < positions.size(); ++i)
        computed_[i] = {.code = computed_[i].code,
                        .number = computed_[i].number,
                        .xApprox = positions[i].x,
                        .yApprox = positions[i].y};
}

// Replaces the whole row, so the caller starts from a copy of the present one. The number must
// stay the same, because `points_` is not updated here, and `row` must lie within the list.
void NetworkModel::SetAdjusted(std::size_t row, const RESULT_STC& adjusted)
{
    computed_[row] = adjusted;
}

// The templates are defined in this source and not in a header, so each row type needs its
// instances here for other sources to link. A new row type needs a line of its own below.
#define QV_NETWORK_ROWS(Row)                                                                                           \
    template NetworkChange NetworkModel::Add(Row, std::optional<std::size_t>, OnConflict);                             \
    template NetworkChange NetworkModel::Change(std::size_t, Row);                                                     \
    template void NetworkModel::Remove<Row>(std::span<const std::size_t>);
QV_NETWORK_ROWS(DIRECTIONDATA_STC)
QV_NETWORK_ROWS(SEQUENCEDATA_STC)
QV_NETWORK_ROWS(ANGLEDATA_STC)
QV_NETWORK_ROWS(EDGEDATA_STC)
#undef QV_NETWORK_ROWS

} // namespace qv
