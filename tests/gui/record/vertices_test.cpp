// The geometry of an object is drawn on the map and changed in the list of its record.
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "core/editing/vertexedit.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/editing/record/recordvertsadddlg.h"
#include "gui/editing/record/recordvertsdlg.h"
#include "gui/editing/record/vertexlistctrl.h"
#include "gui/program/tesseraapp.h"
#include "qvcontrols/test/windows.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Each test gets a fresh program with the demo job open and the view zoomed in on one spot. The
// helpers below press the buttons of a record, click on the map in map coordinates and read the
// vertices back.
class RecordVertices : public testing::Test
{
protected:
    RecordVertices()
    {
        // An EXPECT stands here because the ASSERT macros return from the function, which a
        // constructor does not allow. If the job fails to open, the test body still runs.
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(900, 700);
        program.Frame().show();
        // The square is 100 units wide, so a click 20 units from the corner lands well inside the
        // view. The frame gets its size and is shown first, because the zoom has to fit a view
        // that has its size.
        program.View().ZoomToRect({corner.x - 50, corner.y - 50, corner.x + 50, corner.y + 50});
    }

    CGDatabase& database() { return program.Database(); }

    // One that may have arcs and stands on plain vertex points.
    const CODESTC& DrawnCode(CodeType type)
    {
        // Takes the first code in the order of the register that meets the conditions. The tests
        // thus depend on the properties of a code and not on its name.
        for (const auto& code : program.Document().Register().GetCodes()) {
            const qv::VertexRules rules(program.Document().Register(), *code);
            if (code->type == type && rules.allowsArcs && rules.hasVertexPointCode && !rules.hasTwoLists &&
                code->settings.rights.Has(CodeRight::Insert))
                return *code;
        }
        // Googletest reports the exception as a failure of the running test, so a register without
        // such a code does not go unnoticed.
        throw std::runtime_error("no such code");
    }

    CRecordDlg& Open(const CODESTC& code)
    {
        // The request carries a prepared object that has a code but no vertices yet. What a test
        // finds in the list later was put there by its own steps.
        qv::RecordRequest request{.mode = qv::RecordMode::Complete, .prepared = MapObject(code)};
        OpenRecord(program, std::move(request));
        // The last child is taken as the record just opened, since Qt appends new children at the
        // end of the list.
        CRecordDlg& record = *program.Frame().findChildren<CRecordDlg*>().last();
        auto* tabs = record.findChild<QTabWidget*>();
        // The page is found by its title and not by a fixed index, since its place among the tabs
        // may differ from code to code.
        for (int i = 0; i < tabs->count(); ++i)
            if (tabs->tabText(i) == u"Geometria")
                tabs->setCurrentIndex(i);
        return record;
    }
    // Other pages have buttons of the same names.
    static void Press(CRecordDlg& record, const QString& button)
    {
        record.findChild<CRecordVertsDlg*>()->findChild<QPushButton*>(button)->click();
    }
    void Click(const CQvPoint2& place)
    {
        // The place is converted at the moment of the click, so it follows the zoom the view has
        // then.
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(place));
    }
    void Escape() { QTest::keyClick(&program.View(), Qt::Key_Escape); }
    // Reads the object under edit anew at each call, so a test may ask again after every step
    // without opening the record again.
    static PartList<VERTSTC> Vertices(CRecordDlg& record) { return record.Edit().Object().Parts().visible; }
    std::size_t CountPoints() { return database().CountObjects(OBJSEL::Points, true); }

    // In these tests x grows to the north and y to the east: MayBeNamed adds its "north" to x, and
    // the lines built further down add their "east" to y.
    const CQvPoint2 corner{5701000, 6498000};
    // The order of these members matters. They are built from top to bottom and destroyed in
    // reverse, so the settings and the answers to message boxes are there before the program
    // starts and outlast it.
    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
};

} // namespace

TEST_F(RecordVertices, AreDrawnOnTheMapAndMarkedInTheList)
{
    const OBJHANDLE there = database().AddVertexPoint(corner);
    // Counted after the point at the corner was added. The comparison at the end therefore expects
    // that point to survive while the points drawn for the record disappear.
    const std::size_t before = CountPoints();
    CRecordDlg& record = Open(DrawnCode(CodeType::Line));
    Press(record, u"pick"_s);
    // The record steps aside while the map takes the clicks, and Escape brings it back with what
    // was drawn.
    EXPECT_FALSE(record.isVisible());
    Click(corner); // takes the point that stands there
    Click({corner.x + 20, corner.y});
    Click({corner.x + 20, corner.y + 20});
    Escape();
    ASSERT_TRUE(record.isVisible());
    ASSERT_EQ(Vertices(record).size(), 3u);
    // A vertex holds the index of a point and not a position. Equal indexes prove that the click
    // took the existing point and did not put a second one on the same place.
    EXPECT_EQ(Vertices(record)[0].point, there.Index());

    auto* list = record.findChild<VertexListCtrl*>();
    EXPECT_EQ(list->GetRowCount(), 4); // the next one has its place, too
    list->SelectRow(0);
    auto* marks = record.findChild<QComboBox*>(u"marks"_s);
    // The entries carry the bits of their flags as data, so the entry is found without relying on
    // its text or position.
    marks->setCurrentIndex(marks->findData(VertexFlags(VertexFlag::ArcStart).ToBits()));
    // QComboBox sends activated only when a user picks an entry, not on setCurrentIndex, so the
    // test has to send it.
    emit marks->activated(marks->currentIndex());
    EXPECT_TRUE(Vertices(record)[0].flags.Has(VertexFlag::ArcStart));

    list->SelectRow(1);
    Press(record, u"remove"_s);
    EXPECT_EQ(Vertices(record).size(), 2u);
    // The check of the find button below needs this undo. With the middle vertex still missing,
    // the one at +20, +20 would stand in row 1 and not in row 2.
    Press(record, u"undo"_s);
    EXPECT_EQ(Vertices(record).size(), 3u);
    Press(record, u"find"_s);
    Click({corner.x + 20, corner.y + 20});
    EXPECT_EQ(list->GetSelected(), std::vector<int>{2});

    // Dropping the drawn vertices must not raise a question, hence the check for an empty list of
    // box texts.
    record.reject();
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
    EXPECT_EQ(CountPoints(), before); // what was drawn for it is gone
}

TEST_F(RecordVertices, OfACircleComeFromItsCentreAndRim)
{
    CRecordDlg& record = Open(DrawnCode(CodeType::Area));
    Press(record, u"circle"_s);
    Click(corner);
    // The rim point lies 10 units east of the centre, so the radius is 10. The second of the four
    // vertices is expected a quarter turn away, 10 units north of the centre.
    Click({corner.x, corner.y + 10});
    // No Escape is sent here: the second click completes the circle, and the record has to come
    // back by itself.
    ASSERT_TRUE(record.isVisible());
    ASSERT_EQ(Vertices(record).size(), 4u);
    // The clicks go through whole screen pixels, so the radius comes out close to 10 but not
    // exact. The tolerance of 0.3 allows for that.
    EXPECT_NEAR(database().GetVertexPoint(Vertices(record)[1])->position.x, corner.x + 10, 0.3);
    Press(record, u"move"_s); // nothing is selected but the next place
    EXPECT_TRUE(record.isVisible());
    record.reject();
}

// "Nowy kod..." and the next object of a list leave the page in front.
TEST_F(RecordVertices, OfTheNextCodeHaveItsEdgesAndColumns)
{
    const CGCodeRegister& codes = program.Document().Register();
    CRecordDlg& record = Open(*codes.GetCodeByName("BOSSKA")); // has two lists
    const auto* list = record.findChild<VertexListCtrl*>();
    // The second column from the end. The index is taken once and used again after the change of
    // code, so the new title has to appear in the same place.
    const int kind = list->GetColumnCount() - 2;
    EXPECT_EQ(list->GetColumn(kind).title, u"Rodzaj");
    // The object is exchanged inside the open dialog. The list and the marks have to follow
    // without the page being opened again.
    record.Edit().BeginNew(MapObject(*codes.GetCodeByName("GESSCH")));
    EXPECT_EQ(list->GetColumn(kind).title, u"Niew.");
    // findText gives -1 when there is no such entry, so 0 or more means that the edge is offered.
    EXPECT_GE(record.findChild<QComboBox*>(u"marks"_s)->findText(u"1. krawędź"_s), 0);
    record.reject();
}

TEST_F(RecordVertices, HaveALetterForEveryCommand)
{
    CRecordDlg& record = Open(DrawnCode(CodeType::Area));
    // Lets pending layout events run first, because the check for cut off texts depends on the
    // final sizes of the widgets.
    QCoreApplication::processEvents();
    EXPECT_THAT(qv::test::SharedLetters(record), testing::IsEmpty());
    EXPECT_THAT(qv::test::CutOffTexts(record), testing::IsEmpty());
    // Without the variable the folder is empty and no picture is saved, so a normal run leaves no
    // files behind.
    if (const QString folder = qEnvironmentVariable("QV_SHOTS"); !folder.isEmpty())
        record.grab().save(folder + u"/record-vertices.png"_s);
    record.reject();
}

TEST_F(RecordVertices, MayBeNamed)
{
    const CGCodeRegister& codes = program.Document().Register();
    const CODESTC* line = nullptr;
    const CODESTC* member = nullptr;
    // Looks for an area code whose vertices may be points with a number field. The first match
    // stays, because !line turns down later ones, and line and member are set together, so they
    // fit each other.
    for (const auto& code : codes.GetCodes())
        for (const int number : code->vertexCodes)
            if (const CODESTC* point = codes.GetCodeByNumber(number); !line && code->type == CodeType::Area && point &&
                                                                      point->type == CodeType::Point &&
                                                                      codes.GetCodeFieldDef("_number", point)) {
                line = code.get();
                member = point;
            }
    ASSERT_TRUE(line);
    MapObject named(*member, corner);
    SetEntry(named.EditParts().attributes, *codes.GetCodeFieldDef("_number", member), database().Texts().Add("77-x"));
    const OBJHANDLE point = database().AddObject(named);
    CRecordDlg& record = Open(*line);
    Press(record, u"add"_s);
    auto* dialog = program.Frame().findChild<CRecordVertsAddDlg*>();
    ASSERT_TRUE(dialog);
    auto* name = dialog->findChild<QLineEdit*>(u"name"_s);
    name->setText(u"77-y"_s);
    QTest::keyClick(name, Qt::Key_Return);
    // No point is called 77-y, so Return adds nothing and the dialog stays ready for another name.
    EXPECT_TRUE(Vertices(record).empty());
    name->setText(u"77-x"_s);
    QTest::keyClick(name, Qt::Key_Return);
    ASSERT_EQ(Vertices(record).size(), 1u);
    EXPECT_EQ(Vertices(record)[0].point, point.Index());
    // A name that was found is cleared from the field, so the next one can be typed at once.
    EXPECT_EQ(name->text(), u""_s);
    // Each village has its own 78. Who goes on from a point means the one beside it.
    OBJHANDLE nearest;
    // The far point is added first and the near one last, so nearest ends up as the one 20 units
    // away. A search that took the first 78 it met would pick the one at 6800 and fail.
    for (const double north : {6800.0, 20.0}) {
        MapObject other(*member, {corner.x + north, corner.y});
        SetEntry(other.EditParts().attributes, *codes.GetCodeFieldDef("_number", member), database().Texts().Add("78"));
        nearest = database().AddObject(other);
    }
    // The record now ends at 77-x, which stands on the corner. From there the two candidates are
    // 20 and 6800 units away.
    name->setText(u"78"_s);
    QTest::keyClick(name, Qt::Key_Return);
    ASSERT_EQ(Vertices(record).size(), 2u);
    EXPECT_EQ(Vertices(record)[1].point, nearest.Index());
    dialog->reject();
    // Deletions asked for with deleteLater are carried out here. The record has to stay open after
    // the dialog is gone, and the dialog pointer must not be used from here on.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_TRUE(record.isVisible());
    record.reject();
}

// The centre's boundary mark 2 stands somewhere else.
TEST_F(RecordVertices, CannotBeAMeasuredPointOfAnotherCodeAndItIsNamed)
{
    const CGCodeRegister& codes = program.Document().Register();
    MapObject measured(*codes.GetCodeByName("BOPPIS"), corner);
    SetAttrValue(database(), measured, "_number", "2");
    ASSERT_TRUE(database().AddObject(measured));
    CRecordDlg& record = Open(*codes.GetCodeByName("BOSPAR"));
    Press(record, u"add"_s);
    auto* dialog = program.Frame().findChild<CRecordVertsAddDlg*>();
    ASSERT_TRUE(dialog);
    auto* name = dialog->findChild<QLineEdit*>(u"name"_s);
    name->setText(u"2"_s);
    QTest::keyClick(name, Qt::Key_Return);
    EXPECT_TRUE(Vertices(record).empty());
    const QString problem = dialog->findChild<QLabel*>(u"found"_s)->text();
    EXPECT_TRUE(problem.startsWith(u"Punkt 2 ma kod BOPPIS"_s)) << problem.toStdString();
    dialog->findChild<QCheckBox*>(u"newOnly"_s)->setChecked(false);
    const auto* code = dialog->findChild<QLineEdit*>(u"code"_s);
    EXPECT_TRUE(code->text().startsWith(u"GEPPGD"_s));
    program.Document().Register().GetSettings(codes.GetCodeByName("GEPPGD"))->visible = false;
    name->setText(u"2"_s);
    // setText sends textChanged only when the text differs. The field may still hold the 2, so the
    // signal is sent by hand to make the dialog look again now that the code is hidden.
    emit name->textChanged(name->text());
    QTest::keyClick(name, Qt::Key_Return);
    EXPECT_TRUE(Vertices(record).empty());
    dialog->reject();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    record.reject();
}

// Another window may take the line away with its points.
TEST_F(RecordVertices, MayBeGoneWhenAButtonIsPressed)
{
    MapObject line(DrawnCode(CodeType::Line));
    for (const double east : {0.0, 5.0, 9.0})
        line.EditParts().visible.push_back({database().AddVertexPoint({corner.x, corner.y + east}).Index(), {}});
    const OBJHANDLE handle = database().AddObject(line);
    OpenRecord(program, {.mode = qv::RecordMode::Edit, .object = handle});
    CRecordDlg& record = *program.Frame().findChildren<CRecordDlg*>().last();
    auto* tabs = record.findChild<QTabWidget*>();
    tabs->setCurrentWidget(record.findChild<CRecordVertsDlg*>());
    // Commands that work on a selection get one this way, so their buttons meet vertices that are
    // no longer there.
    record.findChild<VertexListCtrl*>()->selectAll();
    ASSERT_FALSE(database().EraseObject(handle, true).IsError());
    // Ends a command that waits on the map, closes the other visible dialogs and carries out
    // pending deletions. The result tells whether the record is back in view.
    const auto comeBack = [&] {
        QTest::keyClick(&program.View(), Qt::Key_Escape);
        for (QDialog* other : program.Frame().findChildren<QDialog*>())
            if (other != &record && other->isVisible())
                other->reject();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return record.isVisible();
    };
    // A modal dialog runs its own event loop inside click(), so the test would hang there. The
    // timer fires in that loop every 10 ms and closes the dialog.
    QTimer modal; // the catalogue of codes
    QObject::connect(&modal, &QTimer::timeout, [] {
        if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            dialog->reject();
    });
    modal.start(10);
    // Starts at the page of the vertices and goes on to the last one. Pages before it are not
    // visited.
    for (int page = tabs->currentIndex(); page < tabs->count(); ++page) {
        tabs->setCurrentIndex(page);
        for (QPushButton* button : tabs->currentWidget()->findChildren<QPushButton*>()) {
            button->click();
            // comeBack runs only when the press has hidden the record. A failure names the button
            // that caused it.
            EXPECT_TRUE(record.isVisible() || comeBack()) << button->text().toStdString();
        }
    }
}

TEST_F(RecordVertices, MayStandWhereAnErasedObjectStood)
{
    MapObject line(DrawnCode(CodeType::Line));
    for (const double east : {0.0, 5.0, 9.0})
        line.EditParts().visible.push_back({database().AddVertexPoint({corner.x, corner.y + east}).Index(), {}});
    const OBJHANDLE old = database().AddObject(line);
    CRecordDlg& record = Open(*line.code);
    // The new object takes over the vertices of the old line, so both refer to the same points
    // when the old one is erased.
    record.Edit().Change(qv::EditedPart::Vertices,
                         [&](MapObject& copy) { copy.EditParts().visible = line.Parts().visible; });
    ASSERT_FALSE(database().EraseObject(old, true).IsError());
    // Earlier texts are dropped, so a failure prints just the boxes that accept() raised.
    boxes.texts.clear();
    record.accept();
    EXPECT_FALSE(record.isVisible()) << testing::PrintToString(boxes.texts);
}
