/*
 * Holds the running program together: it registers the commands, connects the document with the
 * frame and its status bar, opens jobs and decides when the program may end. The constructor hands
 * the document its questions as callbacks and makes the connections; Start then shows the frame
 * and opens a job or offers work that was left unsaved. A new or another job has to pass MayClose
 * first, and OpenJob also looks for an automatic copy. When the desktop ends its session, the
 * answer of the user is kept in isEndAnswered_ and isEnding_, so that closing the window
 * afterwards need not ask again.
 */
#include "gui/program/tesseraapp.h"

#include "core/coretext.h"
#include "core/register/programtitle.h"
#include "gui/centre/updatequestion.h"
#include "gui/program/families.h"
#include "gui/shell/configuration.h"
#include "gui/shell/dialoghost.h"
#include "gui/shell/selectcodesetdlg.h"
#include "gui/shell/services/filetypes.h"
#include "gui/shell/splashscreen.h"
#include "gui/shell/termination.h"
#include "gui/shell/updatecheck.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/kit/open.h"
#include "qvcontrols/kit/program.h"

#include <QApplication>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLocale>
#include <QSessionManager>
#include <QStatusBar>

using namespace Qt::StringLiterals;

namespace {

// RecentJobFiles reads this section and RememberJob writes it, under the keys File1, File2 and so
// on.
constexpr std::string_view recentSection = "Recent File List";

std::filesystem::path AskSavePath(const std::filesystem::path& proposal)
{
    const auto answer = QvSaveFile(
        {.title = u"Zapisz robotę jako"_s, .types = qv::FileTypesFor(qv::FileUse::SaveJob), .proposed = proposal});
    // An empty path stands for a cancel.
    return answer ? answer->file : std::filesystem::path();
}

qv::Answer AskToSave(const std::string& jobName)
{
    const QvButton button =
        QvMessageBox(u"Zapisać zmiany w robocie %1?"_s.arg(ToQt(jobName)),
                     {.icon = QvIcon::Question,
                      .buttons = {{QvButton::Yes, u"&Zapisz"_s}, {QvButton::No, u"&Nie zapisuj"_s}, QvButton::Cancel},
                      .defaultButton = QvButton::Yes});
    // Whatever is neither Yes nor No counts as Cancel, so a closed box does not throw the changes
    // away.
    return button == QvButton::Yes ? qv::Answer::Yes : button == QvButton::No ? qv::Answer::No : qv::Answer::Cancel;
}

qv::Answer AskToReplaceChanged(const std::string& jobName)
{
    const QvButton button = QvMessageBox(
        u"Plik %1 zmienił się od czasu otwarcia: zapisał go inny program lub inna osoba.\n\n"
        "Zastąpienie pliku usunie tamte zmiany."_s.arg(ToQt(jobName)),
        {.icon = QvIcon::Warning,
         .buttons = {{QvButton::No, u"Zapisz pod &inną nazwą"_s}, {QvButton::Yes, u"&Zastąp plik"_s}, QvButton::Cancel},
         .defaultButton = QvButton::No});
    // No means here that the job is saved under another name, not that saving is given up. It is
    // the default, so Enter alone does not replace the work of somebody else.
    return button == QvButton::Yes ? qv::Answer::Yes : button == QvButton::No ? qv::Answer::No : qv::Answer::Cancel;
}

// Success needs no box, unless it has something to tell.
void ShowOutcome(const CQvError& outcome)
{
    if (outcome.GetCode() != 0 || !outcome.GetMessage().empty())
        DisplayError(outcome);
}

QString TimeText(std::int64_t milliseconds)
{
    // The language is Polish whatever the system uses, as in the texts around it; the time is
    // local.
    return QLocale(QLocale::Polish).toString(QDateTime::fromMSecsSinceEpoch(milliseconds), u"d MMMM yyyy, HH:mm"_s);
}

QString QuestionAbout(const qv::LeftCopy& copy)
{
    const std::filesystem::path& job = copy.origin.job;
    QString copyLine = u"Kopia automatyczna: "_s + TimeText(copy.origin.time);
    if (copy.IsOfSomebodyElse())
        copyLine += u", "_s + QString::fromStdString(copy.origin.maker);
    // Without a path the job was never saved, so there is no file whose time could be shown or
    // compared.
    if (job.empty())
        return u"Ostatnia nowa robota nie została zapisana.\n\n%1\n\nCzy otworzyć kopię?"_s.arg(copyLine);
    const QString name = qv::PathToQt(job.filename()), saved = TimeText(qv::StampOf(job).time);
    if (copy.IsJobNewer())
        return u"Praca z robotą %1 skończyła się bez zapisania, a plik roboty zapisano na nowo już po jej "
               "rozpoczęciu. Kopia nie ma tych późniejszych zmian.\n\n%2\nZapisana robota: %3\n\n"
               "Czy mimo to otworzyć kopię?"_s.arg(name, copyLine, saved);
    // The three values go in with one call, which replaces all marks in a single pass. With
    // chained calls a file name containing "%2" would be taken for a mark itself.
    return u"Ostatnia praca z robotą %1 nie została zapisana.\n\n%2\nZapisana robota: %3\n\n"
           "Czy otworzyć kopię?"_s.arg(name, copyLine, saved);
}

QStringList RecentJobFiles()
{
    const qv::Settings settings;
    QStringList paths;
    // The keys count from 1 up to and including RecentJobs. Missing or empty ones are passed over,
    // so File1 and File3 alone give a list of two.
    for (int i = 1; i <= RecentJobs; ++i)
        if (const auto path = settings.GetText(recentSection, qv::Format("File%i", i)); path && !path->empty())
            paths += QString::fromUtf8(path->data(), static_cast<qsizetype>(path->size()));
    return paths;
}

} // namespace

CTesseraApp::CTesseraApp()
    : Workplace({.savePath = AskSavePath,
                 .saveChanges = AskToSave,
                 .replaceChanged = AskToReplaceChanged,
                 .codeSet = CSelectCodeSetDlg::Ask}),
      direction_(*this), picks_(*this, direction_), labels_(*this, direction_)
{
    QvCtrl_SetMainAppData(ToQt(qv::ProgramName), &Frame());
    // Whoever supports the users of this installation; without an address errors cannot be reported.
    qv::Program().supportAddress =
        ToQt(qv::Settings(qv::SettingsScope::Machine).GetText("", "SupportAddress").value_or(""));
    qv::Program().reportLine = ToQt(qv::ProgramName) + u' ' + ToQt(qv::InstalledVersion.Text());
    RegisterFileCommands();
    qv::RegisterFamilies(*this);
    ConnectStatus();
    ConnectDocument();
    ConnectEnd();
    // The same condition guards NewJob and OpenJob: the job must not change under a command that
    // still works on it.
    connect(&Frame(), &CMainFrame::recentJobChosen, this, [this](const QString& path) {
        if (Running().RunningWithoutFiles() == 0)
            OpenJob(qv::PathFromQt(path));
    });
    // The interval, the recent jobs and the title are set once by hand, as the signals tell only
    // of later changes.
    Frame().SetAutoSaveInterval(Document().GetSettings().autoSaveMinutes);
    Frame().SetRecentJobs(RecentJobFiles());
    ShowTitle();
}

CTesseraApp::~CTesseraApp()
{
    // The view goes with the frame, and says so when half of this object is gone already.
    View().removeEventFilter(this);
}

void CTesseraApp::Start(const std::filesystem::path& jobFile)
{
    Frame().setWindowIcon(QIcon(u":/icons/program.svg"_s));
    Frame().show();
    qv::ShowSplashScreen(Frame());
    // A path from the command line may be relative to the current folder, so it is made absolute
    // before it is used. Without a file the empty path asks for a copy of a job that was never
    // saved; closing that question opens nothing.
    if (!jobFile.empty())
        OpenJob(qv::PathFromQt(QFileInfo(qv::PathToQt(jobFile)).absoluteFilePath()));
    else if (const auto copy = Document().FindLostWork({}); copy && WantsCopy(*copy).value_or(false))
        ShowOutcome(Document().RecoverJob({}, *copy));
}

// Space repeats the last command, but only on the map: anywhere else it belongs to the control with the focus.
bool CTesseraApp::eventFilter(QObject* receiver, QEvent* event)
{
    if (receiver == qApp && event->type() == QEvent::Quit) {
        // While the windows close on Quit, mayClose may rely on the answer given at the end of the
        // session. The queued call takes this back afterwards, so if the program goes on, a later
        // close asks again.
        isEnding_ = isEndAnswered_;
        // The windows are asked to close before that.
        QMetaObject::invokeMethod(
            this, [this] { isEnding_ = false; }, Qt::QueuedConnection);
    }
    const CommandCount& running = Running();
    // While a command runs, or when there is none to repeat, Space goes on to the view like any
    // other key.
    if (receiver == &View() && event->type() == QEvent::KeyPress && running.Running() == 0 &&
        running.CommandToRepeat() != Command::None && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Space) {
        Commands().Run(running.CommandToRepeat());
        return true;
    }
    return QObject::eventFilter(receiver, event);
}

void CTesseraApp::ConnectStatus()
{
    View().installEventFilter(this);
    // The decimals are read at each move, so a changed setting shows at once.
    connect(&View(), &CTesseraView::pointerMoved, this, [this](const CQvPoint2& position) {
        Frame().Status().ShowPosition(position, Document().GetSettings().coordinateDecimals);
    });
    connect(&View(), &CTesseraView::modeChanged, this,
            [this](const QString& prompt) { Frame().Status().ShowCommand(prompt, View().Commands().Top()); });
}

void CTesseraApp::ConnectDocument()
{
    connect(&Document(), &CTesseraDoc::jobFileUsed, this, &CTesseraApp::RememberJob);
    connect(&Document(), &CTesseraDoc::stateChanged, this, &CTesseraApp::ShowTitle);
    const auto offerJobsFolder = [this] { qv::Program().filesFolder = Document().GetSettings().jobsFolder; };
    connect(&Document(), &CTesseraDoc::settingsChanged, this, offerJobsFolder);
    // Called once directly, since settingsChanged comes only when something changes.
    offerJobsFolder();
    connect(&Document(), &CTesseraDoc::stateChanged, &Commands(), &CommandTable::StatesMayHaveChanged);
    connect(&Frame(), &CMainFrame::autoSaveDue, this, [this] {
        // A copy that falls due during a longer operation is left out, not queued.
        if (!qv::Busy::Active())
            Document().AutoSave();
    });
    // Tells without stopping the surveyor, for as long as his work is in danger.
    connect(&Document(), &CTesseraDoc::autoSaveFailed, this, [this](const CQvError& error) {
        const QString reason = ToQt(error.GetMessageExt());
        Frame().Status().ShowWarning(u"⚠ Brak kopii automatycznej"_s, reason);
        // The reason may have several lines and the status bar has one, so line breaks and
        // repeated spaces are reduced to single spaces.
        Frame().statusBar()->showMessage(u"Nie zapisano kopii automatycznej: "_s + reason.simplified());
    });
    // The warning goes away with a successful copy, with a written file and with another job, as
    // each of them ends the reason for it.
    const auto workIsSafe = [this] { Frame().Status().ShowWarning({}); };
    connect(&Document(), &CTesseraDoc::autoSaved, this, workIsSafe);
    connect(&Document(), &CTesseraDoc::fileWritten, this, workIsSafe);
    connect(&Document(), &CTesseraDoc::jobReplaced, this, workIsSafe);
    // What was told of the last job does not hold for the next.
    connect(&Document(), &CTesseraDoc::jobReplaced, Frame().statusBar(), &QStatusBar::clearMessage);
    connect(&Document(), &CTesseraDoc::fileRead, this, [this](const qv::ReadingReport& report) {
        // Nothing was found, so there is nothing to count. With 120 found, 117 loaded and some
        // refused the text says "Wczytano tylko 117 z 120 obiektów".
        if (report.found == 0)
            return;
        const QString done = report.CountRefused() == 0 ? u"Gotowe! (wczytano %1 z %2 obiektów)"_s
                                                        : u"Wczytano tylko %1 z %2 obiektów"_s;
        Frame().statusBar()->showMessage(done.arg(report.loaded).arg(report.found));
    });
    connect(&Document(), &CTesseraDoc::fileWritten, this, [this](std::size_t objects) {
        Frame().statusBar()->showMessage(ToQt(qv::FormatInserts(qv::CoreText(1319), objects)));
    });
}

void CTesseraApp::ConnectEnd()
{
    // The desktop asks first when its session ends, and quits the program afterwards. Whoever closes the window himself
    // works on, because another program did not let the session end.
    Frame().mayClose = [this] {
        // MayClose is left out only if the session is ending and the changes are given up. In any
        // other case it decides, and may ask.
        const bool closes = (isEnding_ && Document().AreChangesGivenUp()) || Document().MayClose();
        // Windows with unfinished work have asked before; left open, each would ask again, without the map.
        if (closes)
            emit Document().aboutToReplaceJob();
        return closes;
    };
    // The session manager comes by reference and has to be answered before the signal returns, so
    // the connection must be direct.
    connect(qApp, &QGuiApplication::commitDataRequest, this, &CTesseraApp::EndSession, Qt::DirectConnection);
    connect(new qv::Termination(this), &qv::Termination::requested, this, [this] {
        // What stands in the middle of a change, such as an import, is whole again when all event loops have ended.
        connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { Document().SecureWork(); });
        // Saved at once as well, in case the program does not get as far as aboutToQuit.
        Document().SecureWork();
        // Leaves the event loop without asking the windows to close, so no question holds up the
        // end.
        QCoreApplication::exit();
    });
}

void CTesseraApp::EndSession(QSessionManager& session)
{
    Document().SecureWork(); // the desktop may lose patience while the user thinks
    // The work has been secured above; without leave to interact no question may be shown.
    if (!session.allowsInteraction())
        return;
    const bool mayEnd = MaySessionEnd();
    // Released only after the questions, since until then other programs must wait with theirs.
    // The session is cancelled when the user wants to stay.
    session.release();
    if (!mayEnd)
        session.cancel();
}

bool CTesseraApp::MaySessionEnd()
{
    isEndAnswered_ = Document().MayClose();
    // Installing the same filter again does not double it, so several attempts to end the session
    // do no more than one.
    qApp->installEventFilter(this); // tells when the end has come
    return isEndAnswered_;
}

void CTesseraApp::RegisterFileCommands()
{
    CommandTable& commands = Commands();
    // Asked anew each time, as it depends on the commands running at that moment. Saving has no
    // such condition and so can be used in the middle of a command.
    const auto noOtherCommand = [this] { return Running().RunningWithoutFiles() == 0; };
    commands.SetHandler(Command::NewJob, {[this] { BeginJob(); }, noOtherCommand});
    commands.SetHandler(Command::OpenJob, {[this] { AskForJob(); }, noOtherCommand});
    commands.SetHandler(Command::SaveJob, {[this] { ShowOutcome(Document().SaveJob()); }});
    commands.SetHandler(Command::SaveJobAs, {[this] { ShowOutcome(Document().SaveJobAs()); }});
    commands.SetHandler(Command::Import, {.run = [this] { ImportFile(); }, .needs = CommandNeed::CoordinateSystem});
}

void CTesseraApp::BeginJob()
{
    // Asked before anything is touched: after a cancel the present job stays.
    if (!Document().MayClose())
        return;
    Document().NewJob();
    qv::ConfigureNewJob(*this);
}

void CTesseraApp::AskForJob()
{
    std::vector<QvFileType> types = qv::FileTypesFor(qv::FileUse::OpenJob);
    // Stands first in the list and joins all types a job can be saved as, so the user need not
    // pick the right one.
    types.insert(types.begin(), qv::AllOf(u"Wszystkie pliki PLANORIS"_s, qv::FileTypesFor(qv::FileUse::SaveJob)));
    const auto path =
        QvOpenFile({.title = u"Otwórz robotę"_s, .types = types, .proposed = Document().GetSettings().jobsFolder});
    if (path)
        OpenJob(*path);
}

std::optional<bool> CTesseraApp::WantsCopy(const qv::LeftCopy& copy)
{
    // If the job was saved later or the copy is of somebody else, the box warns and its default is
    // No, so that Enter alone does not open the copy.
    const bool isSafe = !copy.IsJobNewer() && !copy.IsOfSomebodyElse();
    switch (QvMessageBox(QuestionAbout(copy), {.icon = isSafe ? QvIcon::Question : QvIcon::Warning,
                                               .buttons = {QvButton::Yes, QvButton::No},
                                               .defaultButton = isSafe ? QvButton::Yes : QvButton::No})) {
    case QvButton::Yes:
        return true;
    case QvButton::No:
        // Only a plain No declines the copy. A closed box gives no value and leaves the copy for
        // another time.
        qv::DeclineCopy(copy.file);
        return false;
    default:
        return std::nullopt;
    }
}

void CTesseraApp::OpenJob(const std::filesystem::path& path)
{
    if (!Document().MayClose())
        return;
    const std::optional<qv::LeftCopy> copy = Document().FindLostWork(path);
    // Without a copy the value is false, which means a plain opening. The check below looks for a
    // missing value, not for false: only a closed question stops here.
    const std::optional<bool> recovers = copy ? WantsCopy(*copy) : false;
    if (!recovers)
        return;
    // Only the address is compared later, to learn whether the document holds another database,
    // even when an error was reported.
    const CGDatabase* before = &Database();
    CQvError error = *recovers ? Document().RecoverJob(path, *copy) : Document().OpenJob(path);
    ShowOutcome(error);
    const bool isSomethingThere = &Database() != before; // perhaps only a part, which the user wants to see
    // The job itself is opened only after a real error, not a cancel, and only if nothing of the
    // copy was loaded. Otherwise it would replace the part that could be read.
    if (*recovers && error.IsError() && !error.IsCancelled() && !isSomethingThere) {
        error = Document().OpenJob(path); // a copy that cannot be read must not cost the job
        ShowOutcome(error);
    }
    // Reached by either way of opening, and with the result of the second attempt if there was
    // one.
    if (!error.IsError())
        qv::RequireCoordinateSystem(*this);
}

void CTesseraApp::ImportFile()
{
    std::vector<QvFileType> types = qv::FileTypesFor(qv::FileUse::Import);
    types.push_back({u"Wszystkie pliki"_s, {}});
    const auto path =
        QvOpenFile({.title = u"Import"_s, .types = types, .proposed = Document().GetSettings().jobsFolder});
    if (!path)
        return;
    // Looked up before the import, since afterwards the new objects count as well.
    const bool wasEmpty = Database().GetWholeExtent().IsEmpty();
    ShowOutcome(qv::ImportIntoJob(*this, *path));
    if (wasEmpty) // the first objects may lie anywhere
        View().ZoomAll();
}

void CTesseraApp::ShowTitle()
{
    Frame().SetTitle(ToQt(qv::ProgramTitle(Document().Register().GetOffice())), ToQt(Document().GetName()),
                     Document().IsModified());
}

void CTesseraApp::RememberJob(const std::filesystem::path& path)
{
    QStringList paths = RecentJobFiles();
    // Taken out before it is put in front, so that no path appears twice: a, b, c becomes c, a, b
    // when c is opened.
    paths.removeAll(qv::PathToQt(path));
    paths.prepend(qv::PathToQt(path));
    // The list may just have grown by one, so the oldest entry is dropped when it exceeds
    // RecentJobs.
    paths.resize(std::min<qsizetype>(paths.size(), RecentJobs));
    qv::Settings settings;
    for (int i = 0; i < paths.size(); ++i)
        settings.SetText(recentSection, qv::Format("File%i", i + 1), paths[i].toStdString());
    Frame().SetRecentJobs(paths);
}
