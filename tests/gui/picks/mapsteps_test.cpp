// Windows ask one thing after another on the map; every question ends once, whichever way.
#include "../shell/shellfixture.h"
#include "gui/picks/mapdialog.h"
#include "gui/picks/objectchooser.h"
#include "gui/picks/singlewindow.h"
#include "gui/program/tesseraapp.h"
#include "gui/shell/services/objectlist.h"
#include "qvcontrols/dialogs/modeless.h"

#include <QPushButton>
#include <QTest>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

using Told = std::vector<std::string>;

// Asks for two places and tells what became of them.
class LineDlg : public MapDialog
{
public:
    // Keeps a reference to the list, which therefore has to outlive the dialog and each of its
    // unfinished picks.
    LineDlg(qv::Workplace& place, Told& told) : MapDialog(place, WindowNumber(), "line", u"Linia"_s), told_(told) {}

    // A coroutine: it returns to its caller at the first question and goes on when the map
    // answers. An empty answer means that the question was ended. Its locals live until it
    // finishes or is destroyed, and so they do the cleaning up on every way out.
    qv::MapSteps PickLine()
    {
        // A shared_ptr calls its deleter even for a null pointer, so this notes the end of the
        // coroutine. Being declared first it goes last, after the window is back in sight. The
        // lambda binds the list itself and not the dialog, which may be on its way out.
        const std::shared_ptr<void> end(nullptr, [&told = told_](void*) { told.emplace_back("let go"); });
        // Hides this dialog for as long as the object lives, which covers both questions.
        const qv::Suspended hidden(*this);
        const qv::MapAsker map = Map();
        const auto from = co_await map.PickPlace({.prompt = u"Wskaż pierwszy punkt:"_s});
        told_.emplace_back(from ? "first" : "none");
        if (!from)
            co_return;
        // The second question starts from the first place, so it can be asked only after that one
        // has been answered.
        const auto to = co_await map.PickPlace({.prompt = u"Wskaż drugi punkt:"_s, .from = from->place});
        told_.emplace_back(to ? "second" : "given up");
    }

private:
    Told& told_;
};

// The map of a whole county: while it is searched, other things happen.
class SlowMap : public qv::MapSource
{
public:
    SlowMap(CTesseraView& view, std::function<void()> meanwhile)
        : view_(view), map_(*view.GetSource()), meanwhile_(std::move(meanwhile))
    {
    }

    // The first call starts the timer and finds nothing yet. Once the event loop has run, the
    // interruption has happened and later calls give the real result. The flags are mutable
    // because the interface is const.
    std::optional<std::vector<qv::DrawnObject>> QueryStep(const CQvRect& window) const override
    {
        if (!hasBegun_)
            QTimer::singleShot(0, &view_, [this] {
                meanwhile_();
                isFound_ = true;
            });
        hasBegun_ = true;
        return isFound_ ? std::optional(Query(window)) : std::nullopt;
    }
    std::vector<qv::DrawnObject> Query(const CQvRect& window) const override { return map_.Query(window); }
    std::shared_ptr<const qv::DisplayList> GetList(OBJHANDLE object) const override { return map_.GetList(object); }
    qv::DrawnElements QueryDrawing(const CQvRect& window) const override { return map_.QueryDrawing(window); }
    double GetWidestPen() const override { return map_.GetWidestPen(); }
    CQvRect GetWholeExtent() const override { return map_.GetWholeExtent(); }
    // Left empty so that the borrowed source keeps its options.
    void SetOptions(const qv::MapOptions&) override {}

private:
    CTesseraView& view_;
    const qv::MapSource& map_;
    std::function<void()> meanwhile_;
    mutable bool hasBegun_ = false;
    mutable bool isFound_ = false;
};

class Steps : public testing::Test
{
protected:
    Steps()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(900, 700);
        program.Frame().show();
        // The dialog has no owner here, and the QPointer turns null when it is deleted, which the
        // tests use to see that it is gone.
        dialog = qv::OpenModeless<LineDlg>(nullptr, program, told);
    }
    // The click is delivered before this returns, so the coroutine has already moved on to its
    // next question when the checks run.
    void Click(QPoint place = {300, 200}) { QTest::mouseClick(&program.View(), Qt::LeftButton, {}, place); }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    Told told;
    QPointer<LineDlg> dialog;
};

} // namespace

TEST_F(Steps, AreTakenInTheirOrderWithTheWindowOutOfSight)
{
    dialog->PickLine();
    EXPECT_FALSE(dialog->isVisible());
    Click();
    // Zooming is no answer: the second question still waits, and its prompt is on top.
    program.View().ZoomIn(); // in between
    EXPECT_THAT(told, ElementsAre("first"));
    EXPECT_EQ(program.View().Commands().Top()->prompt, u"Wskaż drugi punkt:"_s);
    Click();
    EXPECT_THAT(told, ElementsAre("first", "second", "let go"));
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_EQ(program.View().Commands().Top(), nullptr);
}

TEST_F(Steps, EndWithEscapeAnotherQuestionOrTheJob)
{
    dialog->PickLine();
    Click();
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_THAT(told, ElementsAre("first", "given up", "let go"));

    told.clear();
    dialog->PickLine();
    // A new question ends the one that waits. The first coroutine gets an empty answer and notes
    // "none" and "let go"; the second has nothing to note until it is answered.
    dialog->PickLine(); // the first one gives way
    EXPECT_THAT(told, ElementsAre("none", "let go"));
    EXPECT_FALSE(program.View().Commands().Commands().empty());

    program.Document().NewJob();
    // No event loop runs in the test, so the deletion that the dialog has asked for is carried out
    // by hand.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(dialog);
    EXPECT_EQ(told.back(), "let go");
    EXPECT_TRUE(program.View().Commands().Commands().empty());
}

TEST_F(Steps, GoWithADeletedWindow)
{
    dialog->PickLine();
    // The waiting coroutine is destroyed and not resumed. That is why there is no "none", just the
    // note from the destructor of its local.
    delete dialog;
    EXPECT_THAT(told, ElementsAre("let go"));
    EXPECT_TRUE(program.View().Commands().Commands().empty());
}

TEST_F(Steps, GiveTheObjectUnderTheClick)
{
    const CGDatabase& database = program.Database();
    const MapObject& parcel = *database.GetObjectByHandle(
        database.GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI"))[0]);
    const MapObject& corner = *database.GetVertexPoint(parcel.Parts().visible.front());
    // Shows 10 by 10 units around the corner, so a click there falls on the point.
    program.View().ZoomToRect(
        {corner.position.x - 5, corner.position.y - 5, corner.position.x + 5, corner.position.y + 5});
    std::optional<qv::PickedPoint> picked;
    std::optional<OBJHANDLE> object;
    // The lambda captures nothing, as captures would live in it and not in the coroutine. The map
    // comes by value; the two results are locals of the test, which outlast the questions.
    const auto ask = [](qv::MapAsker map, int code, auto& point, auto& line) -> qv::MapSteps {
        point = co_await map.PickPoint({.prompt = u"Wskaż punkt:"_s});
        qv::ObjectAsk parcelAsk{.prompt = u"Wskaż działkę:"_s};
        parcelAsk.filter.codes.push_back(code);
        line = co_await map.PickObject(parcelAsk);
    };
    ask(qv::MapAsker(program), parcel.code->number, picked, object);
    // Answers the first question, and the coroutine goes straight on to ask for a parcel.
    Click(program.View().MapToScreen(corner.position));
    ASSERT_TRUE(picked);
    EXPECT_EQ(picked->Place(database), CQvPoint2(corner.position));
    Click(program.View().MapToScreen(corner.position)); // several parcels meet there
    auto* chooser = program.Frame().findChild<QDialog*>(u"selectSingleObject"_s);
    ASSERT_TRUE(chooser);
    // More than one parcel fits, so the answer waits for a choice in this dialog. Accepting it
    // resumes the coroutine.
    chooser->findChild<ObjectList*>()->SelectRow(0);
    chooser->accept();
    ASSERT_TRUE(object);
    EXPECT_EQ(database.GetObjectByHandle(*object)->code, parcel.code);
}

TEST_F(Steps, LeaveOtherWindowsInSight)
{
    const QPointer<LineDlg> other = qv::OpenModeless<LineDlg>(nullptr, program, told);
    dialog->PickLine();
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_TRUE(other->isVisible()) << "for values that are read there meanwhile";
    // The first coroutine ends with its question, and its dialog comes back as the other one
    // hides.
    other->PickLine(); // ends the first pick
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_FALSE(other->isVisible());
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_TRUE(other->isVisible());
}

TEST_F(Steps, ACandidateIsShownWithoutTheWindowThatAsksForIt)
{
    new QVBoxLayout(dialog);
    qv::ObjectChooser chooser;
    const OBJHANDLE first{ObjectKind::Point, 0}, second{ObjectKind::Point, 1};
    chooser.Open(program, *dialog, {first, second}, {}, [](OBJHANDLE) {});
    chooser.Window()->ProposeFirst();
    chooser.Window()->findChild<QPushButton*>(u"show"_s)->click();
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_FALSE(chooser.Window()->isVisible());
    // Enter ends the showing, and both windows return together.
    QTest::keyClick(&program.View(), Qt::Key_Return);
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_TRUE(chooser.Window()->isVisible());
}

TEST_F(Steps, MayEndWhileTheObjectIsSearched)
{
    const CQvPoint2 corner = program.Database().GetObjectByHandle({ObjectKind::Point, 0})->position;
    program.View().ZoomToRect({corner.x - 5, corner.y - 5, corner.x + 5, corner.y + 5});
    std::optional<OBJHANDLE> object;
    const auto ask = [](qv::MapAsker map, auto& picked, Told& told) -> qv::MapSteps {
        picked = co_await map.PickObject({.prompt = u"Wskaż obiekt:"_s});
        told.emplace_back("ended");
    };
    ask(qv::MapAsker(program), object, told);
    // The source is handed out as const, but SetSource takes one that can be changed; the original
    // is needed to put it back.
    auto& source = const_cast<qv::MapSource&>(*program.View().GetSource());
    // The interruption ends the question while the search for the clicked object is still going
    // on.
    SlowMap map(program.View(), [this] { program.View().Commands().End(qv::ViewModes::Picks); });
    program.View().SetSource(&map);
    Click(program.View().MapToScreen(corner));
    // Put back before the local map goes out of scope, as the view would otherwise keep a pointer
    // to it.
    program.View().SetSource(&source);
    // One entry: the coroutine was resumed once, and what the search found afterwards did not
    // reach it.
    EXPECT_THAT(told, ElementsAre("ended"));
    EXPECT_FALSE(object);
}
