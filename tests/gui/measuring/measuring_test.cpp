/*
 * Checks the sums of Measurement by themselves, then the measuring windows inside the running
 * program. The fixture opens the Demo job and zooms to an empty spot beside it, so that clicks at
 * known distances from origin give known lengths. Windows are reached by the object names of their
 * fields and buttons, and message boxes are answered and recorded by boxes. Several tests watch
 * what happens when a window goes while the map or another dialog still works for it.
 */
#include "../shell/shellfixture.h"
#include "gui/measuring/checkstructuredlg.h"
#include "gui/measuring/graphinfo.h"
#include "gui/picks/singlewindow.h"
#include "gui/program/tesseraapp.h"
#include "qvcontrols/test/windows.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPointer>
#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;
using qv::Measured;
using testing::IsEmpty;

namespace {

class Measuring : public testing::Test
{
protected:
    Measuring()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(900, 700);
        program.Frame().show();
        QCoreApplication::processEvents(); // the view gets its size
        const CQvRect whole = program.View().GetSource()->GetWholeExtent();
        origin = {std::round(whole.minX) - 500, std::round(whole.minY) - 500}; // nothing lies there
        // The 20 metres shown spread over some hundreds of pixels, so a click misses its place by
        // a few centimetres. That is why measured lengths are compared to within 0.1.
        program.View().ZoomToRect({origin.x - 10, origin.y - 10, origin.x + 10, origin.y + 10});
    }
    void Click(double north, double east)
    {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {},
                          program.View().MapToScreen({origin.x + north, origin.y + east}));
    }
    // A text that is no number reads as 0, so expect some other value when using this.
    static double Value(const QWidget* window, const QString& name)
    {
        return window->findChild<QLineEdit*>(name)->text().toDouble();
    }
    CGraphInfo* Open(Measured kind) { return qv::OpenModeless<CGraphInfo>(nullptr, program, kind); }

    // Members are constructed in this order and destroyed in reverse: settings and boxes are in
    // place before the program starts and until it has gone.
    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    CQvPoint2 origin;
};

} // namespace

TEST(Measurement, AddsAndSubtracts)
{
    qv::Measurement length(Measured::Length, {});
    for (const CQvPoint2& point : {CQvPoint2{0, 0}, CQvPoint2{0, 10}})
        length.AddPoint(point);
    // The sign holds for what is added from now on. The 10 metres measured before stay, and the
    // next 4 are taken off, which leaves 6.
    length.SetSign(-1);
    EXPECT_DOUBLE_EQ(length.Total().value, 10);
    length.AddOutline({CQvPoint3(CQvPoint2{0, 0}), CQvPoint3(CQvPoint2{4, 0})});
    EXPECT_DOUBLE_EQ(length.Total().value, 6);

    qv::Measurement area(Measured::Area, {});
    // A right triangle with legs 3 and 4 has the area 6. The last point is not joined to the first
    // by hand.
    for (const CQvPoint2& point : {CQvPoint2{0, 0}, CQvPoint2{3, 0}, CQvPoint2{0, 4}})
        area.AddPoint(point);
    EXPECT_DOUBLE_EQ(area.Total().value, 6);
    area.Clear();
    EXPECT_EQ(area.Total().value, 0);
}

TEST(Measurement, WhatIsTakenAwayTakesItsCorrectionAlong)
{
    qv::Measurement length(Measured::Length, CQvUcs::GetQvUcs("2000_18").value);
    // The side lies on y = 6500000, the axial meridian of this zone, where the scale of the
    // PL-2000 system is 0.999923. Over 1000 metres that makes 1000 * (0.999923 - 1) = -0.077.
    const QvPoints3 side = {CQvPoint3(CQvPoint2{5700000, 6500000}), CQvPoint3(CQvPoint2{5701000, 6500000})};
    length.AddOutline(side);
    EXPECT_NEAR(length.Total().correction, -0.077, 1e-3);
    length.SetSign(-1);
    length.AddOutline(side);
    EXPECT_NEAR(length.Total().correction, 0, 1e-9);
}

TEST(Measurement, TheWayFromContourToContourIsNoBoundary)
{
    qv::Measurement length(Measured::Length, {});
    QvPoints3 outline;
    for (const CQvPoint2& place : {CQvPoint2{0, 0}, {0, 10}, {50, 0}, {50, 5}})
        outline.emplace_back(place);
    // The flag stands on the first vertex of a contour. The sides are 10 and 5 long; the jump of
    // about 51 metres from (0, 10) to (50, 0) must not be added.
    outline[0].flags = VertexFlag::OuterContour;
    outline[2].flags = VertexFlag::Hole;
    length.AddOutline(outline);
    EXPECT_DOUBLE_EQ(length.Total().value, 15);
}

TEST_F(Measuring, ShowsWhatWasClicked)
{
    CGraphInfo* window = Open(Measured::Length);
    Click(0, 0);
    Click(0, 5);
    Click(5, 5);
    EXPECT_NEAR(Value(window, u"value"_s), 10, 0.1);
    QTest::mouseMove(&program.View(), program.View().MapToScreen({origin.x - 5, origin.y})); // to the window, say
    EXPECT_NEAR(Value(window, u"value"_s), 10, 0.1);
    const QPointer<CGraphInfo> first = window;
    Open(Measured::Area); // takes over the map
    // A deleteLater takes effect only when its event is delivered, and processEvents does not do
    // that here. The QPointer then turns null.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(first);
}

TEST_F(Measuring, WindowsLookRight)
{
    for (const auto& [name, kind] :
         {std::pair(u"dlugosc"_s, Measured::Length), std::pair(u"wspolrzedne"_s, Measured::Coordinates)})
        EXPECT_THAT(qv::test::CheckLook(name, [&] { return std::make_unique<CGraphInfo>(program, kind); }), IsEmpty());
    EXPECT_THAT(qv::test::CheckLook(u"struktura"_s, [&] { return std::make_unique<CGCheckStructure>(program); }),
                IsEmpty());
}

TEST_F(Measuring, MarksTheEdgesOfTheMosaic)
{
    auto* window = qv::OpenModeless<CGCheckStructure>(nullptr, program);
    window->findChild<QAbstractButton*>(u"byGroup"_s)->click();
    auto* groups = window->findChild<QListWidget*>(u"groups"_s);
    // Taking front needs a hit, so the Demo job must have a group of exactly this name.
    groups->findItems(u"Działki ewidencyjne"_s, Qt::MatchExactly).front()->setSelected(true);
    // A higher or lower number is not the point: a revision that differs shows that the drawing
    // was touched.
    const std::uint64_t before = program.Database().Drawing().Revision();
    window->accept();
    EXPECT_FALSE(window->isVisible());
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_NE(program.Database().Drawing().Revision(), before);
}

TEST_F(Measuring, ObjectsAreNotHandedToAWindowThatIsGone)
{
    auto* window = qv::OpenModeless<CGCheckStructure>(nullptr, program);
    window->findChild<QPushButton*>(u"choose"_s)->click();
    EXPECT_FALSE(window->isVisible());
    // The dialog for choosing objects is still open and belongs to the frame, so it outlives the
    // window that asked for it. Accepting it must not reach the deleted window.
    delete window;
    const QPointer<QDialog> choice = program.Frame().findChild<QDialog*>(u"selectObjects"_s);
    ASSERT_TRUE(choice);
    boxes.answer = QvButton::Yes;
    choice->accept();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !choice; }));
}
