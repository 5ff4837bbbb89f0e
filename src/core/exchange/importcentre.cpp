// Where an object of the centre meets the one that the job has, in an update or in a colleague's file that hands it on:
// the surveyor's work stays, everything else is as the centre says. See reconciliation.h.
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

// One side removed what the other one changed. That is not asked about, but his new objects may stand in its place.
void TellOfRemoval(qv::ImportRun& run, const MapObject& stored, const MapObject& received)
{
    const bool mayBeAccepted = stored.flags.HasAny(qv::AnyExportedChange | ObjectFlag::Accepted);
    if (stored.active != received.active && stored.flags.HasAny(AnyChange | qv::AnyExportedChange))
        run.log.Add(qv::Format(stored.active   ? "Ośrodek usunął obiekt zmieniony w tej robocie: %s."_pl
                               : mayBeAccepted ? "Ośrodek przyjął lub zmienił obiekt usunięty w tej robocie: %s."_pl
                                               : "Ośrodek zmienił obiekt usunięty w tej robocie: %s."_pl,
                               run.NameOf(stored)));
}

} // namespace

CQvError qv::ImportSession::MeetCentre(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    if (CQvError refused = run_.CheckRight(stored, imported.object.active ? CodeRight::Edit : CodeRight::Remove);
        refused.IsError())
        return refused.SetErrFileAndLine();
    const MapObject& beforeChanges = run_.BeforeChanges(stored);
    TakeReasons(run_.database, imported, beforeChanges);
    const bool isAsHandedIn = IsAsHandedIn(run_.database, stored, imported.object);
    TellOfRemoval(run_, stored, imported.object);
    meetings_.number += MayAskAboutUpdate(stored);
    const MapObject current = stored;
    ObjectTexts own, before;
    bool isAsked = false;
    const Result<OBJHANDLE> there =
        MergeObjectData(run_.database, stored.handle, std::move(imported.object), [&](VersionMerge& merge) {
            isAsked = true;
            own = DescribeParts(run_.database, stored);
            before = DescribeParts(run_.database, beforeChanges);
            merge.SetTurn(meetings_);
            return run_.host.ChooseVersions(merge);
        });
    if (there.IsError())
        return there.error;
    ++run_.report.loaded;
    arrival.object = there.value;
    arrival.isOfCentre = true;
    if (isAsked)
        arrival.taken = IsUnanswered(current.flags) ? Taken::ChosenAgain : Taken::Chosen;
    else
        arrival.taken = isAsHandedIn ? Taken::AsHandedIn : Taken::Theirs;
    arrival.tiedBy = TiedBy::Centre;
    arrival.ties = std::move(imported.relations);
    if (isAsked) {
        const MapObject& now = *run_.database.GetLiveObject(arrival.object);
        run_.database.EditJob([&, chosen = DescribeParts(run_.database, now)](JobData& job) {
            GiveUp(job, now.ValueOf(SystemField::Identifier), own, before, chosen);
        });
    }
    return {};
}
