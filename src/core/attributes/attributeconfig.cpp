/*
 * Lays the user's choices from one section of an INI file over the flags that the code register
 * gives each field, and turns the result into rows for display. Choices are found by a key of
 * table and field name. Fields with the same label share a row, and saving spreads the states of a
 * row over its fields again. The constructor loads the section; saving and resetting load it anew
 * before they change it, so that lines of other tables are written back as the file has them now.
 */
#include "core/attributes/attributeconfig.h"

#include "core/attributes/attributes.h"
#include "core/register/coderegister.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::string_view sectionName = "Atrybuty";

bool IsOneOf(std::span<const std::string_view> names, std::string_view name)
{
    return std::ranges::any_of(names, [name](std::string_view known) { return qv::EqualNoCase(known, name); });
}

// The job and the place of the object give these.
bool BelongsToPlace(const FIELDDEFSTC& field)
{
    static constexpr std::array<std::string_view, 6> names = {
        "_s.Jednostka_ewidencyjna.n", "_s.Obręb.n"_pl, "_s.Arkusz_ewidencyjny.n", SystemField::X, SystemField::Y,
        SystemField::Height};
    return IsOneOf(names, field.name);
}

// With an empty field this gives the beginning that all keys of a table share. The point belongs
// to it: "A." fits "A.X" but not "AB.X".
std::string KeyOf(std::string_view table, std::string_view field)
{
    return std::string(table) + "." + std::string(field);
}

// Differs is final: once two fields disagree, no later field can bring the row back to Yes or No.
void Join(int& state, int other)
{
    if (state != other)
        state = AttributeDisplay::Differs;
}

} // namespace

CAttributeConfigInterface::CAttributeConfigInterface(const CGCodeRegister& codes, const std::filesystem::path& file)
    : codes_(codes), section_(sectionName, file)
{
    if (Load().IsError())
        section_.ResetContent(); // shown as the register has it; saving reads again and tells
}

std::filesystem::path CAttributeConfigInterface::UsualFile()
{
    return qv::UserSettingsFolder() / qv::PathFromText("Konfiguracja atrybutów.ini"_pl);
}

bool IsKeptByProgram(std::string_view field)
{
    static constexpr std::array<std::string_view, 7> names = {
        SystemField::Code,       SystemField::Status,       SystemField::Counter,         SystemField::VersionNumber,
        SystemField::Identifier, SystemField::CreationDate, SystemField::ModificationDate};
    return IsOneOf(names, field);
}

// A file without the section, or none at all, holds no choices. One that cannot be read may hold many.
CQvError CAttributeConfigInterface::Load()
{
    // With an error code the test does not throw; a path that cannot be examined counts as a
    // missing file.
    std::error_code ignored;
    std::string text;
    // The text itself is not used. This reading only tells a file that cannot be read from one
    // without the section.
    if (std::filesystem::exists(section_.GetFileName(), ignored))
        if (CQvError unread = qv::ReadTextFile(section_.GetFileName(), text); unread.IsError())
            return unread.SetErrFileAndLine();
    const CQvError error = section_.Load();
    const auto known = CQvIniFileSection::GetPrivateProfileSectionNames(section_.GetFileName());
    // An error of the section counts only if the file does list the section; otherwise there is
    // simply nothing chosen yet.
    return error.IsError() && std::ranges::find(known, sectionName) != known.end() ? error : CQvError();
}

CAttributeConfigInterface::Choice CAttributeConfigInterface::ChoiceFor(std::string_view table,
                                                                       std::string_view field) const
{
    const int line = section_.FindLine(KeyOf(table, field));
    if (line < 0)
        return {};
    // The value is "notCleared,visible": "1,0" means kept for the next object but not shown.
    const std::string value = section_.GetValue(line);
    const std::size_t comma = value.find(',');
    if (comma == value.npos)
        return {};
    const auto read = [](std::string_view text) {
        const std::optional<std::int64_t> number = qv::ParseInteger(text);
        // Anything but 0 and 1 is no choice. That includes the 4 which SaveDisplayData writes for
        // the undecided half of a line.
        return number && (*number == 0 || *number == 1) ? static_cast<int>(*number) : AttributeDisplay::Differs;
    };
    return {read(std::string_view(value).substr(0, comma)), read(std::string_view(value).substr(comma + 1))};
}

FieldFlags CAttributeConfigInterface::EffectiveFlags(const TABLESTC& table, const FIELDDEFSTC& field) const
{
    // A copy, so the register keeps its own flags. A half without a choice leaves its flag as the
    // register has it.
    FieldFlags flags = field.flags;
    const Choice choice = ChoiceFor(table.name, field.name);
    if (choice.notCleared != AttributeDisplay::Differs)
        flags.Set(FieldFlag::KeptOnClearing, choice.notCleared == AttributeDisplay::Yes);
    // The flag says the opposite of the choice, so No sets it and Yes clears it.
    if (choice.visible != AttributeDisplay::Differs)
        flags.Set(FieldFlag::NotOffered, choice.visible == AttributeDisplay::No);
    return flags;
}

std::vector<std::string> CAttributeConfigInterface::GetKeptFields(const CODESTC& code) const
{
    std::vector<std::string> names;
    if (!code.table)
        return names;
    for (const FIELDDEFSTC& field : code.table->fields) {
        const FieldFlags flags = EffectiveFlags(*code.table, field);
        // A field that is hidden or not editable is left out even if it is marked as kept, since
        // the user could not see or change the value taken over.
        if (flags.Has(FieldFlag::KeptOnClearing) && !flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable) &&
            !BelongsToPlace(field))
            names.push_back(field.name);
    }
    return names;
}

// Builds the rows for both the current and the default display; flagsOf alone decides whether the
// user's choices count. An unknown table gives no rows.
template <typename FlagsOf>
std::vector<AttributeDisplay> CAttributeConfigInterface::MakeRows(std::string_view tableName, FlagsOf flagsOf) const
{
    std::vector<AttributeDisplay> rows;
    const TABLESTC* table = codes_.GetTable(tableName);
    if (!table)
        return rows;
    for (const FIELDDEFSTC& field : table->fields) {
        if (IsKeptByProgram(field.name) || BelongsToPlace(field))
            continue;
        const FieldFlags flags = flagsOf(*table, field);
        const AttributeDisplay row{.name = field.group.empty() ? field.label : field.group + "." + field.label,
                                   .visible = !flags.Has(FieldFlag::NotOffered),
                                   .notCleared = flags.Has(FieldFlag::KeptOnClearing),
                                   .order = field.order,
                                   .fields = {field.name}};
        // Fields of several codes with the same group and label fall into one row, which keeps the
        // order number of the first of them.
        const auto same = std::ranges::find(rows, row.name, &AttributeDisplay::name);
        if (same == rows.end()) {
            rows.push_back(row);
            continue;
        }
        Join(same->visible, row.visible);
        Join(same->notCleared, row.notCleared);
        // A table may name the same field more than once. Its state still counts in the row, but
        // the name is listed once.
        if (std::ranges::find(same->fields, field.name) == same->fields.end())
            same->fields.push_back(field.name);
    }
    // Locked is added only after all fields are joined, because Join compares whole states. Yes
    // becomes 9 and Differs 12, neither of which SaveDisplayData takes for a choice.
    for (AttributeDisplay& row : rows)
        if (IsGeometryValueField(row.fields.front()))
            row.notCleared |= AttributeDisplay::Locked; // computed for each object
    // Stable, so rows with equal order numbers stay in the sequence of the table.
    std::ranges::stable_sort(rows, {}, &AttributeDisplay::order);
    return rows;
}

std::vector<AttributeDisplay> CAttributeConfigInterface::GetDisplayData(std::string_view table) const
{
    return MakeRows(table,
                    [this](const TABLESTC& group, const FIELDDEFSTC& field) { return EffectiveFlags(group, field); });
}

qv::Result<std::vector<AttributeDisplay>> CAttributeConfigInterface::GetDefaultDisplayData(std::string_view table)
{
    return MakeRows(table, [](const TABLESTC&, const FIELDDEFSTC& field) { return field.flags; });
}

CQvError CAttributeConfigInterface::SaveDisplayData(std::string_view table, const std::vector<AttributeDisplay>& rows)
{
    // Stops here if the file cannot be read, since writing the section then could wipe out choices
    // that are still in it.
    if (CQvError error = Load(); error.IsError())
        return error.SetErrFileAndLine();
    std::vector<std::pair<std::string, std::string>> lines;
    for (const AttributeDisplay& row : rows)
        for (const std::string& field : row.fields) {
            const Choice before = ChoiceFor(table, field);
            // Only a clear No or Yes replaces the stored choice. If a row differs because its two
            // fields have 1 and 0, each field keeps its own.
            const auto chosen = [](int state, int old) { return state == 0 || state == 1 ? state : old; };
            const int notCleared = chosen(row.notCleared, before.notCleared);
            const int visible = chosen(row.visible, before.visible);
            // A field with neither choice gets no line and so follows the register. With one
            // choice the other half is written as 4, for example "4,0".
            if (notCleared != AttributeDisplay::Differs || visible != AttributeDisplay::Differs)
                lines.emplace_back(KeyOf(table, field), std::to_string(notCleared) + "," + std::to_string(visible));
        }
    // The new lines are complete by now, as ChoiceFor needed the old ones. All lines of the table
    // go, also those of fields that are in no row.
    const std::string beginning = KeyOf(table, {});
    // Runs backwards, because deleting a line moves up those behind it.
    for (int i = section_.GetCount(); i-- > 0;)
        if (section_.GetKey(i).starts_with(beginning))
            section_.DeleteLine(i);
    for (const auto& [key, value] : lines)
        section_.AddLine(key, value);
    return section_.Insert().SetErrFileAndLine();
}

CQvError CAttributeConfigInterface::ResetDisplayData(std::string_view table)
{
    if (CQvError error = Load(); error.IsError())
        return error.SetErrFileAndLine();
    const int before = section_.GetCount();
    const std::string beginning = KeyOf(table, {});
    for (int i = before; i-- > 0;)
        if (section_.GetKey(i).starts_with(beginning))
            section_.DeleteLine(i);
    // If the table had no lines, the file is not written at all.
    return section_.GetCount() == before ? CQvError() : section_.Insert().SetErrFileAndLine();
}
