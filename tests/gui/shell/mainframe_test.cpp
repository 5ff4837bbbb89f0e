// The main window by itself, without a job.
#include "gui/shell/mainframe.h"
#include "qvcontrols/test/windows.h"
#include "shellfixture.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QMenuBar>
#include <QStatusBar>
#include <QToolBar>

using namespace Qt::StringLiterals;
using testing::IsEmpty;

namespace {

struct MainFrame : testing::Test
{
    qv::test::OwnSettings settings;
};

// Compares letters within one menu at a time and descends into submenus with a fresh list, so the
// same letter may serve again one level down.
void ExpectOwnLetters(const QWidget& menu)
{
    std::vector<QString> texts;
    for (const QAction* action : menu.actions()) {
        texts.push_back(action->text());
        if (action->menu())
            ExpectOwnLetters(*action->menu());
    }
    EXPECT_THAT(qv::test::SharedLetters(texts), IsEmpty());
}

} // namespace

TEST_F(MainFrame, EveryMenuEntryHasALetterOfItsOwn)
{
    CMainFrame frame;
    ExpectOwnLetters(*frame.menuBar());
}

TEST_F(MainFrame, RecentJobsWaitForToolWindows)
{
    CMainFrame frame;
    frame.SetRecentJobs({u"/roboty/Łąki & pola.pqf"_s});
    // Ends up at the last entry of the first menu that has a submenu, and stays null if there is
    // none.
    QMenu* recent = nullptr;
    for (const QAction* action : frame.menuBar()->actions().first()->menu()->actions())
        recent = action->menu() ? action->menu() : recent;
    ASSERT_TRUE(recent);
    // The ampersand of the file name is doubled to be shown as itself; the single one makes the
    // digit the shortcut.
    EXPECT_EQ(recent->actions().front()->text(), u"&1 Łąki && pola.pqf"_s);

    int runningMeanwhile = 0;
    // Read inside the handler, because the choice counts as a running command while its receivers
    // work.
    QObject::connect(&frame, &CMainFrame::recentJobChosen, [&] { runningMeanwhile = frame.Running().Running(); });
    recent->actions().front()->trigger();
    EXPECT_EQ(runningMeanwhile, 1);
    {
        // Blocks the list until the end of this scope, where its destructor lets the command go.
        const RunningCommand toolWindow(frame.Running(), Command::Length);
        EXPECT_FALSE(recent->isEnabled());
    }
    EXPECT_TRUE(recent->isEnabled());
}

TEST_F(MainFrame, EveryPlaceOfTheBarsOffersTheirMenu)
{
    CMainFrame frame;
    frame.show();
    const auto* bar = frame.findChild<QToolBar*>();
    QWidget* button = bar->widgetForAction(bar->actions().front());
    // The menu has to come up even over a disabled button.
    EXPECT_FALSE(button->isEnabled());
    for (QWidget* place : {button, static_cast<QWidget*>(frame.statusBar())}) {
        QContextMenuEvent event(QContextMenuEvent::Mouse, {1, 1}, place->mapToGlobal(QPoint(1, 1)));
        QApplication::sendEvent(place, &event);
        // The event has returned with the menu still open, so showing it must not wait for a
        // choice. It is closed before the next place is tried.
        ASSERT_TRUE(QApplication::activePopupWidget());
        QApplication::activePopupWidget()->close();
    }
}

TEST_F(MainFrame, AHiddenStatusBarStaysHidden)
{
    // The first window starts with the bar and has it switched off; the second, built after the
    // first is closed, must find that choice in the shared settings folder.
    for (const bool shown : {true, false}) {
        CMainFrame frame;
        frame.show();
        EXPECT_EQ(frame.statusBar()->isVisible(), shown);
        for (QAction* action : frame.findChildren<QAction*>())
            if (action->text() == u"Pasek &stanu"_s)
                action->setChecked(false);
        frame.close();
    }
}
