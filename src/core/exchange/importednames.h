// What became of the objects of a file, by the names that the file gives them.
#pragma once

#include "core/exchange/importarrival.h"
#include "qvcommon/base/flathash.h"

namespace qv {

struct NamedObject
{
    OBJHANDLE handle;
    Taken taken = Taken::Theirs;

    bool IsAsBefore() const { return taken == Taken::Ours || taken == Taken::OursIsNewer; }
};

// The names belong to the file and must outlive this.
class ImportedNames
{
public:
    void Reserve(std::size_t count) { entries_.Reserve(count); }

    const NamedObject* Find(std::string_view name) const
    {
        const Entry* entry = entries_.Find(Hash::HashOf(name), [name](const Entry& one) { return one.name == name; });
        return entry ? &entry->object : nullptr;
    }
    void Set(std::string_view name, const NamedObject& object)
    {
        if (name.empty()) // nothing in the file can mean it
            return;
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
        NamedObject object;
    };
    using Hash = FlatHash<Entry>;

    Hash entries_;
};

} // namespace qv
