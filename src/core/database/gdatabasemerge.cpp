// Storing what became of an object that both the surveyor and the centre had changed.
#include "core/attributes/attributes.h"
#include "core/coretext.h"
#include "core/database/gdatabasecontent.h"

void CGDatabase::Content::SetOriginal(OBJHANDLE handle, const MapObject* version)
{
    MapObject live = *store.Find(handle);
    const OBJHANDLE former = live.original;
    if (!version) {
        live.original = {};
        store.Replace(std::move(live));
        if (former)
            DropOriginal(former, handle);
        return;
    }
    MapObject original = *version;
    original.handle = former;
    original.original = {};
    original.flags = ObjectFlag::Original;
    if (!original.Parts().attributes.empty())
        SetFieldText(owner, original, "_version_number", "0");
    if (former) {
        store.Replace(std::move(original));
    } else {
        live.original = store.Append(std::move(original));
        store.Replace(std::move(live));
    }
}

CQvError CGDatabase::Content::StoreOver(OBJHANDLE current, MapObject merged, const MapObject& received, bool isChanged)
{
    // A version of another kind cannot be gone back to; the former one still can.
    if (!isChanged || received.Kind() == current.Kind())
        SetOriginal(current, isChanged ? &received : nullptr);
    merged.handle = current;
    return owner.CommitObjectChange(std::move(merged));
}

CQvError CGDatabase::Content::StoreInstead(OBJHANDLE current, MapObject merged, const MapObject& received,
                                           bool isChanged)
{
    // Neighbours keep their shape when a point becomes something else.
    owner.ReleasePoint(current);
    const std::vector<OBJHANDLE> points = PointsOf(*store.Find(current));
    if (CQvError error = owner.EraseObject(current, false); error.IsError())
        return error;
    const OBJHANDLE added = owner.AddObject(std::move(merged), {.checkPosition = true});
    if (!added)
        return CQvError(qv::CoreText(6050)).SetErrFileAndLine();
    if (isChanged && received.Kind() == added.Kind())
        SetOriginal(added, &received);
    for (const OBJHANDLE point : points)
        EraseIfUnused(point);
    return {};
}

CQvError CGDatabase::StoreMerged(OBJHANDLE current, MapObject merged, const MapObject& received, bool isChanged)
{
    Content& content = *content_;
    const MapObject* stored = content.FindLive(current);
    if (!stored || !merged.code)
        return CQvError(qv::CoreText(6050)).SetErrFileAndLine();

    constexpr ObjectFlags ofTheView = ObjectFlag::Selected | ObjectFlag::EdgeLengths;
    merged.flags = stored->flags & ofTheView;
    if (isChanged)
        merged.flags |= (stored->flags & ObjectFlag::RelationChanged) | ObjectFlag::Changed;
    RemoveAttrValue(merged, "_modification_date");
    Transaction transaction(*this);
    // The centre knows the object, whoever entered it.
    content.store.SetFlags(current, stored->flags.Without(ObjectFlag::Entered));
    const bool tracked = std::exchange(content.tracksChanges, false);
    CQvError error = merged.code->type == stored->code->type
                         ? content.StoreOver(current, std::move(merged), received, isChanged)
                         : content.StoreInstead(current, std::move(merged), received, isChanged);
    content.tracksChanges = tracked;
    if (!error.IsError())
        transaction.Commit();
    return error;
}
