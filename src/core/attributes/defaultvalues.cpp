/*
 * Gives new objects their default values and the data of the open job, and remembers an object's
 * values as defaults for later ones. Defaults are keyed by table name and field label and lie in
 * two lists: the one in ChosenDefaults goes to an ini file, the one in DefaultAttrValues stays in
 * memory. StoreFrom picks the list with BelongsToJob and ApplyTo reads it back by the same test,
 * so both must keep using it. Load has to run before ApplyTo can see what the file holds, and Save
 * has to follow StoreFrom for its values to reach the file.
 */
#include "core/attributes/defaultvalues.h"

#include "core/attributes/attributes.h"
#include "core/attributes/dictionaries.h"
#include "core/attributes/precincts.h"
#include "core/register/coderegister.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

using Defaults = CQvDefaultAttributeValue;

constexpr std::string_view section = "WartościAtrybutów"_pl;
constexpr std::string_view numberField = "KRG.n";
constexpr std::string_view descriptionField = "KRG.d";
constexpr std::string_view surveyReportField = "KRUSKK";
constexpr std::string_view landRegisterField = "NKW";

// Visits the named fields that the object's code has and that are offered for editing. The names
// are compared with case, so they must be spelled as in the register. The table name goes along
// because it is half of the key of a default.
template <typename Visit>
void ForEachNamedField(const CGDatabase& database, const MapObject& object, std::span<const std::string> names,
                       Visit visit)
{
    if (!object.code || !object.code->table)
        return;
    for (const FIELDDEFSTC& shared : object.code->table->fields) {
        // The definition for the object's own code decides, not the one that the table shares;
        // null means that this code lacks the field.
        const FIELDDEFSTC* field = database.GetRegister().GetCodeFieldDef(shared.name, object.code);
        if (field && !field->flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable) &&
            std::ranges::find(names, field->name) != names.end())
            visit(*field, object.code->table->name);
    }
}

// The survey work is that of the job, the land register that of the client's land.
bool BelongsToJob(const FIELDDEFSTC& field)
{
    return std::ranges::any_of(std::array{numberField, descriptionField, surveyReportField, landRegisterField},
                               [&](std::string_view name) { return qv::EqualNoCase(field.name, name); });
}

} // namespace

ChosenDefaults::ChosenDefaults(std::filesystem::path file) : file_(std::move(file)) {}

std::filesystem::path ChosenDefaults::UsualFile()
{
    return qv::UserSettingsFolder() / qv::PathFromText("Konfiguracja atrybutów.ini"_pl);
}

void ChosenDefaults::Load()
{
    // Loading drops what was stored but not yet saved, so the list of unsaved keys has to go with
    // it.
    values_ = Defaults::LoadDefaultAttributeValueArr(file_, section);
    unsaved_.clear();
}

CQvError ChosenDefaults::Save()
{
    if (unsaved_.empty())
        return {};
    // The file is read afresh and only the unsaved keys are laid over it; writing values_ itself
    // would undo entries added by others since Load. values_ does not take those entries over:
    // they appear here after the next Load.
    Defaults::List all = Defaults::LoadDefaultAttributeValueArr(file_, section);
    for (const auto& [table, label] : unsaved_)
        Defaults::SetDefaultAttributeValues(all, table, label,
                                            Defaults::GetDefaultAttributeValues(values_, table, label));
    CQvError error = Defaults::SaveDefaultAttributeValueArr(file_, all, section);
    // After a failed write the keys stay, so the next Save tries them again.
    if (!error.IsError())
        unsaved_.clear();
    return error.SetErrFileAndLine();
}

void DefaultAttrValues::ApplyTo(const CGDatabase& database, MapObject& object,
                                std::span<const std::string> fields) const
{
    ForEachNamedField(database, object, fields, [&](const FIELDDEFSTC& field, const std::string& table) {
        // A nil reason is no value, so a default may still take its place.
        if (ObjGetAttrValue(object, field.name))
            return;
        const Defaults::List& values = BelongsToJob(field) ? ofJob_ : chosen_.values_;
        const auto [text, reason] = Defaults::GetDefaultAttributeValue(values, table, field.label);
        // A remembered reason counts only while the register allows one for this field. The cast
        // needs both enums to number the reasons alike.
        if (reason != CQvNilReason::None && field.flags.Has(FieldFlag::NilReasons)) {
            SetNilReason(database, object, field.name, static_cast<NILREASON>(reason));
            return;
        }
        // A list may have lost the value since it became the default.
        if (!text.empty() && SetAttrValue(database, object, field.name, text) != SetResult::Stored)
            RemoveAttrValue(object, field.name, 0);
    });
}

void DefaultAttrValues::StoreFrom(const CGDatabase& database, const MapObject& object,
                                  std::span<const std::string> fields)
{
    ForEachNamedField(database, object, fields, [&](const FIELDDEFSTC& field, const std::string& table) {
        const std::optional<std::string> value = ObjGetAttrValue(object, field.name);
        // The reason is read only when there is no value, so a default holds one or the other.
        const NILREASON reason =
            field.flags.Has(FieldFlag::NilReasons) && !value ? ObjGetNilReason(object, field.name) : NILREASON::None;
        if (!value && reason == NILREASON::None)
            return;
        const bool isOfJob = BelongsToJob(field);
        Defaults::SetDefaultAttributeValue(isOfJob ? ofJob_ : chosen_.values_, table, field.label,
                                           value.value_or(std::string()), static_cast<CQvNilReason::Reason>(reason));
        // Save writes only the keys noted here. A field stored twice is noted twice, and Save then
        // copies its latest value both times.
        if (!isOfJob)
            chosen_.unsaved_.push_back({table, field.label});
    });
}

void SetJobNumberAttr(const CGDatabase& database, MapObject& object, std::string_view jobNumber)
{
    // Codes without these fields refuse them: there is nothing to stamp then.
    SetAttrValue(database, object, numberField, jobNumber);
    // The number must be set before this step, because the descriptions offered depend on the
    // number that the object has now. The first one in alphabetical order is taken; when there is
    // none, the empty text removes a description left from an earlier number.
    if (const FIELDDEFSTC* field = database.GetRegister().GetCodeFieldDef(descriptionField, object.code)) {
        const std::vector<std::string> known = GetFieldValueList(database, object, *field);
        SetAttrValue(database, object, descriptionField, known.empty() ? std::string_view() : known.front());
    }
}

void StampJobNumber(const CGDatabase& database, MapObject& object)
{
    if (const std::string& number = database.GetJob().jobIdentifier; !number.empty())
        SetJobNumberAttr(database, object, number);
}

MapObject qv::WithJobData(const CGDatabase& database, MapObject object, std::optional<std::string_view> jobNumber)
{
    const JobData& job = database.GetJob();
    // Asked before the loop, which may itself fill in the job's precinct.
    const bool hasPrecinct = !object.ValueOf("_s.Obręb.n"_pl).empty();
    for (const auto& [field, value] :
         {std::pair<std::string_view, const std::string&>("_s.Arkusz_ewidencyjny.n", job.cadastralSheet),
          {"_s.Obręb.n"_pl, job.cadastralPrecinct},
          {"_s.Jednostka_ewidencyjna.n", job.cadastralUnit}})
        if (!value.empty() && object.ValueOf(field).empty())
            SetAttrValue(database, object, field, value); // codes without the field refuse it
    // An object that came without a precinct goes through InPrecinctOfPlace even if the loop has
    // just given it that of the job.
    if (!hasPrecinct)
        object = InPrecinctOfPlace(database, std::move(object));
    // A number from the user replaces the one that the object has, and an empty one removes it.
    // The job's number only fills an empty field.
    if (jobNumber)
        SetJobNumberAttr(database, object, *jobNumber);
    else if (object.ValueOf(numberField).empty())
        StampJobNumber(database, object);
    return object;
}
