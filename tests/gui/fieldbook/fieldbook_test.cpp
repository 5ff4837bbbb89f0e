// A surveyor's way through the window: load, look, correct, compute, store, read the report.
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "gui/fieldbook/greadregisterfile.h"
#include "gui/fieldbook/observationlist.h"
#include "qvcommon/files/safefile.h"
#include "qvcontrols/test/windows.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include <fstream>

using namespace Qt::StringLiterals;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

namespace {

// Drives the window through its widgets, found by object name, with a copy of the Demo job behind
// it in document. Files to load and the reports both lie in the temporary folder, which goes away
// with the fixture.
class FieldBookWindow : public testing::Test
{
protected:
    FieldBookWindow()
    {
        EXPECT_FALSE(document.OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        DocumentSettings changed = document.GetSettings();
        // Report() looks for the report in this folder, so the job's own setting has to be
        // replaced before a window is opened.
        changed.jobsFolder = Folder();
        document.SetSettings(changed);
    }

    std::filesystem::path Folder() const { return qv::PathFromQt(folder.path()); }

    // As GTS-700 writes it, within the area of the job.
    static std::string Book()
    {
        // Angles are in gon. R1 lies 100 m from S1 along y, at bearing 100, and reads 10, so
        // bearings are readings plus 90. Point 101 reads 60 and gets bearing 150: 50 m there is
        // about -35.35 in x and +35.35 in y. Point 102 reads 110 and gets bearing 200, straight
        // back along x. The zenith angle of 100 makes the sights level.
        return "UNITS M,G\nSTN S1,1.500,\nXYZ 5701000.000,6498000.000,100.000\nBKB R1,,10.0000\n"
               "XYZ 5701000.000,6498100.000,100.000\nSS 101,1.500,GUPGZA\nSD 60.0000,100.0000,50.000\n"
               "SS 102,1.500,\nSD 110.0000,100.0000,20.000\n";
    }

    // The stream is a temporary, so it is flushed and closed at the end of this statement and the
    // file can be read at once.
    void Write(const char* name, const std::string& text) const { std::ofstream(Folder() / name) << text; }

    // Of the day.
    std::string Report() const
    {
        // Stays empty when the folder holds no .html file, and then the checks for its contents
        // fail.
        std::string report;
        for (const auto& entry : std::filesystem::directory_iterator(Folder()))
            if (entry.path().extension() == ".html") {
                EXPECT_FALSE(qv::ReadWholeFile(entry.path(), report).IsError());
            }
        return report;
    }

    static void Choose(CGReadRegisterFile& window, const char* format)
    {
        auto* formats = window.findChild<QComboBox*>(u"format"_s);
        formats->setCurrentIndex(formats->findText(QString::fromLatin1(format)));
        // setCurrentIndex() doesn't emit activated(), which Qt keeps for choices made by the user,
        // so it is sent by hand.
        emit formats->activated(formats->currentIndex());
    }

    // The format comes first, because the file is read when its name has been entered and a later
    // change of format reads nothing.
    void Load(CGReadRegisterFile& window, const char* format, const char* name) const
    {
        Choose(window, format);
        auto* file = window.findChild<QLineEdit*>(u"file"_s);
        file->setText(folder.filePath(QString::fromLatin1(name)));
        // setText() doesn't count as finished editing, so the signal is emitted here. Events still
        // queued are then handled before the caller looks at the list.
        emit file->editingFinished();
        QCoreApplication::processEvents();
    }

    static void Press(CGReadRegisterFile& window, const char* button)
    {
        // click() does nothing on a disabled button, so a press that comes too early shows up only
        // in the checks that follow it.
        window.findChild<QPushButton*>(QString::fromLatin1(button))->click();
    }

    // Rows and columns count from 0. The tests use column 1 for the code, 2 for the number, 4 for
    // the distance and 8 for the computed x.
    static std::string Cell(CGReadRegisterFile& window, int row, int column)
    {
        return window.findChild<ObservationList*>()->GetDisplayInfo(row, column).text;
    }

    // The user fills the fields of the dialog that the button opens.
    static void Edit(CGReadRegisterFile& window, const char* button,
                     std::vector<std::pair<const char*, QString>> fields)
    {
        // Must be queued before the press, which doesn't return until the modal dialog is closed.
        // For the same reason the lambda may hold window and fields by reference: both are still
        // alive when it runs.
        QTimer::singleShot(0, &window, [&] {
            auto* dialog = qobject_cast<CGDataRegister*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            EXPECT_THAT(qv::test::CutOffTexts(*dialog), IsEmpty());
            for (const auto& [name, text] : fields)
                dialog->findChild<QLineEdit*>(QString::fromLatin1(name))->setText(text);
            dialog->accept();
        });
        Press(window, button);
    }

    // Where the heights of the selected points go.
    static void NameHeight(CGReadRegisterFile& window, const QString& field)
    {
        // The same order as in Edit: first the answer, then the press that opens the dialog. It
        // works on the rows selected in the list.
        QTimer::singleShot(0, &window, [&] {
            auto* dialog = qobject_cast<CGDataRegister*>(QApplication::activeModalWidget());
            auto* source = dialog->findChild<QComboBox*>(u"heightSource"_s);
            source->setCurrentIndex(source->findText(field));
            dialog->accept();
        });
        Press(window, "change");
    }

    const qv::test::OwnSettings settings;
    QTemporaryDir folder;
    qv::test::BoxAnswers boxes;
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
};

} // namespace

TEST_F(FieldBookWindow, ASurveyBecomesPointsAndAReport)
{
    Write("survey.gts7", Book());
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Topcon GTS-700", "survey.gts7");
    EXPECT_THAT(boxes.texts, IsEmpty());
    auto* list = window.findChild<ObservationList*>();
    // The rows are S1, R1, 101 and 102, then the empty one, so 101 is row 2 and 102 is row 3
    // below.
    EXPECT_EQ(list->GetRowCount(), 5) << "four observations and the empty row";
    // Storing is possible only once the points have been computed.
    EXPECT_FALSE(window.findChild<QPushButton*>(u"ok"_s)->isEnabled());

    Press(window, "compute");
    EXPECT_EQ(Cell(window, 2, 8), "5700964.65");
    EXPECT_THAT(qv::test::CutOffTexts(window), IsEmpty());

    Press(window, "ok");
    // One missing code holds up the whole list: the window stays open and the row at fault is
    // selected, so "change" below works on 102 without a further choice.
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("kodów"))) << "102 has no code";
    EXPECT_TRUE(window.isVisible());
    boxes.texts.clear();

    EXPECT_EQ(list->GetSelected(), std::vector{3});
    // The distance is typed with a decimal comma and shown with a point. It alters the place of
    // 102, so the points are computed again before they are stored.
    Edit(window, "change", {{"code", u"GUPGZA"_s}, {"dist", u"20,5"_s}});
    EXPECT_EQ(Cell(window, 3, 4), "20.5");
    Press(window, "compute");
    window.findChild<QLineEdit*>(u"jobNumber"_s)->setText(u"GK.7.2027"_s);
    Press(window, "ok");
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_FALSE(window.isVisible());

    const CODESTC& code = *document.Register().GetCodeByName("GUPGZA");
    const std::vector<OBJHANDLE> stored = document.Database().FindByNumber(code, "101");
    ASSERT_THAT(stored, SizeIs(1));
    const MapObject& point = *document.Database().GetLiveObject(stored[0]);
    EXPECT_NEAR(point.position.x, 5700964.647, 0.001);
    EXPECT_NEAR(point.position.y, 6498035.353, 0.001);
    // The job number typed in the window ends up as an attribute of the stored point.
    EXPECT_EQ(point.ValueOf("KRG.n"), "GK.7.2027");
    EXPECT_THAT(document.Database().FindByNumber(code, "102"), SizeIs(1));
    EXPECT_TRUE(document.IsModified());

    const std::string report = Report();
    EXPECT_THAT(report, HasSubstr("Topcon GTS-700"));
    EXPECT_THAT(report, HasSubstr("5700964.65"));
}

TEST_F(FieldBookWindow, PointsWhereTheMapHasSomeAreStoredUnlessTheUserWantsNone)
{
    Write("points.txt", "GUPGZA;1;5701000;6498000\n");
    // Marks the cases in which the user just presses Enter, so that the box's own default button
    // is the answer.
    constexpr QvButton enter = {};
    QvButton answer = enter;
    std::size_t asked = 0;
    qv::Program().answerBoxes = [&](const QString&, const QvBoxOptions& options) {
        ++asked;
        return answer == enter ? options.defaultButton : answer;
    };
    const struct
    {
        QvButton answer;
        std::size_t asked, stored;
        bool isClosed;
    } cases[] = {{enter, 0, 1, true}, {enter, 1, 2, true}, {QvButton::No, 2, 2, true}, {QvButton::Cancel, 3, 2, false}};
    for (const auto& one : cases) {
        answer = one.answer;
        CGReadRegisterFile window(document);
        window.show();
        Load(window, "Kod Numer X Y H", "points.txt");
        Press(window, "compute");
        Press(window, "ok");
        EXPECT_EQ(asked, one.asked);
        EXPECT_EQ(window.isVisible(), !one.isClosed);
        EXPECT_THAT(document.Database().FindByNumber(*document.Register().GetCodeByName("GUPGZA"), "1"),
                    SizeIs(one.stored));
    }
}

TEST_F(FieldBookWindow, AStationBeyondTheTypedLimitGivesNoPlaces)
{
    std::string book = Book();
    // R2 lies opposite R1, so it should read 10 + 200 = 210 gon, and 210.0100 is off by 0.01. That
    // is too much for a limit of 0,0001 and well within 0,1. The new row moves 101 from row 2 to
    // row 3.
    book.insert(book.find("SS 101"), "BKB R2,,210.0100\nXYZ 5701000.000,6497900.000,100.000\n");
    Write("survey.gts7", book);
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Topcon GTS-700", "survey.gts7");
    for (const auto& [limit, isKept] : {std::pair{u"0,0001"_s, false}, {u"0,1"_s, true}}) {
        boxes.texts.clear();
        window.findChild<QLineEdit*>(u"limit"_s)->setText(limit);
        Press(window, "compute");
        EXPECT_EQ(Cell(window, 3, 8).empty(), !isKept) << limit.toStdString();
        EXPECT_EQ(boxes.texts.empty(), isKept) << testing::PrintToString(boxes.texts);
    }
}

// The recorder calls the forward sight a known point, and gives the next station no coordinates.
TEST_F(FieldBookWindow, ATraverseIsComputedInOneGo)
{
    // Station 9202 lies 40 m from S1 at bearing 200, so at x 5700960, y 6498000. The sight back to
    // S1 has bearing 0 and reads 0, so readings there are bearings. Point 103 reads 100 at 30 m,
    // which adds 30 to y alone and gives the place expected below.
    Write("traverse.gts7", Book() + "FS 9202,1.500,\nSD 110.0000,100.0000,40.000\nSTN 9202,1.600,\nFS S1,1.600,\n"
                                    "SD 0.0000,100.0000,40.000\nSS 103,1.600,GUPGZA\nSD 100.0000,100.0000,30.000\n");
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Topcon GTS-700", "traverse.gts7");
    // The first press of "complete" supplies what the recorder left out and names 9202 in its
    // message. Computing after that raises no box.
    Press(window, "complete");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("9202")));
    boxes.texts.clear();
    Press(window, "compute");
    EXPECT_THAT(boxes.texts, IsEmpty());
    // Rows 3 and 4 are 102 and the forward sight 9202, both without a code, which would keep the
    // list from being stored. One change covers the two.
    window.findChild<ObservationList*>()->SetSelected({3, 4});
    Edit(window, "change", {{"code", u"GUPGZA"_s}});
    Press(window, "compute");
    Press(window, "ok");
    EXPECT_THAT(boxes.texts, IsEmpty());

    const std::vector<OBJHANDLE> stored =
        document.Database().FindByNumber(*document.Register().GetCodeByName("GUPGZA"), "103");
    ASSERT_THAT(stored, SizeIs(1));
    const CQvPoint2& place = document.Database().GetLiveObject(stored[0])->position;
    EXPECT_NEAR(place.x, 5700960, 0.01);
    EXPECT_NEAR(place.y, 6498030, 0.01);
}

TEST_F(FieldBookWindow, AFileIsReadWhenItIsChosenAndTellsWhatWasLost)
{
    Write("survey.gts7", Book());
    Write("points.txt", "1 5701000 6498000\nx 7\n2 5701010 6498000 100\n");
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Numer   X   Y   H", "points.txt");
    // The line "x 7" is no point and is counted as lost; the two others and the empty row make 3
    // rows.
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("H': 1.")));
    EXPECT_EQ(window.findChild<ObservationList*>()->GetRowCount(), 3);

    // Choosing another format reads nothing, nor does Enter behind the same name.
    Choose(window, "Kod X Y H");
    QTest::keyClick(window.findChild<QLineEdit*>(u"file"_s), Qt::Key_Return);
    QCoreApplication::processEvents();
    // Read again as "Kod X Y H", the first field would be a code and not a number, so the "1" in
    // the number column shows that the old list still stands.
    EXPECT_EQ(Cell(window, 0, 2), "1");

    Load(window, "Geodimeter", "missing.dat");
    // A file that can't be found leaves the list as it was. A file that exists but doesn't fit the
    // format, as below, empties it and the message names the format that would fit.
    EXPECT_EQ(window.findChild<ObservationList*>()->GetRowCount(), 3);
    Load(window, "Numer   X   Y   H", "survey.gts7");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Topcon GTS-700"));
    EXPECT_EQ(window.findChild<ObservationList*>()->GetRowCount(), 1) << "nothing in it is a point";
}

// A new code, a message, another file name: none of them is "Zapisz".
TEST_F(FieldBookWindow, NothingIsStoredThatWasNotAskedFor)
{
    Write("points.txt", "1 5701000 6498000\n");
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Numer   X   Y   H", "points.txt");
    auto* list = window.findChild<ObservationList*>();
    auto* store = window.findChild<QPushButton*>(u"ok"_s);
    list->SetSelected({0});
    QTimer::singleShot(0, &window, [&] {
        auto* dialog = qobject_cast<CGDataRegister*>(QApplication::activeModalWidget());
        auto* code = dialog->findChild<QLineEdit*>(u"code"_s);
        code->setText(u"NOCODE"_s);
        // An unknown code keeps the dialog open with a message, so the same dialog can be
        // corrected and accepted again. Small letters are taken and shown as the register writes
        // them.
        dialog->accept();
        EXPECT_TRUE(dialog->isVisible());
        EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Błędny kod")));
        boxes.texts.clear();
        code->setText(u"gupgza"_s);
        dialog->accept();
    });
    Press(window, "change");
    // The message about the code has been cleared inside the lambda, so the counts of boxes below
    // start from zero.
    EXPECT_EQ(Cell(window, 0, 1), "GUPGZA");
    EXPECT_FALSE(store->isEnabled());
    Press(window, "compute");
    EXPECT_TRUE(store->isEnabled());

    auto* file = window.findChild<QLineEdit*>(u"file"_s);
    boxes.answer = QvButton::No; // the typed code shall not be lost
    file->setFocus();
    file->setText(u"other.txt"_s);
    QTest::keyClick(file, Qt::Key_Return);
    EXPECT_THAT(boxes.texts, SizeIs(1));
    // With No the name goes back to the file that the list came from, with its full path.
    EXPECT_EQ(file->text(), folder.filePath(u"points.txt"_s));
    file->setText(u"third.txt"_s);
    // The new name is still waiting in the field, so the click brings the question about the typed
    // code once more instead of storing the computed point.
    store->click();
    EXPECT_THAT(boxes.texts, SizeIs(2));
    EXPECT_TRUE(window.isVisible());
    EXPECT_FALSE(document.IsModified());
}

TEST_F(FieldBookWindow, RefusedPointsAreNamedAndStayOnTheList)
{
    // The second point lies far from the area of the job and is refused. The first is stored all
    // the same, and the window stays open with row 1 selected.
    Write("points.txt", "GUPGZA;1;5701000;6498000\nGUPGZA;2;1;2\n");
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Kod Numer X Y H", "points.txt");
    Press(window, "compute");
    Press(window, "ok");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Nie zapisano punktów: 1")));
    EXPECT_TRUE(window.isVisible());
    auto* list = window.findChild<ObservationList*>();
    EXPECT_EQ(list->GetSelected(), std::vector{1});
    list->SetSelected({0});
    // A row that is already on the map can't be changed here; a message comes up instead.
    Press(window, "change");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("zapisane już na mapie"));
    boxes.texts.clear();
    // Yes would let the window close even after a question, so the empty list of texts is what
    // proves that none came.
    boxes.answer = QvButton::Yes;
    window.reject();
    EXPECT_THAT(boxes.texts, IsEmpty()) << "nothing typed gets lost";
    EXPECT_THAT(document.Database().FindByNumber(*document.Register().GetCodeByName("GUPGZA"), "1"), SizeIs(1));
}

TEST_F(FieldBookWindow, WhatWasLeftOutIsAskedAboutAgainWhenItsRowIsChanged)
{
    Write("points.txt", "GUPGZA;1;5701000;6498000\nGUPGZA;2;1;2\n");
    // The first window stores point 1, so the same file in the second one meets a point at its own
    // place. Point 2 is refused in both.
    CGReadRegisterFile first(document), window(document);
    first.show();
    Load(first, "Kod Numer X Y H", "points.txt");
    Press(first, "compute");
    Press(first, "ok");
    window.show();
    Load(window, "Kod Numer X Y H", "points.txt");
    const auto questions = [&] {
        boxes.texts.clear();
        Press(window, "compute");
        Press(window, "ok");
        // Compares the whole text, so the boxes about the refused point 2 aren't counted.
        return std::ranges::count_if(boxes.texts, [](const std::string& text) {
            return text == "Występują punkty o podobnych współrzędnych.\nCzy zapisywać te punkty?";
        });
    };
    boxes.answer = QvButton::No;
    EXPECT_EQ(questions(), 1);
    // The No from the first round is remembered for the row. A new number makes it another point,
    // and the question comes back.
    EXPECT_EQ(questions(), 0);
    window.findChild<ObservationList*>()->SetSelected({0});
    Edit(window, "change", {{"number", u"7"_s}});
    EXPECT_EQ(questions(), 1);
}

// Cover and bottom of a manhole under one number; the recorder calls both heights "H".
TEST_F(FieldBookWindow, ABottomWaitsOnTheListForItsField)
{
    // The two lie 2 cm apart under number 12, with heights 101.25 and 98.95. The first is stored;
    // the second is refused, with a message that names the field its height could go to.
    Write("points.txt", "USPPRE;12;5701000;6498000;101.25\nUSPPRE;12;5701000.02;6498000;98.95\n");
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Kod Numer X Y H", "points.txt");
    Press(window, "compute");
    Press(window, "ok");
    ASSERT_THAT(boxes.texts, ElementsAre(HasSubstr("Nie zapisano punktów: 1")));
    EXPECT_THAT(boxes.texts[0], HasSubstr("Rzędnej dolnej"));
    EXPECT_EQ(window.findChild<ObservationList*>()->GetSelected(), std::vector{1});
    // The refused row is still selected, so the choice applies to it. On the next storing its
    // height fills a field of the object already on the map, which is why there is still one
    // object, with 98.95 in RZD.
    NameHeight(window, u"Rzędnej dolnej"_s);
    Press(window, "compute");
    Press(window, "ok");
    EXPECT_FALSE(window.isVisible());
    // The message sums up both presses of "ok": the point from the first and the height from the
    // second.
    EXPECT_THAT(window.WhatWasStored().toStdString(), HasSubstr("Zapisano punktów: 1. Uzupełniono wysokości: 1."));
    const auto stored = document.Database().FindByNumber(*document.Register().GetCodeByName("USPPRE"), "12");
    ASSERT_THAT(stored, SizeIs(1));
    EXPECT_EQ(document.Database().GetLiveObject(stored[0])->ValueOf("RZD"), "98.95");
}

// Only a place that was typed can be wrong.
TEST_F(FieldBookWindow, LocalCoordinatesOfTheInstrumentDoNotKeepASightFromBecomingTheBacksight)
{
    // x and y are the instrument's own, far outside the job's area. Left at 100 they are accepted,
    // but 101 counts as typed and is refused. The kind has changed to Reference in either case.
    const REGISTERDATA_STC sight{
        .kind = RegisterKind::Measured, .recorded = true, .number = "R1", .direction = "10", .x = "100", .y = "200"};
    for (const auto& [x, isAccepted] : {std::pair{u"100"_s, true}, {u"101"_s, false}}) {
        CGDataRegister dialog(document, sight, RegisterField::All);
        dialog.show();
        auto* kind = dialog.findChild<QComboBox*>(u"kind"_s);
        kind->setCurrentIndex(kind->findText(u"Punkt nawiązania"_s));
        dialog.findChild<QLineEdit*>(u"x"_s)->setText(x);
        dialog.accept();
        EXPECT_EQ(dialog.isVisible(), !isAccepted);
        EXPECT_EQ(dialog.GetRecord().kind, RegisterKind::Reference);
    }
}

TEST_F(FieldBookWindow, AFreeStationIsLedToTheResection)
{
    // Puts the two sighted points on the map, at x 5710003 and 5710004. The station has neither
    // coordinates nor a backsight, so both buttons can do no more than point to the resection.
    for (const int number : {9003, 9004}) {
        MapObject point(*document.Register().GetCodeByName("OSPPOM"), {5701000.0 + number, 6498000});
        SetAttrValue(document.Database(), point, "_number", std::to_string(number));
        document.Database().AddObject(point);
    }
    Write("free.gts7", "UNITS M,G\nSTN 77,1.500,\nSS 9003,1.500,\nSD 60.0000,100.0000,50.000\nSS 9004,1.500,\n"
                       "SD 110.0000,100.0000,20.000\n");
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Topcon GTS-700", "free.gts7");
    for (const char* button : {"compute", "complete"}) {
        boxes.texts.clear();
        Press(window, button);
        EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Wcięcie dowolne"))) << button;
    }
}

TEST_F(FieldBookWindow, PlacesOfTheInstrumentThatWereKeptOnceStay)
{
    // The last XYZ follows the sight to 101 and gives the place that the instrument worked out.
    // With no backsight in the book, the sight has no orientation to be computed from.
    Write("survey.gts7", "UNITS M,G\nSTN S1,1.500,\nXYZ 5701000.000,6498000.000,100.000\nSS 101,1.500,GUPGZA\n"
                         "SD 60.0000,100.0000,50.000\nXYZ 5701010.000,6498048.990,100.000\n");
    CGReadRegisterFile window(document);
    window.show();
    Load(window, "Topcon GTS-700", "survey.gts7");
    boxes.answer = QvButton::Yes;
    Press(window, "compute");
    EXPECT_THAT(boxes.texts[0], HasSubstr("Zostawić je?"));
    // The answer is turned round, so if the question came again the places would be given up and
    // the cell below would show it.
    boxes.answer = QvButton::No;
    boxes.texts.clear();
    Press(window, "compute");
    EXPECT_THAT(boxes.texts, Not(Contains(HasSubstr("Zostawić je?"))));
    EXPECT_EQ(Cell(window, 1, 8), "5701010.00");
}

// What stands in no file is gone with the window.
TEST_F(FieldBookWindow, TypedPointsThatAreNotComputedYetAreNotForgotten)
{
    std::string book = Book() + "STN S2,1.500,\nSS 201,1.500,GUPGZA\nSD 60.0000,100.0000,50.000\n";
    // Replaces the 13 characters of "SS 102,1.500,", since a row without a code would stop the
    // storing before the case of interest. S2 has no coordinates, so 201 can't be computed.
    book.replace(book.find("SS 102,1.500,"), 13, "SS 102,1.500,GUPGZA");
    Write("survey.gts7", book);
    // Unchanged, the list comes from a file that can be read again, and the window closes without
    // a box. With 103 and 30 typed into row 3, one box comes and the window stays.
    for (const bool isTyped : {false, true}) {
        CGReadRegisterFile window(document);
        window.show();
        Load(window, "Topcon GTS-700", "survey.gts7");
        window.findChild<ObservationList*>()->SetSelected({3});
        if (isTyped)
            Edit(window, "change", {{"number", u"103"_s}, {"dist", u"30"_s}});
        Press(window, "compute");
        boxes.texts.clear();
        boxes.whenAsked = [](const std::string& text) {
            return text.find("podobnych") != text.npos ? QvButton::Yes : QvButton::No;
        };
        Press(window, "ok");
        EXPECT_EQ(window.isVisible(), isTyped);
        // The bool serves as the expected number of boxes, 0 or 1.
        EXPECT_THAT(boxes.texts, SizeIs(isTyped));
    }
}

TEST_F(FieldBookWindow, TypedObservationsAreNotThrownAwayUnasked)
{
    CGReadRegisterFile window(document);
    window.show();
    // The row comes from no file, so closing the window would lose it. No keeps the window open
    // and Yes lets it go.
    Edit(window, "add", {{"number", u"7"_s}});
    EXPECT_EQ(Cell(window, 0, 2), "7");
    boxes.answer = QvButton::No;
    window.reject();
    EXPECT_TRUE(window.isVisible());
    boxes.answer = QvButton::Yes;
    window.reject();
    EXPECT_FALSE(window.isVisible());
}

TEST_F(FieldBookWindow, LooksRightInEveryTextSize)
{
    Write("survey.gts7", Book());
    // CheckLook gets a function that builds the window, so loading and computing belong to it: the
    // list is judged with its columns filled.
    EXPECT_THAT(qv::test::CheckLook(u"fieldbook"_s,
                                    [&] {
                                        auto window = std::make_unique<CGReadRegisterFile>(document);
                                        Load(*window, "Topcon GTS-700", "survey.gts7");
                                        Press(*window, "compute");
                                        return window;
                                    }),
                IsEmpty());
    const REGISTERDATA_STC record{.kind = RegisterKind::Measured, .code = "GUPGZA", .number = "101"};
    EXPECT_THAT(
        qv::test::CheckLook(u"fieldbook-record"_s,
                            [&] { return std::make_unique<CGDataRegister>(document, record, RegisterField::All); }),
        IsEmpty());
}
