/*
 * Packs an object's lists into one block behind a small header, and copies or deletes the lists an
 * object owns itself.
 */
#include "core/database/packedparts.h"

#include "core/database/partspacker.h"

#include <cstring>

const qv::PackedParts* qv::PackedParts::Write(const ObjectParts& parts, PartsPacker& packer)
{
    Form form;
    std::size_t size = 0;
    ForEachList(parts, [&, count = form.counts.data()](const auto& list) mutable {
        // Only the type inside sizeof counts: list[0] is never evaluated, so the list may be
        // empty.
        size += list.size() * sizeof(packer.Pack(list[0]));
        *count++ = list.size();
    });
    if (size == 0)
        return nullptr;
    form.fields = packer.ShareFields(parts.attributes);
    std::byte* place = packer.Take(sizeof(PackedParts) + size);
    const auto* packed = new (place) PackedParts(packer.Share(&form));
    // The lists must follow the header directly and in the order of ForEachList, since View reads
    // them from this + 1.
    place += sizeof(PackedParts);
    ForEachList(parts, [&](const auto& list) {
        for (const auto& entry : list) {
            const auto stored = packer.Pack(entry);
            std::memcpy(place, &stored, sizeof(stored));
            place += sizeof(stored);
        }
    });
    return packed;
}

ObjectParts* qv::HeldParts::Copy(const ObjectParts& own)
{
    return new ObjectParts(own);
}

void qv::HeldParts::Delete(ObjectParts* own)
{
    delete own;
}
