/*
 * Carries values of unknown fields through a job: collects them, compares them, joins two versions
 * and finally turns them into proper attributes once the code set has their fields. They sit among
 * the ordinary attributes of an object, told apart only by the flag of their field definition.
 * Joining works on whole fields, so UnknownFields first gathers the lines with a common stem.
 * Settling works line by line and relies on a value standing before its description.
 */
#include "core/database/unknownvalues.h"

#include "qvcommon/report/qvnilreason.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>

namespace {

bool IsUnknown(const ATTRVALSTC& value)
{
    return value.field->isUnknown;
}

// The order does not matter, but duplicates count. Descriptions are not compared, since here a
// description is a value under a name of its own.
bool AreSame(const std::vector<ATTRVALSTC>& some, const std::vector<ATTRVALSTC>& others)
{
    return std::ranges::is_permutation(some, others, [](const ATTRVALSTC& one, const ATTRVALSTC& other) {
        return one.field == other.field && one.occurrence == other.occurrence && one.value == other.value;
    });
}

// By the field that they belong to.
using ValuesOfFields = std::map<std::string_view, std::vector<ATTRVALSTC>>;

// A value, its description and its reason share one stem and so change sides together. The keys
// are views into the names of the field definitions, which must outlive the map.
ValuesOfFields UnknownFields(const MapObject& object)
{
    ValuesOfFields fields;
    for (const ATTRVALSTC& value : qv::UnknownValues(object))
        fields[qv::UnknownName(value.field->name).stem].push_back(value);
    return fields;
}

// Gives waiting values to their fields.
class UnknownValueSettler
{
public:
    UnknownValueSettler(const CGCodeRegister& codes, const CODESTC& code, ObjectParts& parts,
                        const std::function<qv::PooledText(std::string_view)>& keepText)
        : codes_(codes), code_(code), parts_(parts), keepText_(keepText)
    {
    }

    // False for a value that has to wait on.
    bool Settle(const ATTRVALSTC& waiting)
    {
        // The full name goes first, since a field of the set may itself end like one of the parts.
        if (const FIELDDEFSTC* field = Find(waiting.field->name))
            return SetValue(*field, waiting);
        const qv::UnknownName name(waiting.field->name);
        const FIELDDEFSTC* field = Find(name.stem);
        // A reason belongs to the field named by the stem or, failing that, to the one called stem
        // plus ".n": "x.v" tries "x", then "x.n".
        if (name.ending == qv::NilEnding)
            return SetReason(field ? field : Find(std::string(name.stem).append(qv::ValueEnding)), waiting);
        // The other endings make sense for list fields only. A name without an ending stops here
        // too, because its stem was already looked up above.
        if (!field || field->type != FieldType::List)
            return false;
        return name.ending == qv::DescriptionEnding ? SetDescription(*field, waiting) : SetValue(*field, waiting);
    }

private:
    const FIELDDEFSTC* Find(std::string_view field) const { return codes_.GetCodeFieldDef(field, &code_); }

    bool HasValue(const FIELDDEFSTC& field, std::uint32_t occurrence) const
    {
        return FindEntry(parts_.attributes, field.name, occurrence).has_value();
    }

    // An empty value, or one whose place is already taken, is dropped and still counts as settled;
    // otherwise it would wait forever. The description comes from the list of the field, if the
    // value is in it, until a waiting one replaces it.
    bool SetValue(const FIELDDEFSTC& field, const ATTRVALSTC& waiting)
    {
        const auto listed = std::ranges::find_if(
            field.values, [&](const FIELDVALUESTC& value) { return qv::EqualNoCase(value.value, waiting.value); });
        const qv::PooledText description = listed != field.values.end() && !listed->description.empty()
                                               ? keepText_(listed->description)
                                               : qv::PooledText();
        if (!waiting.value.IsEmpty() && !HasValue(field, waiting.occurrence))
            parts_.attributes.push_back({&field, waiting.value, description, waiting.occurrence});
        return true;
    }

    // The value came before it.
    bool SetDescription(const FIELDDEFSTC& field, const ATTRVALSTC& waiting)
    {
        for (ATTRVALSTC& value : parts_.attributes)
            if (value.field == &field && value.occurrence == waiting.occurrence)
                value.description = waiting.value;
        return true;
    }

    // Waits on if the field is missing, takes no reasons or the text names none that is known.
    // Where the field has a value, the value wins and the reason is dropped.
    bool SetReason(const FIELDDEFSTC* field, const ATTRVALSTC& waiting)
    {
        const auto reason = static_cast<NILREASON>(CQvNilReason::GetNilReason(waiting.value));
        if (!field || !field->flags.Has(FieldFlag::NilReasons) || reason == NILREASON::None)
            return false;
        if (!HasValue(*field, waiting.occurrence))
            parts_.nilReasons.push_back({field, nullptr, waiting.occurrence, reason});
        return true;
    }

    const CGCodeRegister& codes_;
    const CODESTC& code_;
    ObjectParts& parts_;
    const std::function<qv::PooledText(std::string_view)>& keepText_;
};

} // namespace

qv::UnknownName::UnknownName(std::string_view name) : stem(name)
{
    // The endings are tested against the whole name, so just one is cut: "x.n.d" gives "x.n" and
    // ".d". A name that is nothing but an ending remains a stem.
    for (const std::string_view part : {ValueEnding, DescriptionEnding, NilEnding})
        if (name.size() > part.size() && name.ends_with(part)) {
            stem = name.substr(0, name.size() - part.size());
            ending = part;
        }
}

std::vector<ATTRVALSTC> qv::UnknownValues(const MapObject& object)
{
    std::vector<ATTRVALSTC> values;
    std::ranges::copy_if(object.Parts().attributes, std::back_inserter(values), IsUnknown);
    return values;
}

bool qv::HaveSameUnknownValues(const MapObject& a, const MapObject& b)
{
    return AreSame(UnknownValues(a), UnknownValues(b));
}

MapObject qv::WithUnknownValuesOf(MapObject object, const MapObject& version)
{
    // Returning early for equal values leaves the parts of the object unedited.
    if (object.code != version.code || HaveSameUnknownValues(object, version))
        return object;
    std::vector<ATTRVALSTC>& values = object.EditParts().attributes;
    std::erase_if(values, IsUnknown);
    std::ranges::copy(UnknownValues(version), std::back_inserter(values));
    return object;
}

// With a = 1, b = 2 in common, a = 1, b = 3 in the first and a = 5, b = 2 in the second, the
// result is a = 5, b = 3.
MapObject qv::WithJoinedUnknownValues(MapObject object, const MapObject* common, const MapObject& first,
                                      const MapObject& second)
{
    if (!common || first.code != second.code || HaveSameUnknownValues(first, second))
        return WithUnknownValuesOf(std::move(object), first);
    ValuesOfFields before = UnknownFields(*common), joined = UnknownFields(first), others = UnknownFields(second);
    for (const auto& [field, values] : before) // who emptied a field has changed it, too
        others.try_emplace(field);
    // A field that a set has no more looks emptied. What the surveyor changed there tells, since hardly anybody else
    // emptied just that, and it stays with the fields around it: they may be of the same flat.
    const auto isEmptied = [&](std::string_view field) { return joined[field].empty() && !before[field].empty(); };
    // Say a = 1 and b = 2 were common, the first has neither, and the second has a = 5, b = 2. The
    // change to a shows that the first lacks fields, so b = 2 comes back as well. Had the second
    // left a at 1, both would stay empty. This must be decided before the loop below, which moves
    // values into joined and so alters what isEmptied sees.
    const bool lacksFields = std::ranges::any_of(others, [&](const ValuesOfFields::value_type& field) {
        return isEmptied(field.first) && !field.second.empty() && !AreSame(field.second, before[field.first]);
    });
    // Fields that only the first added are not in others and stay in joined untouched.
    for (auto& [field, values] : others)
        if (AreSame(joined[field], before[field]) || (lacksFields && isEmptied(field)))
            joined[field] = std::move(values);
    // Only a carrier for the joined values, with a code so that the comparison of codes in
    // WithUnknownValuesOf can pass.
    MapObject version(*first.code);
    for (const auto& [field, values] : joined)
        std::ranges::copy(values, std::back_inserter(version.EditParts().attributes));
    return WithUnknownValuesOf(std::move(object), version);
}

void qv::SettleUnknownValues(const CGCodeRegister& codes, const CODESTC& code, ObjectParts& parts,
                             const std::function<PooledText(std::string_view)>& keepText)
{
    if (std::ranges::none_of(parts.attributes, IsUnknown))
        return;
    // Stable, so that a description still follows its value when SetDescription looks for it.
    const auto firstUnknown = std::ranges::stable_partition(parts.attributes, std::not_fn(IsUnknown)).begin();
    // A copy, because the settler appends to the very list that these come from.
    const std::vector<ATTRVALSTC> waiting(firstUnknown, parts.attributes.end());
    parts.attributes.erase(firstUnknown, parts.attributes.end());
    UnknownValueSettler settler(codes, code, parts, keepText);
    std::vector<ATTRVALSTC> left;
    for (const ATTRVALSTC& value : waiting)
        if (!settler.Settle(value))
            left.push_back(value);
    parts.attributes.insert(parts.attributes.end(), left.begin(), left.end());
}
