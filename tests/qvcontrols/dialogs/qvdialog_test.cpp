/*
 * Checks dialogs from the fields outward: what is stored when the user agrees, where the focus
 * goes, where windows open and to which window they belong, and when modeless ones are deleted.
 * StationTest shows a StationDlg over a Station, types into its fields and then compares the
 * Station, which changes only if the whole input was accepted. Answers replaces the message boxes,
 * so that refusals neither block the test nor go unnoticed. The Binder tests do without a station
 * and tie fields straight to variables. Later tests open, move and close windows and let the event
 * loop run where Qt puts work off.
 */
#include "qvcommon/text/codepage.h"
#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/dialogs/colorbutton.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/kit/program.h"
#include "stationdlg.h"

#include <QApplication>
#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QWindow>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using namespace Qt::StringLiterals;

namespace {

// Answers every message box and keeps the texts.
struct Answers
{
    Answers()
    {
        // The hook holds this object, so the destructor has to take it off before the texts are
        // gone. There is one hook for the whole program, so two Answers must not be alive
        // together.
        qv::Program().answerBoxes = [this](const QString& text, const QvBoxOptions&) {
            texts.push_back(text.toStdString());
            return QvButton::Ok;
        };
    }
    ~Answers() { qv::Program().answerBoxes = {}; }
    std::vector<std::string> texts;
};

struct StationTest : testing::Test
{
    void SetUp() override
    {
        dialog.show();
        QApplication::setActiveWindow(&dialog);
    }
    // Gives null when the dialog has no line edit of that name.
    QLineEdit* Edit(const char* name) { return dialog.findChild<QLineEdit*>(QLatin1StringView(name)); }

    // The dialog works on this station and writes to it, so the station is declared first and
    // destroyed last.
    Station station;
    StationDlg dialog{station};
    Answers answers;
};

} // namespace

TEST_F(StationTest, TakesOverWhatWasTyped)
{
    // The spaces around the name are dropped, and a comma is accepted in place of the decimal
    // point.
    Edit("name")->setText(u" Żuraw 7 "_s);
    Edit("east")->setText(u"6501234,25"_s);
    dialog.findChild<QComboBox*>()->setCurrentIndex(1);
    Edit("height")->setText(u"12.5"_s);
    QTest::keyClick(Edit("name"), Qt::Key_Return);

    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(station.name, "Żuraw 7"_pl);
    // Shown with 3 decimals, but nobody changed it.
    EXPECT_EQ(station.north, 5788123.456789);
    EXPECT_EQ(station.east, 6501234.25);
    EXPECT_EQ(station.height, 12.5);
    EXPECT_EQ(station.kind, StationKind::Tower);
}

TEST_F(StationTest, TheFirstFaultGetsTheFocusAndNothingIsChanged)
{
    // The name is valid, but it may not be stored while another field is wrong. Both numbers are
    // at fault, yet only the first brings a message and gets the focus.
    Edit("name")->setText(u"1002"_s);
    Edit("north")->setText(u"12x"_s);
    Edit("east")->clear();
    QTest::mouseClick(dialog.findChild<QPushButton*>(u"ok"_s), Qt::LeftButton);

    EXPECT_THAT(answers.texts, ElementsAre("X:\nPodaj liczbę od 5400000.000 do 8600000.000."));
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(dialog.focusWidget(), Edit("north"));
    EXPECT_EQ(station.name, "1001");

    // With the numbers mended the dialog's own check gets its turn: a tower needs a height, and
    // none was typed.
    Edit("north")->setText(u"5400000"_s);
    Edit("east")->setText(u"6500000"_s);
    dialog.findChild<QComboBox*>()->setCurrentIndex(1);
    dialog.accept();
    EXPECT_THAT(answers.texts.back(), HasSubstr("wysokość wieży"));
    EXPECT_TRUE(dialog.isVisible());
}

TEST_F(StationTest, LimitsHoldAndDisabledFieldsAreLeftAlone)
{
    // The field is disabled for this kind of station, so its text is not read and cannot hold up
    // the dialog.
    Edit("height")->setText(u"no height at all"_s); // of a station on the ground
    // One thousandth above the limit is refused; the limit itself is accepted below.
    Edit("north")->setText(u"8600000.001"_s);
    dialog.accept();
    EXPECT_TRUE(dialog.isVisible());
    Edit("north")->setText(u"8600000"_s);
    dialog.accept();
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(station.north, 8600000);
    EXPECT_EQ(station.height, 1e30);
}

TEST_F(StationTest, TabAndLabelsLeadToTheFields)
{
    std::vector<std::string> order;
    // The name is noted before the key is pressed, so the first entry is the field where the
    // dialog starts. The height is missing from the list because it is disabled.
    for (int i = 0; i < 7; ++i) {
        order.push_back(dialog.focusWidget()->objectName().toStdString());
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
    }
    EXPECT_THAT(order, ElementsAre("name", "north", "east", "kind", "fixed", "ok", "cancel"));
    // Sent to the window and not to a field, since the letter of a label is a shortcut that Qt
    // looks up on the way through the window.
    QTest::keyClick(dialog.windowHandle(), Qt::Key_Y, Qt::AltModifier);
    EXPECT_EQ(dialog.focusWidget(), Edit("east"));
}

TEST_F(StationTest, RefusesLettersThatNoTextCanHold)
{
    Edit("name")->clear();
    // The letter travels as the text of the event. Of the three only "ж" is turned away, while the
    // Polish "ą" gets through.
    for (const QChar letter : u"aжą"_s)
        QTest::sendKeyEvent(QTest::Click, Edit("name"), Qt::Key_unknown, letter, Qt::NoModifier);
    EXPECT_EQ(Edit("name")->text(), u"aą"_s);
}

TEST_F(StationTest, EnterPressesTheFocusedButton)
{
    // OK must not act as the default while another button has the focus: Enter here rejects.
    dialog.findChild<QPushButton*>(u"cancel"_s)->setFocus();
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Rejected);
    EXPECT_FALSE(dialog.isVisible());
}

TEST_F(StationTest, F1OpensTheHelpPageOfTheDialog)
{
    int page = 0;
    qv::Program().openHelp = [&](int context) { page = context; };
    dialog.SetHelpPage(174);
    QTest::keyClick(Edit("name"), Qt::Key_F1);
    EXPECT_EQ(page, 174);
}

TEST(CQvDialog, TabFollowsTheLayoutAndEnterInAFieldClosesNothing)
{
    struct LookUp : CQvDialog
    {
        LookUp() : CQvDialog("lookUp", u"Szukanie"_s)
        {
            // The widgets are deliberately made in another order than the rows, so the expected
            // Tab order can come only from the layout.
            auto* close = MakeCancel(u"&Zamknij"_s);
            auto* found = Make<QLineEdit>("found");
            qv::Form form(this);
            form.Row(u"&Numer:"_s, Make<QLineEdit>("number"));
            form.Row(u"&Znaleziono:"_s, found);
            form.Buttons({close});
        }
    } dialog;
    dialog.show();
    QApplication::setActiveWindow(&dialog);
    std::vector<std::string> order;
    for (int i = 0; i < 3; ++i) {
        order.push_back(dialog.focusWidget()->objectName().toStdString());
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        EXPECT_EQ(dialog.isVisible(), i < 2); // on the button itself it does
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
    }
    EXPECT_THAT(order, ElementsAre("number", "found", "cancel"));
}

TEST(CQvDialog, ShowsNumbersWithTwoDecimalsAtLeast)
{
    CQvDialog dialog("numbers", u"Liczby"_s);
    QLineEdit field(&dialog);
    field.setObjectName(u"area"_s);
    // The number of decimals is an upper limit, but two are always shown: 1.2 with 3 gives "1.20",
    // and 3 with 0 gives "3.00". Rounding comes before the padding and takes halves upwards, so
    // -2.5 with 0 decimals becomes "-2.00" and .125 with 2 becomes ".13".
    for (const auto& [value, decimals, text] : {std::tuple(3., 0, "3.00"),
                                                {100., 0, "100.00"},
                                                {2.5, 1, "2.50"},
                                                {1.2346, 3, "1.235"},
                                                {1.2, 3, "1.20"},
                                                {-2.5, 0, "-2.00"},
                                                {1234567890.125, 2, "1234567890.13"}}) {
        EXPECT_EQ(dialog.QvSetDlgItemDouble("area", value, decimals), QLatin1StringView(text));
        EXPECT_EQ(field.text(), QLatin1StringView(text));
    }
}

TEST(CQvDialog, ReopensWhereItWasClosed)
{
    Station station;
    {
        // The first dialog is destroyed at the end of the block, so the place has to be remembered
        // outside the object.
        StationDlg first(station);
        first.show();
        first.setGeometry(50, 60, 700, 500);
        first.reject();
    }
    StationDlg second(station);
    second.show();
    EXPECT_EQ(second.geometry(), QRect(50, 60, 700, 500));
}

TEST(CQvDialog, BelongsToTheActiveWindowElseToTheMainWindow)
{
    QWidget mainWindow;
    QvCtrl_SetMainAppData({}, &mainWindow);
    Station station;
    EXPECT_EQ(StationDlg(station).parentWidget(), &mainWindow);

    StationDlg active(station);
    active.show();
    // From here on an active window exists and goes before the main window as the parent.
    QApplication::setActiveWindow(&active);
    EXPECT_EQ(StationDlg(station).parentWidget(), &active);
}

TEST(CQvDialog, StaysAboveTheMainWindowWhileItsOpenerIsHidden)
{
    QWidget mainWindow;
    mainWindow.show();
    CQvDialog opener("opener", {}, &mainWindow);
    opener.show();
    CQvDialog dialog("opened", {}, &opener);
    opener.hide();
    dialog.show();
    // A hidden opener cannot keep the dialog above anything, so the next visible window up the
    // chain takes its place. The choice is made anew at each showing, as the second half checks.
    EXPECT_EQ(dialog.windowHandle()->transientParent(), mainWindow.windowHandle());

    dialog.hide();
    opener.show();
    dialog.show();
    EXPECT_EQ(dialog.windowHandle()->transientParent(), opener.windowHandle());
}

TEST(CQvDialog, ScrollsWhatTheScreenCannotHold)
{
    CQvDialog dialog("tall", {});
    qv::Form form(&dialog);
    // A hundred rows are meant to be more than a screen can hold, which pushes the button at the
    // end out of sight.
    for (int i = 0; i < 100; ++i)
        form.Row(u"Pole:"_s, new QLineEdit);
    auto* ok = new QPushButton(u"OK"_s);
    form.Buttons({ok});
    dialog.show();
    EXPECT_LE(dialog.height(), dialog.screen()->availableSize().height());
    qv::LeadTo(ok);
    // The visible region of a widget that is scrolled away is empty, so this proves that LeadTo()
    // brought the button into view.
    EXPECT_FALSE(ok->visibleRegion().isEmpty());
}

TEST(CQvDialog, ComesUpWhenItGrowsBelowTheScreen)
{
    CQvDialog dialog("growing", {});
    qv::Form form(&dialog);
    auto* further = new QWidget;
    further->setFixedHeight(300);
    further->hide();
    form.Row(further);
    dialog.show();
    const QRect space = dialog.screen()->availableGeometry();
    // Puts the lower edge of the frame at the lower edge of the free space, so that any growth
    // goes beyond it.
    dialog.move(space.left(), space.bottom() - dialog.frameGeometry().height());
    further->show();
    // Layouts pass on a new size through posted events; without this the dialog would still have
    // its old height.
    QCoreApplication::processEvents();
    // If the dialog had not grown, the next check would prove nothing.
    ASSERT_GE(dialog.height(), 300);
    EXPECT_LE(dialog.frameGeometry().bottom(), space.bottom());
}

TEST(CQvDialog, OpensEachTimeWhereItStoodAlsoAtTheEdgeOfTheScreen)
{
    // Opens a new dialog, moves it if asked and returns the inner corner, without the frame. A
    // null point, which is what {} gives, means that it is left where it opened.
    const auto place = [](const QPoint& moveTo) {
        CQvDialog dialog("edge", u"Przy krawędzi"_s, nullptr);
        dialog.show();
        if (!moveTo.isNull())
            dialog.move(moveTo);
        const QPoint inside = dialog.geometry().topLeft();
        dialog.hide();
        return inside;
    };
    // At 120 pixels from the right edge the dialog may be shifted when it next opens, so the first
    // place is not compared. The second and third must agree: a position that forgot the frame
    // would creep a little each time.
    place(QGuiApplication::primaryScreen()->availableGeometry().topRight() + QPoint(-120, 100));
    const QPoint second = place({});
    EXPECT_EQ(place({}), second);
}

TEST(Binder, KeepsWhatAFieldCannotShow)
{
    CQvDateTime date(2024, 5, 6, 7, 8, 9);
    CQvDateTime monthOnly(2024, 5, 0);
    qv::Colour colour = qv::InheritedColour;
    CQvDateTimeCtrl dateEdit;
    CQvDateTimeCtrl monthEdit(CQvDateTimeCtrl::Date, true);
    CQvDateTime noDate;
    CQvDateTimeCtrl mustHaveDate;
    CQvColorButton button;
    qv::Binder fields;
    fields.Date(&dateEdit, date);
    fields.Date(&monthEdit, monthOnly);
    fields.Date(&mustHaveDate, noDate);
    fields.Colour(&button, colour);
    // Nothing was edited, so the values must come back with the parts that the fields do not show:
    // the seconds, and a month without a day.
    ASSERT_TRUE(fields.Store());
    EXPECT_EQ(date.GetSecond(), 9);
    EXPECT_EQ(monthOnly.GetMonth(), 5);
    // This field cannot be empty, so the user saw a date and agreed.
    EXPECT_FALSE(noDate.IsNull());

    // An edited field replaces the whole value, so the old time of day goes too.
    dateEdit.SetDateTime(CQvDateTime(2025, 1, 2));
    // The lowest byte is red, as the 255 below shows.
    button.SetButtonColor({0x0000FF});
    ASSERT_TRUE(fields.Store());
    EXPECT_EQ(date, CQvDateTime(2025, 1, 2));
    EXPECT_EQ(colour.Red(), 255);
}

TEST(Binder, OpensThePageOfTheFault)
{
    CQvDialog dialog("pages", {});
    auto* pages = new QTabWidget(&dialog);
    auto* first = new QWidget;
    auto* second = new QWidget;
    pages->addTab(first, u"1"_s);
    pages->addTab(second, u"2"_s);
    auto* edit = new QLineEdit;
    qv::Form(second).Row(u"&Liczba:"_s, edit);
    dialog.show();

    int value = 0;
    qv::Binder fields;
    // The 0 that the field starts with is already below the minimum, so Store() fails without any
    // typing. The field lies on the page that is not open, and the message takes its name from the
    // label, without "&" and the colon repeated.
    fields.Integer(edit, value, {.min = 1});
    Answers answers;
    EXPECT_FALSE(fields.Store());
    EXPECT_EQ(pages->currentWidget(), second);
    EXPECT_THAT(answers.texts, ElementsAre("Liczba:\nPodaj liczbę całkowitą nie mniejszą niż 1."));
}

TEST(OpenModeless, LetsGoWhenItCloses)
{
    Station station;
    auto command = std::make_shared<int>();
    const std::weak_ptr<int> running = command;
    // The pointer is moved in, so the window holds the only owner and the weak pointer shows when
    // it lets go. A copy kept here would hide that.
    const QPointer<StationDlg> dialog = qv::OpenModeless<StationDlg>(std::move(command), station);
    EXPECT_FALSE(running.expired());
    dialog->reject();
    // The window is deleted by the event loop and not inside reject(), so the loop has to run once
    // before the checks.
    QTest::qWait(0);
    EXPECT_FALSE(dialog);
    EXPECT_TRUE(running.expired());
}

TEST(OpenModeless, StandsBesideTheMiddleInTheSizeThatItChose)
{
    struct Wide : QWidget
    {
        explicit Wide(QWidget* parent) : QWidget(parent, Qt::Tool) { resize(300, 200); }
    };
    QWidget frame;
    frame.resize(700, 600);
    frame.show();
    // The window has to keep its 300 by 200 and leave the middle of the frame free.
    const QPointer<Wide> window = qv::OpenModeless<Wide>(nullptr, &frame);
    EXPECT_EQ(window->size(), QSize(300, 200));
    EXPECT_FALSE(window->geometry().contains(frame.geometry().center()));
    window->close();
}

TEST(ToolWindow, StaysWithARecordThatTheUserWantsToKeep)
{
    struct Record : CQvDialog
    {
        explicit Record(QWidget* opener) : CQvDialog("record", u"Dane"_s, opener) {}
        void reject() override
        {
            if (mayGo)
                CQvDialog::reject();
        }
        bool mayGo = false;
    };
    CQvDialog list("list", u"Lista"_s);
    list.show();
    Record record(&list);
    record.show();
    // Closing the list first asks the window that belongs to it, which ends in Record::reject().
    // As that does nothing yet, both must stay open.
    list.close();
    EXPECT_TRUE(list.isVisible());
    EXPECT_TRUE(record.isVisible());
    record.mayGo = true;
    list.close();
    EXPECT_FALSE(list.isVisible());
    EXPECT_FALSE(record.isVisible());
}

TEST(ToolWindow, ClosedWhileItAsksStaysUntilTheAnswer)
{
    QPointer<CQvDialog> window = qv::OpenModeless<CQvDialog>(nullptr, "asking", u"Okno"_s);
    bool wasThere = false;
    QTimer::singleShot(0, [&] {
        // The box has this window as its parent, and deleting a parent deletes its children. If
        // the window went now, the box would vanish while QvMessageBox is still running.
        window->close(); // by an update from the centre, say
        // Gives a deletion that was merely put off enough time to happen, so that wasThere tells
        // whether it really waits for the answer.
        QTest::qWait(200);
        wasThere = window;
        QApplication::activeModalWidget()->close();
    });
    QvMessageBox(u"Czy na pewno?"_s, {.parent = window});
    EXPECT_TRUE(wasThere);
    // Once the box is answered the window that was closed must go without a further request.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window; }));
}
