// Where the object of a file, or what was put together of it and the surveyor's work, takes the place of the version
// that the job has.
#include "core/attributes/attributes.h"
#include "core/editing/objectparts.h"
#include "core/exchange/importsession.h"

// Who edits an object loses what was drawn for its old shape; the file brings the drawing of the new one.
static CQvError CommitWithDrawing(CGDatabase& database, MapObject next)
{
    const OBJHANDLE handle = next.handle;
    const auto drawing = next.Parts().ownPrimitives;
    const std::vector<SYMBPLACESTC> places = next.Parts().symbolPlacements;
    if (CQvError error = database.CommitObjectChange(std::move(next), ChangeDate::AsGiven); error.IsError())
        return error;
    MapObject stored = *database.GetLiveObject(handle);
    if (!drawing || stored.Parts().ownPrimitives)
        return {};
    stored.EditParts().ownPrimitives = drawing;
    stored.EditParts().symbolPlacements = places;
    const CGDatabase::Untracked ofSameChange(database);
    return database.CommitObjectChange(std::move(stored));
}

// Whoever may not change what the job has gets nothing of the file: that error ends the import.
CQvError qv::ImportSession::StoreOver(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    MapObject& next = imported.object;
    if (CQvError refused = run_.CheckRight(stored, next.active ? CodeRight::Edit : CodeRight::Remove);
        refused.IsError())
        return refused.SetErrFileAndLine();
    const NamedObject* before = run_.names.Find(imported.name); // it has come with this file already
    const bool isCounted = before && !before->IsAsBefore();
    next = CopyObjectParts(run_.database, std::move(next), stored, ObjectPart::AllRelations);
    next.flags = stored.flags;
    if (run_.IsOfOthers()) // these tell what the centre has sent to this job
        for (const std::string_view field : {SystemField::Counter, SystemField::VersionNumber})
            static_cast<void>(SetAttrValue(run_.database, next, field, stored.ValueOf(field)));
    if (next.Kind() != stored.Kind())
        return ReplaceOtherKind(stored, imported, arrival);

    const OBJHANDLE handle = next.handle = stored.handle;
    if (next.position != stored.position)
        run_.movedPoints.try_emplace(handle, stored.position);
    if (CQvError error = CommitWithDrawing(run_.database, std::move(next)); error.IsError())
        return error.SetErrFileAndLine();
    run_.report.loaded += !isCounted;
    if (handle.Kind() == ObjectKind::Point)
        twins_.Note(*run_.database.GetObjectByHandle(handle));
    run_.touched.push_back(handle);
    arrival.taken = Taken::Theirs;
    arrival.isReplaced = true;
    if (run_.policy.format.hasRelations) {
        arrival.tiedBy = run_.policy.road == ImportRoad::NewJob ? TiedBy::File : TiedBy::Colleague;
        arrival.ties = std::move(imported.relations);
    }
    return {};
}

CQvError qv::ImportSession::ReplaceOtherKind(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    if (CQvError refused = run_.database.CheckEraseObject(stored, false); refused.IsError())
        return refused.SetErrFileAndLine();
    if (CQvError refused = run_.CheckRight(imported.object, CodeRight::Insert); refused.IsError())
        return refused.SetErrFileAndLine();
    const std::vector<OBJHANDLE> points = vertices_.newPoints;
    arrival.isReplaced = true;
    CQvError error;
    {
        // The stored object goes only when the new one is taken.
        CGDatabase::Transaction replacement(run_.database);
        error = run_.database.EraseObject(stored.handle);
        if (!error.IsError())
            error = StoreNew(imported, arrival);
        if (!error.IsError() && arrival.taken == Taken::New) {
            replacement.Commit();
            return {};
        }
    }
    // The points of the refused object came back with the stored one.
    vertices_.newPoints = points;
    if (error.IsError())
        LeaveOut(error.GetMessage());
    return error;
}
