#include "core/exchange/formerversions.h"

void qv::FormerVersions::Add(ImportedObject&& original)
{
    byIdentifier_.emplace(original.object.ValueOf(SystemField::Identifier), versions.size());
    for (std::size_t i = 0; i < original.relations.size(); ++i)
        tiesTo_.emplace(original.relations[i].other, std::pair(versions.size(), i));
    versions.push_back(std::move(original));
}

const qv::ImportedObject* qv::FormerVersions::Find(std::string_view identifier) const
{
    const auto found = byIdentifier_.find(identifier);
    return found == byIdentifier_.end() ? nullptr : &versions[found->second];
}

std::vector<qv::ImportedRelation> qv::FormerVersions::FindTiesTo(std::string_view identifier) const
{
    std::vector<ImportedRelation> ties;
    const auto [first, last] = tiesTo_.equal_range(identifier);
    for (auto tie = first; tie != last; ++tie) {
        const ImportedObject& other = versions[tie->second.first];
        ImportedRelation mirrored = other.relations[tie->second.second];
        mirrored.other = other.object.ValueOf(SystemField::Identifier);
        if (mirrored.otherIsFirst)
            mirrored.otherIsFirst = !*mirrored.otherIsFirst;
        ties.push_back(mirrored);
    }
    return ties;
}
