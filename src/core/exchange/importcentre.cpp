// Where an object of the centre meets the one that the job has: the surveyor's work stays, everything else is as the
// centre says. See reconciliation.h.
#include "core/attributes/attributes.h"
#include "core/database/decisions.h"
#include "core/database/exportmarks.h"
#include "core/editing/objectparts.h"
#include "core/editing/reconciliation.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/importsession.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <functional>

namespace {

// Other objects have no part in the reasons for missing relations, so these come with the object's own data.
void TakeReasons(const CGDatabase& database, qv::ImportedObject& imported, const MapObject& known)
{
    for (const NILREASONSTC& entry : known.Parts().nilReasons)
        if (entry.relation && !qv::IsRelationReplacedOnUpdate(known.code->name, entry.relation->name))
            imported.object.EditParts().nilReasons.push_back(entry);
    for (const qv::ImportedRelation& missing : imported.relations)
        if (missing.IsReason() && qv::IsRelationReplacedOnUpdate(imported.object.code->name, missing.name))
            SetNilReason(database, imported.object, missing.name, missing.nilReason);
    std::erase_if(imported.relations, std::mem_fn(&qv::ImportedRelation::IsReason));
}

} // namespace

CQvError qv::ImportSession::MeetCentre(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    if (CQvError refused = run_.CheckRight(stored, imported.object.active ? CodeRight::Edit : CodeRight::Remove);
        refused.IsError())
        return refused.SetErrFileAndLine();
    const MapObject* original = run_.database.GetLiveObject(stored.original);
    const MapObject& known = original ? *original : stored;
    TakeReasons(run_.database, imported, known);
    // One side removed what the other one changed. That is not asked about, but his new objects may stand in its place.
    const bool mayBeAccepted = stored.flags.HasAny(AnyExportedChange | ObjectFlag::Accepted);
    const bool isUntaken = run_.database.IsUntaken(stored, imported.object),
               isAccepted = run_.database.IsAccepted(stored);
    if (!isUntaken && stored.active != imported.object.active && stored.flags.HasAny(AnyChange | AnyExportedChange))
        run_.log.Add(Format(stored.active   ? "Ośrodek usunął obiekt zmieniony w tej robocie: %s."_pl
                            : mayBeAccepted ? "Ośrodek przyjął lub zmienił obiekt usunięty w tej robocie: %s."_pl
                                            : "Ośrodek zmienił obiekt usunięty w tej robocie: %s."_pl,
                            run_.NameOf(stored)));
    const bool isUnanswered = IsUnanswered(stored.flags);
    const bool isNews = !IsAsHandedIn(run_.database, stored, imported.object);
    meetings_.number += HasOwnWork(stored);
    const MapObject handedIn = stored;
    ObjectTexts own, before;
    bool isAsked = false;
    const Result<OBJHANDLE> there =
        MergeObjectData(run_.database, stored.handle, std::move(imported.object), [&](VersionMerge& merge) {
            isAsked = true;
            own = DescribeParts(run_.database, stored);
            before = DescribeParts(run_.database, known);
            merge.SetTurn(meetings_);
            return run_.host.ChooseVersions(merge);
        });
    if (there.IsError())
        return there.error;
    ++run_.report.loaded;
    const MapObject& now = *run_.database.GetLiveObject(there.value);
    if (isAccepted)
        run_.accepted.insert(now.handle);
    // It numbers new ones itself.
    if (isAccepted && isNews && !isUntaken && !isAsked && !handedIn.flags.Has(ObjectFlag::Entered))
        run_.TellOfReplacedValues(handedIn, now);
    if (isAsked)
        run_.database.EditJob([&, chosen = DescribeParts(run_.database, now)](JobData& job) {
            GiveUp(job, now.ValueOf(SystemField::Identifier), own, before, chosen);
        });
    arrival.object = now.handle;
    arrival.isOfCentre = true;
    arrival.taken = isUntaken                 ? Taken::OursAgain
                    : isAsked && isUnanswered ? Taken::ChosenAgain
                    : isAsked                 ? Taken::Chosen
                    : isNews                  ? Taken::Theirs
                                              : Taken::AsHandedIn;
    arrival.tiedBy = TiedBy::Centre;
    arrival.ties = std::move(imported.relations);
    return {};
}
