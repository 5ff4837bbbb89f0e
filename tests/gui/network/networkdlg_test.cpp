// The network window, from typed observations to points on the map.
#include "../shell/ownjob.h"
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "core/selection/numberedpoints.h"
#include "gui/network/networkdlg.h"
#include "gui/network/networkreportdlg.h"
#include "gui/network/networkrowdlg.h"
#include "gui/network/networksavedlg.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcontrols/lists/qvlistctrlex.h"
#include "qvcontrols/test/typing.h"
#include "qvcontrols/test/windows.h"

#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Checks of the window and its row dialogs against the shared demo job, which is opened in place.
// Settings and box answers are declared before the program, so they stand before it starts and
// last until it is gone. The constructor body opens the job once all three exist.
class NetworkWindow : public testing::Test
{
protected:
    NetworkWindow() { EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError()); }

    // The arrows beside tabs that do not all fit have no text to show.
    template <typename Open>
    static void CheckLook(const QString& name, Open open)
    {
        // The qualified name is needed: inside the class a plain CheckLook would find this member
        // and not the function that does the check. Faults that mention "Scroll" are dropped
        // before the assertion, and whatever is left fails the test.
        std::vector<std::string> faults = qv::test::CheckLook(name, open);
        std::erase_if(faults, [](const std::string& fault) { return fault.find("Scroll") != std::string::npos; });
        EXPECT_THAT(faults, IsEmpty()) << name.toStdString();
    }

    template <typename Row>
    void CheckRowDlg(const QString& name, const Row& row, typename NetworkRowDlg<Row>::Task task)
    {
        // The factory captures the desk, the task and the row by reference, so it may run only
        // during this call. The model is empty; the dialog shows just the row it is given.
        NetworkDesk desk{program, qv::NetworkModel()};
        CheckLook(name, [&] { return std::make_unique<NetworkRowDlg<Row>>(desk, task, row, nullptr, nullptr); });
    }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
};

// A job of its own: computations leave their report beside it.
class NetworkJob : public testing::Test, protected qv::test::OwnJob
{
protected:
    NetworkJob()
    {
        // The job file comes from the OwnJob base, which is complete before the members and this
        // body. The origin is the middle of all that the map holds, so the network built around it
        // has coordinates that the job's system accepts.
        EXPECT_FALSE(program.Document().OpenJob(job).IsError());
        const CQvRect extent = program.Database().GetWholeExtent();
        origin = {(extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2};
    }

    // The sides of a quadrilateral and the directions at its corners, as they are measured on the ground.
    std::string MeasuredNetwork() const
    {
        // Writes the observations from the true corners, so a test knows what the adjustment must
        // find again. Each of the 4 corners opens a section with its own number and lists the 3
        // others, which makes 4 * (1 + 3) = 16 lines of directions. Corners count from 0 here and
        // from 1 in the file.
        const CQvUcs& ucs = program.Document().Database().GetJob().ucs;
        const QvPoints2 truth = Truth();
        std::string text;
        for (std::size_t from = 0; from < truth.size(); ++from) {
            text += qv::Format("[KIERUNKI_B]\n%i\n", from + 1);
            for (std::size_t to = 0; to < truth.size(); ++to) {
                if (to == from)
                    continue;
                // As well as a good instrument measures it.
                const double length = GMVectLen(truth[from], truth[to]) + ((from + to) % 2 == 0 ? 0.004 : -0.004);
                // Angles go out in grads. The length between map coordinates contains the
                // correction of the coordinate system, so it is taken off here to get the length
                // on the ground.
                text +=
                    qv::Format("%i,%.5lf,0.0005,%.4lf,0.01\n", to + 1, GMRad2Grad(GMVectAngle(truth[from], truth[to])),
                               length - ucs.LenCorrection(truth[from], length));
            }
        }
        text += "[PUNKTY STAŁE]\n"_pl;
        // Corners 1 and 2 are given as fixed, which leaves 3 and 4 to be computed. The tests below
        // rely on this when they expect two computed points and the number 3 for the first of
        // them.
        for (std::size_t i = 0; i < 2; ++i)
            text += qv::Format("GEPPGD,%i,%.3lf,%.3lf\n", i + 1, truth[i].x, truth[i].y);
        return text;
    }
    QvPoints2 Truth() const
    {
        // The order matters: the first two are the fixed points, and index 2 is what the first row
        // of the results is compared with.
        return {
            origin, {origin.x + 10, origin.y + 120}, {origin.x + 90, origin.y + 20}, {origin.x + 80, origin.y + 100}};
    }

    template <typename Dialog, typename Answer>
    void WhenAsked(Answer answer)
    {
        // Must be called before the click that opens the dialog. A modal dialog keeps its caller
        // waiting in an event loop of its own, and the timer fires there. The answer is copied
        // into the lambda because this method has returned by then.
        QTimer::singleShot(0, &program, [answer] {
            // If another kind of window is in front, the assertion leaves just this lambda;
            // neither the answer nor accept() is run.
            auto* dialog = qobject_cast<Dialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            answer(*dialog);
            // QFileDialog makes accept() protected, so it is called through the base class, where
            // it is public. The call is virtual and still reaches the dialog's own version.
            static_cast<QDialog*>(dialog)->accept();
        });
    }
    void Load(const std::filesystem::path& file)
    {
        // The path may be captured by reference, as the click below returns only after the dialog
        // has been answered.
        WhenAsked<QFileDialog>([&](QFileDialog& files) { files.selectFile(qv::PathToQt(file)); });
        Click("load");
    }
    // Finds the button by its object name. QAbstractButton::click() does nothing on a disabled
    // button, so a step taken too early shows up in the checks that follow and not here.
    void Click(const char* button) { window->findChild<QAbstractButton*>(QLatin1StringView(button))->click(); }
    CQvListCtrlEx& List(const char* name) { return *window->findChild<CQvListCtrlEx*>(QLatin1StringView(name)); }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    CQvPoint2 origin;
    // Made by each test, because the kind of network differs. As the last member it is destroyed
    // first, while the program it works on still exists.
    std::unique_ptr<CAdjustmentHorizontalNetworkDlg> window;
};

} // namespace

TEST_F(NetworkWindow, ShowsAllTexts)
{
    using enum qv::NetworkKind;
    // One window class serves three kinds of computation, so each kind is checked separately, then
    // one dialog for every type of row and finally the dialogs for saving and for the report.
    for (const auto& [kind, name] :
         {std::pair{Adjustment, u"network"_s}, {Traverses, u"traverses"_s}, {Intersection, u"intersection"_s}})
        CheckLook(name, [&] { return std::make_unique<CAdjustmentHorizontalNetworkDlg>(program, kind); });
    // The three tasks are spread over the row types. This row has a left and a centre number but
    // no right one, so filled and empty fields are seen together.
    CheckRowDlg(u"angle"_s, ANGLEDATA_STC{.left = "12", .centre = "13", .angle = 123.4567},
                NetworkRowDlg<ANGLEDATA_STC>::Task::ChangeOne);
    CheckRowDlg(u"edge"_s, EDGEDATA_STC(), NetworkRowDlg<EDGEDATA_STC>::Task::Enter);
    CheckRowDlg(u"direction"_s, DIRECTIONDATA_STC(), NetworkRowDlg<DIRECTIONDATA_STC>::Task::ChangeSeveral);
    CheckRowDlg(u"point"_s, CONSTPNT_STC(), NetworkRowDlg<CONSTPNT_STC>::Task::Enter);
    CheckLook(u"save"_s, [] {
        return std::make_unique<CHNetworkSave2BaseDlg>(NetworkSaveOffer{true, true, true, true, true}, nullptr);
    });
    NetworkDesk desk{program, qv::NetworkModel()};
    CheckLook(u"report"_s, [&] { return std::make_unique<CHNetworkReportDlg>(desk, nullptr); });
}

TEST_F(NetworkWindow, ChangingAValueLeavesTheNumberOfThePointAlone)
{
    NetworkDesk desk{program, qv::NetworkModel()};
    DIRECTIONDATA_STC row, changed;
    row.number = "ST 1"; // as an instrument wrote it
    // The dialog hands its row to this function and learns from the result whether it was taken.
    // Here it is kept for the checks below.
    const auto store = [&](const DIRECTIONDATA_STC& given) {
        changed = given;
        return true;
    };
    using Dialog = NetworkRowDlg<DIRECTIONDATA_STC>;
    Dialog dialog(desk, Dialog::Task::ChangeOne, row, store, nullptr);
    // Only the direction is typed. A number typed into a dialog loses its inner space, as "8 a"
    // becomes "8a" in the next test, but "ST 1" was not touched and must come back with its space.
    dialog.findChild<QLineEdit*>(u"Kierunek"_s)->setText(u"12.5"_s);
    dialog.accept();
    EXPECT_EQ(changed.number, "ST 1");
    EXPECT_EQ(changed.angle, 12.5);
}

TEST_F(NetworkWindow, AFaultLeadsToItsField)
{
    NetworkDesk desk{program, qv::NetworkModel()};
    std::vector<ANGLEDATA_STC> angles;
    // Collects each row that the dialog gives away, so the size of the vector tells how many times
    // accept() succeeded.
    const auto store = [&](const ANGLEDATA_STC& row) {
        angles.push_back(row);
        return true;
    };
    NetworkRowDlg<ANGLEDATA_STC> dialog(desk, NetworkRowDlg<ANGLEDATA_STC>::Task::Enter, {}, store, nullptr);
    const auto field = [&](const char* name) { return dialog.findChild<QLineEdit*>(QLatin1StringView(name)); };
    // The field at fault is the later one of an equal pair. In 5, 5, 7 the centre repeats the left
    // point; in 5, 7, 5 the right one repeats the left; in 5, 7, 7 the right one repeats the
    // centre.
    for (const auto& [left, centre, right, faulty] :
         {std::tuple{"5", "5", "7", "Numer(C)"}, {"5", "7", "5", "Numer(P)"}, {"5", "7", "7", "Numer(P)"}}) {
        field("Numer(L)")->setText(QLatin1StringView(left));
        field("Numer(C)")->setText(QLatin1StringView(centre));
        field("Numer(P)")->setText(QLatin1StringView(right));
        // The focus starts on a field that is never the faulty one, so finding it elsewhere after
        // accept() proves that the dialog moved it.
        field("Numer(L)")->setFocus();
        dialog.accept();
        EXPECT_EQ(boxes.texts.back(), "Powtórzony punkt!");
        EXPECT_EQ(dialog.focusWidget(), field(faulty)) << left << centre << right;
        EXPECT_TRUE(field(faulty)->hasSelectedText());
    }
    // The last round left 5, 7, 7, so a new right number is enough to make the row valid. Spaces
    // go from the number, and the no-break space between thousands and the one at the end do not
    // disturb the length.
    field("Numer(P)")->setText(u"8 a"_s);
    field("Bok(LC)")->setText(u"1\u00a0250.5 "_s);
    dialog.accept();
    // One row in all: the three refused rounds stored nothing.
    ASSERT_EQ(angles.size(), 1U);
    EXPECT_EQ(angles[0].right, "8a");
    EXPECT_EQ(angles[0].lengthLC, 1250.5);
}

TEST_F(NetworkWindow, ThePageInFrontHasTheKeyboard)
{
    CAdjustmentHorizontalNetworkDlg window(program, qv::NetworkKind::Adjustment);
    const auto hasKeyboard = [&](const char* name) {
        // The window is not shown in this test. QWidget::focusWidget() still names the child that
        // was last given the focus, whether or not the window is active.
        return window.focusWidget() == window.findChild<QWidget*>(QLatin1StringView(name));
    };
    EXPECT_TRUE(hasKeyboard("networkRows1"));
    // Page 5 holds the computed points; the other tests use the same index.
    window.findChild<QTabWidget*>(u"pages"_s)->setCurrentIndex(5);
    EXPECT_TRUE(hasKeyboard("computedPoints"));
}

TEST_F(NetworkJob, GoesFromAFileOfObservationsToPointsOfTheMap)
{
    window = std::make_unique<CAdjustmentHorizontalNetworkDlg>(program, qv::NetworkKind::Adjustment);
    window->show();
    const std::filesystem::path data = job.parent_path() / "dane.txt";
    ASSERT_FALSE(qv::WriteTextFile(data, MeasuredNetwork()).IsError());
    Load(data);
    ASSERT_FALSE(boxes.texts.empty());
    // All 16 lines count as directions, the 4 that name a station among them.
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Punkty stałe: 2\nKierunki: 16"));

    // Approximate coordinates come first; the message then says that the adjustment can be done.
    Click("approximate");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Możesz teraz realizować wyrównanie"));
    Click("adjust");
    CQvListCtrlEx& computed = List("computedPoints");
    // Four corners less the two fixed ones. The test stops here on another count, since the rows
    // are read below.
    ASSERT_EQ(computed.GetRowCount(), 2);
    // The first row is point 3. The tolerance of 0.02 leaves room for the errors of 0.004 put into
    // the lengths.
    EXPECT_NEAR(qv::LeadingReal(computed.GetDisplayInfo(0, 4).text), Truth()[2].x, 0.02);
    // Every side was measured from both ends but is listed once: 4 * 3 / 2 = 6.
    EXPECT_EQ(List("adjustedSides").GetRowCount(), 6);
    const auto* summary = window->findChild<QLabel*>(u"summary"_s);
    // No terrain height has been typed yet, so the summary says that lengths were treated as at
    // sea level. The note is gone once a height is given further down.
    EXPECT_TRUE(summary->text().contains(u"jak na poziomie morza"_s));
    EXPECT_GT(std::filesystem::file_size(job.parent_path() / "WYZN_WSP.TXT"), 1000U);

    // Without a code nothing is stored; the window leads to the point.
    const std::size_t before = program.Database().CountObjects(OBJSEL::Points);
    // Does nothing by itself: WhenAsked accepts the dialog afterwards, so it is taken just as it
    // is offered.
    const auto ok = [](QDialog&) {};
    WhenAsked<QDialog>(ok);
    Click("save");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Nieprawidłowy lub nieuzupełniony kod dla punktu numer: 3"));
    EXPECT_EQ(program.Database().CountObjects(OBJSEL::Points), before);

    // Both computed points get the code in one go, as the save above was refused for want of it.
    computed.SetSelected({0, 1});
    WhenAsked<QDialog>([](QDialog& dialog) { dialog.findChild<QLineEdit*>(u"Kod"_s)->setText(u"GEPPGD"_s); });
    Click("change");
    // Class 1 ends between the error of the place and those along the axes, each with this error of the fixed points.
    const auto shown = [&](int column) { return qv::LeadingReal(computed.GetDisplayInfo4Edit(0, column).text); };
    const double endOfClass = 0.105, ofPlace = shown(8), alongAxis = std::max(shown(6), shown(7));
    ASSERT_GT(ofPlace, alongAxis);
    // With p for the place, a for the axis and f for this value, f * f = 0.105 * 0.105 - (p * p +
    // a * a) / 2. For p = 0.005 and a = 0.004 that gives f = 0.104902; the error of the place
    // becomes 0.105021, just past the limit, and the one along the axis 0.104979, just below it. A
    // class of 2 then shows that the place decides.
    const double ofFixed = std::sqrt(endOfClass * endOfClass - (ofPlace * ofPlace + alongAxis * alongAxis) / 2);
    boxes.answer = QvButton::Yes; // he wants the accuracy on the map, and is led to the field that it needs
    WhenAsked<QDialog>(ok);
    Click("save");
    EXPECT_EQ(window->findChild<QTabWidget*>(u"pages"_s)->currentIndex(), 0);
    // Nine decimals, because the two errors lie very close to the limit on either side and a
    // rounded value could push both to the same side. The decimal comma is what a user would type.
    window->findChild<QLineEdit*>(u"fixedError"_s)->setText(QString::number(ofFixed, 'f', 9).replace(u'.', u','));
    boxes.texts.clear();
    window->findChild<QLineEdit*>(u"jobNumber"_s)->setText(u"GK.7.2027"_s);
    WhenAsked<QDialog>(ok);
    Click("save");
    const auto stored = program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GEPPGD"));
    // The two new points are the last of their code, so the second from the end is the first one
    // stored.
    const MapObject& point = *program.Database().GetObjectByHandle(stored[stored.size() - 2]);
    EXPECT_EQ(point.ValueOf("BLP"), "2");
    EXPECT_EQ(point.ValueOf("KRG.n"), "GK.7.2027");
    EXPECT_EQ(program.Database().CountObjects(OBJSEL::Points), before + 2);
    EXPECT_TRUE(program.Document().IsModified());
    window->findChild<QTabWidget*>(u"pages"_s)->setCurrentIndex(5);
    EXPECT_FALSE(window->findChild<QAbstractButton*>(u"save"_s)->isEnabled()) << "until there are other results";

    // One of the fixed points, then the other one, too.
    boxes.answer = QvButton::No;
    window->findChild<QTabWidget*>(u"pages"_s)->setCurrentIndex(0);
    List("networkRows1").SetSelected({0});
    // The first pass stores the selected fixed point without a question. The second offers both,
    // so the one already on the map raises the question about similar coordinates, is declined
    // with No, and the other is added. Together with the two computed points that makes 4.
    for (const bool onlySelected : {true, false}) {
        EXPECT_THAT(boxes.texts, IsEmpty());
        WhenAsked<QDialog>(
            [=](QDialog& dialog) { dialog.findChild<QAbstractButton*>(u"onlySelected"_s)->setChecked(onlySelected); });
        Click("save");
    }
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("podobnych współrzędnych")));
    EXPECT_EQ(program.Database().CountObjects(OBJSEL::Points), before + 4);

    boxes.texts.clear();
    window->reject(); // everything is stored: no question
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_FALSE(window->isVisible());

    // But there is one about what was changed since, until the map has taken its points.
    window->show();
    CQvListCtrlEx& directions = List("networkRows2");
    window->findChild<QTabWidget*>(u"pages"_s)->setCurrentIndex(1);
    // Deleting a row counts as a change, so closing asks again. The answer is still No, which
    // keeps the window open.
    directions.SetSelected({1});
    Click("delete");
    window->reject();
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Wprowadzone dane nie zostały zapisane"));
    window->findChild<QLineEdit*>(u"terrainHeight"_s)->setText(u"190"_s);
    // In the first round the user declines the map's question, so the results stay unsaved and
    // closing is refused. In the second the points are taken. The answer is No again before
    // reject(), so the window could not close if it still asked.
    for (const bool areTaken : {false, true}) {
        EXPECT_TRUE(window->isVisible());
        Click("adjust");
        EXPECT_FALSE(summary->text().contains(u"jak na poziomie morza"_s));
        boxes.answer = areTaken ? QvButton::Yes : QvButton::No;
        WhenAsked<QDialog>(ok);
        Click("save");
        EXPECT_EQ(window->focusWidget(), &computed) << "the next Enter closes nothing";
        boxes.answer = QvButton::No;
        window->reject();
    }
    EXPECT_FALSE(window->isVisible());
}

TEST_F(NetworkJob, ClosesWithoutAQuestionWhenAllStandsInTheFile)
{
    window = std::make_unique<CAdjustmentHorizontalNetworkDlg>(program, qv::NetworkKind::Intersection);
    window->show();
    const std::filesystem::path data = job.parent_path() / "dane.txt";
    ASSERT_FALSE(qv::WriteTextFile(data, MeasuredNetwork()).IsError());
    // The file already holds all that was loaded, so there is nothing to lose. The texts are
    // cleared first, because loading leaves a message of its own.
    Load(data);
    boxes.texts.clear();
    window->reject();
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_FALSE(window->isVisible());
}

TEST_F(NetworkJob, TakesFromTheMapOnlyWhatIsMissing)
{
    window = std::make_unique<CAdjustmentHorizontalNetworkDlg>(program, qv::NetworkKind::Adjustment);
    window->show();
    Click("ownNumber");
    const MapObject& stone =
        *program.Database().GetLiveObject(FindPointsByName(program.Database(), "5", "GEPPGD").at(0));
    const std::filesystem::path data = job.parent_path() / "dane.txt";
    // Three cases in one file: point 5 without coordinates, a name that the map does not have, and
    // point 11 with coordinates that differ from those on the map. They become rows 0, 1 and 2.
    const std::string moved = qv::Format("GEPPGD,11,%.2lf,%.2lf\n", origin.x, origin.y);
    ASSERT_FALSE(qv::WriteTextFile(data, "[PUNKTY STAŁE]\nGEPPGD,5,,\nGEPPGD,none,,\n"_pl + moved).IsError());
    Load(data);
    boxes.texts.clear();
    Click("complete");
    // Reads the list anew at each call, so it shows the state after the points were completed.
    const auto x = [this](int row) { return qv::LeadingReal(List("networkRows1").GetDisplayInfo(row, 2).text); };
    EXPECT_NEAR(x(0), stone.position.x, 0.01);
    EXPECT_NEAR(x(2), origin.x, 0.01) << "as it was given, though the map has another place";
    window->reject();
    EXPECT_FALSE(window->isVisible()) << "nothing was typed";
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(NetworkJob, DirectionsAreLedToTheWindowThatTakesThem)
{
    window = std::make_unique<CAdjustmentHorizontalNetworkDlg>(program, qv::NetworkKind::Traverses);
    window->show();
    const std::filesystem::path data = job.parent_path() / "dane.txt";
    ASSERT_FALSE(qv::WriteTextFile(data, MeasuredNetwork()).IsError());
    Load(data);
    // The window for traverses has no list for directions. It counts the 16 lines it left out and
    // names the command that accepts them.
    EXPECT_THAT(boxes.texts.back(), HasSubstr("nie ma listy: 16.\nPrzyjmie je polecenie 'Ścisłe wyrównanie"));
}

TEST_F(NetworkJob, EscapeThrowsNoTypingAway)
{
    window = std::make_unique<CAdjustmentHorizontalNetworkDlg>(program, qv::NetworkKind::Traverses);
    window->show();
    WhenAsked<QDialog>([this](QDialog& dialog) {
        dialog.findChild<QLineEdit*>(u"Kod"_s)->setText(u"GEPPGD"_s);
        dialog.findChild<QLineEdit*>(u"Numer"_s)->setText(u"A 1"_s);
        const auto type = [&](const QString& field, double value) {
            dialog.findChild<QLineEdit*>(field)->setText(QString::number(value, 'f', 2));
        };
        type(u"X"_s, 1);
        type(u"Y"_s, 2);
        // Refused, and the dialog stays open with what was typed, so the next lines can correct
        // the coordinates.
        dialog.accept(); // outside the coordinate system
        type(u"X"_s, origin.x);
        type(u"Y"_s, origin.y);
        // Queued, so it runs after the accept() with which WhenAsked ends. The row is stored
        // first, then a dialog that is still open is closed and the click on "new" can return.
        QTimer::singleShot(0, &dialog, &QDialog::reject);
    });
    Click("new");
    boxes.texts.clear();
    // Yes would let the window close if Escape reached it, so its staying open is not owed to the
    // answer.
    boxes.answer = QvButton::Yes;
    const QList<CQvListCtrlEx*> lists = window->findChildren<CQvListCtrlEx*>();
    // The lists of the pages behind are found as well; the visible one belongs to the page in
    // front.
    auto* list = *std::ranges::find_if(lists, &QWidget::isVisible);
    list->setFocus();
    QTest::keyClick(list, Qt::Key_Escape);
    EXPECT_TRUE(window->isVisible());
    EXPECT_THAT(boxes.texts, IsEmpty()) << "it ended what was typed into a cell";
    boxes.answer = QvButton::No;
    window->reject();
    EXPECT_TRUE(window->isVisible());
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Wprowadzone dane nie zostały zapisane"));
    // Closing the program asks the same window and is refused with it while the answer is No.
    EXPECT_FALSE(program.Frame().close());
    boxes.answer = QvButton::Yes;
    window->reject();
    EXPECT_FALSE(window->isVisible());
}
