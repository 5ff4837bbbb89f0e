// The road of an export: state of the job, current map, choice of objects, package.
#include "core/exchange/centreexport.h"

#include "core/database/jobbinding.h"
#include "core/register/offices.h"
#include "gui/centre/centreexchange.h"
#include "gui/centre/export2modgikdlg.h"
#include "gui/centre/waitforcentre.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"

using namespace Qt::StringLiterals;

namespace {

// A refusal is no fault: nothing is to be reported or explained.
bool Tell(const CQvError& refusal)
{
    // True means refused, so callers can write the check and the end of their steps as one
    // condition.
    if (refusal.IsError())
        QvMessageBox(refusal.GetMessage(), {.icon = QvIcon::Information});
    return refusal.IsError();
}

} // namespace

qv::MapQuestion<qv::StateAnswer> qv::CentreExchange::AskState()
{
    return MapQuestion<StateAnswer>([this](const MapQuestion<StateAnswer>::Wait& wait) {
        // Keeping the wait here lets the replaced job, the closed wait window or the destructor
        // drop the question.
        question_ = wait;
        const JobAtCentre job{Job().serviceAddress, Job().jobIdentifier, Job().materialCode};
        // The service may answer after the question was dropped; the weak pointer then gives
        // nothing and the answer is passed over. The answer is written before End, as the waiting
        // steps read it when they go on.
        service_->AskState(job, [wait = std::weak_ptr(wait)](const StateAnswer& answer) {
            if (const auto asked = wait.lock(); asked && asked->Given()) {
                *asked->Given() = answer;
                asked->End();
            }
        });
    });
}

qv::MapQuestion<qv::MapUpdateOutcome> qv::CentreExchange::LookForChanges()
{
    return MapQuestion<MapUpdateOutcome>([this](const MapQuestion<MapUpdateOutcome>::Wait& wait) {
        question_ = wait;
        MapUpdate::Listener listener;
        // Export has asked for the state and applied it before this, hence the empty listener and
        // the way without state.
        listener.stateKnown = [](const StateAnswer&) {};
        listener.stepBegun = [this](const std::string& step) {
            if (wait_)
                wait_->ShowStep(step);
        };
        // The outcome is copied out before the update is dropped, since it may belong to it. End
        // comes last, so that the steps go on with update_ already empty.
        listener.ended = [this, asked = std::weak_ptr(wait)](const MapUpdateOutcome& outcome) {
            const auto wait = asked.lock();
            if (!wait || !wait->Given())
                return;
            *wait->Given() = outcome;
            update_.reset();
            wait->End();
        };
        update_ =
            std::make_unique<MapUpdate>(*service_, PrepareMapUpdate(place_.Database(), place_.Document().GetPath()),
                                        MapUpdate::Way::WithoutState, std::move(listener), pace_);
        update_->Start();
    });
}

qv::MapQuestion<bool> qv::CentreExchange::LetExplore(std::vector<OBJHANDLE> objects)
{
    // The objects move into the closure, for they must last until the question is really asked.
    return MapQuestion<bool>([this, objects = std::move(objects)](const MapQuestion<bool>::Wait& wait) {
        question_ = wait;
        const auto* list = OpenMultiEditObj(place_, objects, CGMultiEditObj::Mode::Edit,
                                            u"Obiekty eksportowane do %1"_s.arg(CentreName()));
        // Later, since the main window may be going, too.
        const auto end = [asked = std::weak_ptr(wait)] {
            if (const auto wait = asked.lock())
                wait->End();
        };
        // The wait ends when the list is destroyed, not when it is merely hidden. With this object
        // as the context, the call is dropped if the exchange itself is gone.
        connect(list, &QObject::destroyed, this, end, Qt::QueuedConnection);
    });
}

qv::Result<qv::ChangesForCentre> qv::CentreExchange::CollectChanges()
{
    const auto host = place_.MakeHost(u"Analiza obiektów"_s);
    host->BeginStep("Analiza obiektów"_pl);
    // What the host answers to the progress goes back to the collecting; Export takes a cancelled
    // result as a quiet end.
    return CollectChangesForCentre(place_.Database(), [&host](double percent) { return host->Progress(percent); });
}

void qv::CentreExchange::ExportEnded()
{
    // Called by the deleter of `end` in Export, so it runs after each co_return and also when the
    // steps are dropped while they wait. Clearing question_ and the wait is what enables the
    // commands again.
    question_.reset();
    if (!isEnding_) // the main window may be gone by then
        EndWait();
}

void qv::CentreExchange::TellFailure(const CentreAnswer& answer) const
{
    // Being offline is told plainly, an unwanted contact not at all, and the rest is displayed as
    // an error with the centre's reason.
    if (answer.code == CentreCode::Offline)
        QvMessageBox(answer.message);
    else if (answer.code != CentreCode::Unwanted)
        DisplayError(CQvError(WithReason(
            FromQt(u"Błąd pobierania stanu i etapu KERGu z %1 (%2)."_s.arg(CentreName()).arg(answer.code)), answer)));
}

qv::MapSteps qv::CentreExchange::Export([[maybe_unused]] RunningToken running)
{
    // However the steps end, the next export may begin.
    const std::shared_ptr<void> end(nullptr, [this](void*) { ExportEnded(); });
    // The token is not read, but it lives as long as the steps do and keeps the export among the
    // running commands. That is why the checks here allow one.
    CTesseraDoc& document = place_.Document();
    // The path gives the package its name and its first folder. Saving can end without an error
    // and still without a path, so both are checked.
    if (document.GetPath().empty())
        if (const CQvError error = document.SaveJob(); error.GetCode() != 0 || document.GetPath().empty()) {
            DisplayError(error);
            co_return;
        }
    if (Tell(CheckSystemOfCentre(Job())))
        co_return;
    // A job not bound to the centre skips the state and the changes; just the time of the export
    // is checked for it.
    if (IsBoundToJob(Job())) {
        BeginWait();
        const StateAnswer answer = co_await AskState();
        // The wait window closes before anything is told, so that boxes do not compete with it.
        EndWait();
        if (answer.code != CentreCode::Done) {
            TellFailure(answer);
            co_return;
        }
        // Must come before the checks, which read the state from the job and not from the answer.
        TakeState(answer, false);
        // The first refusal is told and ends the steps; the later checks are then not made.
        if (Tell(CheckStateForExport(Job(), Office())) ||
            Tell(CheckTimeOfExport(Job(), Office(), CQvDateTime().SetCurrentDateTime())) || !IsMapAtRest())
            co_return;
        BeginWait();
        const MapUpdateOutcome outcome = co_await LookForChanges();
        EndWait();
        // The import is put off until no command runs, this export included, so the steps must end
        // here. The user starts the export again on the updated map.
        if (outcome.kind == MapUpdateOutcome::Kind::Delivered)
            OfferChanges(outcome, true);
        else if (outcome.kind == MapUpdateOutcome::Kind::Offline)
            QvMessageBox(outcome.error.GetMessage());
        else if (outcome.kind == MapUpdateOutcome::Kind::Failed)
            DisplayError(outcome.error);
        // Only a map found current goes on to the choice of objects; whatever else came has been
        // told above or is being offered.
        if (outcome.kind != MapUpdateOutcome::Kind::Current)
            co_return;
        TakeCurrent(outcome.date);
    } else if (Tell(CheckTimeOfExport(Job(), Office(), CQvDateTime().SetCurrentDateTime()))) {
        co_return;
    }

    // Kept outside the loop, so the folder and the check box survive each reopening of the dialog.
    CentreExportChoice choice{document.GetPath().parent_path()};
    std::vector<OBJHANDLE> objects;
    for (bool isTold = false;; isTold = true) {
        const Result<ChangesForCentre> changes = CollectChanges(); // again after each look at the list
        if (changes.IsError()) {
            // The user's own cancelling needs no message.
            if (!changes.error.IsCancelled())
                Tell(changes.error);
            co_return;
        }
        // What is left out is told in the first round alone, not after each look at the list.
        if (!isTold && !changes.value.leftOut.empty())
            QvMessageBox(changes.value.leftOut);
        // Gone before the list opens: the steps may end there together with the main window.
        const int result = CExport2MODGiKDlg(changes.value, choice, Office() == PortalOffice, &place_.Frame()).exec();
        if (result == QDialog::Rejected)
            co_return;
        // The dialog writes the choice for OK and for the list alike, so the box can be read here
        // for both.
        objects = choice.skipsRedrawn ? changes.value.objects : changes.value.Joined();
        if (result == QDialog::Accepted)
            break;
        // The steps rest while the list is open. The user may edit objects there, so the next
        // round collects them anew.
        co_await LetExplore(objects);
    }
    WritePackage(objects, choice.folder);
}

void qv::CentreExchange::WritePackage(const std::vector<OBJHANDLE>& objects, const std::filesystem::path& folder)
{
    const CQvDateTime time = CQvDateTime().SetCurrentDateTime();
    CTesseraDoc& document = place_.Document();
    const auto host = place_.MakeHost(u"Eksport dla %1"_s.arg(CentreName()));
    const auto archive = WriteCentrePackage(place_.Database(), objects,
                                            {.folder = folder,
                                             .name = document.GetPath().stem(),
                                             .time = time,
                                             .fullPrecision = document.GetSettings().fullPrecisionInExports},
                                            *host);
    // Without a package the job is not saved either, since nothing was handed over.
    if (archive.IsError()) {
        DisplayError(archive.error);
        return;
    }
    // First the job, since whoever goes away from the message shall find there what was handed over. The export has
    // checked the objects.
    const CQvError saved = document.SaveJob(CTesseraDoc::Checks::No);
    const QString file = PathToQt(archive.value);
    QvMessageBox(Office() == PortalOffice ? u"Zakończono eksport do PRX.\nWynik znajduje się w pliku '%1'.\n"
                                            "Plik eksportu należy złożyć na Portalu w ciągu 12 godzin."_s.arg(file)
                                          : u"Zakończono eksport dla ODGiK.\nWynik znajduje się w pliku '%1'.\n"
                                            "Plik eksportu należy dostarczyć do ODGiK w ciągu 12 godzin."_s.arg(file),
                 {.icon = QvIcon::Information});
    // Told after the message, because the package exists even if saving the job failed.
    if (saved.GetCode() != 0)
        DisplayError(saved);
}
