// The main window: menus, toolbars and status bar around the map of the open job.
#pragma once

#include "gui/shell/commandtable.h"
#include "gui/shell/statuspanes.h"

#include <QElapsedTimer>
#include <QMainWindow>
#include <QPointer>
#include <QTimer>

#include <functional>

class CMainFrame : public QMainWindow
{
    Q_OBJECT

public:
    CMainFrame();

    CommandTable& Commands() { return commands_; }
    CommandCount& Running() { return running_; }
    StatusPanes& Status() { return *status_; }

    // Shows the program, the documentation centre, the job, and whether it has unsaved changes.
    void SetTitle(const QString& programTitle, const QString& jobName, bool modified);
    // What goes on in the background, behind the title; empty: nothing.
    void SetActivity(const QString& activity);
    // Every so many minutes while there is unsaved work; 0 switches it off.
    void SetAutoSaveInterval(int minutes);
    void SetRecentJobs(const QStringList& paths);

    // Asked before the window closes; false keeps it open.
    std::function<bool()> mayClose;

signals:
    void autoSaveDue();
    void recentJobChosen(const QString& path);

protected:
    void closeEvent(QCloseEvent* event) override;
    QMenu* createPopupMenu() override;
    bool eventFilter(QObject* receiver, QEvent* event) override;
    bool event(QEvent* event) override;

private:
    void CreateToolbars();
    void AddToolbarMenu();
    void GiveBackKeyboard();
    void UpdateRecentJobs();
    void RestoreLayout();
    void KeepLayout() const;

    void ShowTitle();

    QString title_, activity_;
    CommandCount running_;
    CommandTable commands_;
    StatusPanes* status_;
    QMenu* recentJobs_;
    QAction* statusLine_; // shows and hides the status bar
    QTimer autoSaveTimer_;
    QElapsedTimer sinceActive_;
    QPointer<QWidget> typedInto_; // the window that had the keyboard last, if not this one
    QPointer<QWidget> leftForMenu_;
};
