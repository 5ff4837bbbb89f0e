/*
 * Builds the main window around the command table and keeps its layout between runs. The
 * constructor makes toolbars, then menus, then restores the stored layout, an order that the later
 * steps depend on. While it runs, the window counts running commands to enable the list of recent
 * jobs, and passes auto-save and chosen jobs on as signals. It also remembers the tool window that
 * was typed into, so that a visit to the menu can return the keyboard there. Closing asks mayClose
 * and then stores the layout.
 */
#include "gui/shell/mainframe.h"

#include "gui/shell/settingssection.h"
#include "qvcommon/files/settings.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QMenu>
#include <QMenuBar>
#include <QStatusBar>
#include <QToolBar>
#include <QToolButton>
#include <QWindow>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr std::string_view placement = "MainWndPlacement";
constexpr std::string_view toolbarLayout = "Toolbars";
constexpr std::string_view statusLine = "StatusBar";
// Raised when the toolbars change so much that a stored layout makes no sense.
constexpr int layoutVersion = 1;

void Store(qv::Settings& settings, std::string_view name, const QByteArray& value)
{
    settings.SetBytes(qv::SettingsSection, name,
                      std::as_bytes(std::span(value.data(), static_cast<std::size_t>(value.size()))));
}

QByteArray Fetch(const qv::Settings& settings, std::string_view name)
{
    const auto bytes = settings.GetBytes(qv::SettingsSection, name);
    // Nothing stored gives an empty array, which restoreState and restoreGeometry refuse.
    return bytes ? QByteArray(reinterpret_cast<const char*>(bytes->data()), static_cast<qsizetype>(bytes->size()))
                 : QByteArray();
}

} // namespace

CMainFrame::CMainFrame()
    : commands_(running_), status_(new StatusPanes(*statusBar())), recentJobs_(new QMenu(u"O&statnie roboty"_s, this)),
      statusLine_(new QAction(u"Pasek &stanu"_s, this))
{
    setObjectName("mainFrame"_L1);
    CreateToolbars();
    commands_.FillMenus(*menuBar());
    // Needs the filled menus: the list goes into the first one, just before the command that saves
    // the job.
    menuBar()->actions().first()->menu()->insertMenu(commands_.GetAction(Command::SaveJob), recentJobs_);
    UpdateRecentJobs();
    connect(&running_, &CommandCount::changed, this, &CMainFrame::UpdateRecentJobs);
    AddToolbarMenu();
    menuBar()->installEventFilter(this);
    // Queued, so that GiveBackKeyboard runs once the closing is over: by then the next menu is
    // open, or a chosen command has cleared leftForMenu_.
    for (const QAction* action :
         menuBar()->actions()) // the bar itself keeps the keyboard, and letters are commands there
        connect(action->menu(), &QMenu::aboutToHide, this, &CMainFrame::GiveBackKeyboard, Qt::QueuedConnection);
    connect(menuBar(), &QMenuBar::triggered, this, [this] { leftForMenu_.clear(); });
    // Remembers the last other window of the program. When the whole program loses the keyboard
    // there is no active window, and the former one stays remembered.
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this] {
        if (QWidget* active = QApplication::activeWindow(); active && active != this)
            typedInto_ = active;
    });
    commands_.SetHandler(Command::Exit, {.run = [this] { close(); }});
    connect(&autoSaveTimer_, &QTimer::timeout, this, &CMainFrame::autoSaveDue);
    // Must follow the making of the toolbars, since only existing ones get their place back.
    RestoreLayout();
}

void CMainFrame::CreateToolbars()
{
    for (const ToolbarRow& row : ToolbarRows()) {
        auto* bar = new QToolBar(row.title.toString(), this);
        // Stored layouts find a bar by this name, so a renamed bar loses its place.
        bar->setObjectName(row.name.toString());
        // Icons grow with the font but not below 20: a height of 16 gives 20, one of 32 gives 32.
        bar->setIconSize(QSize(1, 1) * std::max(20, fontMetrics().height()));
        CommandTable::FillToolbar(*bar, row, commands_);
        for (QToolButton* button : bar->findChildren<QToolButton*>())
            button->installEventFilter(this);
        // Eleven bars are too long for one line of most screens.
        if (row.name == u"mapLabels")
            addToolBarBreak();
        addToolBar(bar);
    }
}

void CMainFrame::AddToolbarMenu()
{
    // The second menu is that of the view.
    QMenu* view = menuBar()->actions().at(1)->menu();
    view->addSeparator();
    QMenu* bars = view->addMenu(u"Paski narzę&dzi"_s);
    for (QToolBar* bar : findChildren<QToolBar*>(Qt::FindDirectChildrenOnly))
        bars->addAction(bar->toggleViewAction());
    statusLine_->setCheckable(true);
    statusLine_->setChecked(true);
    // RestoreLayout only sets the check mark; this connection then hides or shows the bar.
    connect(statusLine_, &QAction::toggled, statusBar(), &QWidget::setVisible);
    statusBar()->installEventFilter(this);
    view->addAction(statusLine_);
}

QMenu* CMainFrame::createPopupMenu()
{
    // The caller owns the menu. Qt returns none for a window without toolbars and docks, so at
    // least one bar must exist.
    QMenu* menu = QMainWindow::createPopupMenu();
    menu->addSeparator();
    menu->addAction(statusLine_);
    return menu;
}

bool CMainFrame::event(QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        sinceActive_.start();
    return QMainWindow::event(event);
}

// Who looks into a menu while he types in a tool window, and leaves it again, types on there.
void CMainFrame::GiveBackKeyboard()
{
    if (QApplication::activePopupWidget() || QApplication::activeModalWidget())
        return; // the next menu, or what was chosen in this one
    // The bar gives up the keyboard on Escape, so it is sent the key as if the user had pressed
    // it.
    if (menuBar()->hasFocus())
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent escape(type, Qt::Key_Escape, {});
            QCoreApplication::sendEvent(menuBar(), &escape);
        }
    // The exchange clears the memory, so one visit to the menu gives the keyboard back at most
    // once. A window deleted meanwhile reads as null, and a hidden one is left alone.
    if (const QPointer<QWidget> window = std::exchange(leftForMenu_, nullptr); window && window->isVisible())
        window->activateWindow();
}

// Qt shows the menu of the bars neither over a disabled button nor over the status bar.
bool CMainFrame::eventFilter(QObject* receiver, QEvent* event)
{
    if (receiver == menuBar()) {
        constexpr int oneClick = 300; // milliseconds; the desktop brings this window to the front first
        // A press 120 ms after activation means that this click brought the window forward, so the
        // tool window is remembered; after 5 seconds it is not. With a menu already open, the
        // earlier choice stays.
        if (event->type() == QEvent::MouseButtonPress && !QApplication::activePopupWidget())
            leftForMenu_ = !isActiveWindow() || sinceActive_.elapsed() < oneClick ? typedInto_ : nullptr;
        return QMainWindow::eventFilter(receiver, event);
    }
    if (event->type() != QEvent::ContextMenu)
        return QMainWindow::eventFilter(receiver, event);
    QMenu* menu = createPopupMenu();
    // popup returns at once, so the menu has to delete itself when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(static_cast<QContextMenuEvent*>(event)->globalPos());
    return true;
}

void CMainFrame::SetTitle(const QString& programTitle, const QString& jobName, bool modified)
{
    // Qt shows the mark of unsaved changes at [*]. Both texts are filled in by one call, so a "%2"
    // within a job's name stays as it is.
    title_ = u"%1[*] - %2"_s.arg(jobName, programTitle);
    ShowTitle();
    setWindowModified(modified);
}

void CMainFrame::SetActivity(const QString& activity)
{
    activity_ = activity;
    ShowTitle();
}

void CMainFrame::ShowTitle()
{
    setWindowTitle(activity_.isEmpty() ? title_ : u"%1 (%2)"_s.arg(title_, activity_));
}

void CMainFrame::SetAutoSaveInterval(int minutes)
{
    const auto interval = std::chrono::minutes(minutes);
    if (minutes <= 0)
        autoSaveTimer_.stop();
    else if (!autoSaveTimer_.isActive() || autoSaveTimer_.intervalAsDuration() != interval)
        autoSaveTimer_.start(interval);
}

void CMainFrame::SetRecentJobs(const QStringList& paths)
{
    recentJobs_->clear();
    for (int i = 0; i < paths.size(); ++i) {
        QString name = QFileInfo(paths[i]).fileName();
        // A single & would mark a shortcut letter, so "A&B.pqf" becomes "A&&B.pqf". The name is
        // filled in last, so a percent sign in it does no harm.
        QAction* action = recentJobs_->addAction(u"&%1 %2"_s.arg(i + 1).arg(name.replace(u'&', u"&&"_s)));
        action->setStatusTip(paths[i]);
        connect(action, &QAction::triggered, this, [this, i, path = paths[i]] {
            const RunningCommand running(running_, RecentJob(i));
            emit recentJobChosen(path);
        });
    }
    UpdateRecentJobs();
}

void CMainFrame::UpdateRecentJobs()
{
    recentJobs_->setEnabled(!recentJobs_->isEmpty() && running_.RunningWithoutFiles() == 0);
}

void CMainFrame::closeEvent(QCloseEvent* event)
{
    // Without mayClose the window closes unasked. A refusal returns before anything is stored.
    if (mayClose && !mayClose()) {
        event->ignore();
        return;
    }
    KeepLayout();
    event->accept();
}

void CMainFrame::RestoreLayout()
{
    const qv::Settings settings;
    // A layout of another version is refused, and the bars stay as CreateToolbars placed them.
    restoreState(Fetch(settings, toolbarLayout), layoutVersion);
    statusLine_->setChecked(settings.GetNumber(qv::SettingsSection, statusLine).value_or(1) != 0);
    if (!restoreGeometry(Fetch(settings, placement))) {
        resize(1280, 800); // once it is no longer maximized
        setWindowState(Qt::WindowMaximized);
    }
}

void CMainFrame::KeepLayout() const
{
    qv::Settings settings;
    Store(settings, toolbarLayout, saveState(layoutVersion));
    settings.SetNumber(qv::SettingsSection, statusLine, statusLine_->isChecked());
    Store(settings, placement, saveGeometry());
}
