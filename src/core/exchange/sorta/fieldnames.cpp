/*
 * Works out the names that the fields of a code bear in attribute lines, and what a name found
 * there means. The constructor of FieldNames first collects the fields, those of the code's table
 * before its own, and then maps each accepted name to an index in that list and a part of the
 * value. FieldNamesOfCodes holds one such set per code and builds it on first use.
 */
#include "core/exchange/sorta/fieldnames.h"

#include "core/database/objecttypes.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::string_view valueEnding = ".n", descriptionEnding = ".d", nilEnding = ".v";

// Code and position stand in records of their own.
constexpr std::array<std::string_view, 4> ownRecords = {SystemField::Code, SystemField::X, SystemField::Y,
                                                        SystemField::Height};
constexpr std::string_view height =
    SystemField::Height; // a line has one for all its vertices, which is a value like others
constexpr std::array<std::string_view, 2> plainLists = {SystemField::Status, SystemField::OtherSystem};
// Some peers treat these texts as lists.
constexpr std::array<std::string_view, 2> textsWithEnding = {"IDB", "IDU"};

bool IsOneOf(std::span<const std::string_view> names, std::string_view name)
{
    return std::ranges::find(names, name) != names.end();
}

// Governs only the names in NamedField: the constructor accepts the description ending for every
// list.
bool HasDescription(const FIELDDEFSTC& field)
{
    return field.type == FieldType::List && !field.flags.Has(FieldFlag::YesNo) && !IsOneOf(plainLists, field.name);
}

std::string With(std::string_view name, std::string_view ending)
{
    return std::string(name).append(ending);
}

} // namespace

qv::FieldNames::FieldNames(const CGCodeRegister& codeRegister, const CODESTC& code)
    : isPointCode_(CodeTypeToKind(code.type) == ObjectKind::Point)
{
    // A name may be defined in both the table and the code. Only the definition that the register
    // itself returns for this code is taken, so the field does not enter twice.
    if (code.table)
        for (const FIELDDEFSTC& field : code.table->fields)
            if (field.flags.Has(FieldFlag::OfTable) && codeRegister.GetCodeFieldDef(field.name, &code) == &field)
                Add(field);
    for (const FIELDDEFSTC& field : code.fields)
        if (codeRegister.GetCodeFieldDef(field.name, &code) == &field)
            Add(field);

    // try_emplace keeps the first meaning of a name, so the order of the calls below decides which
    // one wins. The map ignores case.
    const auto accept = [this](std::string name, std::size_t field, ValuePart part) {
        meanings_.try_emplace(std::move(name), Meaning{static_cast<std::uint32_t>(field), part});
    };
    // A field of exactly this name goes before any ending.
    for (std::size_t i = 0; i < fields_.size(); ++i)
        accept(fields_[i].field->name, i, ValuePart::Value);
    // With a list A and another field A.n, the name A.n already means the second field from the
    // loop above, and the ending for A no longer gets it.
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        const FIELDDEFSTC& field = *fields_[i].field;
        const std::string_view name = field.name;
        if (field.type == FieldType::List || (field.type == FieldType::Text && IsOneOf(textsWithEnding, name)))
            accept(With(name, valueEnding), i, ValuePart::Value);
        if (field.type == FieldType::List)
            accept(With(name, descriptionEnding), i, ValuePart::Description);
        if (!field.flags.Has(FieldFlag::NilReasons))
            continue;
        accept(With(name, nilEnding), i, ValuePart::NilReason);
        // A field that itself ends in .n is found by two nil names: B.n answers to B.n.v and to
        // B.v.
        if (name.ends_with(valueEnding))
            accept(With(name.substr(0, name.size() - valueEnding.size()), nilEnding), i, ValuePart::NilReason);
    }
}

void qv::FieldNames::Add(const FIELDDEFSTC& field)
{
    // Codes of points lose all four names, other codes keep the height.
    if (IsOneOf(ownRecords, field.name) && (isPointCode_ || field.name != height))
        return;
    const bool isDescribed = HasDescription(field);
    // Keeps a pointer to the definition, so the register must outlive these names.
    fields_.push_back({&field, isDescribed ? With(field.name, valueEnding) : field.name,
                       isDescribed ? With(field.name, descriptionEnding) : std::string(),
                       field.flags.Has(FieldFlag::NilReasons) ? With(field.name, nilEnding) : std::string()});
}

bool qv::FieldNames::IsKept(std::string_view name)
{
    // A name without a dot is its own stem: IDB is kept, IDB.n is not.
    const std::string_view stem = name.substr(0, name.find('.'));
    return !(IsOneOf(ownRecords, name) || name == SystemField::Status ||
             (IsOneOf(textsWithEnding, stem) && stem != name));
}

const qv::FieldNames::Meaning* qv::FieldNames::Find(std::string_view name) const
{
    const auto found = meanings_.find(name);
    return found == meanings_.end() ? nullptr : &found->second;
}

qv::FieldNamesOfCodes::FieldNamesOfCodes(const CGCodeRegister& codeRegister) : codeRegister_(codeRegister)
{
    // All entries are made here, so later lookups never change the map and threads can search it
    // without a lock.
    for (const auto& code : codeRegister.GetCodes())
        codes_[code.get()];
}

const qv::FieldNames& qv::FieldNamesOfCodes::operator[](const CODESTC& code) const
{
    OfCode& asked = codes_.at(&code);
    // Threads that ask for the same code wait until its names are ready. Should the building
    // throw, the next caller tries again.
    std::call_once(asked.isAsked, [&] { asked.names.emplace(codeRegister_, code); });
    return *asked.names;
}
