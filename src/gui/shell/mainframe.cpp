#include "gui/shell/mainframe.h"

#include "qvcommon/files/settings.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QMenu>
#include <QMenuBar>
#include <QStatusBar>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

constexpr std::string_view section = "Settings";
constexpr std::string_view placement = "MainWndPlacement";
constexpr std::string_view toolbars = "Toolbars";
// Raised when the toolbars change so much that a stored layout makes no sense.
constexpr int layoutVersion = 1;

void Store(qv::Settings& settings, std::string_view name, const QByteArray& value)
{
    settings.SetBytes(section, name, std::as_bytes(std::span(value.data(), static_cast<std::size_t>(value.size()))));
}

QByteArray Fetch(const qv::Settings& settings, std::string_view name)
{
    const auto bytes = settings.GetBytes(section, name);
    return bytes ? QByteArray(reinterpret_cast<const char*>(bytes->data()), static_cast<qsizetype>(bytes->size()))
                 : QByteArray();
}

} // namespace

CMainFrame::CMainFrame() : commands_(running_), status_(new StatusPanes(*statusBar()))
{
    setObjectName("mainFrame"_L1);
    CreateToolbars();
    commands_.FillMenus(*menuBar());
    AddToolbarMenu();
    commands_.SetHandler(Command::Exit, {.run = [this] { close(); }});
    connect(&autoSaveTimer_, &QTimer::timeout, this, &CMainFrame::autoSaveDue);
    statusBar()->showMessage(u"Pomoc: naciśnij F1"_s, 10000);
    RestoreLayout();
}

void CMainFrame::CreateToolbars()
{
    for (const ToolbarRow& row : ToolbarRows()) {
        auto* bar = new QToolBar(row.title.toString(), this);
        bar->setObjectName(row.name.toString());
        bar->setIconSize(QSize(20, 20));
        CommandTable::FillToolbar(*bar, row, commands_);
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
    QMenu* bars = view->addMenu(u"Paski &narzędzi"_s);
    for (QToolBar* bar : findChildren<QToolBar*>(Qt::FindDirectChildrenOnly))
        bars->addAction(bar->toggleViewAction());
    QAction* statusLine = view->addAction(u"Pasek &stanu"_s);
    statusLine->setCheckable(true);
    statusLine->setChecked(true);
    connect(statusLine, &QAction::toggled, statusBar(), &QWidget::setVisible);
}

QMenu* CMainFrame::createPopupMenu()
{
    QMenu* menu = QMainWindow::createPopupMenu();
    menu->setTitle(u"Paski narzędzi"_s);
    return menu;
}

void CMainFrame::SetTitle(const QString& officePhrase, const QString& jobName, bool modified)
{
    setWindowTitle(u"%1[*] - PLANORIS 7 Orvex%2"_s.arg(jobName, officePhrase));
    setWindowModified(modified);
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
    QMenu* file = menuBar()->actions().first()->menu();
    if (!recentJobs_) {
        recentJobs_ = new QMenu(u"O&statnie roboty"_s, this);
        file->insertMenu(commands_.GetAction(Command::SaveJob), recentJobs_);
    }
    recentJobs_->clear();
    recentJobs_->setEnabled(!paths.isEmpty());
    for (int i = 0; i < paths.size(); ++i) {
        QAction* action = recentJobs_->addAction(u"&%1 %2"_s.arg(i + 1).arg(QFileInfo(paths[i]).fileName()));
        action->setStatusTip(paths[i]);
        action->setEnabled(running_.RunningWithoutFiles() == 0);
        connect(action, &QAction::triggered, this, [this, path = paths[i]] { emit recentJobChosen(path); });
    }
}

void CMainFrame::closeEvent(QCloseEvent* event)
{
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
    restoreState(Fetch(settings, toolbars), layoutVersion);
    if (!restoreGeometry(Fetch(settings, placement))) {
        resize(1280, 800); // once it is no longer maximized
        setWindowState(Qt::WindowMaximized);
    }
}

void CMainFrame::KeepLayout() const
{
    qv::Settings settings;
    Store(settings, toolbars, saveState(layoutVersion));
    Store(settings, placement, saveGeometry());
}
