/*
 * Builds the lists of values that a field offers, and keeps the addresses of a job to the
 * localities that its office allows. GetFieldValueList is the entry: it chooses the source by the
 * field's type and then by its name, be it the register, the job or the values that objects
 * already have. Other values of the object can narrow the list, so it has to be fetched again when
 * they change. CollectFieldValues merges the values in use, taken from the database's ValueCounts,
 * with those of the register. The address functions work on the JobData that the caller passes,
 * while the lists read the open job of the database.
 */
#include "core/attributes/dictionaries.h"

#include "core/attributes/attributes.h"
#include "core/attributes/listvalues.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

constexpr std::string_view localityField = "MJS.n";
constexpr std::string_view streetField = "ULI.n";
constexpr std::string_view jobField = "KRG.n";
constexpr std::string_view unitField = "_s.Jednostka_ewidencyjna.n";
constexpr std::string_view precinctField = "_s.Obręb.n"_pl;
constexpr std::string_view sheetField = "_s.Arkusz_ewidencyjny.n";

std::vector<std::string> AllowedValues(const CGDatabase& database, const MapObject& object, const FIELDDEFSTC& field,
                                       std::uint32_t occurrence)
{
    const FIELDDEFSTC* parentField = database.GetRegister().GetCodeFieldDef(field.parentField, object.code);
    // A field without a parent and a parent without a value both give an empty text, and then the
    // whole list is offered. With the parent at "01" only the entries whose parentValue is exactly
    // "01" remain.
    const std::string parent =
        parentField ? ObjGetAttrValue(object, parentField->name, OccurrenceOfParent(*parentField, field, occurrence))
                          .value_or("")
                    : std::string();
    std::vector<std::string> texts;
    for (const FIELDVALUESTC& allowed : field.values)
        if (parent.empty() || allowed.parentValue == parent)
            texts.push_back(ListValueText(allowed.value, allowed.description));
    return texts;
}

// A locality may stand there twice; its last entry counts.
std::vector<std::string> StreetsOf(const JobData& job, std::string_view locality)
{
    const auto city = std::ranges::find_if(job.addresses.rbegin(), job.addresses.rend(),
                                           [&](const auto& entry) { return qv::EqualNoCase(entry.city, locality); });
    // The empty locality is ruled out here because it would otherwise match an address entry with
    // an empty city.
    return locality.empty() || city == job.addresses.rend() ? std::vector<std::string>() : city->streets;
}

// A precinct belongs to a unit, a sheet to a precinct.
std::vector<FieldFilter> CadastralFilters(const MapObject& object, std::string_view field)
{
    std::vector<FieldFilter> filters;
    const auto add = [&](std::string_view name) {
        if (const std::string_view value = object.ValueOf(name); !value.empty())
            filters.push_back({name, value});
    };
    // A sheet gets both filters, a precinct only that of the unit, other fields none. A value that
    // is still empty adds no filter, so the choice gets wider rather than empty.
    if (field == precinctField || field == sheetField)
        add(unitField);
    if (field == sheetField)
        add(precinctField);
    return filters;
}

// "KRG.d" describes "KRG.n": only what goes with the object's own value is offered.
std::vector<std::string> DescriptionsOf(const CGDatabase& database, const MapObject& object, const FIELDDEFSTC& field)
{
    // Turns "KRG.d" into "KRG.n". The caller has checked that the name ends with ".d", so there is
    // a last letter to replace.
    std::string described = field.name;
    described.back() = 'n';
    const FIELDDEFSTC* companion = database.GetRegister().GetCodeFieldDef(described, object.code);
    const std::string_view value = object.ValueOf(described);
    if (!companion || companion->type != FieldType::Dictionary || value.empty())
        return {};
    // The name of the described field is passed, not that of the description: for
    // "_s.Arkusz_ewidencyjny.d" the unit and precinct of the object then narrow the descriptions
    // too.
    std::vector<FieldFilter> filters = CadastralFilters(object, described);
    filters.push_back({described, value});
    return CollectFieldValues(database, field, {}, filters);
}

} // namespace

bool IsAddressField(const FIELDDEFSTC& field)
{
    return field.type == FieldType::Dictionary && (field.name == localityField || field.name == streetField);
}

std::vector<std::string> GetFieldValueList(const CGDatabase& database, const MapObject& object,
                                           const FIELDDEFSTC& field, std::uint32_t occurrence)
{
    const JobData& job = database.GetJob();
    if (field.type == FieldType::List)
        return AllowedValues(database, object, field, occurrence);
    // Descriptions are text fields, so this case must stand before the next one, which turns away
    // all types but Dictionary.
    if (field.type == FieldType::Text && field.name.ends_with(".d"))
        return DescriptionsOf(database, object, field);
    if (field.type != FieldType::Dictionary)
        return {};
    // Localities, streets and the job number come from the job alone; what other objects have is
    // offered only for the fields that reach the end.
    if (field.name == localityField) {
        std::vector<std::string> localities;
        std::ranges::transform(job.addresses, std::back_inserter(localities), &CCityStreetsDictionary::city);
        return localities;
    }
    if (field.name == streetField)
        return StreetsOf(job, object.ValueOf(localityField));
    if (field.name == jobField)
        return job.jobIdentifier.empty() ? std::vector<std::string>() : std::vector{job.jobIdentifier};
    return CollectFieldValues(database, field, {}, CadastralFilters(object, field.name));
}

std::vector<std::string> CollectFieldValues(const CGDatabase& database, const FIELDDEFSTC& field,
                                            std::span<const TABLESTC* const> tables,
                                            std::span<const FieldFilter> filters)
{
    // One such table among several lifts the restriction, since an empty span stands for all
    // tables.
    if (std::ranges::any_of(tables, [](const TABLESTC* table) { return table->identifier.empty(); }))
        tables = {}; // the table of all groups
    std::vector<std::string_view> known = database.GetDerived<ValueCounts>().Find(field.name, tables, filters);
    std::ranges::transform(field.values, std::back_inserter(known), &FIELDVALUESTC::value);
    // The first sort brings equal texts together, because unique removes only neighbours: "B",
    // "A", "A" becomes "A", "A", "B" and then "A", "B". Sorting by Collate alone could leave equal
    // texts apart if it ranks different texts alike. The second sort is stable, so such texts keep
    // a fixed order.
    std::ranges::sort(known);
    known.erase(std::ranges::unique(known).begin(), known.end());
    std::ranges::stable_sort(known, [](const auto& a, const auto& b) { return qv::Collate(a, b) < 0; });
    // Up to here there are only views of texts held elsewhere; the copies stay valid when the
    // database changes.
    return {known.begin(), known.end()};
}

namespace {

bool IsForeignCity(std::string_view city, int officeIndex)
{
    // An office without a locality sets no limit, so no city is foreign to it.
    const std::string& only = qv::GetOffice(officeIndex).locality;
    return !only.empty() && !qv::EqualNoCase(city, only);
}

} // namespace

void DropForeignAddresses(JobData& job, int officeIndex)
{
    std::erase_if(job.addresses, [&](const auto& entry) { return IsForeignCity(entry.city, officeIndex); });
}

void AddCityStreet(JobData& job, int officeIndex, std::string_view city, std::string_view secondText,
                   std::string_view street)
{
    if (IsForeignCity(city, officeIndex))
        return;
    // Files list the streets of one locality together.
    auto entry = std::ranges::find_if(job.addresses.rbegin(), job.addresses.rend(), [&](const auto& known) {
        // The second text counts as well: the same city with another second text gets an entry of
        // its own.
        return qv::EqualNoCase(known.city, city) && qv::EqualNoCase(known.secondText, secondText);
    });
    CCityStreetsDictionary& found =
        entry != job.addresses.rend()
            ? *entry
            : job.addresses.emplace_back(std::string(city), std::string(secondText), std::vector<std::string>());
    // Streets keep the order in which they come, and repeated ones are not filtered out.
    found.streets.emplace_back(street);
}

bool IsFNPValueGR(const MapObject& object)
{
    // The letters are compared with case, and an empty value gives false.
    const std::string_view value = object.ValueOf("FNP");
    return value.starts_with('g') || value.starts_with('r');
}

std::optional<std::string_view> GetFNPValue(const CGDatabase& database, const MapObject& object)
{
    constexpr int conduits = 2;
    const bool isConduit = object.code && object.code->codeClass == conduits;
    // A conduit whose field is not filled in gives an empty text, which callers can tell from the
    // missing field.
    return isConduit && database.GetRegister().GetCodeFieldDef("FNP", object.code)
               ? std::optional(object.ValueOf("FNP"))
               : std::nullopt;
}
