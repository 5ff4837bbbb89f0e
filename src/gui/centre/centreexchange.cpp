#include "gui/centre/centreexchange.h"

#include "core/database/jobbinding.h"
#include "core/register/offices.h"
#include "gui/centre/centreclient.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/shell/checkvalidityofdatadlg.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/busy.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

constexpr std::chrono::milliseconds betweenLooks(100);
constexpr std::string_view openCentres = "OpenCentres";

// Without encryption anybody on the way can read and change what is sent, so the user decides once for each host.
bool MayUseOpenWay(const QString& host)
{
    qv::Settings settings;
    const std::string name = host.toStdString();
    if (const auto known = settings.GetNumber(openCentres, name))
        return *known != 0;
    const bool agreed = QvAskYesNo(
        u"Ośrodek %1 jest dostępny tylko przez połączenie bez szyfrowania.\n"
        "Przesyłane dane może odczytać lub zmienić ktoś inny. Czy mimo to łączyć się z tym ośrodkiem?"_s.arg(host),
        QvButton::No);
    if (agreed)
        settings.SetNumber(openCentres, name, 1);
    return agreed;
}

} // namespace

qv::CentreExchange::CentreExchange(Workplace& place, std::unique_ptr<CentreService> service, MapUpdatePace pace)
    : QObject(&place), place_(place), service_(std::move(service)), pace_(pace)
{
    free_.setInterval(betweenLooks);
    free_.callOnTimeout(this, &CentreExchange::TryPostponed);
    const auto isBound = [this] { return IsBoundToJob(Job()) && !update_; };
    place.Commands().SetHandler(Command::UpdateMap, {[this] { BeginUpdate(); }, isBound});
    place.Commands().SetHandler(Command::ExportForCentre,
                                {.run = [this](RunningToken running) { Export(std::move(running)); },
                                 .isEnabled = [this] { return !update_ && !question_; },
                                 .needs = CommandNeed::CoordinateSystem});
    CTesseraDoc& document = place.Document();
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, [this] {
        update_.reset();
        question_.reset();
        postponed_.clear();
        asked_.clear();
        delete waiting_;
        place_.Frame().SetActivity({});
    });
    connect(&document, &CTesseraDoc::jobFileUsed, this, &CentreExchange::JobOpened, Qt::QueuedConnection);
    connect(&document, &CTesseraDoc::fileRead, this, &CentreExchange::OfferChangedObjects, Qt::QueuedConnection);
}

qv::CentreExchange::~CentreExchange()
{
    isEnding_ = true;
    question_.reset();
    update_.reset(); // speaks with the service
}

const JobData& qv::CentreExchange::Job() const
{
    return place_.Database().GetJob();
}

int qv::CentreExchange::Office() const
{
    return place_.Document().Register().GetOffice();
}

QString qv::CentreExchange::CentreName() const
{
    return Office() == PortalOffice ? u"PRX"_s : u"ODGiK"_s;
}

QString qv::CentreExchange::Activity() const
{
    return u"Sprawdzanie aktualności mapy danymi z %1..."_s.arg(CentreName());
}

// --- In the background

// Saving uses the file, too: an update that runs or has run goes on as it was.
void qv::CentreExchange::JobOpened()
{
    const std::filesystem::path& path = place_.Document().GetPath();
    if (std::exchange(asked_, path) == path || update_ || question_ || !IsBoundToJob(Job()) ||
        CanAutoUpdate(Job()).IsError())
        return;
    if (HasPendingRequest(path))
        RunInBackground(MapUpdate::Way::Whole, Reason::JobOpened);
    else if (!Job().lastSubmission.IsNull())
        RunInBackground(MapUpdate::Way::StateOnly, Reason::JobOpened);
}

// An update changes the objects that running commands work on; the one that asks is counted itself.
bool qv::CentreExchange::IsMapAtRest()
{
    if (place_.Running().Running() <= 1)
        return true;
    QvMessageBox(u"Przed rozpoczęciem aktualizacji zakończ wszystkie uruchomione polecenia."_s);
    return false;
}

void qv::CentreExchange::BeginUpdate()
{
    if (!IsMapAtRest())
        return;
    if (const CQvError refusal = CanAutoUpdate(Job()); refusal.IsError()) {
        QvMessageBox(refusal.GetMessage());
        return;
    }
    if (place_.Document().GetPath().empty()) {
        QvMessageBox(u"Przed aktualizacją zapisz robotę: plik z ośrodka powstaje obok niej."_s);
        return;
    }
    RunInBackground(MapUpdate::Way::Whole, Reason::Asked);
}

void qv::CentreExchange::RunInBackground(MapUpdate::Way way, Reason reason)
{
    place_.Frame().SetActivity(Activity());
    MapUpdate::Listener listener;
    listener.stateKnown = [this](const CentreState& state) { WhenFree([=, this] { TakeState(state, true); }); };
    listener.ended = [this, reason](const MapUpdateOutcome& outcome) {
        const MapUpdateOutcome kept = outcome;
        update_.reset();
        place_.Frame().SetActivity({});
        place_.Commands().StatesMayHaveChanged();
        // Who works in the field without a network need not hear of it each time.
        if (kept.kind == MapUpdateOutcome::Kind::Offline && reason == Reason::JobOpened)
            return;
        // Running commands stand on the map as it is.
        if (kept.kind == MapUpdateOutcome::Kind::Delivered && place_.Running().Running() > 0) {
            waiting_ = new CCheckValidityOfDataDlg(&place_.Frame());
            waiting_->setAttribute(Qt::WA_DeleteOnClose);
            waiting_->show();
        }
        WhenFree([=, this] { ShowOutcome(kept); });
    };
    update_ = std::make_unique<MapUpdate>(*service_, PrepareMapUpdate(place_.Database(), place_.Document().GetPath()),
                                          way, std::move(listener), pace_);
    place_.Commands().StatesMayHaveChanged();
    update_->Start();
}

void qv::CentreExchange::WhenFree(std::function<void()> then)
{
    postponed_.push_back(std::move(then));
    free_.start();
}

void qv::CentreExchange::TryPostponed()
{
    if (Busy::Active() || QApplication::activeModalWidget() || place_.Running().Running() > 0)
        return;
    free_.stop();
    while (!postponed_.empty()) {
        const auto next = std::move(postponed_.front());
        postponed_.erase(postponed_.begin());
        next();
    }
}

void qv::CentreExchange::ShowOutcome(const MapUpdateOutcome& outcome)
{
    delete waiting_;
    switch (outcome.kind) {
    case MapUpdateOutcome::Kind::StateOnly:
        break;
    case MapUpdateOutcome::Kind::Current:
        TakeDate(outcome.date);
        QvMessageBox(u"W bazie danych %1 nie znaleziono żadnych zmian. Mapa aktualna."_s.arg(CentreName()),
                     {.icon = QvIcon::Information});
        break;
    case MapUpdateOutcome::Kind::Delivered:
        TakeChanges(outcome, false);
        break;
    case MapUpdateOutcome::Kind::Offline:
        QvMessageBox(outcome.error.GetMessage());
        break;
    case MapUpdateOutcome::Kind::Failed:
        DisplayError(CQvError(
            FromQt(u"Błąd aktualizacji mapy danymi z %1.\n%2"_s.arg(CentreName(), ToQt(outcome.error.GetMessage()))),
            outcome.error.GetExplanation()));
        break;
    }
}

// --- What both ways do to the job

void qv::CentreExchange::TakeState(const CentreState& state, bool tellsLateDelivery)
{
    if (Job().state == JobState::Closed)
        return;
    const StateReaction reaction =
        ReactToState({Job().stage, Job().state}, state, Job().lastSubmission, CQvDateTime().SetCurrentDateTime());
    const bool corrects = reaction.asksForCorrection && QvAskYesNo(CorrectionQuestion(state.state), QvButton::Yes);
    ApplyState(place_.Database(), state, reaction, corrects);
    place_.Commands().StatesMayHaveChanged();
    if (reaction.returnsExported && tellsLateDelivery)
        QvMessageBox(LateDeliveryMessage(Office()), {.icon = QvIcon::Information});
}

void qv::CentreExchange::TakeDate(const std::string& date)
{
    if (const CQvDateTime time(date); !time.IsNull()) {
        JobData job = Job();
        job.lastUpdate = time;
        place_.Database().SetJob(std::move(job));
    }
}

void qv::CentreExchange::TakeChanges(const MapUpdateOutcome& outcome, bool isForExport)
{
    QString question = u"Dane nieaktualne. Źródłowa baza danych zawiera nowe wersje obiektów.\n"_s;
    if (isForExport)
        question += u"Eksport danych do %1 wymaga aktualnych danych.\n"_s.arg(CentreName());
    question += u"Czy rozpocząć import różnicowy wg stanu na %1?"_s.arg(ToQt(outcome.date));
    if (!QvAskYesNo(question, QvButton::Yes))
        return;
    if (const CQvError error = place_.Document().Import(outcome.changes); error.GetCode() != 0)
        DisplayError(error);
}

void qv::CentreExchange::OfferChangedObjects(const ReadingReport& report)
{
    std::vector<OBJHANDLE> objects = report.changed;
    std::erase_if(objects, [this](OBJHANDLE object) { return !place_.Database().GetLiveObject(object); });
    if (!objects.empty() &&
        QvAskYesNo(u"Czy wyświetlić listę nowych i automatycznie zmodyfikowanych obiektów? (%1)"_s.arg(objects.size()),
                   QvButton::Yes))
        OpenMultiEditObj(place_, objects, CGMultiEditObj::Mode::Edit, u"Obiekty zmodyfikowane automatycznie"_s);
}

void qv::RegisterCentreExchange(Workplace& place)
{
    new CentreExchange(place, std::make_unique<CentreClient>(MayUseOpenWay));
}
