#include "core/register/cataloguereader.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>
#include <unordered_map>

namespace {

constexpr std::uint32_t allowedCodeFlags = 0x40133DAF;
constexpr std::size_t mostFieldValues = 32000;
constexpr std::size_t longestTableName = 41;

constexpr CodeRights protectedRights = CodeRight::Remove | CodeRight::Erase | CodeRight::Further1;
constexpr CodeRights systemRights = CodeRight::Insert | CodeRight::Edit | CodeRight::Remove | CodeRight::Erase;
constexpr CodeRights jobRights = systemRights | CodeRight::Further1;

int VersionFromText(std::string_view text)
{
    constexpr std::array<std::string_view, 9> texts = {"V", "V.2", "V.3", "V.4", "V.5", "V.6", "V.7", "V.8", "V.9"};
    const auto found = std::ranges::find(texts, text);
    return found == texts.end() ? 0 : static_cast<int>(found - texts.begin()) + 1;
}

FIELDDEFSTC MakeField(const qv::LineValues& values)
{
    FIELDDEFSTC field;
    field.name = values.Name(1);
    field.order = values.Has(2) ? std::clamp(values.Integer(2), -1000000, 1000000) * 5 : field.order;
    field.type = static_cast<FieldType>(values.Integer(3, 1));
    field.flags = FieldFlags::FromBits(static_cast<std::uint16_t>(values.Bits(4)));
    field.unit = values.Integer(5);
    field.decimals = std::clamp(values.Integer(6), 0, 15);
    field.label = values.Name(7);
    field.kind = values.Integer(8);
    field.group = values.Name(9);

    const bool isNumber =
        field.type == FieldType::Real || field.type == FieldType::Integer || field.type == FieldType::Digits;
    field.minimum = values.Real(10);
    field.maximum = values.Real(11, isNumber ? 1e12 : 0);
    field.maximumLength = values.Integer(12, field.type == FieldType::Text           ? 4000
                                             : field.type == FieldType::ParcelNumber ? 15
                                                                                     : 0);
    field.parentField = values.Name(13);
    field.displayTemplate = CQvDescriptionFormat(values.Text(14));
    return field;
}

bool IsSameField(const FIELDDEFSTC& a, const FIELDDEFSTC& b)
{
    return a.type == b.type && a.name == b.name && a.label == b.label;
}

bool HasValue(const FIELDDEFSTC& field, const FIELDVALUESTC& value)
{
    return std::ranges::any_of(field.values, [&](const FIELDVALUESTC& known) {
        return known.value == value.value && known.description == value.description &&
               known.parentValue == value.parentValue;
    });
}

void AddValue(FIELDDEFSTC& field, FIELDVALUESTC value)
{
    field.values.push_back(std::move(value));
    const auto is = [&](std::size_t i, std::string_view number, std::string_view word) {
        return field.values[i].value == number && field.values[i].description == word;
    };
    if (field.values.size() == 2 && is(0, "0", "Nie") && is(1, "1", "Tak"))
        field.flags |= FieldFlag::YesNo;
}

void AppendTexts(std::vector<std::string>& list, std::string_view value)
{
    const qv::LineValues values(value);
    for (std::size_t i = 1; i <= values.Count(); ++i)
        if (values.Has(i))
            list.push_back(values.Name(i));
}

} // namespace

const qv::CatalogueReader::Handler* qv::CatalogueReader::FindHandler(std::string_view key)
{
    using Reader = CatalogueReader;
    static constexpr std::array<Handler, 14> handlers = {{
        {"WART", &Reader::ReadFieldValue},
        {"POLE", &Reader::ReadField},
        {"KOD", &Reader::ReadCode},
        {"DOD_KOD", &Reader::ReadAdditionalCode},
        {"NAZWA", &Reader::ReadNameFormat},
        {"KOLOR", &Reader::ReadColourFormat},
        {"GRUPA", &Reader::ReadTable},
        {"KATEGORIA", &Reader::ReadCategory},
        {"RELACJA", &Reader::ReadRelation},
        {"OBIEKTY1", &Reader::ReadFirstObjects},
        {"OBIEKTY2", &Reader::ReadSecondObjects},
        {"POMIJANYKOD", &Reader::ReadSkippedCode},
        {"WERSJA", &Reader::ReadVersion},
        {"SYSTEM", &Reader::ReadSystem},
    }};
    const auto found = std::ranges::find(handlers, key, &Handler::key);
    return found == handlers.end() ? nullptr : &*found;
}

CQvError qv::CatalogueReader::Read(const RegisterFile& file, Origin origin)
{
    origin_ = origin;
    category_ = nullptr;
    table_ = nullptr;
    code_ = nullptr;
    skipping_ = codeFieldSeen_ = inRelation_ = false;
    for (const RegisterLine& line : file.GetLines())
        if (const Handler* handler = FindHandler(line.key)) {
            const CQvError error = (this->*handler->read)(line.value);
            if (error.IsError())
                return error;
        }
    return {};
}

CQvError qv::CatalogueReader::ReadVersion(std::string_view value)
{
    if (value.empty())
        return {};
    const int version = VersionFromText(value);
    if (version == 0)
        return CQvError("Wersja '" + std::string(value) +
                        "' pliku QvOrvex.ini nie jest obsługiwana przez bieżącą wersję programu!"_pl)
            .SetErrFileAndLine();
    catalogue_.version = version;
    // The older files know no categories: all their tables belong to the national resource.
    if (version <= 7)
        SelectCategory("PZGiK", "Państwowy Zasób Geodezyjny i Kartograficzny"_pl);
    return {};
}

CQvError qv::CatalogueReader::ReadSystem(std::string_view value)
{
    catalogue_.systemText = value;
    return {};
}

CQvError qv::CatalogueReader::ReadCategory(std::string_view value)
{
    if (catalogue_.version < 8)
        return {};
    category_ = nullptr;
    if (value.empty())
        return {};
    const LineValues values(value);
    const std::string name = values.Name(1, longestTableName);
    if (origin_ == Origin::System) {
        SelectCategory(name, values.Text(2));
        return {};
    }
    catalogue_.categories.push_back(std::make_unique<CATEGORYSTC>(CATEGORYSTC{name, values.Text(2), {}}));
    category_ = catalogue_.categories.back().get();
    return {};
}

void qv::CatalogueReader::SelectCategory(std::string_view name, std::string_view description)
{
    const auto known =
        std::ranges::find_if(catalogue_.categories, [&](const auto& c) { return EqualNoCase(c->name, name); });
    if (known != catalogue_.categories.end()) {
        category_ = known->get();
        return;
    }
    catalogue_.categories.push_back(
        std::make_unique<CATEGORYSTC>(CATEGORYSTC{std::string(name), std::string(description), {}}));
    category_ = catalogue_.categories.back().get();
}

CQvError qv::CatalogueReader::ReadTable(std::string_view value)
{
    if (!category_)
        return {};
    table_ = nullptr;
    code_ = nullptr;
    skipping_ = codeFieldSeen_ = false;
    nameFormat_ = {};
    colourFormat_ = {};
    if (value.empty())
        return {};

    const LineValues values(value);
    auto table = std::make_unique<TABLESTC>();
    table->name = values.Name(1, longestTableName);
    table->identifier = values.Name(2, longestTableName);
    const std::optional<double> kind = ParseReal(values.Text(3));
    if (kind && (*kind == 1 || *kind == 2))
        table->kind = static_cast<int>(*kind);
    table->description = values.Text(kind ? 4 : 3);
    table->category = category_;

    const auto isKnown = [&](const auto& other) { return EqualNoCase(other->identifier, table->identifier); };
    if (origin_ == Origin::System && std::ranges::any_of(catalogue_.tables, isKnown))
        return {};
    InsertTable(std::move(table));
    return {};
}

void qv::CatalogueReader::InsertTable(std::unique_ptr<TABLESTC> table)
{
    table_ = table.get();
    auto place = catalogue_.tables.end();
    if (origin_ == Origin::System && !category_->tables.empty())
        place =
            std::next(std::ranges::find(catalogue_.tables, category_->tables.back(), &std::unique_ptr<TABLESTC>::get));
    catalogue_.tables.insert(place, std::move(table));
    category_->tables.push_back(table_);
}

CQvError qv::CatalogueReader::ReadNameFormat(std::string_view value)
{
    if (Applies(value))
        (code_ ? code_->settings.nameFormat : nameFormat_) = CQvDescriptionFormat(value);
    return {};
}

CQvError qv::CatalogueReader::ReadColourFormat(std::string_view value)
{
    if (Applies(value))
        (code_ ? code_->colourFormat : colourFormat_) = CQvDescriptionFormat(value);
    return {};
}

CQvError qv::CatalogueReader::ReadAdditionalCode(std::string_view value)
{
    if (!Applies(value) || !code_)
        return {};
    const LineValues values(value);
    if (values.Has(2))
        code_->additionalCodes.push_back({values.Integer(1), values.Name(2), values.Text(3)});
    return {};
}

CQvError qv::CatalogueReader::ReadField(std::string_view value)
{
    if (!Applies(value))
        return {};
    const LineValues values(value);
    if (values.Text(1) == CodeFieldName())
        codeFieldSeen_ = true;
    if (values.Count() < 7)
        return {};

    FIELDDEFSTC field = MakeField(values);
    constexpr std::string_view storedValue = ".n";
    if (catalogue_.version <= 3 && field.type == FieldType::List && field.name.size() > storedValue.size() &&
        field.name.ends_with(storedValue))
        field.name.resize(field.name.size() - storedValue.size());

    std::vector<FIELDDEFSTC>& shared = table_->fields;
    if (code_) {
        const auto same =
            std::ranges::find_if(shared, [&](const FIELDDEFSTC& known) { return IsSameField(known, field); });
        sharedField_ = static_cast<std::size_t>(same - shared.begin());
        if (same == shared.end())
            shared.push_back(field);
        code_->fields.push_back(std::move(field));
    } else {
        field.flags |= FieldFlag::OfTable;
        shared.push_back(std::move(field));
    }
    return {};
}

CQvError qv::CatalogueReader::ReadFieldValue(std::string_view value)
{
    if (!Applies(value))
        return {};
    std::vector<FIELDDEFSTC>& fields = code_ ? code_->fields : table_->fields;
    if (fields.empty())
        return {};
    FIELDDEFSTC& field = fields.back();
    if ((field.type != FieldType::List && field.type != FieldType::Dictionary) ||
        field.values.size() >= mostFieldValues)
        return {};

    const LineValues values(value);
    if (!values.Has(1))
        return {};
    FIELDVALUESTC made{values.Text(1), std::nullopt, values.Text(2), values.Text(3)};
    if (values.Has(4))
        made.parentValue = values.Text(4);
    if (code_ && !HasValue(table_->fields[sharedField_], made))
        AddValue(table_->fields[sharedField_], made);
    AddValue(field, std::move(made));
    return {};
}

CQvError qv::CatalogueReader::ReadCode(std::string_view value)
{
    if (!table_ || value.empty())
        return {};
    const LineValues values(value);
    auto code = std::make_unique<CODESTC>();
    code->number = values.Integer(1);
    code->name = values.Name(2);
    code->description = values.Text(3);
    code->type = static_cast<CodeType>(values.Integer(4));
    code->codeClass = values.Integer(5);
    code->settings.colour = {values.Bits(7)};
    code->width = std::max(values.Real(8), 0.0);
    std::uint32_t flags = values.Bits(9);
    if (catalogue_.version >= 3)
        code->space = values.Name(10);
    for (std::size_t i = catalogue_.version >= 3 ? 11 : 10; i <= values.Count(); ++i)
        if (values.Has(i))
            code->vertexCodes.push_back(values.Integer(i));

    skipping_ = code->number <= 0 || code->name.empty() || !codeFieldSeen_ || IsTaken(*code);
    if (skipping_)
        return {};
    CQvError refusal = CheckFlags(*code, flags);
    if (refusal.IsError())
        return refusal;
    code->flags = CodeFlags::FromBits(flags);
    AcceptCode(std::move(code));
    return {};
}

// The job's own code goes before one of the program.
bool qv::CatalogueReader::IsTaken(const CODESTC& code) const
{
    if (origin_ != Origin::System)
        return false;
    const auto known = std::ranges::find_if(catalogue_.codes, [&](const auto& other) {
        return other->number == code.number || EqualNoCase(other->name, code.name);
    });
    if (known == catalogue_.codes.end())
        return false;
    host_.ShowMessage(
        CQvError::Warning(Format("Zestaw kodów ma własny kod %s (%i). Kod programu %s (%i) jest niedostępny."_pl,
                                 (*known)->name, (*known)->number, code.name, code.number)));
    return true;
}

CQvError qv::CatalogueReader::CheckFlags(const CODESTC& code, std::uint32_t& flags)
{
    if ((flags & ~allowedCodeFlags) == 0)
        return {};
    const std::string problem = "Niezgodność wersji rejestru z danymi obiektu o kodzie: "_pl + code.name + ".";
    if (host_.Ask(problem + "\r\nCzy ignorować błąd?"_pl, Choices::YesNo, Answer::Yes) != Answer::Yes)
        return CQvError(problem).SetErrFileAndLine();
    flags &= allowedCodeFlags;
    return {};
}

void qv::CatalogueReader::AcceptCode(std::unique_ptr<CODESTC> code)
{
    constexpr int protectedClass = 3;
    const bool isSystem = origin_ == Origin::System;
    code->settings.rights = code->codeClass == protectedClass ? protectedRights : isSystem ? systemRights : jobRights;
    code->settings.nameFormat = nameFormat_;
    code->colourFormat = colourFormat_;
    code->flags.Set(CodeFlag::FromSystemFile, isSystem);
    code->table = table_;
    if (code->type == CodeType::Vertex) {
        table_->category = nullptr;
        if (!isSystem && !catalogue_.vertexPointCode)
            catalogue_.vertexPointCode = code.get();
    }
    table_->codeTypes |= code->type;
    table_->codes.push_back(code.get());
    code_ = code.get();
    catalogue_.codes.push_back(std::move(code));
}

CQvError qv::CatalogueReader::ReadRelation(std::string_view value)
{
    const LineValues values(value);
    inRelation_ = values.Count() >= 3;
    if (!inRelation_)
        return {};
    auto relation = std::make_unique<RELATIONSTC>();
    relation->name = values.Name(1);
    relation->secondName = values.Text(2);
    relation->thirdName = values.Text(3);
    relation->fourthName = values.Text(4);
    relation->bits = values.Bits(5, relation->bits);
    catalogue_.relations.push_back(std::move(relation));
    pendingLists_.emplace_back();
    return {};
}

CQvError qv::CatalogueReader::ReadFirstObjects(std::string_view value)
{
    if (inRelation_)
        AppendTexts(pendingLists_.back().first, value);
    return {};
}

CQvError qv::CatalogueReader::ReadSecondObjects(std::string_view value)
{
    if (inRelation_)
        AppendTexts(pendingLists_.back().second, value);
    return {};
}

CQvError qv::CatalogueReader::ReadSkippedCode(std::string_view value)
{
    if (const std::string_view name = Trim(value); !name.empty())
        catalogue_.skippedCodes.emplace(name);
    return {};
}

void qv::CatalogueReader::ResolveRelations()
{
    std::unordered_map<std::string_view, const CODESTC*, HashNoCase, SameNoCase> codesByName;
    for (const auto& code : catalogue_.codes)
        codesByName.try_emplace(code->name, code.get());

    const auto resolve = [&](const std::vector<std::string>& names) {
        std::vector<const CODESTC*> codes;
        for (const std::string& name : names) {
            if (const auto code = codesByName.find(name); code != codesByName.end()) {
                codes.push_back(code->second);
                continue;
            }
            for (const auto& table : catalogue_.tables)
                if (EqualNoCase(table->identifier, name))
                    codes.insert(codes.end(), table->codes.begin(), table->codes.end());
        }
        return codes;
    };
    for (std::size_t i = 0; i < pendingLists_.size(); ++i) {
        catalogue_.relations[i]->firstCodes = resolve(pendingLists_[i].first);
        catalogue_.relations[i]->secondCodes = resolve(pendingLists_[i].second);
    }
}
