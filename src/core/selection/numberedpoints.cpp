/*
 * Finds points by their name on the map or by a number, sorts them by distance and tells whether
 * several of them mean one place. For each point code the name format is tried out first: if it
 * yields a bare number, the number index supplies the candidates, otherwise the objects of the
 * code are gone through. The formatted name of a candidate then decides. Points known by their own
 * or former number are added after that, and the whole list is sorted at the end.
 */
#include "core/selection/numberedpoints.h"

#include "core/attributes/objectdescformat.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <iterator>

namespace {

using qv::NumberField;

// An object that has nothing but its numbers.
class NumbersOnly : public DescriptionSource
{
public:
    // Keeps views, so the texts must outlive the object.
    NumbersOnly(std::string_view own, std::string_view previous) : own_(own), previous_(previous) {}

    DescriptionValue GetFieldValue(std::string_view name, int) const override
    {
        const bool isOwn = qv::EqualNoCase(name, SystemField::Number);
        // Remembers that the format read some other field. Such a field is answered with the
        // previous number, which does no harm, as the flag alone makes IsNamedByNumber fail.
        asksForMore_ |= !isOwn && !qv::EqualNoCase(name, SystemField::PreviousNumber);
        const std::string_view value = isOwn ? own_ : previous_;
        return {std::string(value), !value.empty()};
    }
    CQvError CheckFieldName(std::string_view) const override { return {}; }

    bool IsNamedByNumber(const CQvDescriptionFormat& format) const
    {
        // The format must be evaluated before asksForMore_ is read, since the evaluation sets it.
        const std::string name = format.Evaluate(*this).value;
        return !asksForMore_ && (name == own_ || name == previous_);
    }

private:
    std::string_view own_, previous_;
    mutable bool asksForMore_ = false;
};

bool HasOwnText(std::string_view format)
{
    // Looks for a quoted text that is not empty. A pair '' is stepped over as a whole, so "''"
    // gives false, while "'h='" gives true, and so does a single quote at the very end.
    for (std::size_t quote = format.find('\''); quote != format.npos; quote = format.find('\'', quote + 2))
        if (format.substr(quote, 2) != "''")
            return true;
    return false;
}

// Most points are named by one of their numbers, which the database finds at once. What those without any are called
// is no number: heights, kinds of trees.
bool IsNamedByNumber(const CQvDescriptionFormat& format)
{
    constexpr std::string_view own = "0a1", previous = "0b2"; // no computation leaves them as they are
    // Tried with both numbers and with the own one alone. A format that shows the number gives
    // "0a1" and passes; one that joins the two gives "0a10b2" and fails.
    return !HasOwnText(format.GetText()) && NumbersOnly(own, previous).IsNamedByNumber(format) &&
           NumbersOnly(own, {}).IsNamedByNumber(format);
}

std::vector<OBJHANDLE> MayBeNamed(const CGDatabase& database, const CODESTC& code, std::string_view name)
{
    const CQvDescriptionFormat& format = code.settings.nameFormat;
    // Without a format there is no name to compare, so the code gives no candidates here.
    if (format.IsEmpty())
        return {};
    if (!IsNamedByNumber(format)) {
        const std::span<const OBJHANDLE> all = database.GetObjectsOfCode(code);
        return {all.begin(), all.end()};
    }
    std::vector<OBJHANDLE> points = database.FindByNumber(code, name);
    // A point may carry the same text as own and as former number. It must enter once, because the
    // caller copies every candidate that matches.
    for (const OBJHANDLE point : database.FindByNumber(code, name, true))
        if (std::ranges::find(points, point) == points.end())
            points.push_back(point);
    return points;
}

} // namespace

std::vector<OBJHANDLE> FindPointsByName(const CGDatabase& database, std::string_view name, std::string_view codeName,
                                        const CQvPoint2& from)
{
    std::vector<OBJHANDLE> found;
    // An empty name would equal that of points which have none.
    if (name.empty())
        return found;
    for (const auto& code : database.GetRegister().GetCodes()) {
        if (CodeTypeToKind(code->type) != ObjectKind::Point ||
            (!codeName.empty() && !qv::EqualNoCase(code->name, codeName)))
            continue;
        const auto isNamed = [&](OBJHANDLE point) {
            return FormatObjectName(database, *database.GetObjectByHandle(point)) == name;
        };
        // The candidates are a superset: the index ignores letter case, the comparison of names
        // does not.
        std::ranges::copy_if(MayBeNamed(database, *code, name), std::back_inserter(found), isNamed);
        // On the map it may have a longer name: number and height, say.
        std::ranges::copy_if(qv::FindPointsByNumber(database, *code, name, NumberField::Own), std::back_inserter(found),
                             [&](OBJHANDLE point) {
                                 return database.GetObjectByHandle(point)->ValueOf(SystemField::Number) == name &&
                                        !isNamed(point);
                             });
        // Without a number of its own it is still called by the former one.
        std::ranges::copy_if(qv::FindPointsByNumber(database, *code, name, NumberField::Previous),
                             std::back_inserter(found), [&](OBJHANDLE point) {
                                 // Asking for an empty own number keeps this step apart from the
                                 // one before, which wants it equal to the name, and !isNamed from
                                 // the first. So no point is added twice.
                                 return database.GetObjectByHandle(point)->ValueOf(SystemField::Number).empty() &&
                                        !isNamed(point);
                             });
    }
    qv::SortByDistance(database, found, from);
    return found;
}

std::vector<OBJHANDLE> qv::FindPointsByNumber(const CGDatabase& database, const CODESTC& code, std::string_view number,
                                              NumberField field)
{
    if (number.empty() || CodeTypeToKind(code.type) != ObjectKind::Point)
        return {};
    return database.FindByNumber(code, number, field == NumberField::Previous);
}

void qv::SortByDistance(const CGDatabase& database, std::vector<OBJHANDLE>& points, const CQvPoint2& from)
{
    // Sorting by handle first gives the stable sort below a fixed order for equal distances, and
    // is the whole order when there is no place to measure from.
    std::ranges::sort(points);
    if (from.IsNull())
        return;
    // Points without a place are the farthest.
    std::ranges::stable_sort(points, {}, [&](OBJHANDLE point) {
        const CQvPoint2& place = database.GetObjectByHandle(point)->position;
        return place.IsNull() ? NotSet : GMVectLen(from, place);
    });
}

qv::MeantPoint qv::FindMeantPoint(const CGDatabase& database, std::span<const OBJHANDLE> points, double tolerance)
{
    MeantPoint meant;
    // Each place is compared with the first one found, not with the others. With a tolerance of 1,
    // points at 0, 0.8 and -0.8 on a line count as one, though the last two are 1.6 apart. Points
    // without a place are passed over; if none has one, the result is empty and not ambiguous.
    for (const OBJHANDLE handle : points) {
        const CQvPoint2& place = database.GetObjectByHandle(handle)->position;
        if (place.IsNull())
            continue;
        if (!meant.point)
            meant.point = handle;
        else if (GMVectLen(database.GetObjectByHandle(meant.point)->position, place) > tolerance)
            return {{}, true};
    }
    return meant;
}
