// The last part of an import: all objects of the file are there, and what needs the others follows.
#include "core/database/decisions.h"
#include "core/editing/reconciliation.h"
#include "core/editing/removal.h"
#include "core/exchange/importoriginals.h"
#include "core/exchange/importsession.h"
#include "core/exchange/olderwork.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

qv::Result<qv::ImportOutcome> qv::ImportSession::Finish(std::size_t found)
{
    run_.host.BeginStep("Odtwarzanie powiązań obiektów..."_pl);
    // Only relations of new objects with each other can wait with them.
    if (run_.IsUpdate() || !areAllWaiting_)
        if (CQvError error = TakeWaiting(); error.IsError())
            return error;
    for (ImportedObject& imported : noLongerPoints_) {
        Arrival arrival{.name = imported.name};
        if (CQvError error = TakeNews(*FindStored(imported.object), imported, arrival); error.IsError())
            return error.SetErrFileAndLine();
        run_.Note(std::move(arrival));
    }
    if (CQvError error = TieRelations(); error.IsError())
        return error.SetErrFileAndLine();
    for (const OBJHANDLE point : RestoreNeededPoints(run_.database, run_.touched)) {
        run_.Tell("Przywrócono punkt usunięty w tej robocie, bo stoi na nim obiekt od innego wykonawcy"_pl,
                  *run_.database.GetLiveObject(point));
        run_.touched.push_back(point);
    }
    // What follows is no work of the surveyor's.
    const CGDatabase::Untracked untracked(run_.database);
    EraseUnneededPoints();
    TellOfOthersWork();
    if (CQvError error = StoreOriginals(run_, vertices_, ties_); error.IsError())
        return error;
    // With the original versions there, the database works out which ties the centre told last.
    if (run_.policy.TakesAsItIs() && !run_.IsUpdate())
        run_.database.FindKnownRelations();
    for (const OBJHANDLE object : run_.touched)
        MarkWhatOthersChanged(run_.database, object);
    run_.database.LinkMovedVertices(run_.touched);
    run_.target.Commit();
    return SumUp(found);
}

CQvError qv::ImportSession::TieRelations()
{
    const Result<std::vector<OBJHANDLE>> partners = ties_.Tie();
    if (partners.IsError())
        return partners.error;
    run_.ForgetTies();
    if (CQvError error = TakeWaiting(); error.IsError() || !run_.policy.BringsChanges())
        return error;
    for (const OBJHANDLE partner : partners.value)
        run_.database.SetObjectFlags(partner, {}, ObjectFlag::RelationChanged);
    if (!partners.value.empty())
        run_.database.FindKnownRelations();
    return {};
}

void qv::ImportSession::EraseUnneededPoints()
{
    for (const OBJHANDLE point : run_.deletedPoints)
        if (const MapObject* there = run_.database.GetLiveObject(point);
            there && !run_.database.CheckEraseObject(*there, false).IsError() &&
            !run_.database.EraseObject(point).IsError()) {
            --run_.report.loaded;
            LeaveOutDeleted();
        }
}

static void TellOfOlderWork(qv::ImportRun& run, const qv::ImportedObject& older)
{
    const std::string_view identifier = older.object.ValueOf(SystemField::Identifier);
    const std::string missing =
        qv::DescribeMissingWork(run.database, older, run.former.Find(identifier), run.policy.format.hasRelations);
    if (missing.empty())
        return;
    const MapObject& stored = *run.database.FindByIdentifier(identifier);
    run.report.olderWork.push_back(
        qv::Format("%s %s: %s"_pl, stored.code->name, run.database.GetObjectName(stored), missing));
    run.log.Add(
        qv::Format("Pominięto zmiany starsze niż wersja obiektu w robocie: %s: %s."_pl, run.NameOf(stored), missing));
}

// A file with objects of this job lacks parts of what its objects have.
static bool LacksParts(const qv::ImportRun& run)
{
    return !run.policy.format.hasRelations && (run.report.alreadyThere > 0 || !run.touched.empty());
}

void qv::ImportSession::TellOfOthersWork()
{
    for (const Arrival& arrival : run_.arrivals)
        if (arrival.older)
            TellOfOlderWork(run_, *arrival.older);
    // Another surveyor had it from here. His own decision counts in his job, and this one's surveyor may want to follow
    // it.
    for (const OBJHANDLE object : FindWhatOthersGaveUp(run_.database, run_.policy.givenUpInSource))
        run_.Tell("Inny wykonawca wycofał lub odrzucił to, co ma ta robota, pozostawiono to"_pl,
                  *run_.database.GetLiveObject(object));
    if (LacksParts(run_))
        for (const OBJHANDLE object : withoutRelations_)
            if (const MapObject* there = run_.database.GetLiveObject(object); there && !there->IsVertexPoint())
                run_.Tell("Plik nie zawiera powiązań ani dalszych wartości obiektu od innego wykonawcy"_pl, *there);
}

qv::ImportOutcome qv::ImportSession::SumUp(std::size_t found)
{
    ReadingReport& report = run_.report;
    report.found = found;
    report.refusals = refusals_.List();
    for (const auto& [system, count] : droppedPositions_)
        report.leftOut.push_back(Format("Pominięto współrzędne pomocnicze (%i): ODGiK tej roboty nie używa układu „%s” "
                                        "albo leżą one poza nim."_pl,
                                        count, system));
    report.toCheck = run_.toCheck.size();
    ImportOutcome outcome{.isComplete = run_.isComplete};
    for (const Arrival& arrival : run_.arrivals) {
        if (!arrival.isOfCentre)
            continue;
        outcome.received.push_back(arrival.object);
        if (arrival.taken == Taken::New || arrival.taken == Taken::Theirs)
            report.changed.push_back(arrival.object);
        else if (arrival.taken == Taken::ChosenAgain)
            outcome.chosenAgain.push_back(arrival.object);
    }
    outcome.report = std::move(report);
    return outcome;
}
