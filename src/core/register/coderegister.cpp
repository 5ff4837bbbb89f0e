#include "core/register/coderegister.h"

#include "core/register/offices.h"
#include "core/register/registercontent.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <utility>

namespace {

using FieldSet = qv::CatalogueIndex::FieldSet;

// The code when it grants every right that is asked for.
const CODESTC* WithRights(const CODESTC* code, CodeRights required)
{
    return code && code->settings.rights.Has(required) ? code : nullptr;
}

// "ULI.n" and "ULI.d" are the stored and the shown form of one value.
bool EqualNameStem(std::string_view a, std::string_view b)
{
    const std::size_t endA = a.find('.');
    const std::size_t endB = b.find('.');
    return a.substr(0, endA) == b.substr(0, endB) && (endA == a.npos) == (endB == b.npos);
}

bool HoldsName(const std::vector<const CODESTC*>& codes, const CODESTC& code)
{
    return std::ranges::any_of(codes, [&](const CODESTC* listed) { return qv::EqualNoCase(listed->name, code.name); });
}

} // namespace

const char* CGCodeRegister::CurrentJobConfiguration()
{
    return "<bieżąca praca>"_pl;
}

CGCodeRegister::CGCodeRegister() : content_(std::make_unique<Content>()) {}
CGCodeRegister::~CGCodeRegister() = default;

int CGCodeRegister::GetMapScale() const
{
    return content_->mapScale;
}
const std::filesystem::path& CGCodeRegister::GetRegisterFile() const
{
    return content_->registerFile;
}
const std::string& CGCodeRegister::GetSystemText() const
{
    return content_->catalogue.systemText;
}
int CGCodeRegister::GetVersion() const
{
    return content_->catalogue.version;
}
int CGCodeRegister::GetOffice() const
{
    return content_->office;
}
const std::string& CGCodeRegister::GetOfficeName() const
{
    return content_->office != 0 ? qv::GetOffice(content_->office).name : content_->officeName;
}
void CGCodeRegister::SetOffice(int officeIndex)
{
    content_->office = officeIndex;
}

std::vector<const CODESTC*> CGCodeRegister::GetRecentCodes() const
{
    std::vector<const CODESTC*> codes;
    for (const std::string& name : content_->catalogueChoices.recentCodes)
        if (const CODESTC* code = GetCodeByName(name))
            codes.push_back(code);
    return codes;
}
void CGCodeRegister::AddRecentCode(const CODESTC& code)
{
    constexpr std::size_t kept = 10;
    std::vector<std::string>& recent = content_->catalogueChoices.recentCodes;
    std::erase(recent, code.name);
    recent.insert(recent.begin(), code.name);
    recent.resize(std::min(recent.size(), kept));
}
CodeTypes CGCodeRegister::GetShownTypes() const
{
    return content_->catalogueChoices.shownTypes;
}
void CGCodeRegister::SetShownTypes(CodeTypes types)
{
    content_->catalogueChoices.shownTypes = types;
}
void CGCodeRegister::KeepCatalogueChoices(const CGCodeRegister& former)
{
    content_->catalogueChoices = former.content_->catalogueChoices;
}

std::span<const std::unique_ptr<CODESTC>> CGCodeRegister::GetCodes() const
{
    return content_->catalogue.codes;
}
std::span<const std::unique_ptr<TABLESTC>> CGCodeRegister::GetTables() const
{
    return content_->catalogue.tables;
}
std::span<const std::unique_ptr<CATEGORYSTC>> CGCodeRegister::GetCategories() const
{
    return content_->catalogue.categories;
}

const CODESTC* CGCodeRegister::GetCodeByNumber(int number, CodeRights required) const
{
    return WithRights(content_->index.FindCode(number), required);
}
const CODESTC* CGCodeRegister::GetCodeByName(std::string_view name, CodeRights required) const
{
    return WithRights(content_->index.FindCode(name), required);
}
const CODESTC* CGCodeRegister::FindCode(std::string_view written, CodeRights required) const
{
    if (const CODESTC* named = content_->index.FindCode(written))
        return WithRights(named, required);
    const auto number = qv::ParseInteger(written);
    return number && std::in_range<int>(*number) ? GetCodeByNumber(static_cast<int>(*number), required) : nullptr;
}
const CODESTC* CGCodeRegister::GetVertexPointCode() const
{
    return content_->catalogue.vertexPointCode;
}
const CODESTC* CGCodeRegister::GetVertexPointCode(const CODESTC& user) const
{
    const CODESTC* usual = content_->catalogue.vertexPointCode;
    if (!usual || std::ranges::find(user.vertexCodes, usual->number) != user.vertexCodes.end())
        return usual;
    for (const int number : user.vertexCodes)
        if (const CODESTC* code = GetCodeByNumber(number); code && code->type == CodeType::Vertex)
            return code;
    return usual;
}
const TABLESTC* CGCodeRegister::GetTable(std::string_view name) const
{
    return content_->index.FindTable(name);
}
const CATEGORYSTC* CGCodeRegister::GetCategory(std::string_view name) const
{
    return content_->index.FindCategory(name);
}

std::vector<const TABLESTC*> CGCodeRegister::GetTablesByIdentifier(std::string_view identifier) const
{
    std::vector<const TABLESTC*> tables;
    for (const auto& table : content_->catalogue.tables)
        if (qv::EqualNoCase(table->identifier, identifier))
            tables.push_back(table.get());
    return tables;
}

std::vector<const TABLESTC*> CGCodeRegister::GetCategoryTables(std::string_view category) const
{
    std::vector<const TABLESTC*> tables;
    for (const auto& table : content_->catalogue.tables)
        if (table->category && qv::EqualNoCase(table->category->name, category))
            tables.push_back(table.get());
    return tables;
}

bool CGCodeRegister::IsSkippedCode(std::string_view name) const
{
    return content_->catalogue.skippedCodes.contains(name);
}

const FIELDDEFSTC* CGCodeRegister::GetCodeFieldDef(std::string_view name, const CODESTC* code, FieldKey key) const
{
    if (!code)
        return nullptr;
    const bool isLabel = key == FieldKey::Label;
    const FIELDDEFSTC* own = content_->index.FindField(FieldSet::OfCode, code, name, isLabel);
    return own ? own : content_->index.FindField(FieldSet::OfAllCodesInTable, code->table, name, isLabel);
}

const FIELDDEFSTC* CGCodeRegister::GetTableFieldDef(std::string_view name, const TABLESTC* table, FieldKey key) const
{
    return table ? content_->index.FindField(FieldSet::OfTable, table, name, key == FieldKey::Label) : nullptr;
}

const CODEDESCSTC* CGCodeRegister::GetCodeDescDef(std::string_view attribute, const CODESTC* code) const
{
    if (!code)
        return nullptr;
    const std::vector<CODEDESCSTC>& descriptions = code->presentation.descriptions;
    auto found = std::ranges::find(descriptions, attribute, &CODEDESCSTC::attribute);
    if (found == descriptions.end())
        found = std::ranges::find_if(descriptions, [&](const CODEDESCSTC& description) {
            return description.flags.Has(CODEDESCSTC::Flag::ShownNow) &&
                   EqualNameStem(description.attribute, attribute);
        });
    return found == descriptions.end() ? nullptr : &*found;
}

const RELATIONSTC* CGCodeRegister::GetRelation(std::string_view name) const
{
    const RELATIONSTC* known = content_->index.FindRelation(name);
    return known ? known : content_->unknownRelations.Find(name);
}

const FIELDDEFSTC& CGCodeRegister::GetUnknownField(std::string_view name) const
{
    if (const FIELDDEFSTC* there = content_->unknownFields.Find(name))
        return *there;
    FIELDDEFSTC field;
    field.name = field.label = name;
    field.flags = FieldFlag::NotOffered | FieldFlag::NotEditable;
    field.isUnknown = true;
    return content_->unknownFields.Add(std::move(field));
}

const RELATIONSTC& CGCodeRegister::GetUnknownRelation(std::string_view name) const
{
    if (const RELATIONSTC* there = content_->unknownRelations.Find(name))
        return *there;
    using Flag = RELATIONSTC::Flag;
    RELATIONSTC relation;
    relation.name = name;
    relation.bits |=
        static_cast<std::uint32_t>(Flag::FirstNilReasons) | static_cast<std::uint32_t>(Flag::SecondNilReasons);
    relation.isUnknown = true;
    return content_->unknownRelations.Add(std::move(relation));
}

std::vector<const RELATIONSTC*> CGCodeRegister::GetCodeRelations(const CODESTC& code, Side side) const
{
    const qv::CatalogueIndex::Relations& relations = content_->index.FindRelationsOf(code);
    return side == Side::First ? relations.first : side == Side::Second ? relations.second : relations.either;
}

bool CGCodeRegister::IsRelationAllowed(const CODESTC& first, const CODESTC& second, const RELATIONSTC& relation) const
{
    const auto holds = [&](const std::vector<const RELATIONSTC*>& list) {
        return std::ranges::find(list, &relation) != list.end();
    };
    return relation.isUnknown || (holds(content_->index.FindRelationsOf(first).first) &&
                                  holds(content_->index.FindRelationsOf(second).second));
}

bool CGCodeRegister::CanHaveNilReason(const CODESTC& code, const RELATIONSTC& relation)
{
    return (relation.Has(RELATIONSTC::Flag::SecondNilReasons) && HoldsName(relation.secondCodes, code)) ||
           (relation.Has(RELATIONSTC::Flag::FirstNilReasons) && HoldsName(relation.firstCodes, code));
}

const def_symbol* CGCodeRegister::GetScaleSymbolDef(std::string_view name) const
{
    const auto found = content_->scaleSymbols.find(name);
    return found == content_->scaleSymbols.end() ? nullptr : &found->second;
}
const def_symbol* CGCodeRegister::GetCommonSymbolDef(std::string_view name) const
{
    const auto found = content_->commonSymbols.find(name);
    return found == content_->commonSymbols.end() ? nullptr : &found->second;
}
const LINEPATTERNDEFSTC* CGCodeRegister::GetLinePatternDef(std::string_view name) const
{
    const auto found = name == "BYLAYER" ? content_->patterns.end() : content_->patterns.find(name);
    return found == content_->patterns.end() ? nullptr : &found->second;
}

bool CGCodeRegister::HasNameDescriptions() const
{
    return content_->hasNameDescriptions;
}

int CGCodeRegister::GetHeatPipeMode() const
{
    return GetTable("Przewody cieplne") ? 2 : GetTable("Oś odcinka cieplnego"_pl) ? 1 : 0;
}

CodeSettings* CGCodeRegister::GetSettings(const CODESTC* code)
{
    const std::ptrdiff_t position = content_->index.PositionOf(code);
    return position < 0 ? nullptr : &content_->catalogue.codes[static_cast<std::size_t>(position)]->settings;
}

void CGCodeRegister::ApplyDescriptionVisibility(const CODESTC* code)
{
    const std::ptrdiff_t position = content_->index.PositionOf(code);
    if (position >= 0)
        content_->ShowDescriptions(*content_->catalogue.codes[static_cast<std::size_t>(position)]);
}

void CGCodeRegister::Content::ShowDescriptions(CODESTC& code)
{
    using Flag = CODEDESCSTC::Flag;
    for (CODEDESCSTC& description : code.presentation.descriptions)
        description.flags.Set(Flag::ShownNow,
                              code.settings.descriptionsVisible && description.flags.Has(Flag::ShownByDefault));
}

void CGCodeRegister::ResetCodeRights(bool grant)
{
    for (std::size_t i = 0; i < content_->catalogue.codes.size(); ++i) {
        CODESTC& code = *content_->catalogue.codes[i];
        const CodeRights given = content_->fileSettings[i].rights;
        if (!code.flags.Has(CodeFlag::FromSystemFile))
            code.settings.rights = grant ? given : CodeRights();
        else if (grant)
            code.settings.rights |= given;
    }
}

CQvError CGCodeRegister::RestoreNameFormats()
{
    for (std::size_t i = 0; i < content_->catalogue.codes.size(); ++i) {
        CODESTC& code = *content_->catalogue.codes[i];
        const CodeRights rights = code.settings.rights;
        code.settings = content_->fileSettings[i];
        code.settings.rights = rights;
        content_->ShowDescriptions(code);
    }
    return {};
}
