/*
 * Compares two versions of an object and lists where their attributes and relations differ; for
 * geometry it only tells whether they are equal. An EntryCollector turns each version into
 * entries, one for a single field or for one occurrence of a group. CompareAttributes pairs the
 * entries of the same place, Sort puts the rows in order, and those that differ become the result.
 * A group is listed whole as soon as one of its occurrences differs. Relations are listed when
 * only one version has them.
 */
#include "core/editing/versioncomparison.h"

#include "core/attributes/attributes.h"
#include "core/attributes/units.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

namespace qv {

namespace {

constexpr std::string_view heightField = SystemField::Height;

// One field, or one occurrence of a group of fields, in one version.
struct Entry
{
    AttributeDifference place; // without its sides
    int order = 0;
    AttributeDifference::Side side;
    std::string content; // what is compared
    std::string value;   // of the last field
};

// Flags decide for ordinary fields, but status and height are compared even where they are not
// offered or not editable.
bool IsCompared(const FIELDDEFSTC& field)
{
    static constexpr std::array<std::string_view, 3> otherwiseShown = {SystemField::Code, SystemField::X,
                                                                       SystemField::Y};
    if (std::ranges::any_of(otherwiseShown, [&](std::string_view name) { return EqualNoCase(field.name, name); }))
        return false;
    return !field.flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable) ||
           EqualNoCase(field.name, SystemField::Status) || EqualNoCase(field.name, heightField);
}

// Some programs write 181.9 and others 181.90.
std::string ComparedText(const FIELDDEFSTC& field, const std::string& value)
{
    // Only real numbers are brought into one form. What cannot be read as a number is compared as
    // written, and so are the other types: 7 and 07 in a whole-number field differ.
    const std::optional<double> number = field.type == FieldType::Real ? ParseReal(value) : std::nullopt;
    return number ? FormatGeneral(*number) : value;
}

// Goes by the values, because the content is text and differs with the last digit. With a
// tolerance of 0.005, 181.900 and 181.904 are the same height; if either is no number, this finds
// no equality.
bool IsSameHeight(const Entry& a, const Entry& b, double tolerance)
{
    const std::optional<double> one = ParseReal(a.value), other = ParseReal(b.value);
    return a.place.field == heightField && one && other && std::abs(*one - *other) <= tolerance;
}

class EntryCollector
{
public:
    // Fields of the code's table come before its own, and the stable sort keeps them so where
    // order number and occurrence are equal.
    EntryCollector(const CGDatabase& database, const MapObject& object) : database_(database), object_(object)
    {
        if (object.code->table)
            AddFields(object.code->table->fields, true);
        AddFields(object.code->fields, false);
        std::ranges::stable_sort(entries_, [](const Entry& a, const Entry& b) {
            return std::pair(a.order, a.place.occurrence) < std::pair(b.order, b.place.occurrence);
        });
    }
    std::vector<Entry> Take() { return std::move(entries_); }

private:
    void AddFields(const std::vector<FIELDDEFSTC>& fields, bool ofTable)
    {
        std::vector<const FIELDDEFSTC*> compared;
        for (const FIELDDEFSTC& field : fields)
            if (IsCompared(field) && (!ofTable || field.flags.Has(FieldFlag::OfTable)))
                compared.push_back(&field);
        for (auto field = compared.begin(); field != compared.end(); ++field) {
            const std::string& group = (*field)->group;
            const auto isMember = [&](const FIELDDEFSTC* other) { return other->group == group; };
            if (group.empty()) {
                AddEntry({*field}, 0);
            } else if (std::none_of(compared.begin(), field, isMember)) {
                // Reached only at the first member of a group, which gathers the later ones. For
                // fields a, b and c, with a and c in one group, a gives the entries for a and c
                // together, b gives its own, and c gives none.
                std::vector<const FIELDDEFSTC*> members;
                std::copy_if(field, compared.end(), std::back_inserter(members), isMember);
                // The group's first field tells the number of occurrences. At least one entry is
                // made, so an empty group still has an occurrence 0, on which CompareAttributes
                // relies.
                const std::size_t count = std::max<std::size_t>(ObjCountFieldValues(object_, **field), 1);
                for (std::size_t i = 0; i < count; ++i)
                    AddEntry(members, static_cast<std::uint32_t>(i));
            }
        }
    }

    void AddEntry(const std::vector<const FIELDDEFSTC*>& members, std::uint32_t occurrence)
    {
        const FIELDDEFSTC& first = *members.front();
        Entry entry{{first.name, first.group.empty() ? first.label : first.group, first.group, occurrence, {}, {}},
                    std::ranges::min(members, {}, &FIELDDEFSTC::order)->order,
                    {true, false, {}},
                    {},
                    {}};
        for (const FIELDDEFSTC* member : members) {
            const std::string value = ObjGetAttrValue(object_, member->name, occurrence).value_or("");
            // A reason is read only where the value is empty, so one left beside a value makes no
            // difference.
            const NILREASON reason =
                value.empty() ? ObjGetNilReason(object_, member->name, occurrence) : NILREASON::None;
            // The line breaks keep the parts apart: without separators, ab and c would read the
            // same as a and bc. The character for the reason tells an explained gap from a plain
            // one.
            entry.content +=
                ComparedText(*member, value) + '\n' + static_cast<char>('0' + static_cast<int>(reason)) + '\n';
            // A reason counts like a value; otherwise a gap that only one version explains would
            // not be listed.
            entry.side.hasValue |= !value.empty() || reason != NILREASON::None;
            entry.value = value;
            const std::string text = TextOf(*member, occurrence);
            if (!text.empty())
                entry.side.text += (entry.side.text.empty() ? "" : ", ") + text;
        }
        entries_.push_back(std::move(entry));
    }

    std::string TextOf(const FIELDDEFSTC& field, std::uint32_t occurrence) const
    {
        std::string text = FormatAttrValue(database_, object_, field.name, occurrence);
        if (!text.empty() && field.unit != 0 && ObjGetAttrValue(object_, field.name, occurrence))
            text.append(" [").append(UnitName(field.unit)).append("]");
        return text;
    }

    const CGDatabase& database_;
    const MapObject& object_;
    std::vector<Entry> entries_;
};

// Order numbers and sides don't count, but the label does: a field whose label has changed becomes
// two rows, one for each version.
bool IsSamePlace(const AttributeDifference& a, const AttributeDifference& b)
{
    return a.field == b.field && a.label == b.label && a.group == b.group && a.occurrence == b.occurrence;
}

struct Row
{
    AttributeDifference difference;
    int order = 0;
    bool isEqual = false;
    std::size_t field = 0; // the place of its first occurrence
};

// The occurrences of a group follow each other, whatever else has the same order number.
void Sort(std::vector<Row>& rows)
{
    // A row without a group finds itself; the others find the first row of their group and take
    // its order number. For G0, H, G1, all with order 5, the places are 0, 1, 0, which sorts them
    // as G0, G1, H. These places are indexes, so no row may move before the loop ends.
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const AttributeDifference& place = rows[i].difference;
        const auto first = std::ranges::find_if(rows, [&place](const Row& row) {
            return row.difference.group == place.group && (!place.group.empty() || &row.difference == &place);
        });
        rows[i].field = static_cast<std::size_t>(first - rows.begin());
        rows[i].order = first->order;
    }
    std::ranges::stable_sort(rows, [](const Row& a, const Row& b) {
        return std::tuple(a.order, a.field, a.difference.occurrence) <
               std::tuple(b.order, b.field, b.difference.occurrence);
    });
}

} // namespace

bool AttributeDifference::IsStatus() const
{
    return EqualNoCase(field, SystemField::Status);
}

bool AttributeDifference::IsHeight() const
{
    return EqualNoCase(field, heightField);
}

// Where the partner stands first, the owner of the relation stands second, and it is the owner's
// side that is asked.
HowMany RelationDifference::Multiplicity() const
{
    return relation.otherIsFirst ? relation.relation->SecondSide() : relation.relation->FirstSide();
}

std::vector<AttributeDifference> CompareAttributes(const CGDatabase& database, const MapObject& current,
                                                   const MapObject& received, double heightTolerance)
{
    std::vector<Entry> theirs = EntryCollector(database, received).Take();
    std::vector<Row> rows;
    for (Entry& ours : EntryCollector(database, current).Take()) {
        Row row{ours.place, ours.order, false};
        row.difference.current = std::move(ours.side);
        const auto other =
            std::ranges::find_if(theirs, [&](const Entry& entry) { return IsSamePlace(entry.place, row.difference); });
        if (other != theirs.end()) {
            // The words of a group count in any case of letters.
            row.isEqual = row.difference.group.empty() ? other->content == ours.content
                                                       : EqualNoCase(other->content, ours.content);
            row.isEqual |= IsSameHeight(*other, ours, heightTolerance);
            row.difference.received = std::move(other->side);
            // What is paired leaves the list, so that the rest is what only the received version
            // has.
            theirs.erase(other);
        }
        rows.push_back(std::move(row));
    }
    for (Entry& entry : theirs) {
        Row row{std::move(entry.place), entry.order, false};
        row.difference.received = std::move(entry.side);
        rows.push_back(std::move(row));
    }
    Sort(rows);

    // Two empty sides are no difference, even if only one version has the field at all.
    const auto isDifferent = [](const Row& row) {
        return !row.isEqual && (row.difference.current.hasValue || row.difference.received.hasValue);
    };
    std::vector<AttributeDifference> result;
    for (const Row& row : rows) {
        const std::string& group = row.difference.group;
        const bool isListed = group.empty() ? isDifferent(row) : std::ranges::any_of(rows, [&](const Row& other) {
            return other.difference.group == group && isDifferent(other);
        });
        if (isListed)
            result.push_back(row.difference);
    }
    // The fields of a group exist or not, whatever its number of occurrences.
    for (AttributeDifference& difference : result) {
        if (difference.occurrence == 0)
            continue;
        // This is always found, since a version that has the group has an occurrence 0 and groups
        // are listed whole. With one occurrence in current and three in received, rows 1 and 2
        // have no current side of their own and learn here whether the group is defined there.
        const auto first = std::ranges::find_if(result, [&](const AttributeDifference& other) {
            return other.group == difference.group && other.occurrence == 0;
        });
        difference.current.isDefined = first->current.isDefined;
        difference.received.isDefined = first->received.isDefined;
    }
    return result;
}

std::vector<RelationDifference> CompareRelations(const CGDatabase& database, const MapObject& current,
                                                 const MapObject& received)
{
    const CGCodeRegister& codes = database.GetRegister();
    std::vector<RelationDifference> result;
    const auto addOwn = [&](const MapObject& owner, const MapObject& other, Version version) {
        for (const OBJRELSTC& relation : owner.Parts().relations) {
            if (relation.relation->isUnknown ||
                std::ranges::find(other.Parts().relations, relation) != other.Parts().relations.end())
                continue;
            RelationDifference difference{.relation = relation, .version = version};
            // A partner that is not live is still listed, but without code and name.
            if (const MapObject* related = database.GetLiveObject(relation.other)) {
                difference.code = related->code->name;
                difference.name = database.GetObjectName(*related);
                difference.isRemoved = !related->active;
                // Tells whether the version that lacks the relation could carry it. With the same
                // code it can; otherwise its code is tried in the owner's place, on the owner's
                // side.
                const CODESTC &code = *other.code, &relatedCode = *related->code;
                difference.isAllowedByOther =
                    owner.code == other.code ||
                    (relation.otherIsFirst ? codes.IsRelationAllowed(relatedCode, code, *relation.relation)
                                           : codes.IsRelationAllowed(code, relatedCode, *relation.relation));
            }
            result.push_back(std::move(difference));
        }
    };
    addOwn(current, received, Version::Current);
    addOwn(received, current, Version::Received);
    std::ranges::stable_sort(result, {}, [](const RelationDifference& difference) {
        return std::pair(std::string_view(difference.relation.relation->name), difference.version);
    });
    return result;
}

bool HaveEqualGeometry(const MapObject& current, const MapObject& received)
{
    // A change of type counts as different geometry, even where the vertices are the same.
    if (current.code->type != received.code->type)
        return false;
    if (current.Kind() == ObjectKind::Point)
        return current.position == received.position;
    return current.Parts().visible == received.Parts().visible && current.Parts().primary == received.Parts().primary;
}

} // namespace qv
