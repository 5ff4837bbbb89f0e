// The original versions in a file: what its objects were made from. Their relations lead to objects that may come
// later.
#pragma once

#include "core/exchange/importedobject.h"

#include <unordered_map>
#include <utility>

namespace qv {

class FormerVersions
{
public:
    void Add(ImportedObject&& original);
    bool IsEmpty() const { return versions.empty(); }
    // The first one of this object; none where the file does not tell.
    const ImportedObject* Find(std::string_view identifier) const;
    // What others were tied to it by, as it would tell that itself.
    std::vector<ImportedRelation> FindTiesTo(std::string_view identifier) const;

    std::vector<ImportedObject> versions;

private:
    std::unordered_map<std::string_view, std::size_t> byIdentifier_;
    std::unordered_multimap<std::string_view, std::pair<std::size_t, std::size_t>> tiesTo_; // version, relation
};

} // namespace qv
