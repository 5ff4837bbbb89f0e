// The road of an export: state of the job, current map, choice of objects, package.
#include "core/exchange/centreexport.h"

#include "core/database/jobbinding.h"
#include "core/register/offices.h"
#include "gui/centre/centreexchange.h"
#include "gui/centre/export2modgikdlg.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/progress/animation.h"

#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// A refusal is no fault: nothing is to be reported or explained.
bool Tell(const CQvError& refusal)
{
    if (refusal.IsError())
        QvMessageBox(refusal.GetMessage(), {.icon = QvIcon::Information});
    return refusal.IsError();
}

// Keeps the surveyor from the map while the centre is asked whether it is current.
class WaitForCentre : public CQvDialog
{
public:
    WaitForCentre(const QString& title, QWidget* parent) : CQvDialog("waitForCentre", title, parent)
    {
        qv::Form form(this);
        step_ = Make<QLabel>("step", u"Oczekiwanie na dane do aktualizacji mapy..."_s);
        motion_ = Make<qv::Animation>("motion");
        motion_->Play(qv::Motion::WaitForServer);
        form.Row(step_);
        form.Row(motion_);
        form.Buttons({MakeCancel()});
        setWindowModality(Qt::ApplicationModal);
        setAttribute(Qt::WA_DeleteOnClose);
    }
    void ShowStep(const std::string& step) { step_->setText(ToQt(step)); }

private:
    QLabel* step_;
    qv::Animation* motion_;
};

} // namespace

qv::MapQuestion<qv::StateAnswer> qv::CentreExchange::AskState()
{
    return MapQuestion<StateAnswer>([this](const MapQuestion<StateAnswer>::Wait& wait) {
        question_ = wait;
        const JobAtCentre job{Job().serviceAddress, Job().jobIdentifier, Job().materialCode};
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
        const QPointer window(new WaitForCentre(Activity(), &place_.Frame()));
        const auto end = [this, window, asked = std::weak_ptr(wait)](const MapUpdateOutcome& outcome) {
            const auto wait = asked.lock();
            if (!wait || !wait->Given())
                return;
            *wait->Given() = outcome;
            update_.reset();
            if (window) {
                window->disconnect(this);
                window->close();
            }
            wait->End();
        };
        connect(window, &QDialog::rejected, this, [end] { end({.error = CQvError::Cancelled()}); });
        MapUpdate::Listener listener;
        listener.stateKnown = [](const CentreState&) {};
        listener.stepBegun = [window](const std::string& step) {
            if (window)
                window->ShowStep(step);
        };
        listener.ended = end;
        update_ =
            std::make_unique<MapUpdate>(*service_, PrepareMapUpdate(place_.Database(), place_.Document().GetPath()),
                                        MapUpdate::Way::WithoutState, std::move(listener), pace_);
        window->show();
        update_->Start();
    });
}

qv::MapQuestion<bool> qv::CentreExchange::LetExplore(std::vector<OBJHANDLE> objects)
{
    return MapQuestion<bool>([this, objects = std::move(objects)](const MapQuestion<bool>::Wait& wait) {
        question_ = wait;
        const auto* list = OpenMultiEditObj(place_, objects, CGMultiEditObj::Mode::Edit,
                                            u"Obiekty eksportowane do %1"_s.arg(CentreName()));
        // Later, since the main window may be going, too.
        const auto end = [asked = std::weak_ptr(wait)] {
            if (const auto wait = asked.lock())
                wait->End();
        };
        connect(list, &QObject::destroyed, this, end, Qt::QueuedConnection);
    });
}

qv::Result<qv::ChangesForCentre> qv::CentreExchange::CollectChanges()
{
    const auto host = place_.MakeHost(u"Analiza obiektów"_s);
    host->BeginStep("Analiza obiektów"_pl);
    return CollectChangesForCentre(place_.Database(), [&host](double percent) { return host->Progress(percent); });
}

void qv::CentreExchange::ExportEnded()
{
    question_.reset();
    if (!isEnding_) // the commands may be gone by then
        place_.Commands().StatesMayHaveChanged();
}

qv::MapSteps qv::CentreExchange::Export([[maybe_unused]] RunningToken running)
{
    // However the steps end, the next export may begin.
    const std::shared_ptr<void> end(nullptr, [this](void*) { ExportEnded(); });
    const CQvDateTime time = CQvDateTime().SetCurrentDateTime();
    if (Tell(CheckTimeOfExport(Job(), Office(), time)))
        co_return;
    CTesseraDoc& document = place_.Document();
    if (document.GetPath().empty())
        if (const CQvError error = document.SaveJob(); error.GetCode() != 0 || document.GetPath().empty()) {
            DisplayError(error);
            co_return;
        }
    if (IsBoundToJob(Job())) {
        if (Job().state != JobState::Closed) {
            place_.Frame().SetActivity(Activity());
            const StateAnswer answer = co_await AskState();
            place_.Frame().SetActivity({});
            if (answer.code == CentreCode::Offline) {
                QvMessageBox(answer.message);
                co_return;
            }
            if (answer.code != CentreCode::Done) {
                DisplayError(CQvError(
                    FromQt(u"Błąd pobierania stanu i etapu KERGu z %1 (%2)."_s.arg(CentreName()).arg(answer.code)),
                    answer.message));
                co_return;
            }
            TakeState(answer.state, false);
        }
        if (Tell(CheckStateForExport(Job(), Office())) || !IsMapAtRest())
            co_return;
        const MapUpdateOutcome outcome = co_await LookForChanges();
        if (outcome.kind == MapUpdateOutcome::Kind::Delivered)
            TakeChanges(outcome, true);
        else if (outcome.kind == MapUpdateOutcome::Kind::Offline)
            QvMessageBox(outcome.error.GetMessage());
        else if (outcome.kind == MapUpdateOutcome::Kind::Failed)
            DisplayError(outcome.error);
        if (outcome.kind != MapUpdateOutcome::Kind::Current)
            co_return;
        TakeDate(outcome.date);
    }

    CentreExportChoice choice{document.GetPath().parent_path()};
    std::vector<OBJHANDLE> objects;
    for (;;) {
        const Result<ChangesForCentre> changes = CollectChanges(); // again after each look at the list
        if (changes.IsError()) {
            if (!changes.error.IsCancelled())
                Tell(changes.error);
            co_return;
        }
        // Gone before the list opens: the steps may end there together with the main window.
        const int result = CExport2MODGiKDlg(changes.value, choice, Office() == PortalOffice, &place_.Frame()).exec();
        if (result == QDialog::Rejected)
            co_return;
        objects = choice.skipsRedrawn ? changes.value.objects : changes.value.Joined();
        if (result == QDialog::Accepted)
            break;
        co_await LetExplore(objects);
    }
    WritePackage(objects, choice.folder, time);
}

void qv::CentreExchange::WritePackage(const std::vector<OBJHANDLE>& objects, const std::filesystem::path& folder,
                                      const CQvDateTime& time)
{
    CTesseraDoc& document = place_.Document();
    const auto host = place_.MakeHost(u"Eksport dla %1"_s.arg(CentreName()));
    const auto archive =
        WriteCentrePackage(place_.Database(), objects, {folder, document.GetPath().stem(), time}, *host);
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
    if (saved.GetCode() != 0)
        DisplayError(saved);
}
