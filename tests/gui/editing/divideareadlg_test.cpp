// A parcel gives up a part of a given size.
#include "core/attributes/attributes.h"
#include "divisionfixture.h"
#include "gui/editing/division/divideareadlg.h"
#include "qvcommon/text/codepage.h"

#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// Choose() fills in the whole window by the user's own path, so a test can start from a division
// that is ready for "ok", or spoil one entry and watch the button.
class AreaDivision : public DivisionTest
{
protected:
    // Null once the window has been deleted, which is how a test sees that the division has ended.
    // A hidden window is still found.
    CDivideAreaDlg* Window() { return program.Frame().findChild<CDivideAreaDlg*>(); }
    void Press(const char* button) { Window()->findChild<QPushButton*>(QLatin1StringView(button))->click(); }
    // The part with the first corner, along the western boundary.
    void Choose(const QString& size, const QString& code)
    {
        program.Frame().Commands().Run(Command::DivideByArea);
        EXPECT_FALSE(Window()->findChild<QPushButton*>(u"ok"_s)->isEnabled());
        Press("pickArea");
        Click(20, 20);
        Press("pickVertex");
        Click(0, 0);
        // The guide takes two points. Clicks are given as north and east, so (0,0) and (40,0) run
        // up the western side.
        Press("pickGuide");
        Click(0, 0);
        Click(40, 0);
        Window()->findChild<QLineEdit*>(u"requested"_s)->setText(size);
        Window()->findChild<QLineEdit*>(u"code"_s)->setText(code);
    }
};

} // namespace

TEST_F(AreaDivision, GivesTheRequestedPart)
{
    // The change is made on a copy and then committed; the live object is not written to directly.
    MapObject inPrecinct = *database().GetLiveObject(parcel);
    SetAttrValue(database(), inPrecinct, "_s.Obręb.n"_pl, "0007");
    ASSERT_FALSE(database().CommitObjectChange(inPrecinct).IsError());
    Choose(u"400"_s, u"GEPPGD"_s);
    // A picture of the filled-in window is saved only when QV_PICTURES names a folder.
    if (const QByteArray folder = qgetenv("QV_PICTURES"); !folder.isEmpty())
        Window()->grab().save(QString::fromLocal8Bit(folder) + u"/divideArea.png"_s);
    Press("ok");
    const CODESTC& code = *database().GetLiveObject(parcel)->code;
    // Looks for a text field that a user could fill in and that Number() does not write, so that a
    // value set in the first part can be looked for in the second. IDD is left out for that
    // reason.
    const auto text = std::ranges::find_if(code.table->fields, [](const FIELDDEFSTC& one) {
        return one.type == FieldType::Text && !one.name.starts_with('_') && !one.flags.Has(FieldFlag::NotEditable) &&
               one.name != "NRI" && one.name != "IDD";
    });
    ASSERT_NE(text, code.table->fields.end());
    std::vector<double> sizes;
    // The points come before the parts. A 400 m² strip along a 40 m side is 10 m wide, and its
    // inner edge needs two new corners.
    for (int i = 0; i < 4; ++i) { // two points, two parts
        CRecordDlg* record = Record();
        ASSERT_TRUE(record) << i << testing::PrintToString(boxes.texts);
        if (record->Edit().Object().Kind() == ObjectKind::Point) {
            // The precinct set on the parcel above has to reach the new points.
            EXPECT_EQ(record->Edit().Object().ValueOf("_s.Obręb.n"_pl), "0007");
            EXPECT_EQ(record->Edit().Object().ValueOf("_H"), ""); // the first one's is not the second one's
            record->Edit().Change(qv::EditedPart::Values,
                                  [&](MapObject& point) { SetAttrValue(database(), point, "_H", "101.5"); });
        } else {
            sizes.push_back(GetObjectArea(database(), record->Edit().Object()).value);
            Number(*record, std::to_string(i));
            EXPECT_EQ(record->Edit().Object().ValueOf(text->name), "") << "the rest is what the whole was";
            record->Edit().Change(qv::EditedPart::Values,
                                  [&](MapObject& part) { SetAttrValue(database(), part, text->name, "new"); });
        }
        record->accept();
        // Closed records go through deleteLater, and no event loop runs here to carry it out, so
        // it is forced before the next record is looked for.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    ASSERT_EQ(sizes.size(), 2U) << testing::PrintToString(boxes.texts);
    // The square is 40 by 40, 1600 in all: 400 was requested and 1200 is the rest. The requested
    // part comes first.
    EXPECT_NEAR(sizes[0], 400, 0.01);
    EXPECT_NEAR(sizes[1], 1200, 0.01);
    EXPECT_FALSE(Window());
    const MapObject* divided = database().GetLiveObject(parcel);
    // Either outcome will do: the parcel is no longer live, or it is kept as inactive.
    EXPECT_TRUE(!divided || !divided->active);
}

TEST_F(AreaDivision, AsksForTheSecondPointAsTheFirstOneWasPointedAt)
{
    Choose(u"400"_s, u"GEPPGD"_s);
    Press("pickGuide");
    // Changes how the first guide point is picked. The second has to be asked for in the same
    // mode, which the top view command shows before the next click.
    program.Commands().Run(Command::PickPoint);
    Click(0, 0);
    ASSERT_TRUE(program.View().Commands().Top());
    EXPECT_EQ(program.View().Commands().Top()->mode, qv::ViewMode::SnapToPoint);
    Click(40, 0);
    EXPECT_TRUE(Window()->findChild<QPushButton*>(u"ok"_s)->isEnabled());
    Window()->close();
}

TEST_F(AreaDivision, RunsAlongTheSideThatWasClicked)
{
    Choose(u"400"_s, u"GEPPGD"_s);
    Press("pickGuide");
    Click(0, 0);
    // Escape after one of the two guide points leaves the window without a guide, so "ok" goes
    // grey although the other entries are still there.
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_FALSE(Window()->findChild<QPushButton*>(u"ok"_s)->isEnabled());
    Press("pickGuide");
    // This is the middle of the western side and not a corner, so a single click gives the whole
    // guide.
    Click(20, 0);
    EXPECT_TRUE(Window()->findChild<QPushButton*>(u"ok"_s)->isEnabled());
    Window()->close();
}

TEST_F(AreaDivision, LeavesNothingBehindWhenItIsGivenUp)
{
    const std::size_t points = CountPoints(), parcels = CountParcels();
    Choose(u"1600"_s, u"GEPPGD"_s); // as large as the whole
    EXPECT_FALSE(Window()->findChild<QPushButton*>(u"ok"_s)->isEnabled());
    Window()->findChild<QLineEdit*>(u"requested"_s)->setText(u"400"_s);
    Press("ok");
    // These two records belong to the new points. Accepting them first makes the later refusal
    // undo points that were already confirmed.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(Record()) << testing::PrintToString(boxes.texts);
        EXPECT_FALSE(Window()->isVisible()); // a second division must not begin
        Record()->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    ASSERT_TRUE(Record());
    Record()->reject(); // of the first part
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    // Refusing a part takes back the points too, and the window returns with its entries kept.
    EXPECT_EQ(CountPoints(), points);
    EXPECT_EQ(CountParcels(), parcels);
    ASSERT_TRUE(Window());
    EXPECT_TRUE(Window()->isVisible());
    EXPECT_TRUE(Window()->findChild<QPushButton*>(u"ok"_s)->isEnabled()); // for another try
    Window()->close();
}

TEST_F(AreaDivision, MakesPlainVerticesWithoutAsking)
{
    const std::size_t points = CountPoints();
    Choose(u"400"_s, u"GEWBUD"_s);
    Press("ok");
    // A building code is refused with one message and the window stays, so the code can be
    // corrected in place.
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("Niedopuszczalny kod")));
    Window()->findChild<QLineEdit*>(u"code"_s)->setText(u"1000"_s); // the number of plain vertices
    Press("ok");
    ASSERT_TRUE(Record()) << testing::PrintToString(boxes.texts);
    EXPECT_EQ(Record()->Edit().Object().Kind(), ObjectKind::Area);
    // Plain vertices get no record of their own, so the first record is already a part. Both exist
    // by then, and refusing the part removes them again.
    EXPECT_EQ(CountPoints(), points + 2);
    Record()->reject();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(CountPoints(), points);
    Window()->close();
}
