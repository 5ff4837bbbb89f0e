/*
 * Builds the main window around one document and one map view, and routes commands, signals and
 * closing between them. The document asks its questions through callbacks handed over at
 * construction, and answers with signals that set the title, the status bar, the recent list and
 * the state of the commands. Replacing the job by a command goes through the document's MayClose
 * first, because the former job is dropped when the next is taken. Ways out that cannot wait for
 * the user first put the unsaved work into the automatic copy.
 */
#include "gui/shell/tesseraapp.h"

#include "core/register/offices.h"
#include "gui/editing/changeobjectcode.h"
#include "gui/editing/checkobjsdefdlg.h"
#include "gui/editing/gmultieditobj.h"
#include "gui/editing/objectstates.h"
#include "gui/map/getcoord.h"
#include "gui/map/mapcommands.h"
#include "gui/shell/configuration.h"
#include "gui/shell/dialoghost.h"
#include "gui/shell/documentdrawing.h"
#include "gui/shell/gridcrosslabels.h"
#include "gui/shell/help.h"
#include "gui/shell/selectcodesetdlg.h"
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

constexpr std::string_view recentSection = "Recent File List";

const std::vector<QvFileType>& SaveTypes()
{
    static const std::vector<QvFileType> types = {{u"Pliki PLANORIS Orvex"_s, u"pqf"_s},
                                                  {u"Pliki eksportu w formacie PLANORIS V"_s, u"pqv"_s}};
    return types;
}

// An empty path stands for a cancelled dialog: SaveJobAs in the document takes it as a cancelled
// save and writes nothing.
std::filesystem::path AskSavePath(const std::filesystem::path& proposal)
{
    const auto answer = QvSaveFile({.title = u"Zapisz robotę jako"_s, .types = SaveTypes(), .proposed = proposal});
    return answer ? answer->file : std::filesystem::path();
}

qv::Answer AskToSave(const std::string& jobName)
{
    const QvButton button =
        QvMessageBox(u"Zapisać zmiany w robocie %1?"_s.arg(ToQt(jobName)),
                     {.icon = QvIcon::Question,
                      .buttons = {{QvButton::Yes, u"&Zapisz"_s}, {QvButton::No, u"&Nie zapisuj"_s}, QvButton::Cancel}});
    // Whatever is neither Yes nor No counts as Cancel, so the job stays open and no change is
    // given up by accident.
    return button == QvButton::Yes ? qv::Answer::Yes : button == QvButton::No ? qv::Answer::No : qv::Answer::Cancel;
}

// Success needs no box, unless it has something to tell.
void ShowOutcome(const CQvError& outcome)
{
    if (outcome.GetCode() != 0 || !outcome.GetMessage().empty())
        DisplayError(outcome);
}

bool IsCopyWanted(const std::filesystem::path& job, const std::filesystem::path& copy)
{
    const auto time = [](const std::filesystem::path& file) {
        return QLocale(QLocale::Polish).toString(QFileInfo(qv::PathToQt(file)).lastModified(), u"d MMMM yyyy, HH:mm"_s);
    };
    // The three texts are filled in by one call of arg, so a file name that itself holds "%2" is
    // not taken for a place to fill.
    return QvAskYesNo(
        u"Ostatnia praca z robotą %1 nie została zapisana.\n\nKopia automatyczna: %2\n"
        "Zapisana robota: %3\n\nCzy otworzyć kopię?"_s.arg(qv::PathToQt(job.filename()), time(copy), time(job)));
}

QStringList RecentJobFiles()
{
    const qv::Settings settings;
    QStringList paths;
    // Entries count from File1. A missing or empty one is skipped and does not end the list.
    for (int i = 1; i <= RecentJobs; ++i)
        if (const auto path = settings.GetText(recentSection, qv::Format("File%i", i)); path && !path->empty())
            paths += QString::fromUtf8(path->data(), static_cast<qsizetype>(path->size()));
    return paths;
}

} // namespace

// Members are built in the order of their declaration, so the document comes before the frame.
// MakeHost uses the frame's status bar, so the document must not ask for a host in its own
// constructor. The view is a plain pointer because its parent, the frame, deletes it.
CTesseraApp::CTesseraApp()
    : document_({.host = [this](const QString& title) { return MakeHost(title); },
                 .savePath = AskSavePath,
                 .saveChanges = AskToSave,
                 .codeSet = CSelectCodeSetDlg::Ask}),
      view_(new CTesseraView(&frame_)), binding_(document_, *view_), direction_(document_, *view_, frame_.Commands()),
      picks_(document_, *view_, binding_, direction_, frame_.Commands(), frame_.Running(),
             [this] { return qv::RequireCoordinateSystem(*this); }),
      labels_(document_, *view_, binding_, direction_, frame_.Commands(), frame_.Running(),
              [this] { return qv::RequireCoordinateSystem(*this); })
{
    frame_.setCentralWidget(view_);
    view_->setFocus(); // its keys work before the first click
    QvCtrl_SetMainAppData(u"PLANORIS 7 Orvex"_s, &frame_);
    // Whoever supports the users of this installation; without an address errors cannot be reported.
    qv::Program().supportAddress =
        ToQt(qv::Settings(qv::SettingsScope::Machine).GetText("", "SupportAddress").value_or(""));
    qv::Program().reportLine = u"PLANORIS 7 Orvex "_s + qv::InstalledVersion.Text();
    RegisterFileCommands();
    qv::RegisterMapCommands(frame_.Commands(), *view_);
    CGetCoord::Serve(document_, *view_);
    qv::RegisterConfiguration(*this);
    qv::RegisterHelp(*this);
    qv::RegisterUpdateCheck(*this);
    qv::RegisterDrawingCommands(*this);
    qv::RegisterGridCrossLabels(*this);
    qv::RegisterObjectStates(*this);
    qv::RegisterMultiEditObj(*this);
    qv::RegisterObjectAnalysis(*this);
    qv::RegisterCodeChange(*this);
    ConnectStatus();
    ConnectDocument();
    ConnectEnd();
    // The same condition as for the commands that begin or open a job: a choice from the recent
    // list is ignored while it does not hold.
    connect(&frame_, &CMainFrame::recentJobChosen, this, [this](const QString& path) {
        if (frame_.Running().RunningWithoutFiles() == 0)
            OpenJob(qv::PathFromQt(path));
    });
    // The document took its first, empty job in its own constructor, before anything was
    // connected. What its signals would have set, such as the title, is therefore set here once by
    // hand.
    frame_.SetAutoSaveInterval(document_.GetSettings().autoSaveMinutes);
    frame_.SetRecentJobs(RecentJobFiles());
    ShowTitle();
}

// Members go in reverse order: picks, labels and binding first, then the frame with the view, and
// the document last.
CTesseraApp::~CTesseraApp()
{
    // The view goes with the frame, and says so when half of this object is gone already.
    view_->removeEventFilter(this);
}

// The caller owns the host. The document resets it before telling an outcome, so that the progress
// in the status bar has ended before a message takes its place.
std::unique_ptr<qv::OperationHost> CTesseraApp::MakeHost(const QString& title)
{
    return std::make_unique<qv::DialogHost>(title, &frame_.Status());
}

void CTesseraApp::Start(const std::filesystem::path& jobFile)
{
    frame_.setWindowIcon(QIcon(u":/icons/program.svg"_s));
    frame_.show();
    qv::ShowSplashScreen(frame_);
    const std::filesystem::path demonstration = qv::DataFolder() / "Roboty/Demo.pqf";
    // The path is made absolute because it goes into the recent list, where a relative one would
    // point elsewhere when the program is next started in another folder.
    if (!jobFile.empty())
        OpenJob(std::filesystem::absolute(jobFile));
    else if (RecentJobFiles().isEmpty() && std::filesystem::exists(demonstration))
        OpenJob(demonstration);
}

// Space repeats the last command, but only on the map: anywhere else it belongs to the control with the focus.
bool CTesseraApp::eventFilter(QObject* receiver, QEvent* event)
{
    const CommandCount& running = frame_.Running();
    if (receiver == view_ && event->type() == QEvent::KeyPress && running.Running() == 0 &&
        running.CommandToRepeat() != Command::None && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Space) {
        frame_.Commands().Run(running.CommandToRepeat());
        // True swallows the key, so the view does not see it as well. While a command runs, or
        // with none to repeat, Space goes on to the view as usual.
        return true;
    }
    return QObject::eventFilter(receiver, event);
}

void CTesseraApp::ConnectStatus()
{
    view_->installEventFilter(this);
    connect(view_, &CTesseraView::pointerMoved, this, [this](const CQvPoint2& position) {
        frame_.Status().ShowPosition(position, document_.GetSettings().coordinateDecimals);
    });
    // The topmost command is looked up when the signal comes, so the status bar gets the one that
    // belongs to the new prompt.
    connect(view_, &CTesseraView::modeChanged, this,
            [this](const QString& prompt) { frame_.Status().ShowCommand(prompt, view_->Commands().Top()); });
}

void CTesseraApp::ConnectDocument()
{
    // Both opening and saving send this, but not an automatic copy opened by itself or a job read
    // only in part: those have no file of their own to return to.
    connect(&document_, &CTesseraDoc::jobFileUsed, this, &CTesseraApp::RememberJob);
    connect(&document_, &CTesseraDoc::stateChanged, this, &CTesseraApp::ShowTitle);
    connect(&document_, &CTesseraDoc::stateChanged, &frame_.Commands(), &CommandTable::StatesMayHaveChanged);
    connect(&frame_, &CMainFrame::autoSaveDue, this, [this] {
        if (!qv::Busy::Active())
            document_.AutoSave();
    });
    // Tells without stopping the surveyor.
    connect(&document_, &CTesseraDoc::autoSaveFailed, this, [this](const CQvError& error) {
        frame_.statusBar()->showMessage(u"Nie zapisano kopii automatycznej: "_s + ToQt(error.GetMessage()));
    });
    // What was told of the last job does not hold for the next.
    connect(&document_, &CTesseraDoc::jobReplaced, frame_.statusBar(), &QStatusBar::clearMessage);
    // Comes after jobReplaced has cleared the bar, so the counts stay readable, as in 950 of 1000
    // objects. A reading that found nothing leaves the bar alone.
    connect(&document_, &CTesseraDoc::fileRead, this, [this](const qv::ReadingReport& report) {
        if (report.found > 0)
            frame_.statusBar()->showMessage(
                u"Gotowe! (wczytano %1 z %2 obiektów)"_s.arg(report.loaded).arg(report.found));
    });
    connect(&document_, &CTesseraDoc::fileWritten, this,
            [this](std::size_t objects) { frame_.statusBar()->showMessage(u"Gotowe! (%1 obiektów)"_s.arg(objects)); });
}

void CTesseraApp::ConnectEnd()
{
    // The desktop asks first when its session ends, and closes the window afterwards.
    frame_.mayClose = [this] { return (hasSessionEnded_ && document_.AreChangesGivenUp()) || document_.MayClose(); };
    // The connection must be direct: the session manager is there only during the signal, and its
    // answer has to be given before the signal returns.
    connect(qApp, &QGuiApplication::commitDataRequest, this, &CTesseraApp::EndSession, Qt::DirectConnection);
    // Exits without closing the window, so no question holds up the end. Unsaved changes then stay
    // in the automatic copy, which OpenJob can offer next time.
    connect(new qv::Termination(this), &qv::Termination::requested, this, [this] {
        SecureWork();
        QCoreApplication::exit();
    });
}

void CTesseraApp::SecureWork()
{
    // In the middle of a change the copy before it is the better one.
    if (!qv::Busy::Active())
        document_.SecureWork();
}

void CTesseraApp::EndSession(QSessionManager& session)
{
    SecureWork(); // the desktop may lose patience while the user thinks
    // Without leave to interact no question may be shown. The copy just written has to do, and
    // hasSessionEnded_ stays as it was.
    if (!session.allowsInteraction())
        return;
    // Remembered so that the window, closed afterwards, does not ask again. After the answer No
    // the changes are given up and mayClose passes at once; a later edit takes that back, and the
    // question returns.
    hasSessionEnded_ = document_.MayClose();
    // Lets other programs ask their own questions; it must follow the last question of this one.
    session.release();
    if (!hasSessionEnded_)
        session.cancel();
}

void CTesseraApp::RegisterFileCommands()
{
    CommandTable& commands = frame_.Commands();
    // Checked for the commands that would take the job away from under another command. Saving and
    // importing keep the job, so they go without it.
    const auto noOtherCommand = [this] { return frame_.Running().RunningWithoutFiles() == 0; };
    commands.SetHandler(Command::NewJob, {[this] { BeginJob(); }, noOtherCommand});
    commands.SetHandler(Command::OpenJob, {[this] { AskForJob(); }, noOtherCommand});
    commands.SetHandler(Command::SaveJob, {[this] { ShowOutcome(document_.SaveJob()); }});
    commands.SetHandler(Command::SaveJobAs, {[this] { ShowOutcome(document_.SaveJobAs()); }});
    commands.SetHandler(Command::Import, {[this] {
                            if (qv::RequireCoordinateSystem(*this))
                                ImportFile();
                        }});
}

void CTesseraApp::BeginJob()
{
    // Must come before NewJob, which drops the former job and its automatic copy.
    if (!document_.MayClose())
        return;
    document_.NewJob();
    qv::ConfigureNewJob(*this);
}

void CTesseraApp::AskForJob()
{
    const auto path = QvOpenFile({.title = u"Otwórz robotę"_s,
                                  .types = {{u"Wszystkie pliki PLANORIS"_s, u"pqf *.pqv"_s},
                                            {u"Pliki PLANORIS Orvex"_s, u"pqf"_s},
                                            {u"Pliki eksportu w formacie PLANORIS V"_s, u"pqv"_s},
                                            {u"Kopie automatyczne"_s, u"az?"_s}},
                                  .proposed = document_.GetSettings().jobsFolder});
    if (path)
        OpenJob(*path);
}

void CTesseraApp::OpenJob(const std::filesystem::path& path)
{
    // Asked once for the whole opening, including a second attempt after a copy that failed.
    if (!document_.MayClose())
        return;
    const std::filesystem::path copy = document_.FindLostWork(path);
    const bool recovers = !copy.empty() && IsCopyWanted(path, copy);
    // Recovering reads the copy but keeps the job's own path, so a later save goes to the job and
    // not into the copy.
    CQvError error = recovers ? document_.RecoverJob(path, copy) : document_.OpenJob(path);
    ShowOutcome(error);
    if (recovers && error.IsError() && !error.IsCancelled()) {
        error = document_.OpenJob(path); // a copy that cannot be read must not cost the job
        ShowOutcome(error);
    }
    // The job stays open whatever comes of this; only a failed or cancelled opening skips it.
    if (!error.IsError())
        qv::RequireCoordinateSystem(*this);
}

void CTesseraApp::ImportFile()
{
    const auto path = QvOpenFile({.title = u"Import"_s,
                                  .types = {{u"Pliki eksportu w formacie PLANORIS V"_s, u"pqv"_s},
                                            {u"Pliki SORTA w formacie PLANORIS"_s, u"stq"_s},
                                            {u"Wszystkie pliki"_s, u""_s}},
                                  .proposed = document_.GetSettings().jobsFolder});
    if (!path)
        return;
    // Has to be read before the import, since afterwards the extent covers the new objects too. A
    // map that already showed something keeps its view.
    const bool wasEmpty = document_.Database().GetWholeExtent().IsEmpty();
    ShowOutcome(document_.Import(*path));
    if (wasEmpty) // the first objects may lie anywhere
        view_->ZoomAll();
}

void CTesseraApp::ShowTitle()
{
    frame_.SetTitle(ToQt(qv::GetOffice(document_.Register().GetOffice()).phrase), ToQt(document_.GetName()),
                    document_.IsModified());
}

void CTesseraApp::RememberJob(const std::filesystem::path& path)
{
    // Read afresh from the settings, which hold the list between calls. With A, B, C stored,
    // opening C removes it and puts it in front: C, A, B.
    QStringList paths = RecentJobFiles();
    paths.removeAll(qv::PathToQt(path));
    paths.prepend(qv::PathToQt(path));
    // Cuts the oldest entry once the list is longer than RecentJobs, the same limit up to which
    // RecentJobFiles reads.
    paths.resize(std::min<qsizetype>(paths.size(), RecentJobs));
    qv::Settings settings;
    for (int i = 0; i < paths.size(); ++i)
        settings.SetText(recentSection, qv::Format("File%i", i + 1), paths[i].toStdString());
    frame_.SetRecentJobs(paths);
}
