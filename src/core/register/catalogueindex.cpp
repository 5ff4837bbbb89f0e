/*
 * Builds lookup maps over a finished catalogue, for codes, tables, categories, relations and
 * fields. Names and numbers go in by try_emplace, so the first of several equal keys wins and the
 * order of the loops matters. The maps hold pointers into the catalogue, so it must outlive the
 * index. CompleteCatalogue has to sort the fields before the index is built, since sorting
 * afterwards would leave the pointers at other fields.
 */
#include "core/register/catalogueindex.h"

#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace {

// Additional codes of another kind add no number to the index. Number 115 of this kind, on a code
// from the system file now numbered 120, leads to that code only if no code is numbered 115.
constexpr int formerNumber = 2; // kind of an additional code

void AddOnce(std::vector<const RELATIONSTC*>& list, const RELATIONSTC* relation)
{
    // Relations come one after another, so a repeated one stands last.
    if (list.empty() || list.back() != relation)
        list.push_back(relation);
}

} // namespace

qv::CatalogueIndex::CatalogueIndex(const Catalogue& catalogue)
{
    for (const auto& code : catalogue.codes) {
        codesByNumber_.try_emplace(code->number, code.get());
        codesByName_.try_emplace(code->name, code.get());
        positions_.try_emplace(code.get(), static_cast<std::ptrdiff_t>(positions_.size()));
        AddFields(FieldSet::OfCode, code.get(), code->fields);
    }
    // Where no code has the number now, it still means the one that once had it.
    for (const auto& code : catalogue.codes)
        for (const ADDCODESTC& additional : code->additionalCodes)
            if (code->flags.Has(CodeFlag::FromSystemFile) && additional.kind == formerNumber)
                codesByNumber_.try_emplace(static_cast<int>(LeadingInteger(additional.code)), code.get());
    for (const auto& table : catalogue.tables) {
        tables_.try_emplace(table->name, table.get());
        AddFields(FieldSet::OfTable, table.get(), table->fields);
    }
    for (const auto& category : catalogue.categories)
        categories_.try_emplace(category->name, category.get());
    AddRelations(catalogue);
}

void qv::CatalogueIndex::AddFields(FieldSet set, const void* owner, const std::vector<FIELDDEFSTC>& fields)
{
    // Whether the text is a label belongs to the key, so a name and a label that read the same
    // stay apart.
    for (const FIELDDEFSTC& field : fields)
        for (const bool isLabel : {false, true}) {
            const std::string_view text = isLabel ? field.label : field.name;
            fields_.try_emplace({owner, text, set, isLabel}, &field);
            if (set == FieldSet::OfTable && field.flags.Has(FieldFlag::OfTable))
                fields_.try_emplace({owner, text, FieldSet::OfAllCodesInTable, isLabel}, &field);
        }
}

void qv::CatalogueIndex::AddRelations(const Catalogue& catalogue)
{
    for (const auto& relation : catalogue.relations) {
        relations_.try_emplace(relation->name, relation.get());
        // A code on both sides of a relation gets it in first and in second, but only once in
        // either.
        for (const CODESTC* code : relation->firstCodes) {
            AddOnce(relationsByCode_[code->number].first, relation.get());
            AddOnce(relationsByCode_[code->number].either, relation.get());
        }
        for (const CODESTC* code : relation->secondCodes) {
            AddOnce(relationsByCode_[code->number].second, relation.get());
            AddOnce(relationsByCode_[code->number].either, relation.get());
        }
    }
    const auto name = [](const RELATIONSTC* relation) -> std::string_view { return relation->name; };
    // Sorting waits until the relations are all in, since AddOnce looks for a repeated one at the
    // end of the list.
    for (auto& [number, lists] : relationsByCode_)
        for (std::vector<const RELATIONSTC*>* list : {&lists.first, &lists.second, &lists.either})
            std::ranges::stable_sort(*list, LessPolish(), name);
}

const qv::CatalogueIndex::Relations& qv::CatalogueIndex::FindRelationsOf(const CODESTC& code) const
{
    // The caller gets a reference, so the empty answer must outlive the call.
    static const Relations none;
    const auto found = relationsByCode_.find(code.number);
    return found == relationsByCode_.end() ? none : found->second;
}

std::ptrdiff_t qv::CatalogueIndex::PositionOf(const CODESTC* code) const
{
    const auto found = positions_.find(code);
    return found == positions_.end() ? -1 : found->second;
}
