// What became of the objects of a file, by the names that the file gives them.
#pragma once

#include "core/database/objecttypes.h"
#include "qvcommon/base/flathash.h"

namespace qv {

struct KnownObject
{
    OBJHANDLE handle;
    bool isUnchanged = false; // the job had all of it
    bool isNewer = false;     // the job's own version
    bool isNew = false;       // to the job
};

// The names belong to the file and must outlive this.
class ImportedNames
{
public:
    void Reserve(std::size_t count) { entries_.Reserve(count); }

    const KnownObject* Find(std::string_view name) const
    {
        const Entry* entry = entries_.Find(Hash::HashOf(name), [name](const Entry& one) { return one.name == name; });
        return entry ? &entry->object : nullptr;
    }
    // False, and no change, when the name is known.
    bool Add(std::string_view name, const KnownObject& object)
    {
        if (Find(name))
            return false;
        entries_.Insert(Hash::HashOf(name), {name, object});
        return true;
    }
    void Set(std::string_view name, const KnownObject& object)
    {
        const std::uint32_t hash = Hash::HashOf(name);
        if (Entry* entry = entries_.Find(hash, [name](const Entry& one) { return one.name == name; }))
            entry->object = object;
        else
            entries_.Insert(hash, {name, object});
    }

private:
    struct Entry
    {
        std::string_view name;
        KnownObject object;
    };
    using Hash = FlatHash<Entry>;

    Hash entries_;
};

} // namespace qv
