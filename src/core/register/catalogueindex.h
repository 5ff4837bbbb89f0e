// Look-ups in a finished catalogue. Where several records share a name or number, the first one counts.
#pragma once

#include "core/register/catalogue.h"
#include "qvcommon/base/hash.h"

#include <string_view>
#include <unordered_map>
#include <vector>

namespace qv {

class CatalogueIndex
{
public:
    enum class FieldSet : std::uint8_t
    {
        OfCode,
        OfTable,
        OfAllCodesInTable
    };
    struct Relations // of one code, by name
    {
        std::vector<const RELATIONSTC*> first;
        std::vector<const RELATIONSTC*> second;
        std::vector<const RELATIONSTC*> either;
    };

    CatalogueIndex() = default;
    explicit CatalogueIndex(const Catalogue& catalogue);

    const CODESTC* FindCode(int number) const { return Find(codesByNumber_, number); }
    const CODESTC* FindCode(std::string_view name) const { return Find(codesByName_, name); }
    const TABLESTC* FindTable(std::string_view name) const { return Find(tables_, name); }
    const CATEGORYSTC* FindCategory(std::string_view name) const { return Find(categories_, name); }
    const RELATIONSTC* FindRelation(std::string_view name) const { return Find(relations_, name); }
    // `owner` is a code or a table, as the set demands.
    const FIELDDEFSTC* FindField(FieldSet set, const void* owner, std::string_view text, bool isLabel) const
    {
        return Find(fields_, FieldId{owner, text, set, isLabel});
    }
    const Relations& FindRelationsOf(const CODESTC& code) const;
    // The place in the catalogue, or -1 for a code of another one.
    std::ptrdiff_t PositionOf(const CODESTC* code) const;

private:
    struct FieldId
    {
        const void* owner;
        std::string_view text;
        FieldSet set;
        bool isLabel;
        bool operator==(const FieldId& other) const
        {
            return owner == other.owner && set == other.set && isLabel == other.isLabel &&
                   EqualNoCase(text, other.text);
        }
    };
    struct HashFieldId
    {
        std::size_t operator()(const FieldId& id) const
        {
            return HashOf(HashNoCase()(id.text), reinterpret_cast<std::uintptr_t>(id.owner),
                          static_cast<std::uint64_t>(id.set) << 1 | id.isLabel);
        }
    };
    template <typename Record>
    using ByName = std::unordered_map<std::string_view, const Record*, HashNoCase, SameNoCase>;

    template <typename Map, typename Key>
    static typename Map::mapped_type Find(const Map& map, const Key& key)
    {
        const auto found = map.find(key);
        return found == map.end() ? nullptr : found->second;
    }
    void AddFields(FieldSet set, const void* owner, const std::vector<FIELDDEFSTC>& fields);
    void AddRelations(const Catalogue& catalogue);

    std::unordered_map<int, const CODESTC*> codesByNumber_;
    std::unordered_map<const CODESTC*, std::ptrdiff_t> positions_;
    ByName<CODESTC> codesByName_;
    ByName<TABLESTC> tables_;
    ByName<CATEGORYSTC> categories_;
    ByName<RELATIONSTC> relations_;
    std::unordered_map<FieldId, const FIELDDEFSTC*, HashFieldId> fields_;
    std::unordered_map<int, Relations> relationsByCode_;
};

} // namespace qv
