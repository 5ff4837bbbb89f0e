/*
 * Checks the list of objects and the window around it on three levels. The list alone runs on a
 * small database built by hand, where the fate of each object is known. The window then runs on
 * the demonstration job with just a document and a view, its commands triggered by action name and
 * judged by the database, the map and the questions asked. Last comes the whole program, where the
 * record window takes part. The selection ties these together: commands act on the selected rows,
 * and the open record follows them as long as no typed work holds it back.
 */
#include "../../core/exchange/jobfixture.h"
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/program/tesseraapp.h"
#include "gui/shell/gquestion.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/test/windows.h"

#include <QAction>
#include <QApplication>
#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>
#include <QTest>
#include <QTimer>

#include <array>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Column = MultiEditObjList::Column;

// The street was changed in this program, the house removed, and the point 2 is new.
class MultiEditObjLists : public JobTest
{
protected:
    // The order gives each object its state. What is added before the flags are cleared counts as
    // old, the street and the house are then changed and removed, and the point 2 comes last to
    // keep its mark of a new object.
    MultiEditObjLists()
    {
        corner = database.AddObject(MapObject(*codes->GetCodeByName("PKTZAL"), {5700000.126, 6500000}));
        point = AddPoint("GEPPGD", {5700010, 6500020.5}, "10");
        street = database.AddObject(Shape("GELULI", {corner, point}));
        // The ring is closed by naming the first corner again at the end.
        house = database.AddObject(Shape("GESBUD", {corner, point, AddCorner(5700005, 6500090), corner}));
        database.SetAllObjectsFlags(ObjectFlag::Entered | AnyChange, {}); // all this came from the centre
        // Editing works on a copy, and the database learns of the change through the commit.
        MapObject renamed = *database.GetObjectByHandle(street);
        Set(renamed, "ULI.n", "Polna");
        EXPECT_FALSE(database.CommitObjectChange(renamed).IsError());
        EXPECT_FALSE(database.RemoveObject(house).IsError());
        entered = AddPoint("GEPPGO", {5700020, 6500040}, "2");
    }
    OBJHANDLE AddPoint(const char* code, const CQvPoint2& place, std::string_view number)
    {
        MapObject added(*codes->GetCodeByName(code), place);
        Set(added, "_number", number);
        return database.AddObject(added);
    }

    // GetObjects() keeps the objects in the list's own order, and GetIndex() translates a
    // displayed row into a place there. Sorting moves rows, so tests of the order have to go
    // through both.
    static std::vector<OBJHANDLE> Order(const MultiEditObjList& list)
    {
        std::vector<OBJHANDLE> objects;
        for (int row = 0; row < list.GetRowCount(); ++row)
            objects.push_back(list.GetObjects()[std::size_t(list.GetIndex(row))]);
        return objects;
    }
    // Sorting takes the place of a column among those now shown, so the column must be one of
    // them. Direction 1 is ascending and -1 descending.
    static void SortBy(MultiEditObjList& list, Column column, int direction = 1)
    {
        const auto place = std::ranges::find(list.GetColumns(), column) - list.GetColumns().begin();
        list.SetSortColArr({{int(place), direction}}, true);
    }

    OBJHANDLE corner, point, street, house, entered;
};

} // namespace

TEST_F(MultiEditObjLists, ShowWhatObjectsAreAndWhatBecameOfThem)
{
    MultiEditObjList list(database, {Column::Code, Column::Name, Column::X, Column::Status});
    const OBJHANDLE gone = AddPoint("GEPPGD", {5700070, 6500020.5}, "11");
    ASSERT_FALSE(database.EraseObject(gone).IsError());
    // The erased object is left out, and the others take an order of the list's own, not the one
    // given here.
    list.SetObjects({house, gone, street, entered, corner, point});
    EXPECT_THAT(list.GetObjects(), ElementsAre(entered, corner, point, street, house));

    // The expected rows, in that order. New objects are blue, changed ones green and removed ones
    // red, and an invalid colour means the usual one. A plain corner shows neither code nor
    // status. X is rounded to centimetres: 5700000.126 gives 5700000.13.
    const struct
    {
        std::vector<std::string> texts;
        QColor colour;
    } rows[] = {{{"GEPPGO", "2", "5700020.00", "1 - aktualny"}, QColor(0, 0, 255)},
                {{"", "", "5700000.13", ""}, {}},
                {{"GEPPGD", "10", "5700010.00", "1 - aktualny"}, {}},
                {{"GELULI", "Polna", "", "1 - aktualny"}, QColor(0, 150, 0)},
                {{"GESBUD", "", "", "0 - usunięty"_pl}, QColor(255, 0, 0)}};
    for (int row = 0; row < int(std::size(rows)); ++row)
        for (int column = 0; column < list.GetColumnCount(); ++column) {
            const ListCell cell = list.GetDisplayInfo(row, column);
            EXPECT_EQ(cell.text, rows[row].texts[std::size_t(column)]) << row;
            EXPECT_EQ(cell.colour, rows[row].colour) << row;
            // The picture belongs to the first column only.
            EXPECT_EQ(cell.icon.isNull(), column > 0) << row;
        }

    list.SelectAllItems();
    // The object disappears while the list still has its row. The row must then show empty text
    // and drop out of the selection that commands work on.
    ASSERT_FALSE(database.EraseObject(entered).IsError());
    EXPECT_EQ(list.GetDisplayInfo(0, 0).text, "");
    EXPECT_THAT(list.GetSelectedObjects(), ElementsAre(corner, point, street, house));
}

TEST_F(MultiEditObjLists, AreSortedByColumnsAndByWhatWasChanged)
{
    MultiEditObjList list(database, {Column::Code, Column::Name, Column::X});
    list.SetObjects({point, street, house, entered});
    SortBy(list, Column::Code); // as the register numbers them
    EXPECT_THAT(Order(list), ElementsAre(entered, point, house, street));
    // Numbers in names compare as numbers: descending, 10 comes before 2, where plain text order
    // would put 2 first. The house has no name and ends last.
    SortBy(list, Column::Name, -1);
    EXPECT_THAT(Order(list), ElementsAre(street, point, entered, house));
    SortBy(list, Column::X); // first those without a position of their own
    EXPECT_THAT(Order(list), ElementsAre(street, house, point, entered));

    // Row 1 is the house at this moment. The selection belongs to the object, so it must still be
    // the house after the rows have moved twice.
    list.SetSelected({list.GetIndex(1)});
    list.SortByModification();
    EXPECT_THAT(Order(list), ElementsAre(entered, street, house, point));
    // A second call turns the order round. Sorting by a column in between makes the next call
    // start again with the new object first.
    list.SortByModification();
    EXPECT_THAT(Order(list), ElementsAre(point, house, street, entered));
    EXPECT_THAT(list.GetSelectedObjects(), ElementsAre(house));
    SortBy(list, Column::Code);
    list.SortByModification();
    EXPECT_THAT(Order(list), ElementsAre(entered, street, house, point));
}

TEST_F(MultiEditObjLists, PutSelectedRowsFirstAndDropThoseOfErasedObjects)
{
    MultiEditObjList list(database, {Column::Code, Column::Name});
    list.SetObjects({point, street, house});
    SortBy(list, Column::Code); // point, house, street
    // Added objects go to the end without sorting the list again. By code the new point would come
    // first, and SortAgain() puts it there at last.
    list.AddObjects({entered});
    EXPECT_THAT(Order(list), ElementsAre(point, house, street, entered));
    list.SelectObjects({entered, house});
    // Selected rows keep their order among themselves, house before the new point, and so do the
    // rest.
    list.PutSelectedFirst();
    EXPECT_THAT(Order(list), ElementsAre(house, entered, point, street));
    EXPECT_THAT(list.GetSelectedObjects(), ElementsAre(house, entered));
    ASSERT_FALSE(database.EraseObject(house).IsError());
    // Erasing alone leaves the row in place, and this call removes it together with its part in
    // the selection.
    list.DropGoneObjects();
    EXPECT_THAT(Order(list), ElementsAre(entered, point, street));
    EXPECT_THAT(list.GetSelectedObjects(), ElementsAre(entered));
    list.SortAgain();
    EXPECT_THAT(Order(list), ElementsAre(entered, point, street));
}

TEST_F(MultiEditObjLists, GetColumnsBackAmongTheirNeighbours)
{
    MultiEditObjList list(database, {Column::Code, Column::X, Column::Modified});
    // A column goes to its fixed place among the others, whenever it is switched on: Name, turned
    // on after Status, still stands before it. Toggling a column that is shown takes it away.
    list.ToggleColumn(Column::Status);
    list.ToggleColumn(Column::Name);
    list.ToggleColumn(Column::X);
    EXPECT_THAT(list.GetColumns(), ElementsAre(Column::Code, Column::Name, Column::Status, Column::Modified));
    ASSERT_EQ(list.GetColumnCount(), 4);
    EXPECT_EQ(list.GetColumn(2).title, u"Status"_s);
}

namespace {

// The demonstration job with a document and a map view but no main window. The document puts its
// questions to the script, which therefore has to be declared before it.
class MultiEditObj : public testing::Test
{
protected:
    MultiEditObj()
    {
        EXPECT_FALSE(document.OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        // The view needs a real size, as several tests compare the ground it shows.
        view.resize(800, 600);
        view.show();
    }
    // The job must hold at least count objects of the code, because the range is cut without a
    // check.
    std::vector<OBJHANDLE> Objects(const char* code, std::size_t count) const
    {
        const auto objects = document.Database().GetObjectsOfCode(*document.Register().GetCodeByName(code));
        return {objects.begin(), objects.begin() + std::ptrdiff_t(count)};
    }
    OBJHANDLE AddPoint(const CQvPoint2& place)
    {
        return document.Database().AddObject(MapObject(*document.Register().GetCodeByName("GEPPGD"), place));
    }
    static QAction& Find(const CGMultiEditObj& window, const QString& name)
    {
        return *window.findChild<QAction*>(name);
    }

    const qv::test::OwnSettings settings;
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
    CTesseraView view;
};

} // namespace

TEST_F(MultiEditObj, CommandsSuitTheSelection)
{
    std::vector<OBJHANDLE> objects = Objects("GESDZI", 2);
    objects.push_back(Objects("GEPADR", 1).front());
    CGMultiEditObj window(document, view, objects);
    auto& list = *window.findChild<MultiEditObjList*>();
    EXPECT_EQ(window.findChild<QLabel*>(u"count"_s)->text(), u"Wybrane obiekty (3):"_s);
    // Joins the names of the enabled commands into one string, so a single comparison covers those
    // that must be on and those that must be off.
    const auto enabled = [&] {
        std::string names;
        for (const char* name : {"select-all", "object-info", "show-objects"})
            if (Find(window, QString::fromLatin1(name)).isEnabled())
                names += std::string(name) + ' ';
        return names;
    };
    EXPECT_EQ(enabled(), "select-all ");
    list.SelectRow(0);
    EXPECT_EQ(enabled(), "select-all object-info show-objects ");
    // Information is about one object, so with several rows selected the command is off again,
    // while showing them on the map stays on.
    Find(window, u"select-all"_s).trigger();
    EXPECT_EQ(enabled(), "select-all show-objects ");
}

TEST_F(MultiEditObj, PicturesOfRowsAreClickedLikeTheRest)
{
    CGMultiEditObj window(document, view, Objects("GESDZI", 3));
    window.show();
    auto& list = *window.findChild<MultiEditObjList*>();
    list.SelectAllItems();
    // A spot inside the picture of the second row. The rows must have been laid out for this,
    // which is why the window is shown first.
    const QPoint picture = list.visualRect(list.model()->index(1, 0)).topLeft() + QPoint(10, 8);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, picture);
    // The click must reduce the selection of three rows to the clicked one, as a click on text
    // would.
    EXPECT_THAT(list.GetSelected(), ElementsAre(1));
    int opened = 0;
    // Counts the command itself, so the test does not depend on what opens after the double click.
    QObject::connect(&Find(window, u"object-info"_s), &QAction::triggered, [&] { ++opened; });
    QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, picture);
    EXPECT_EQ(opened, 1);
}

TEST_F(MultiEditObj, SelectedObjectsAreBroughtIntoView)
{
    // Forty parcels, so that the first and the last lie far enough apart for one view not to show
    // both.
    const std::vector<OBJHANDLE> parcels = Objects("GESDZI", 40);
    const CQvRect first = document.Database().GetExtent(*document.Database().GetObjectByHandle(parcels.front()));
    const CQvRect last = document.Database().GetExtent(*document.Database().GetObjectByHandle(parcels.back()));
    CGMultiEditObj window(document, view, parcels);
    auto& list = *window.findChild<MultiEditObjList*>();
    view.ZoomToRect(first);
    list.SelectRow(39);
    // Selecting alone does not move the map. Once show-objects is triggered, the map goes to the
    // selection at once and follows it from then on.
    EXPECT_TRUE(first.Overlaps(view.GetWindow()));
    Find(window, u"show-objects"_s).trigger();
    EXPECT_TRUE(view.GetWindow().Overlaps(last));
    EXPECT_FALSE(view.GetWindow().Overlaps(first));
    list.SelectRow(0);
    EXPECT_TRUE(view.GetWindow().Overlaps(first));

    view.ZoomToRect(last);
    // The removed parcel is the selected one, so the list hears of a change to it. That must not
    // pull the map back from where the user has taken it.
    ASSERT_FALSE(document.Database().RemoveObject(parcels.front()).IsError()); // the surveyor works elsewhere meanwhile
    EXPECT_FALSE(view.GetWindow().Overlaps(first));
}

// The points of a fence and the fence: each command has its order among them.
TEST_F(MultiEditObj, ObjectsAreRemovedRestoredAndErased)
{
    CGDatabase& database = document.Database();
    const OBJHANDLE from = AddPoint({5701000, 6498000}), to = AddPoint({5701010, 6498000});
    MapObject line(*document.Register().GetCodeByName("BOLOGT"));
    // Vertices name their points by index, so the fence stands on both points and these cannot be
    // removed without it.
    line.EditParts().visible = {{from.Index(), {}}, {to.Index(), {}}};
    const OBJHANDLE fence = database.AddObject(line);
    const auto areActive = [&] {
        return std::ranges::all_of(std::array{from, to, fence},
                                   [&](OBJHANDLE object) { return database.GetLiveObject(object)->active; });
    };
    CGMultiEditObj window(document, view, {from, to, fence});
    auto& list = *window.findChild<MultiEditObjList*>();
    qv::test::BoxAnswers boxes;
    boxes.answer = QvButton::No;
    list.SelectAllItems();
    // The answer No must leave all three objects active.
    Find(window, u"remove-object"_s).trigger();
    EXPECT_TRUE(areActive());

    boxes.texts.clear();
    boxes.answer = QvButton::Yes;
    // The point alone is refused, since the fence still stands on it. The user gets the number of
    // objects left, and the refused one stays selected.
    list.SelectObjects({from});
    Find(window, u"remove-object"_s).trigger();
    EXPECT_THAT(boxes.texts,
                ElementsAre("Wybrane obiekty zostaną usunięte.\nKontynuować?", "Nie usunięto 1 obiektów."));
    EXPECT_THAT(list.GetSelectedObjects(), ElementsAre(from));
    list.SelectAllItems();
    // With the fence selected too, it must be taken first and its points after it, although the
    // points come first in the list. After success nothing is selected.
    Find(window, u"remove-object"_s).trigger();
    EXPECT_FALSE(database.GetLiveObject(from)->active || database.GetLiveObject(fence)->active);
    EXPECT_TRUE(list.IsNoSelection());

    list.SelectAllItems();
    // The order is reversed here: the points have to be back before a line can stand on them.
    Find(window, u"restore-object"_s).trigger();
    EXPECT_TRUE(areActive());
    EXPECT_TRUE(document.IsModified());
    list.SelectAllItems();
    Find(window, u"erase-object"_s).trigger();
    EXPECT_FALSE(database.GetLiveObject(fence));
    EXPECT_EQ(list.GetRowCount(), 0);
    EXPECT_EQ(window.findChild<QLabel*>(u"count"_s)->text(), u"Wybrane obiekty (0):"_s);
    // Two texts come from the refused point, the question and the count. Removing, restoring and
    // erasing everything add one question each: 2 + 3 = 5.
    EXPECT_EQ(boxes.texts.size(), 5U); // only questions since the first refusal
}

TEST_F(MultiEditObj, WhatStoodOnAMovedPointIsRevertedWithIt)
{
    CGDatabase& database = document.Database();
    const OBJHANDLE parcel = Objects("GESDZI", 1).front();
    // A reference into the database, so its position can be read again after each command, while
    // place keeps a copy of the old one.
    const MapObject& corner = *database.GetVertexPoint(database.GetObjectByHandle(parcel)->Parts().visible[0]);
    const CQvPoint2 place = corner.position;
    ASSERT_FALSE(database.MovePoint(corner.handle, {place.x + 1, place.y}).IsError());

    CGMultiEditObj window(document, view, {parcel, corner.handle});
    auto& list = *window.findChild<MultiEditObjList*>();
    qv::test::BoxAnswers boxes;
    boxes.answer = QvButton::Yes;
    list.SelectObjects({corner.handle});
    // The parcel changed along with its corner, so the corner cannot be reverted alone. The
    // command changes nothing yet but selects what belongs together.
    Find(window, u"revert-object"_s).trigger();
    EXPECT_EQ(boxes.texts.back(), "Należy wycofać zmiany dodatkowych obiektów!");
    EXPECT_NE(corner.position, place);
    const std::vector<OBJHANDLE> together = list.GetSelectedObjects();
    // Neighbouring parcels may stand on the same corner, so the selection can hold more than these
    // two.
    EXPECT_THAT(together, testing::IsSupersetOf({parcel, corner.handle}));
    // The selected objects are brought to the top of the list, where the user sees what was added.
    EXPECT_EQ(list.GetIndex(0), list.GetSelected().front());
    // The same command again, now with the complete selection, does the work. A third time it
    // finds nothing to revert.
    Find(window, u"revert-object"_s).trigger();
    EXPECT_EQ(boxes.texts.back(), "Wycofano zmiany " + std::to_string(together.size()) + " obiektów.");
    EXPECT_EQ(corner.position, place);
    Find(window, u"revert-object"_s).trigger();
    EXPECT_EQ(boxes.texts.back(), "Brak zmian obiektów do wycofania.");
}

TEST_F(MultiEditObj, MarksStayOnTheMap)
{
    std::vector<OBJHANDLE> objects = Objects("GESDZI", 2);
    objects.push_back(Objects("GEPADR", 1).front());
    const std::size_t before = document.Database().Drawing().Elements().size();
    {
        CGMultiEditObj window(document, view, objects);
        window.findChild<MultiEditObjList*>()->SelectAllItems();
        Find(window, u"mark-objects"_s).trigger();
    }
    // One mark for each of the three objects, counted after the window is gone, since the marks
    // must outlive it. They do not count as a change of the job either.
    EXPECT_EQ(document.Database().Drawing().Elements().size(), before + 3);
    EXPECT_FALSE(document.IsModified());
}

TEST_F(MultiEditObj, AnalysisDescribesTheFaultsOfOneObject)
{
    MapObject line(*document.Register().GetCodeByName("BOLOGT"));
    const OBJHANDLE point = AddPoint({5701000, 6498000});
    // Both vertices name the same point, which makes a line without length for the analysis to
    // complain about.
    line.EditParts().visible = {{point.Index(), {}}, {point.Index(), {}}};
    const OBJHANDLE faulty = document.Database().AddObject(line);
    const OBJHANDLE sound = Objects("GESDZI", 1).front();
    CGMultiEditObj window(document, view, {faulty, sound}, CGMultiEditObj::Mode::Analysis);
    EXPECT_EQ(window.windowTitle(), u"Analiza obiektów"_s);
    auto& list = *window.findChild<MultiEditObjList*>();
    list.SelectObjects({faulty});
    Find(window, u"describe-error"_s).trigger();
    // The list may close the description on its own, so a guarded pointer is used, which turns
    // null when the text is deleted.
    const QPointer<QPlainTextEdit> text = window.findChild<QPlainTextEdit*>();
    ASSERT_TRUE(text);
    EXPECT_FALSE(text->toPlainText().isEmpty());
    // A sound object empties the text but leaves the window open.
    list.SelectObjects({sound});
    EXPECT_EQ(text->toPlainText(), QString());
    text->window()->setGeometry({window.pos() + QPoint(40, 40), QSize(400, 150)}); // over the list
    const QRect place = text->window()->geometry();
    // A description is about one object, so selecting several closes it.
    list.SelectAllItems();
    EXPECT_FALSE(text && text->isVisible());
    // Carries out the pending deletion, or the search below could find the old text instead of the
    // new one.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    list.SelectObjects({faulty});
    Find(window, u"describe-error"_s).trigger();
    // A new window opens exactly where the old one was put, even though it covers the list.
    EXPECT_EQ(window.findChild<QPlainTextEdit*>()->window()->geometry(), place);
}

namespace {

// The demonstration job in the whole program, with a list of its first parcels.
class MultiEditObjChange : public testing::Test
{
protected:
    MultiEditObjChange()
    {
        boxes.answer = QvButton::Yes;
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        const auto parcels = database().GetObjectsOfCode(parcel());
        // Four parcels, enough to edit one pair while another pair is selected.
        objects.assign(parcels.begin(), parcels.begin() + 4);
    }
    CGDatabase& database() { return program.Database(); }
    const CODESTC& parcel() { return *program.Document().Register().GetCodeByName("GESDZI"); }
    // The window belongs to the main frame and is found there after opening. The two pointers are
    // borrowed and valid as long as that window lives.
    void Open()
    {
        OpenMultiEditObj(program, objects);
        list = program.Frame().findChild<CGMultiEditObj*>();
        rows = list->findChild<MultiEditObjList*>();
    }
    void Run(const QString& command) { list->findChild<QAction*>(command)->trigger(); }
    // Skips records that are closed but not deleted yet. Null means that no record is open.
    CRecordDlg* Record() const
    {
        for (auto* record : list->findChildren<CRecordDlg*>())
            if (record->isVisible())
                return record;
        return nullptr;
    }
    // Changes the object held by the open record and marks its values as edited. The database sees
    // nothing of it before Store().
    void Type(const char* field, const char* text)
    {
        Record()->Edit().Change(qv::EditedPart::Values,
                                [&](MapObject& object) { SetAttrValue(database(), object, field, text); });
    }
    void Store()
    {
        Record()->accept();
        // Lets the event loop run, so that work put off by accept() is done before the database is
        // read.
        QTest::qWait(1);
    }
    // Gives places in objects, not handles, so that expectations read as small numbers.
    std::vector<std::size_t> ChangedOnes()
    {
        std::vector<std::size_t> changed;
        for (std::size_t i = 0; i < objects.size(); ++i)
            if (database().GetLiveObject(objects[i])->ValueOf("KRG.d") == "nowe")
                changed.push_back(i);
        return changed;
    }

    const qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    std::vector<OBJHANDLE> objects;
    CGMultiEditObj* list = nullptr;
    MultiEditObjList* rows = nullptr;
};

} // namespace

TEST_F(MultiEditObjChange, GoesToWhatIsSelectedWhenItIsStored)
{
    Open();
    rows->SelectObjects({objects[0], objects[1]});
    Run(u"edit-object"_s);
    rows->SelectObjects({objects[2], objects[3]});
    // Nothing has been typed yet, so the record follows the selection to its first object. On
    // storing, the value then goes to both objects selected now and to neither of the earlier
    // ones.
    EXPECT_EQ(Record()->Edit().Object().handle, objects[2]);
    Type("KRG.d", "nowe");
    Store();
    EXPECT_THAT(ChangedOnes(), ElementsAre(2, 3));
    EXPECT_EQ(boxes.texts.size(), 1U);
}

TEST_F(MultiEditObjChange, LeavesTypedWorkWithItsObjectUntilTheNextOneIsWanted)
{
    Open();
    rows->SelectObjects({objects[0], objects[1]});
    Run(u"edit-object"_s);
    Type("KRG.d", "nowe");
    rows->SelectObjects({objects[2], objects[3]});
    // Typed work holds the record at its object when the selection moves away.
    EXPECT_EQ(Record()->Edit().Object().handle, objects[0]);
    boxes.answer = QvButton::No;
    // Asking for the next record is what brings up the question. No keeps the typed work, Yes
    // drops it and moves to the first selected object.
    Run(u"edit-object"_s);
    EXPECT_EQ(Record()->Edit().Object().handle, objects[0]);
    boxes.answer = QvButton::Yes;
    Run(u"edit-object"_s);
    EXPECT_THAT(boxes.texts, ElementsAre("Porzucić wprowadzone zmiany?", "Porzucić wprowadzone zmiany?"));
    EXPECT_EQ(Record()->Edit().Object().handle, objects[2]);
    Type("KRG.d", "nowe");
    rows->SelectObjects({objects[0], objects[1]});
    Store();
    EXPECT_THAT(ChangedOnes(), ElementsAre(2)); // nobody sees which others are meant
    // The count is still that of the two questions above: storing a record whose object is not
    // selected asks nothing and touches that object alone.
    EXPECT_EQ(boxes.texts.size(), 2U);
}

TEST_F(MultiEditObjChange, KeepsDrawnCornersWhileItsObjectComesFirst)
{
    Open();
    rows->SelectObjects({objects[0]});
    Run(u"edit-object"_s);
    Record()->Edit().Change(qv::EditedPart::Vertices, [](MapObject& object) {
        std::vector<VERTSTC>& corners = object.EditParts().visible;
        corners.erase(corners.begin() + 1);
    });
    // The drawn object is still the first one selected, so editing again keeps the same record
    // together with its changed corners.
    rows->SelectObjects({objects[0], objects[1]});
    Run(u"edit-object"_s);
    EXPECT_TRUE(Record()->Edit().IsModified());
    // Drawn corners do not hold the record as typed values do: once its object is no longer
    // selected, it moves on, and without a question.
    rows->SelectObjects({objects[1]});
    EXPECT_EQ(Record()->Edit().Object().handle, objects[1]);
    EXPECT_TRUE(boxes.texts.empty());
}

TEST_F(MultiEditObjChange, LeavesProtectedObjectsAndCountsThem)
{
    for (const std::size_t own : {0, 2, 3})
        database().SetObjectFlags(objects[own], {}, ObjectFlag::Entered);
    // With this right only objects entered in this job may be changed. Objects 0, 2 and 3 have
    // just been marked as entered, so object 1 is the protected one.
    program.Document().Register().GetSettings(&parcel())->rights = CodeRight::Insert;
    Open();
    rows->SelectAllItems();
    Run(u"edit-object"_s);
    Type("KRG.d", "nowe");
    Store();
    EXPECT_THAT(ChangedOnes(), ElementsAre(0, 2, 3));
    EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("Niezmienione obiekty: 1."));
    Run(u"edit-object"_s); // it is still selected
    // The object left unchanged is what the command works on now, and its record opens for reading
    // only.
    EXPECT_FALSE(Record()->IsEditable());
}

TEST_F(MultiEditObjChange, OneRecordServesTheList)
{
    Open();
    EXPECT_FALSE(list->findChild<QAction*>(u"show-objects"_s)->isChecked());
    rows->SelectObjects({objects[0]});
    Run(u"object-info"_s);
    ASSERT_TRUE(Record());
    EXPECT_FALSE(Record()->IsEditable());
    rows->SelectObjects({objects[1]});
    EXPECT_EQ(Record()->Edit().Object().handle, objects[1]);
    // An empty selection leaves the last record open, since there is nothing else to show in its
    // place.
    rows->SelectObjects({});
    EXPECT_TRUE(Record());
    rows->SelectObjects({objects[0], objects[1]});
    // A record for information shows one object, so it goes away when two are selected. Editing,
    // in contrast, is possible for several.
    EXPECT_FALSE(Record());
    Run(u"edit-object"_s);
    EXPECT_TRUE(Record()->IsEditable());
    rows->SelectObjects({objects[0]});
    Run(u"object-info"_s);
    EXPECT_FALSE(Record()->IsEditable());
    // Removing the shown object has to take its record along.
    Run(u"remove-object"_s);
    EXPECT_FALSE(Record());
}

TEST_F(MultiEditObjChange, AsksWhereAnotherObjectHasTheNumberAlready)
{
    // The lambda keeps its own counter and moves each address a metre further, so that no two
    // share a place. Town and street are the same for all, which leaves the number to tell them
    // apart.
    auto add = [&, north = 5701000.0](std::string_view number) mutable {
        MapObject address(*program.Document().Register().GetCodeByName("GEPADR"), {++north, 6498000});
        SetAttrValue(database(), address, "_number", number);
        SetAttrValue(database(), address, "MJS.n", "Lipowa Dolina");
        SetAttrValue(database(), address, "ULI.n", "Klonowa");
        return database().AddObject(address);
    };
    // Replaces the parcels of the fixture, which has to happen before Open() passes the objects
    // on.
    objects = {add("501"), add("503"), add("505")};
    // The views point into the objects of the database, so the result has to be compared before
    // the next change.
    const auto valuesOf = [&](const char* field) {
        std::vector<std::string_view> values;
        for (const OBJHANDLE object : objects)
            values.push_back(database().GetLiveObject(object)->ValueOf(field));
        return values;
    };
    boxes.whenAsked = [](const std::string& text) { return text.starts_with("Czy") ? QvButton::Yes : QvButton::Ok; };
    CGQuestion::Answer answer{};
    QTimer answering;
    int asked = 0;
    // The question is modal and blocks its caller, so a timer looks for it each millisecond and
    // closes it with the answer set at that moment.
    QObject::connect(&answering, &QTimer::timeout, [&] {
        if (auto* question = qobject_cast<CGQuestion*>(QApplication::activeModalWidget())) {
            ++asked;
            question->done(static_cast<int>(answer));
        }
    });
    answering.start(1);
    Open();
    const auto change = [&](const char* field, const char* value, CGQuestion::Answer reply) {
        answer = reply;
        rows->SelectAllItems();
        Run(u"edit-object"_s);
        Type(field, value);
        Record()->accept();
        // Long enough for several questions to come and be answered by the timer, one after
        // another.
        QTest::qWait(50);
        return valuesOf(field);
    };
    // The first address gets 507, and then 503 and 505 would each repeat it. That makes two
    // questions, and Reject leaves just the object asked about as it was.
    EXPECT_THAT(change("_number", "507", CGQuestion::Answer::Reject), ElementsAre("507", "503", "505"));
    EXPECT_EQ(asked, 2);
    EXPECT_FALSE(Record());
    // Abort stops at the first clash: 509 is stored once, one more question makes three, and the
    // third address is not asked about.
    EXPECT_THAT(change("_number", "509", CGQuestion::Answer::Abort), ElementsAre("509", "503", "505"));
    EXPECT_EQ(asked, 3);
    ASSERT_TRUE(Record()); // he goes on with what is left
    // The record has moved on to the first object that was not changed.
    EXPECT_EQ(Record()->Edit().Object().handle, objects[1]);
}

TEST(MultiEditObjKeys, TheJobIsSavedFromTheListToo)
{
    const qv::test::OwnSettings settings;
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    program.Frame().show();
    int saved = 0;
    // A counter replaces the saving, so the demonstration job on disk stays as it is.
    program.Commands().SetHandler(Command::SaveJob, {[&saved] { ++saved; }});
    const auto parcels = program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI"));
    OpenMultiEditObj(program, {parcels.begin(), parcels.end()});
    auto* list = program.Frame().findChild<MultiEditObjList*>();
    list->activateWindow();
    // Qt lets a shortcut work in the active window only, so the key must not be sent before the
    // list's window is active.
    ASSERT_TRUE(QTest::qWaitForWindowActive(list));
    QTest::keyClick(list, Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(saved, 1);
}

TEST_F(MultiEditObj, ColumnsAreRemembered)
{
    const auto columnsOf = [this] {
        // Opens a window just to read its columns. The lambda returns a copy, made before the
        // temporary window is destroyed.
        return CGMultiEditObj(document, view, {}).findChild<MultiEditObjList*>()->GetColumns();
    };
    EXPECT_THAT(columnsOf(), ElementsAre(Column::Code, Column::Name, Column::X, Column::Y, Column::Status,
                                         Column::Created, Column::Modified));
    {
        // The braces end this window before the next one is opened, so that its columns have been
        // stored by then. One command switches X and Y together, and Identifier takes its place
        // after Name.
        const CGMultiEditObj window(document, view, {});
        for (QAction* action : window.findChildren<QAction*>())
            if (action->text() == u"Współrzędne XY"_s || action->text() == u"Identyfikator"_s)
                action->trigger();
    }
    EXPECT_THAT(columnsOf(), ElementsAre(Column::Code, Column::Name, Column::Identifier, Column::Status,
                                         Column::Created, Column::Modified));

    // Writes the setting directly, past the window, to check how stored contents are read.
    const auto store = [](const std::vector<std::uint8_t>& bytes) {
        qv::Settings().SetBytes("Settings", "MultiEditObjDlgDataColumns", std::as_bytes(std::span(bytes)));
    };
    store({0, 0, 9, 0, 5, 0, 5, 0, 1, 1, 2});
    EXPECT_THAT(columnsOf(), ElementsAre(Column::Code, Column::Status));
    // An empty setting is not the same as none: it gives four columns, while the very first window
    // had seven.
    store({});
    EXPECT_THAT(columnsOf(), ElementsAre(Column::Code, Column::Name, Column::X, Column::Y));
}

TEST_F(MultiEditObj, LooksRightInAllSizesOfLetters)
{
    // Forty rows give the list plenty of contents while its look is checked.
    const std::vector<OBJHANDLE> parcels = Objects("GESDZI", 40);
    EXPECT_THAT(qv::test::CheckLook(u"multieditobj"_s,
                                    [&] { return std::make_unique<CGMultiEditObj>(document, view, parcels); }),
                IsEmpty());
}
