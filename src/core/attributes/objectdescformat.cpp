/*
 * Supplies the values that a description template asks for by name, and checks such names without
 * evaluating the template. CObjectDescFormat answers for one object: a name that matches a keyword
 * goes to the function of that keyword, any other is read as a field. Keywords can reach repeated
 * values and related objects, and they hand back text. Where there is no object, FieldNames runs
 * the same CheckName with a lookup by code or by table. FormatObjectName evaluates the name
 * template of a code through NamelessObject, which keeps a name from asking for itself.
 */
#include "core/attributes/objectdescformat.h"

#include "core/attributes/attributes.h"
#include "core/coretext.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

constexpr int wrongFieldText = 9301;
constexpr int wrongFieldCode = 105;
constexpr std::size_t longestName = 63;

// What a keyword can look at. It holds references, so it is made for one call and not kept.
struct Subject
{
    const CGDatabase& database;
    const MapObject& object;
    double segmentLength;
};

// "FIELD.n" and "FIELD.d" are the value and the description of a value from a list.
std::string_view ListFieldOf(std::string_view name)
{
    // Something must stand before the ending: "AB.n" gives "AB", while ".n" alone gives nothing.
    const bool hasEnding = name.size() > 2 && (name.ends_with(".n") || name.ends_with(".d"));
    return hasEnding ? name.substr(0, name.size() - 2) : std::string_view();
}

// The whole name is tried first, because fields such as "KRG.n" have the ending in their own name.
// Only when that finds nothing is the ending cut off and the rest read as a list field.
DescriptionValue ReadField(const MapObject& object, std::string_view name, std::uint32_t occurrence = 0)
{
    if (std::optional<std::string> value = ObjGetAttrValue(object, name, occurrence))
        return {std::move(*value), true};
    const std::string_view listField = ListFieldOf(name);
    if (listField.empty())
        return {};
    const auto entry = FindAttrValue(object, listField, occurrence);
    std::optional<std::string> value = ObjGetAttrValue(object, listField, occurrence);
    // The endings have this meaning for list fields only, so a stored value of another type gives
    // nothing.
    if (!value || (entry && entry->field->type != FieldType::List))
        return {};
    return {name.back() == 'n' ? std::move(*value) : std::string(ObjGetAttrDictText(object, listField, occurrence)),
            true};
}

template <typename Visit>
void ForEachValue(const MapObject& object, std::string_view field, Visit visit)
{
    // The loop runs to the highest occurrence among all fields of the object, as this one may have
    // gaps. With values at 0 and 2 it reads 0, 1 and 2 and skips the empty 1. An object without
    // entries is still asked once, for 0.
    std::uint32_t last = 0;
    for (const ATTRVALSTC& entry : object.Parts().attributes)
        last = std::max(last, entry.occurrence);
    for (std::uint32_t i = 0; i <= last; ++i)
        if (const DescriptionValue value = ReadField(object, field, i); !value.text.empty())
            visit(value.text);
}

// --- Related objects

template <typename Accept>
const MapObject* FindRelated(const Subject& subject, std::string_view relation, Accept accept)
{
    // The first object that `accept` takes is the answer, in the order of the entries. An `accept`
    // that refuses each one makes this a walk over all of them.
    for (const OBJRELSTC& entry : subject.object.Parts().relations) {
        if (!entry.relation || entry.relation->name != relation)
            continue;
        // Entries whose other object is not found, not live or not active are passed over.
        const MapObject* other = subject.database.GetObjectByHandle(entry.other);
        if (other && other->IsLive() && other->active && accept(*other))
            return other;
    }
    return nullptr;
}

bool AcceptsAny(const MapObject&)
{
    return true;
}

struct RelationTerm // "Relation name'.CODE.FIELD"
{
    // The opening quote belongs to the keyword and is gone already. "Abc'.CODE.FIELD" gives "Abc",
    // then skips two characters, the quote and the dot, and gives "CODE" and "FIELD". The calls of
    // min keep substr in range when a part is missing, which is then empty. The parts are views,
    // so the text must outlive them.
    explicit RelationTerm(std::string_view text) : relation(text.substr(0, text.find('\'')))
    {
        const std::string_view rest = text.substr(std::min(relation.size() + 2, text.size()));
        code = rest.substr(0, rest.find('.'));
        field = rest.substr(std::min(code.size() + 1, rest.size()));
    }
    bool NamesCodeOf(const MapObject& object) const { return qv::EqualNoCase(object.code->name, code); }

    std::string_view relation, code, field;
};

// Takes the answer of FindRelated as it is: null gives an empty text. "_numericcode" is no field
// but the number of the related object's code.
std::string ReadRelated(const MapObject* related, std::string_view field)
{
    if (!related)
        return {};
    return field == "_numericcode" ? std::to_string(related->code->number) : ReadField(*related, field).text;
}

std::string RelatedInBrackets(const Subject& subject, std::string_view term)
{
    // From "Part_of].FIELD" come the relation "Part of" and the field "FIELD", as end + 2 skips
    // the bracket and the dot. Without a closing bracket the whole term is the relation and the
    // field is empty.
    const std::size_t end = std::min(term.find(']'), term.size());
    std::string relation(term.substr(0, end));
    std::ranges::replace(relation, '_', ' '); // a template has no room for blanks outside quotes
    return ReadRelated(FindRelated(subject, relation, AcceptsAny), term.substr(std::min(end + 2, term.size())));
}

std::string CountRelated(const Subject& subject, std::string_view term)
{
    const RelationTerm wanted(term);
    int count = 0;
    // The callback counts and then refuses, so that the search does not stop at the first match.
    // Two entries that lead to the same object count twice.
    FindRelated(subject, wanted.relation, [&](const MapObject& other) {
        count += wanted.NamesCodeOf(other);
        return false;
    });
    return std::to_string(count);
}

// Whether the conduit that a fitting belongs to was surveyed with low accuracy.
bool HasSmallPrecision(const Subject& subject, std::string_view term)
{
    static constexpr std::array<std::string_view, 6> always = {"GULEJN", "GULEWN", "GULESN",
                                                               "GULENN", "GULEPI", "GULTPR"};
    // These codes count only when the "MPD" of the related object begins with "A"; those above
    // count whatever it holds.
    static constexpr std::array<std::string_view, 21> byMethod = {
        "GULCWP", "GULCNP", "GULCPI", "GULGWP", "GULGPP", "GULGSP", "GULGNP", "GULGPI", "GULKOP", "GULKSP", "GULKDP",
        "GULKPP", "GULKLP", "GULKPI", "GULBPR", "GULZPR", "GULNPR", "GULIPR", "GULWOP", "GULWLP", "GULWPI"};
    // The keyword ends with its dot, so the quote before the relation is still there, and
    // RelationTerm expects the text without it.
    const std::string_view quoted = term.substr(term.starts_with('\'') ? 1 : 0);
    const MapObject* related = FindRelated(subject, RelationTerm(quoted).relation, AcceptsAny);
    if (!related)
        return false;
    return std::ranges::find(always, related->code->name) != always.end() ||
           (std::ranges::find(byMethod, related->code->name) != byMethod.end() &&
            related->ValueOf("MPD").starts_with('A'));
}

// --- Keywords

struct Keyword
{
    std::string_view text;
    bool takesTerm; // more follows in the same word
    // A plain function pointer, so the lambdas in the table cannot capture anything. The term is
    // what follows `text` in the name, and is empty for keywords that are a whole word.
    std::string (*compute)(const Subject& subject, std::string_view term);
};

// Has a name of its own because GetFieldValue treats it apart: it is the keyword that heeds the
// occurrence.
constexpr std::string_view shortForm = "_dictcode.";

// FindKeyword takes the first match, so no keyword that takes a term may be the beginning of a
// later one. The closing dots, brackets and quotes see to that: "_first." does not match
// "_firstnotnull.FIELD".
constexpr std::array<Keyword, 15> keywords = {{
    {SystemField::Name, false,
     [](const Subject& s, std::string_view) { return FormatObjectName(s.database, s.object); }},
    {"_KLUcode", false,
     [](const Subject& s, std::string_view) {
         return CQvDescriptionFormat::CreateKLUcode(
             ReadField(s.object, "SPU.n").text, ReadField(s.object, "UZK.n").text, ReadField(s.object, "KLU.n").text);
     }},
    {"_seglen", false, [](const Subject& s, std::string_view) { return qv::FormatGeneral(s.segmentLength); }},
    {"_fltrstdt", false, [](const Subject&, std::string_view) { return std::string("1"); }},
    {"_ismapewid", false, [](const Subject&, std::string_view) { return std::string("0"); }},
    {shortForm, true,
     [](const Subject& s, std::string_view field) { return std::string(ObjGetAttrShortForm(s.object, field)); }},
    {"_sum.", true,
     [](const Subject& s, std::string_view field) {
         double sum = 0;
         ForEachValue(s.object, field, [&](const std::string& value) { sum += qv::LeadingReal(value); });
         return qv::FormatGeneral(sum);
     }},
    {"_first.", true, [](const Subject& s, std::string_view field) { return ReadField(s.object, field).text; }},
    {"_firstnotnull.", true,
     [](const Subject& s, std::string_view field) {
         // The walk cannot be stopped, so later values leave a filled text alone. "_first."
         // differs in that it reads occurrence 0 even if that is empty.
         std::string first;
         ForEachValue(s.object, field, [&](const std::string& value) { first = first.empty() ? value : first; });
         return first;
     }},
    {"_attrcode.", true,
     [](const Subject& s, std::string_view field) {
         // The field holds the name of a code, and the description of that code is shown; an
         // unknown name gives an empty text.
         const CODESTC* code = s.database.GetRegister().GetCodeByName(ReadField(s.object, field).text);
         return code ? code->description : std::string();
     }},
    {"_PWsmallprec.", true,
     [](const Subject& s, std::string_view term) { return std::string(HasSmallPrecision(s, term) ? "1" : "0"); }},
    {"_rel.[", true, RelatedInBrackets},
    {"_relA.'", true,
     [](const Subject& s, std::string_view text) {
         // The code in the term only fills its place here: the first related object is read
         // whatever its code, while "_relKA.'" searches for one with that code.
         const RelationTerm term(text);
         return ReadRelated(FindRelated(s, term.relation, AcceptsAny), term.field);
     }},
    {"_relKA.'", true,
     [](const Subject& s, std::string_view text) {
         const RelationTerm term(text);
         const auto hasCode = [&](const MapObject& other) { return term.NamesCodeOf(other); };
         return ReadRelated(FindRelated(s, term.relation, hasCode), term.field);
     }},
    {"_objcount.'", true, CountRelated},
}};

const Keyword* FindKeyword(std::string_view name)
{
    // Fields such as "_X" begin with an underscore too; they match no keyword, and null sends them
    // on to be read as fields.
    if (!name.starts_with('_'))
        return nullptr;
    const auto found = std::ranges::find_if(keywords, [&](const Keyword& keyword) {
        return keyword.takesTerm ? qv::StartsWithNoCase(name, keyword.text) : qv::EqualNoCase(name, keyword.text);
    });
    return found == keywords.end() ? nullptr : &*found;
}

// --- Templates without an object

template <typename FindField>
CQvError CheckName(std::string_view name, FindField findField)
{
    // For a keyword only its own text is compared. What follows, such as the field in
    // "_sum.FIELD", is not looked up, so passing this check does not mean that the field exists.
    if (FindKeyword(name) || findField(name))
        return {};
    const std::string_view listField = ListFieldOf(name);
    if (!listField.empty() && findField(listField))
        return {};
    return CQvError(qv::Format(qv::CoreText(wrongFieldText), name), {}, wrongFieldCode).SetErrFileAndLine();
}

// Answers questions about names only; its values are all empty. The function it keeps may refer to
// variables of the caller, so it should live no longer than the one check.
template <typename FindField>
class FieldNames : public DescriptionSource
{
public:
    explicit FieldNames(FindField findField) : findField_(findField) {}
    DescriptionValue GetFieldValue(std::string_view, int) const override { return {}; }
    CQvError CheckFieldName(std::string_view name) const override { return CheckName(name, findField_); }

private:
    FindField findField_;
};

// A template for names that asks for the name gets none.
class NamelessObject : public CObjectDescFormat
{
public:
    using CObjectDescFormat::CObjectDescFormat;
    DescriptionValue GetFieldValue(std::string_view name, int occurrence) const override
    {
        // Without this a name template that holds SystemField::Name would call FormatObjectName,
        // which evaluates the same template again without end.
        return qv::EqualNoCase(name, SystemField::Name) ? DescriptionValue()
                                                        : CObjectDescFormat::GetFieldValue(name, occurrence);
    }
};

} // namespace

DescriptionValue CObjectDescFormat::GetFieldValue(std::string_view name, int occurrence) const
{
    // Occurrences count from 0; the cast would turn a negative one into a very large index.
    const auto index = static_cast<std::uint32_t>(occurrence);
    const Keyword* keyword = FindKeyword(name);
    if (!keyword)
        return ReadField(object_, name, index);
    // Cut by length, since the keyword may be written in other letter case: "_SUM.AB" leaves "AB".
    const std::string_view term = name.substr(keyword->text.size());
    if (keyword->text == shortForm) // repeated fields show the short form of each of their values
        return {std::string(ObjGetAttrShortForm(object_, term, index)),
                FindAttrValue(object_, term, index).has_value()};
    // The other keywords do not get the occurrence, so they work out the same text for each one.
    return {keyword->compute({database_, object_, segmentLength_}, term), false};
}

CQvError CObjectDescFormat::CheckFieldName(std::string_view name) const
{
    return CheckName(
        name, [&](std::string_view field) { return database_.GetRegister().GetCodeFieldDef(field, object_.code); });
}

qv::Result<std::string> FormatObject(const CGDatabase& database, const MapObject& object,
                                     const CQvDescriptionFormat& format, int occurrence, double segmentLength)
{
    if (format.IsEmpty())
        return std::string();
    return format.Evaluate(CObjectDescFormat(database, object, segmentLength), occurrence);
}

std::string FormatObjectName(const CGDatabase& database, const MapObject& object)
{
    if (!object.code || object.code->settings.nameFormat.IsEmpty())
        return {};
    const qv::Result<std::string> name = object.code->settings.nameFormat.Evaluate(NamelessObject(database, object));
    // There is no way to report an error from here, so a template that fails gives an empty name.
    // Names are cut to 63 bytes, and shorter ones stay whole.
    return name.IsError() ? std::string() : name.value.substr(0, longestName);
}

CQvError CheckDescFormatForCode(const CGCodeRegister& codeRegister, const CODESTC& code,
                                const CQvDescriptionFormat& format)
{
    return format.CheckIsFormatOk(
        FieldNames([&](std::string_view name) { return codeRegister.GetCodeFieldDef(name, &code); }));
}

CQvError CheckDescFormatForTable(const CGCodeRegister& codeRegister, const TABLESTC& table,
                                 const CQvDescriptionFormat& format)
{
    // The fields of the table are asked, and a single code may lack one of them; the check by code
    // is the stricter one for such a field.
    return format.CheckIsFormatOk(
        FieldNames([&](std::string_view name) { return codeRegister.GetTableFieldDef(name, &table); }));
}
