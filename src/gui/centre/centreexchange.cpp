/*
 * Three occasions start a question to the centre here: the user's command, a job file just used,
 * and a viewer that wants the state. They meet in RunInBackground, which keeps one MapUpdate in
 * update_ and puts what follows from its answers into postponed_. A timer runs these pieces once
 * the program is at rest, and there the job is changed through TakeState, TakeCurrent or
 * TakeChanges. The export uses the same fields and methods, with wait_ and question_ on top. When
 * the job is about to be replaced, all this is dropped, so an answer does not land in another job.
 */
#include "gui/centre/centreexchange.h"

#include "core/database/jobbinding.h"
#include "core/exchange/centreexport.h"
#include "core/register/offices.h"
#include "gui/centre/centreclient.h"
#include "gui/centre/updatequestion.h"
#include "gui/centre/waitforcentre.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/shell/checkvalidityofdatadlg.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/kit/busy.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

// The interval of free_, so postponed work runs at the earliest this long after it was put off.
constexpr std::chrono::milliseconds betweenLooks(100);
// Hosts that the user has agreed to; without encryption anybody on the way can read and change what is sent.
constexpr std::string_view openCentres = "OpenCentres";
// An entry here covers https alone, whereas one under OpenCentres covers both ways.
constexpr std::string_view knownCentres = "KnownCentres";

// The address stands in the job, and a job can come from anybody: the user decides once for each host.
bool MayContact(const QUrl& address)
{
    qv::Settings settings;
    const std::string host = address.host().toStdString();
    // Whatever is not https counts as open. A host agreed to over http later passes over https
    // unasked; one agreed to over https is asked about again when a job names it with http.
    const bool isOpen = address.scheme() != "https"_L1;
    if (settings.GetNumber(openCentres, host) || (!isOpen && settings.GetNumber(knownCentres, host)))
        return true;
    QString question = u"Ta robota podaje adres ośrodka, z którym program jeszcze się nie łączył:\n%1\n\n"
                       "Program wyśle tam numer pracy geodezyjnej i listę jej obiektów."_s.arg(address.host());
    if (isOpen)
        question += u"\nPołączenie nie jest szyfrowane: dane może odczytać lub zmienić ktoś inny."_s;
    // No is the default, so a key pressed unread gives no consent. A refusal is not stored: the
    // next contact asks again.
    const bool agreed = QvAskYesNo(question + u"\n\nCzy łączyć się z tym ośrodkiem?"_s, QvButton::No);
    if (agreed)
        settings.SetNumber(isOpen ? openCentres : knownCentres, host, 1);
    return agreed;
}

// Where the centre gives a reason, it stands between the news and the question.
std::string CorrectionQuestionWithReason(const qv::StateAnswer& answer)
{
    // The question must hold a line break, since the reason goes in before the first one. "A\nB"
    // with the reason "M" becomes "A\n\nM\n\nB".
    std::string question = qv::CorrectionQuestion(answer.state.state);
    if (!answer.message.empty())
        question.insert(question.find('\n'), "\n\n" + answer.message + "\n");
    return question;
}

} // namespace

qv::CentreExchange::CentreExchange(Workplace& place, std::unique_ptr<CentreService> service, MapUpdatePace pace)
    : QObject(&place), place_(place), service_(std::move(service)), pace_(pace)
{
    free_.setInterval(betweenLooks);
    free_.callOnTimeout(this, &CentreExchange::TryPostponed);
    // What the program asks by itself gives way.
    const auto isFree = [this] { return !wait_ && !question_ && !(update_ && reason_ == Reason::Asked); };
    // An update that the program began by itself does not disable the commands, since a newly
    // begun one takes its place in update_.
    place.Commands().SetHandler(Command::UpdateMap,
                                {[this] { BeginUpdate(); }, [=, this] { return IsBoundToJob(Job()) && isFree(); }});
    place.Commands().SetHandler(Command::ExportForCentre,
                                {.run = [this](RunningToken running) { Export(std::move(running)); },
                                 .isEnabled = isFree,
                                 .needs = CommandNeed::CoordinateSystem});
    // Later, since the window is just being made.
    connect(&place, &Workplace::centreStateWanted, this, [this](QObject* viewer) {
        // The viewer may be closed before the queued call comes; the QPointer is null then and
        // InformViewer returns at once.
        QMetaObject::invokeMethod(
            this, [this, viewer = QPointer(viewer)] { InformViewer(viewer); }, Qt::QueuedConnection);
    });
    CTesseraDoc& document = place.Document();
    // The postponed pieces were made for the old job and must not run on the next one. Clearing
    // asked_ lets the same file be asked about again when it is opened anew.
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, [this] {
        update_.reset();
        question_.reset();
        postponed_.clear();
        asked_.clear();
        if (commandsInTheWay_)
            commandsInTheWay_->reject();
        EndWait();
    });
    // Both are queued, so that questions and boxes come from the event loop and not from within
    // the document's own work.
    connect(&document, &CTesseraDoc::jobFileUsed, this, &CentreExchange::JobOpened, Qt::QueuedConnection);
    connect(&document, &CTesseraDoc::fileRead, this, &CentreExchange::OfferChangedObjects, Qt::QueuedConnection);
}

qv::CentreExchange::~CentreExchange()
{
    // Set first, because dropping question_ may end the export's steps, and ExportEnded must then
    // leave the frame alone.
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

// Callers compare this with different limits: a command that asks counts itself and allows 1,
// postponed work allows 0. With two running, one of them the viewer, the result is 1. Once the
// viewer is destroyed, viewer_ is null and nothing is subtracted.
int qv::CentreExchange::OtherCommands() const
{
    return place_.Running().Running() - (viewer_ ? 1 : 0);
}

// --- While an export waits

void qv::CentreExchange::BeginWait()
{
    // A background update gives way to the export; its listener could otherwise bring up questions
    // in the middle of it.
    update_.reset();
    place_.Frame().SetActivity(Activity());
    wait_ = OpenModeless<WaitForCentre>(nullptr, Activity(), &place_.Frame());
    // Runs when the user gives up. The callbacks of the export's questions hold question_ weakly,
    // so it is let go before the service is told to cancel.
    connect(wait_, &QDialog::rejected, this, [this] {
        question_.reset();
        update_.reset();
        service_->Cancel();
        EndWait();
    });
}

// May be called with no window open; it then just clears the activity and refreshes the commands.
void qv::CentreExchange::EndWait()
{
    place_.Frame().SetActivity({});
    // wait_ is emptied before the window closes, so a nested call finds nothing left to close. The
    // disconnecting must come before reject(), or closing after an ordinary answer would run the
    // handler for giving up and cancel the service.
    if (const QPointer window = std::exchange(wait_, nullptr)) {
        window->disconnect(this);
        window->reject();
    }
    place_.Commands().StatesMayHaveChanged();
}

// --- In the background

// Saving uses the file, too: an update that runs or has run goes on as it was.
void qv::CentreExchange::JobOpened()
{
    const std::filesystem::path& path = place_.Document().GetPath();
    // The path is noted even when a later condition turns the call away. Saving under the same
    // path thus does nothing more, while saving under a new one counts as an opening.
    if (std::exchange(asked_, path) == path || update_ || question_ || !IsBoundToJob(Job()) ||
        CanAutoUpdate(Job()).IsError())
        return;
    // A request still pending is carried through whole, even if nothing was submitted. Without
    // one, the state is worth asking for only after a submission.
    const bool isPending = HasPendingRequest(path);
    if (!isPending && Job().lastSubmission.IsNull())
        return;
    const MapUpdate::Way way = isPending ? MapUpdate::Way::Whole : MapUpdate::Way::StateOnly;
    // Other windows may still tell of the opening.
    WhenFree([=, this] {
        if (!update_ && !question_)
            RunInBackground(way, Reason::JobOpened);
    });
}

// An update changes the objects that running commands work on; the one that asks is counted itself.
bool qv::CentreExchange::IsMapAtRest()
{
    if (OtherCommands() <= 1)
        return true;
    QvMessageBox(u"Przed rozpoczęciem aktualizacji zakończ wszystkie uruchomione polecenia."_s);
    return false;
}

// The conditions are checked before the centre is contacted, and each refusal tells its own
// reason.
void qv::CentreExchange::BeginUpdate()
{
    if (!IsMapAtRest())
        return;
    if (place_.Document().GetPath().empty()) {
        QvMessageBox(u"Przed aktualizacją zapisz robotę: plik z ośrodka powstaje obok niej."_s);
        return;
    }
    if (const CQvError elsewhere = CheckSystemOfCentre(Job()); elsewhere.IsError()) {
        QvMessageBox(elsewhere.GetMessage(), {.icon = QvIcon::Information});
        return;
    }
    RunInBackground(MapUpdate::Way::Whole, Reason::Asked);
}

void qv::CentreExchange::InformViewer(QObject* viewer)
{
    if (!viewer || update_ || question_ || !IsBoundToJob(Job()))
        return; // what is being asked already reaches the viewer, too
    // Set before the asking starts, for OtherCommands leaves this window out of its count;
    // otherwise the open viewer would hold back its own answer.
    viewer_ = viewer;
    // The viewer has a text to show at once; ShowRemark later sends the one that replaces it.
    emit place_.centreAnswered(Activity());
    RunInBackground(MapUpdate::Way::StateOnly, Reason::Viewed);
}

void qv::CentreExchange::RunInBackground(MapUpdate::Way way, Reason reason)
{
    // The commands' isFree reads this together with update_, so it must belong to the update that
    // is about to start.
    reason_ = reason;
    place_.Frame().SetActivity(Activity());
    MapUpdate::Listener listener;
    // The answer is copied into the postponed piece, which runs after this call has returned.
    listener.stateKnown = [this](const StateAnswer& answer) { WhenFree([=, this] { TakeState(answer, true); }); };
    listener.ended = [=, this](const MapUpdateOutcome& outcome) {
        // Copied, since the reference may lead into the update that is dropped next.
        const MapUpdateOutcome kept = outcome;
        // Dropped before EndWait, which has the command states worked out again: with update_
        // still set, a user's own update would leave both commands disabled.
        update_.reset();
        EndWait();
        // Who works in the field without a network need not hear of it each time.
        if (kept.kind == MapUpdateOutcome::Kind::Offline && reason == Reason::JobOpened)
            return;
        // A viewer gets a remark in its window instead of a box. Delivered changes go to
        // OfferChanges directly, because it tells of commands in the way at once and postpones the
        // import itself.
        if (reason == Reason::Viewed)
            WhenFree([=, this] { ShowRemark(kept); });
        else if (kept.kind == MapUpdateOutcome::Kind::Delivered)
            OfferChanges(kept, false);
        else
            WhenFree([=, this] { ShowOutcome(kept); });
    };
    // Stored before Start, so that an end reported at once finds update_ to reset.
    update_ = std::make_unique<MapUpdate>(*service_, PrepareMapUpdate(place_.Database(), place_.Document().GetPath()),
                                          way, std::move(listener), pace_);
    update_->Start();
    place_.Commands().StatesMayHaveChanged();
}

// Even when nothing is in the way, the piece waits for the timer. Pieces run in the order they
// came, so a state put off before the outcome is also taken before it.
void qv::CentreExchange::WhenFree(std::function<void()> then)
{
    postponed_.push_back(std::move(then));
    free_.start();
}

void qv::CentreExchange::TryPostponed()
{
    // Some desktops give the keyboard to each new window: whoever types in another program would answer unread.
    const bool isElsewhere = place_.Frame().isVisible() && !QApplication::activeWindow();
    // A hidden main window does not count as being elsewhere, or the pieces would wait for an
    // activation that may not come.
    if (!IsAtRest() || OtherCommands() > 0 || isElsewhere)
        return;
    // Stopped before the loop, since a piece may open a box whose own event loop would let the
    // timer call this method again.
    free_.stop();
    while (!postponed_.empty()) {
        // Taken out of the list before it runs, because the piece may add others or have the list
        // cleared. One added meanwhile is still picked up by this loop.
        const auto next = std::move(postponed_.front());
        postponed_.erase(postponed_.begin());
        next();
    }
}

void qv::CentreExchange::ShowOutcome(const MapUpdateOutcome& outcome)
{
    switch (outcome.kind) {
    // Nothing to tell: the state came through stateKnown, and delivered changes go to
    // OfferChanges.
    case MapUpdateOutcome::Kind::StateOnly:
    case MapUpdateOutcome::Kind::Delivered:
        break;
    case MapUpdateOutcome::Kind::Current:
        TakeCurrent(outcome.date);
        QvMessageBox(u"W bazie danych %1 nie znaleziono żadnych zmian. Mapa aktualna."_s.arg(CentreName()),
                     {.icon = QvIcon::Information});
        break;
    case MapUpdateOutcome::Kind::Offline:
        QvMessageBox(outcome.error.GetMessage());
        break;
    case MapUpdateOutcome::Kind::Failed:
        // What was cancelled ends in silence.
        if (!outcome.error.IsCancelled())
            DisplayError(CQvError(FromQt(u"Błąd aktualizacji mapy danymi z %1.\n%2"_s.arg(
                                      CentreName(), ToQt(outcome.error.GetMessage()))),
                                  outcome.error.GetExplanation()));
        break;
    }
}

void qv::CentreExchange::ShowRemark(const MapUpdateOutcome& outcome)
{
    // Sent even with nothing to remark, so the viewer hears that the asking is over. Job() already
    // holds the new state if TakeState was postponed before this.
    const bool isKnown = outcome.kind == MapUpdateOutcome::Kind::StateOnly;
    emit place_.centreAnswered(ToQt(!isKnown ? outcome.error.GetMessage()
                                    : Job().state == JobState::Unknown
                                        ? UnknownJobMessage(Job().jobIdentifier, Office())
                                        : std::string()));
}

// Running commands stand on the map as it is.
void qv::CentreExchange::OfferChanges(const MapUpdateOutcome& outcome, bool isForExport)
{
    // The export counts as one running command itself. The window opened here is closed by the
    // postponed piece, when the commands have ended.
    if (OtherCommands() > (isForExport ? 1 : 0))
        commandsInTheWay_ = OpenModeless<CCheckValidityOfDataDlg>(nullptr, &place_.Frame());
    WhenFree([=, this] {
        if (commandsInTheWay_)
            commandsInTheWay_->reject();
        TakeChanges(outcome, isForExport);
    });
}

// --- What both ways do to the job

void qv::CentreExchange::TakeState(const StateAnswer& answer, bool tellsLateDelivery)
{
    // Worked out before the question and before ApplyState, because it compares the answer with
    // the state the job still holds.
    const StateReaction reaction =
        ReactToState(LastState(Job()), answer.state, Job().lastSubmission, CQvDateTime().SetCurrentDateTime());
    const bool corrects = reaction.asksForCorrection && QvAskYesNo(CorrectionQuestionWithReason(answer), QvButton::Yes);
    ApplyState(place_.Database(), answer.state, reaction, corrects);
    place_.Commands().StatesMayHaveChanged();
    // The export passes false, since its own checks of state and time follow.
    if (reaction.isUndelivered && tellsLateDelivery)
        QvMessageBox(LateDeliveryMessage(Office()), {.icon = QvIcon::Information});
}

void qv::CentreExchange::TakeCurrent(const std::string& date)
{
    // A date that cannot be read leaves the last update as it was.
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
    // The text goes along as the occasion and stands above the numbers in the question whether to
    // import.
    if (const CQvError error = ImportChanges(place_, outcome.changes, question); error.GetCode() != 0)
        DisplayError(error);
}

void qv::CentreExchange::OfferChangedObjects(const ReadingReport& report)
{
    std::vector<OBJHANDLE> objects = report.changed;
    // The report was made while reading and this call is queued, so objects may be gone by now. Of
    // five reported with two gone, the question names three; with none left it is not asked.
    std::erase_if(objects, [this](OBJHANDLE object) { return !place_.Database().GetLiveObject(object); });
    if (!objects.empty() &&
        QvAskYesNo(u"Czy wyświetlić listę nowych i automatycznie zmodyfikowanych obiektów? (%1)"_s.arg(objects.size()),
                   QvButton::Yes))
        OpenMultiEditObj(place_, objects, CGMultiEditObj::Mode::Edit, u"Obiekty zmodyfikowane automatycznie"_s);
}

void qv::RegisterCentreExchange(Workplace& place)
{
    // The workplace is the QObject parent and deletes it, so no one keeps the pointer.
    new CentreExchange(place, std::make_unique<CentreClient>(MayContact));
}
