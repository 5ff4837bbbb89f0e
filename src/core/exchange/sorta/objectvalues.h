// Attribute lines of an object, turned into its values.
#pragma once

#include "core/database/poolcache.h"
#include "core/exchange/importsession.h"
#include "core/exchange/sorta/fieldnames.h"

#include <span>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace qv {

struct SortaAttribute
{
    std::string_view name, value;
};

class ObjectValues
{
public:
    ObjectValues(const CGDatabase& database, const FieldNamesOfCodes& names, PoolCache& texts)
        : database_(database), names_(names), texts_(texts)
    {
    }

    // Values that the lists of the register lack are taken with a warning, those of unknown fields stay out of sight.
    void Fill(ImportedObject& imported, std::span<const SortaAttribute> attributes);
    // Of the object that was filled last. Only who writes lines for empty fields, too, tells by it.
    std::vector<const FIELDDEFSTC*> FindFieldsWithoutLine(const CODESTC& code) const;

private:
    struct Item
    {
        std::uint32_t field;
        std::uint32_t occurrence;
        ValuePart part;
        std::string_view value;
    };
    struct Progress
    {
        std::uint32_t values = 0, descriptions = 0;
        bool hasLastValue = false;
    };

    // Objects of a code mostly have the same lines in the same order.
    struct UsualLine
    {
        std::string_view name;
        const FieldNames::Meaning* meaning;
    };

    static std::uint32_t NextOccurrence(Progress& progress, ValuePart part, bool hasValue);
    void KeepUnknown(ImportedObject& imported, const FieldNames& names, const SortaAttribute& attribute);
    void Sort(ImportedObject& imported, std::span<const SortaAttribute> attributes);
    void Set(ImportedObject& imported, const NamedField& named, const Item& item, std::string_view description);

    const CGDatabase& database_;
    const FieldNamesOfCodes& names_;
    PoolCache& texts_;
    std::unordered_map<const CODESTC*, std::vector<UsualLine>> usualLines_;
    std::vector<Item> items_;
    std::vector<Progress> progress_;
    std::vector<ATTRVALSTC> unknown_;
    std::vector<std::pair<std::string_view, Progress>> unknownProgress_; // by what the names have in common
};

} // namespace qv
