/*
 * Runs a query over the database, code by code. Matcher.SetCode looks up the field of every
 * condition in the code and settles the conditions that the code alone decides; FindByIndex and
 * Matches read what it stored, so it must come first. FindByIndex may narrow the objects to a few
 * candidates, and Matches then tests each one, leaving the comparison of a single value to
 * Condition. What is found is sorted by handle and then by the sort fields. ObjectMatchesQuery
 * takes the same path for one object.
 */
#include "core/selection/queryrun.h"

#include "core/attributes/attributes.h"
#include "core/attributes/listvalues.h"
#include "core/attributes/objectdescformat.h"
#include "core/register/coderegister.h"
#include "core/selection/valueorder.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/wildcard.h"

#include <algorithm>

namespace {

constexpr std::string_view nameField = SystemField::Name;
constexpr std::string_view typeField = SystemField::ObjectType;
constexpr std::string_view codeField = SystemField::Code;

std::string TypeText(const CODESTC& code)
{
    // Types are compared and sorted by the text of their enum number.
    return std::to_string(static_cast<int>(code.type));
}

// A day is chosen without its time, and a time without its seconds. Equal is then whatever lies within.
std::string_view MeantTime(const QUERYCONDSTC& condition)
{
    constexpr std::string_view noSeconds = ":00", midnight = " 00:00";
    constexpr std::size_t wholeTime = 19; // "2024-05-06 13:45:00"
    std::string_view time = condition.value;
    // Less and Greater keep the whole time, since a shortened one would name a span and not a
    // moment.
    const bool isForEquality =
        condition.comparison == QueryOperator::Equal || condition.comparison == QueryOperator::NotEqual;
    if (condition.field->type != FieldType::DateTime || !isForEquality || time.size() != wholeTime ||
        !time.ends_with(noSeconds))
        return {};
    // "2024-05-06 13:45:00" becomes "2024-05-06 13:45", and "2024-05-06 00:00:00" becomes
    // "2024-05-06". With 13:45:30 nothing is shortened and the times must agree fully. The result
    // is a view into the condition's value.
    time.remove_suffix(noSeconds.size());
    if (time.ends_with(midnight))
        time.remove_suffix(midnight.size());
    return time;
}

// The value of the field's list that a condition names, unless others share its number. Objects and saved filters keep
// the description of their day, and the code set may have renamed the value since.
const FIELDVALUESTC* FindMeantValue(const QUERYCONDSTC& condition, const FIELDDEFSTC& field)
{
    if (field.type != FieldType::List)
        return nullptr;
    const FIELDVALUESTC* meant = FindListValue(field, condition.value);
    std::string_view number = meant ? meant->value : std::string_view();
    // "3 - wooden" gives "3", and a value without " - " is taken whole. This is tried just for the
    // field the condition was written for, since the same number may mean something else in the
    // list of another code.
    if (!meant && &field == condition.field) // under a former description
        number = std::string_view(condition.value).substr(0, condition.value.find(" - "));
    const auto hasNumber = [&](const FIELDVALUESTC& listed) { return qv::EqualNoCase(listed.value, number); };
    // If two values of the list share the number, it does not tell which is meant, and the
    // comparison by text has to decide.
    if (number.empty() || std::ranges::count_if(field.values, hasNumber) != 1)
        return nullptr;
    return &*std::ranges::find_if(field.values, hasNumber);
}

// One condition with everything ready that does not depend on the object.
class Condition
{
public:
    // The source is held by reference and meantTime_ points into its value, so the query must stay
    // unchanged while conditions exist. The pattern is in capitals because LIKE compares capitals
    // with capitals.
    explicit Condition(const QUERYCONDSTC& source)
        : source_(source), key_(source.value, source.field->type), pattern_(qv::ToUpper(source.value)),
          meantTime_(MeantTime(source))
    {
    }

    // What the code alone decides, for all its objects at once.
    std::optional<bool> HoldsForCode(const CODESTC& code) const
    {
        // No answer means that the object has to be asked. The code may be called by its name or
        // its description, like a value from a list.
        if (source_.field->name == codeField)
            return HoldsFor(code.name, code.description, NILREASON::None);
        if (source_.field->name != typeField)
            return std::nullopt;
        const FIELDVALUESTC* listed = FindListValue(*source_.field, TypeText(code));
        return HoldsFor(TypeText(code), listed ? std::string_view(listed->description) : std::string_view(),
                        NILREASON::None);
    }

    // What the code of the following objects knows under the name of the field; may be null.
    void SetField(const FIELDDEFSTC* field) { meant_ = field ? FindMeantValue(source_, *field) : nullptr; }

    // `field`: the same.
    bool Holds(const CGDatabase& database, const MapObject& object, const FIELDDEFSTC* field) const
    {
        if (source_.field->name == nameField)
            return HoldsFor(FormatObjectName(database, object), {}, NILREASON::None);
        // A code that lacks the field is treated as if the value were empty, so "= ''" holds for
        // its objects.
        if (!field)
            return HoldsFor({}, {}, NILREASON::None);
        // Just fields of a group can occur several times. At least one round is made, so that an
        // object without values is still tested as empty.
        const std::size_t count =
            field->group.empty() ? 1 : std::max<std::size_t>(ObjCountFieldValues(object, *field), 1);
        // One matching occurrence is enough, for NotEqual too: with the values 1 and 2, "<> 1"
        // holds because of the 2.
        for (std::uint32_t i = 0; i < count; ++i)
            if (HoldsForValue(object, *field, i))
                return true;
        return false;
    }

private:
    bool HoldsForValue(const MapObject& object, const FIELDDEFSTC& field, std::uint32_t occurrence) const
    {
        // Attributes kept with the object go first, found by the identity of the field and with
        // the description they were stored with. The record is asked next, by name. A nil reason
        // is looked up when neither has a value.
        for (const ATTRVALSTC& entry : object.Parts().attributes)
            if (entry.field == &field && entry.occurrence == occurrence)
                return HoldsFor(entry.value, entry.description, NILREASON::None);
        if (const std::optional<std::string> ofRecord = ObjGetAttrValue(object, field.name, occurrence))
            return HoldsFor(*ofRecord, ObjGetAttrDictText(object, field.name, occurrence), NILREASON::None);
        return HoldsFor({}, {}, ObjGetNilReason(object, field.name, occurrence));
    }

    bool HoldsFor(std::string_view value, std::string_view description, NILREASON nilReason) const
    {
        const bool isLike = source_.comparison == QueryOperator::Like;
        // When the condition asks for a reason, values do not matter. LIKE then means the same as
        // equal, and the other operators compare the reasons themselves.
        if (source_.nilReason != NILREASON::None)
            return isLike ? nilReason == source_.nilReason : Accepts(nilReason <=> source_.nilReason);
        // Number or description may fit the pattern; the two are not joined here.
        if (isLike)
            return MatchWildStr(qv::ToUpper(value), pattern_) ||
                   (!description.empty() && MatchWildStr(qv::ToUpper(description), pattern_));
        // Empty means no value and no nil reason. Anything else counts as different: for "5", "<>
        // ''" holds and "= ''" does not.
        if (source_.value.empty())
            return Accepts(value.empty() && nilReason == NILREASON::None ? std::strong_ordering::equal
                                                                         : std::strong_ordering::less);
        return Accepts(Compare(value, description));
    }

    // A value from a list may be called by its number, its description or both.
    std::strong_ordering Compare(std::string_view value, std::string_view description) const
    {
        // For "2024-05-06" this accepts "2024-05-06 08:10:00". It has to come before the keys,
        // which are made from the whole value.
        if (!meantTime_.empty() && value.starts_with(meantTime_))
            return std::strong_ordering::equal;
        const std::strong_ordering order = ValueKey(value, source_.field->type) <=> key_;
        // The number settles it even if the object holds another description than the list has
        // now. As the order is "equal", LessOrEqual and GreaterOrEqual hold as well.
        if (meant_ && qv::EqualNoCase(value, meant_->value))
            return std::strong_ordering::equal;
        if (order == 0 || description.empty())
            return order;
        // Tried as the description alone, then as number and description together. For Less and
        // Greater a value with a description is thus ordered by the joined text.
        return ValueKey(description) == key_ ? std::strong_ordering::equal
                                             : ValueKey(ListValueText(value, description)) <=> key_;
    }

    bool Accepts(std::strong_ordering order) const
    {
        switch (source_.comparison) {
        case QueryOperator::Equal:
            return order == 0;
        case QueryOperator::Less:
            return order < 0;
        case QueryOperator::LessOrEqual:
            return order <= 0;
        case QueryOperator::Greater:
            return order > 0;
        case QueryOperator::GreaterOrEqual:
            return order >= 0;
        // NotEqual. LIKE never gets here, as HoldsFor has answered it before.
        default:
            return order != 0;
        }
    }

    const QUERYCONDSTC& source_;
    ValueKey key_;
    std::string pattern_;
    std::string_view meantTime_;           // of the condition, in place of its whole value
    const FIELDVALUESTC* meant_ = nullptr; // of the code's list
};

class Matcher
{
public:
    Matcher(const CGDatabase& database, const QUERYSTC& query, std::string_view modifiedSince)
        : database_(database), query_(query), modifiedSince_(modifiedSince),
          conditions_(query.conditions.begin(), query.conditions.end()), fields_(query.conditions.size()),
          settled_(query.conditions.size())
    {
    }

    // The objects that follow have this code. False when the query never looks at it.
    bool SetCode(const CODESTC& code)
    {
        for (std::size_t i = 0; i < fields_.size(); ++i) {
            // Looked up by name, since codes may define a field of the same name each in its own
            // way, with its own list.
            fields_[i] = database_.GetRegister().GetCodeFieldDef(query_.conditions[i].field->name, &code);
            conditions_[i].SetField(fields_[i]);
            settled_[i] = conditions_[i].HoldsForCode(code);
        }
        if (query_.category)
            return BelongsTo(code, *query_.category);
        // A table with an empty identifier stands for all groups. Without a category or a table no
        // code fits.
        return query_.table && (query_.table->identifier.empty() || code.table == query_.table);
    }

    bool Matches(const MapObject& object) const
    {
        // The dates are compared as text. An object without one sorts before any given date and
        // drops out.
        if (!modifiedSince_.empty() && object.ValueOf(SystemField::ModificationDate) < modifiedSince_)
            return false;
        // A query without conditions matches every object.
        bool holds = true;
        for (std::size_t i = 0; i < conditions_.size(); ++i) {
            holds = settled_[i] ? *settled_[i] : conditions_[i].Holds(database_, object, fields_[i]);
            // For P AND Q OR R a false P ends it with false. If P holds, a true Q ends it with
            // true, and a false Q leaves the answer to R.
            const QueryConnector connector = query_.conditions[i].connector;
            // What follows stands in brackets: it cannot turn "false AND" or "true OR" any more.
            if (connector == QueryConnector::None || holds == (connector == QueryConnector::Or))
                break;
        }
        return holds;
    }

    // The objects of the code that can match, when an index of the database knows them.
    std::optional<std::vector<OBJHANDLE>> FindByIndex(const CODESTC& code) const
    {
        for (std::size_t i = 0; i < conditions_.size(); ++i) {
            const QUERYCONDSTC& condition = query_.conditions[i];
            // A condition can narrow the search only if each match must fulfil it. In P AND Q OR
            // R, which means P AND (Q OR R), that is true of P but not of Q, so the loop stops at
            // the first OR.
            if (condition.connector == QueryConnector::Or)
                break;
            // What the index gives are candidates; the caller still runs Matches on them for the
            // remaining conditions.
            if (fields_[i] && IsPlainEquality(condition, *fields_[i]))
                if (auto found = Find(code, condition.field->name, StrTrimLeftChar(condition.value, ' ')))
                    return found;
            if (condition.connector == QueryConnector::None)
                break;
        }
        return std::nullopt;
    }

private:
    // Only then equal means the same text, up to its letter case.
    static bool IsPlainEquality(const QUERYCONDSTC& condition, const FIELDDEFSTC& field)
    {
        // Values of a list can also be named by their description, and times by their day, which a
        // search for the same text would miss.
        const bool isText = field.type == FieldType::Text || field.type == FieldType::ParcelNumber;
        return isText && condition.comparison == QueryOperator::Equal && !condition.value.empty() &&
               !NormalizeDateText(condition.value);
    }

    std::optional<std::vector<OBJHANDLE>> Find(const CODESTC& code, std::string_view field,
                                               std::string_view value) const
    {
        // Removed objects are included, because the caller decides by its scope whether they
        // count.
        if (field == SystemField::Number || field == SystemField::PreviousNumber)
            return database_.WithRemoved().FindByNumber(code, value, field == SystemField::PreviousNumber);
        // The index of identifiers minds the letter case: what it does not find may be there all the same.
        const MapObject* object = field == SystemField::Identifier ? database_.FindByIdentifier(value) : nullptr;
        // No answer sends the caller through all objects of the code, while an empty list says
        // that there is nothing to look at.
        if (!object)
            return std::nullopt;
        // The identifier may belong to an object of another code; then this code has no candidate.
        return object->code == &code ? std::vector{object->handle} : std::vector<OBJHANDLE>();
    }

    const CGDatabase& database_;
    const QUERYSTC& query_;
    std::string_view modifiedSince_;
    std::vector<Condition> conditions_;
    // One for each condition, for the current code.
    std::vector<const FIELDDEFSTC*> fields_;
    std::vector<std::optional<bool>> settled_;
};

std::string SortText(const CGDatabase& database, const MapObject& object, const std::string& field)
{
    // Name and type are worked out, not stored as attributes. A missing value sorts as an empty
    // text.
    return field == nameField   ? FormatObjectName(database, object)
           : field == typeField ? TypeText(*object.code)
                                : ObjGetAttrValue(object, field).value_or(std::string());
}

void SortObjects(const CGDatabase& database, const QUERYSTC& query, std::vector<OBJHANDLE>& objects)
{
    struct Entry
    {
        std::vector<ValueKey> keys;
        OBJHANDLE object;
    };
    std::vector<Entry> entries;
    entries.reserve(objects.size());
    for (const OBJHANDLE handle : objects) {
        // The keys are made once for each object, as formatting a name in every comparison would
        // repeat the work many times over.
        Entry& entry = entries.emplace_back(std::vector<ValueKey>(), handle);
        for (const FIELDDEFSTC* field : query.sortFields)
            entry.keys.emplace_back(SortText(database, *database.GetObjectByHandle(handle), field->name), field->type);
    }
    // Keys are compared in the order of the sort fields, so the second counts where the first is
    // equal. Descending swaps the two sides and does not reverse the list, so equal objects keep
    // their order by handle in both directions.
    std::ranges::stable_sort(
        entries, [&](const Entry& a, const Entry& b) { return query.descending ? b.keys < a.keys : a.keys < b.keys; });
    std::ranges::transform(entries, objects.begin(), &Entry::object);
}

} // namespace

bool BelongsTo(const CODESTC& code, const CATEGORYSTC& category)
{
    return std::ranges::find(category.tables, code.table) != category.tables.end();
}

std::vector<OBJHANDLE> RunSelectQuery(const CGDatabase& database, const QUERYSTC& query, const QueryScope& scope)
{
    std::vector<OBJHANDLE> found;
    Matcher matcher(database, query, scope.modifiedSince);
    for (const auto& code : database.GetRegister().GetCodes()) {
        // SetCode stands last, so its lookups are spared for codes that are skipped anyway.
        if (code->type == CodeType::Vertex || (scope.visibleCodesOnly && !code->settings.visible) ||
            !matcher.SetCode(*code))
            continue;
        const std::optional<std::vector<OBJHANDLE>> byIndex = matcher.FindByIndex(*code);
        // Both ways may bring removed objects; the test of `active` below sorts them out.
        for (const OBJHANDLE handle : byIndex ? *byIndex : database.WithRemoved().GetObjectsOfCode(*code)) {
            const MapObject& object = *database.GetObjectByHandle(handle);
            if ((object.active || scope.withRemoved) && (scope.flags.IsEmpty() || object.flags.HasAny(scope.flags)) &&
                matcher.Matches(object))
                found.push_back(handle);
        }
    }
    // Objects come in code by code, and from an index in its own order. Sorting by handle makes
    // the result independent of that and gives SortObjects its order for ties.
    std::ranges::sort(found);
    if (!query.sortFields.empty())
        SortObjects(database, query, found);
    return found;
}

bool ObjectMatchesQuery(const CGDatabase& database, const QUERYSTC& query, const MapObject& object,
                        std::string_view modifiedSince)
{
    Matcher matcher(database, query, modifiedSince);
    // An object without a code never matches. Visibility, flags and removal are not looked at
    // here, unlike in RunSelectQuery, so a caller that minds them has to test them itself.
    return object.code && matcher.SetCode(*object.code) && matcher.Matches(object);
}
