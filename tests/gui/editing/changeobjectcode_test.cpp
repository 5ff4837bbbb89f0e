/*
 * Exercises the change of code for map objects in the demonstration job. Change() starts the real
 * modal catalogue through ChangeObjectsCode and plays the user from a queued callback, so one call
 * covers both the offer and the answer. The code that the catalogue offered is left in `proposed`
 * for the test to compare. The cancel test goes round the catalogue and drives the loop over the
 * objects with a callback that refuses.
 */
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "gui/editing/lists/changeobjectcode.h"
#include "gui/editing/lists/refusals.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/text/codepage.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class CodeChange : public testing::Test
{
protected:
    CodeChange() { EXPECT_FALSE(document.OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError()); }
    OBJHANDLE Add(const char* code, const CQvPoint2& place)
    {
        return document.Database().AddObject(MapObject(*document.Register().GetCodeByName(code), place));
    }
    const std::string& CodeOf(OBJHANDLE object) const { return document.Database().GetLiveObject(object)->code->name; }

    // The user types the code, or gives up; `proposed` is what the catalogue showed before.
    std::vector<OBJHANDLE> Change(const std::vector<OBJHANDLE>& objects, const QString& typed)
    {
        // Queued before the call below, since ChangeObjectsCode does not return while the modal
        // catalogue is open; the callback runs in the catalogue's own event loop. Capturing by
        // reference holds because that happens before Change() returns.
        QTimer::singleShot(0, [&] {
            auto* catalogue = qobject_cast<CGSelectCode*>(QApplication::activeModalWidget());
            ASSERT_TRUE(catalogue);
            QLineEdit* line = catalogue->findChild<QComboBox*>(u"code"_s)->lineEdit();
            // The line may show more than the code itself, so what stands before the first space
            // is kept.
            proposed = line->text().section(u' ', 0, 0).toStdString();
            line->selectAll();
            QTest::keyClicks(line, typed);
            typed.isEmpty() ? catalogue->reject() : catalogue->accept();
        });
        return ChangeObjectsCode(document, objects).value;
    }

    const qv::test::OwnSettings settings;
    // Stays above the document, which is built from script.Questions() and has to be destroyed
    // first.
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
    std::string proposed;
};

} // namespace

TEST_F(CodeChange, GivesObjectsOfOneKindTheChosenCode)
{
    const OBJHANDLE first = Add("GUPGZA", {5701000, 6498000}), second = Add("GUPGZA", {5701010, 6498000});
    const OBJHANDLE removed = Add("GUPGZA", {5701020, 6498000});
    ASSERT_FALSE(document.Database().RemoveObject(removed).IsError());

    EXPECT_THAT(Change({first, second}, {}), IsEmpty());
    EXPECT_EQ(CodeOf(first), "GUPGZA");
    const qv::test::BoxAnswers boxes;
    EXPECT_THAT(Change({first, removed, second}, u"GUPGSZ"_s), ElementsAre(first, second));
    EXPECT_THAT(boxes.texts, IsEmpty()); // not about the removed one, either
    EXPECT_EQ(proposed, "GUPGZA");
    EXPECT_EQ(CodeOf(second), "GUPGSZ");
    EXPECT_EQ(CodeOf(removed), "GUPGZA");
}

TEST_F(CodeChange, CancelAmongRefusalsStopsTheChange)
{
    const std::vector<OBJHANDLE> objects = {Add("GUPGZA", {5701000, 6498000}), Add("GUPGZA", {5701010, 6498000}),
                                            Add("GUPGZA", {5701020, 6498000})};
    // The callback fails for each object and alters nothing, so the same three objects serve both
    // rounds: Ok goes on through 3 attempts, Cancel ends after 1.
    for (const auto& [answer, asked] : {std::pair(QvButton::Ok, 3), {QvButton::Cancel, 1}}) {
        qv::test::BoxAnswers boxes;
        boxes.answer = answer;
        int tried = 0;
        const auto refuse = [&](const MapObject&) {
            ++tried;
            return CQvError("no");
        };
        qv::ChangeObjects(document.Database(), objects, refuse, qv::ShowRefusals({QvButton::Ok, QvButton::Cancel}));
        EXPECT_EQ(tried, asked);
    }
}

TEST_F(CodeChange, RefusesObjectsOfSeveralKinds)
{
    const auto parcels = document.Database().GetObjectsOfCode(*document.Register().GetCodeByName("GESDZI"));
    const auto outcome = ChangeObjectsCode(document, {Add("GUPGZA", {5701000, 6498000}), parcels.front()});
    EXPECT_THAT(outcome.error.GetMessage(), HasSubstr("różnego typu"_pl));
    EXPECT_THAT(outcome.value, IsEmpty());
}
