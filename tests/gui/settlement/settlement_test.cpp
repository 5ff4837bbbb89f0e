// The parcels of the demonstration job are settled by land use and shown.
#include "../shell/shellfixture.h"
#include "core/database/geometry.h"
#include "core/settlement/gathering.h"
#include "gui/program/tesseraapp.h"
#include "gui/settlement/accountparamdlg.h"
#include "gui/settlement/accountresultdlg.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/numbers.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// The job is opened straight from the data folder and not from a copy, so a test here may change
// it in memory but must not save it.
class Settlement : public testing::Test
{
protected:
    Settlement() { EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError()); }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
};

} // namespace

// The areas are first settled by direct calls, then the result is given to a window whose list,
// report, filter and life span are checked in turn. The later steps build on the selection left by
// the earlier ones.
TEST_F(Settlement, OfAVillageCoversItsParcels)
{
    const CGCodeRegister& codes = program.Document().Register();
    const auto parcels = program.Database().GetObjectsOfCode(*codes.GetCodeByName("GESDZI"));
    const auto classifying = GetClassifyingCodes(codes, qv::SettlementKind::LandClasses);
    ASSERT_FALSE(classifying.codes.empty());
    const qv::SettlementInput input = GatherSettlement(program.Database(), parcels, classifying.codes, 2);
    // A parcel that cannot be used has to turn up among the faulty ones; none may get lost on the
    // way.
    EXPECT_EQ(input.parcels.size() + input.faulty.size(), parcels.size());
    EXPECT_EQ(input.withoutKey, 0U) << input.keyError.GetMessage();
    const qv::SettlementRules rules{4, 1e-4, true, QvRoundErrType::BySize};
    auto settled = SettleAreas(input.parcels, input.classified, rules);
    ASSERT_TRUE(settled);
    std::size_t covered = 0;
    for (const qv::SettledParcel& parcel : *settled) {
        double sum = 0;
        for (const qv::ParcelPart& part : parcel.summed)
            sum += part.area;
        // Only distributed parcels with parts promise that the parts add up to the whole. The
        // tolerance leaves room for the rounding of floating point sums.
        if (parcel.isDistributed && !parcel.summed.empty()) {
            EXPECT_NEAR(sum, parcel.area, 1e-7) << parcel.parcel.name;
            ++covered;
        }
    }
    // Without this the loop could pass by comparing nothing. Of 10 parcels at least 6 must have
    // been compared.
    EXPECT_GT(covered, parcels.size() / 2);

    // The result is moved into the window, so settled must not be read from here on. The window is
    // deleted by its own closing and not by the test.
    auto* window = new CAccountResultDlg(program, std::move(*settled), rules, 2, "GESKLU");
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->show();
    // A picture is saved only if the environment names a folder for it.
    if (const QByteArray folder = qgetenv("QV_PICTURES"); !folder.isEmpty())
        window->grab().save(QString::fromLocal8Bit(folder) + u"/settlement.png"_s);
    auto* list = window->findChild<CQvListCtrlEx*>(u"parcels"_s);
    // Has the window write its report to a text file and counts the lines that carry the parcel
    // code, which tells how many parcels were reported.
    const auto countReported = [&] {
        const std::filesystem::path file = std::filesystem::path(settings.folder.path().toStdString()) / "wykaz.txt";
        // A file left by the previous call would otherwise be counted again if no new one were
        // written.
        std::filesystem::remove(file);
        window->findChild<QRadioButton*>(u"toFile"_s)->setChecked(true);
        // The file dialog is modal and holds up the trigger call below, so its answer is arranged
        // beforehand and runs in the dialog's own event loop. Capturing by reference works because
        // trigger returns only after that.
        QTimer::singleShot(0, window, [&] {
            auto* question = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(question);
            question->selectNameFilter(question->nameFilters().filter(u"*.txt"_s).value(0));
            question->findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(qv::PathToQt(file));
            // QFileDialog makes accept protected, while it is public in QDialog; the call is
            // virtual and still reaches the file dialog's version.
            static_cast<QDialog*>(question)->accept();
        });
        window->findChild<QPushButton*>(u"report"_s)->menu()->actions().front()->trigger();
        std::string text;
        EXPECT_FALSE(qv::ReadTextFile(file, text).IsError());
        int count = 0;
        // Stepping one character on keeps find from meeting the same place again.
        // "1\tGESDZI\t5\n2\tGESDZI\t7" gives 2.
        for (std::size_t at = 0; (at = text.find("\tGESDZI\t", at)) != std::string::npos; ++at)
            ++count;
        return count;
    };
    // The row that is selected at first is nobody's choice.
    EXPECT_EQ(countReported(), list->GetRowCount());
    list->SelectRow(3);
    // A row selected on purpose narrows the report to that one parcel.
    EXPECT_EQ(countReported(), 1);
    window->findChild<QCheckBox*>(u"sums"_s)->toggle(); // the same parcel, in pieces
    EXPECT_TRUE(list->IsRowSelected(3));
    EXPECT_GT(window->findChild<CQvListCtrlEx*>(u"parts"_s)->GetRowCount(), 0);
    // The window steps aside while the parcels are shown on the map, and Escape in the view brings
    // it back.
    window->findChild<QPushButton*>(u"showParcels"_s)->click();
    EXPECT_FALSE(window->isVisible());
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_TRUE(window->isVisible());
    // A limit that is no number is none at all: nothing is listed.
    window->findChild<QComboBox*>(u"filter"_s)->setCurrentIndex(1);
    auto* from = window->findChild<QLineEdit*>(u"from"_s);
    // The last character is the letter l and not the digit one. Typing key by key makes the filter
    // work on each unfinished text, and that must not raise a message; only Return does.
    QTest::keyClicks(from, u"0,000l"_s);
    EXPECT_EQ(list->GetRowCount(), 0);
    EXPECT_TRUE(boxes.texts.empty());
    QTest::keyClick(from, Qt::Key_Return);
    // Events are handled first, so that a message that was queued by the key is counted too.
    QApplication::processEvents();
    EXPECT_THAT(boxes.texts, testing::ElementsAre("Błędnie podana powierzchnia."));
    from->clear();
    QTest::keyClicks(from, u"0,0001"_s);
    EXPECT_GT(list->GetRowCount(), 0);
    // It belongs to this job, and goes with it though everything else is quiet while the next one is read.
    EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    // This has to be asked before events are handled again, as WA_DeleteOnClose leaves the
    // deletion to the event loop.
    EXPECT_FALSE(window->isVisible());
}

// The same settlement is run without and with the correction, and the area in the first row is
// compared with one worked out from the database.
TEST_F(Settlement, FollowsTheChosenRules)
{
    boxes.answer = QvButton::Yes;
    for (const bool isCorrected : {false, true}) {
        auto* window = new CAccountParamDlg(program);
        window->setAttribute(Qt::WA_DeleteOnClose);
        window->show();
        // Picks an entry by the value stored with it, so the order of the list does not matter. A
        // value that is not there gives -1 and leaves nothing chosen.
        const auto choose = [window](const QString& list, int value) {
            auto* box = window->findChild<QComboBox*>(list);
            box->setCurrentIndex(box->findData(value));
        };
        choose(u"kind"_s, static_cast<int>(qv::SettlementKind::LandClasses));
        choose(u"decimals"_s, 2);
        choose(u"unit"_s, 4); // square metres
        window->findChild<QCheckBox*>(u"corrected"_s)->setChecked(isCorrected);
        window->findChild<QPushButton*>(u"choose"_s)->click();
        // The selection dialog does not block the click, so it can be found among the frame's
        // children; back() takes the last of them in case an earlier one is still there.
        program.Frame().findChildren<QDialog*>(u"selectObjects"_s).back()->accept(); // all parcels
        window->accept();
        const QList<CAccountResultDlg*> windows = program.Frame().findChildren<CAccountResultDlg*>();
        ASSERT_FALSE(windows.isEmpty()) << testing::PrintToString(boxes.texts);
        QDialog* results = windows.back();
        auto* parcels = results->findChild<CQvListCtrlEx*>(u"parcels"_s);
        const std::string name = parcels->GetDisplayInfo(0, 1).text;
        Measure area;
        // The parcel is found by code and displayed name, since the list gives no handle here.
        program.Database().ForEachObject(OBJSEL::Areas, [&](const MapObject& object) {
            if (object.code->name == "GESDZI" && program.Database().GetObjectName(object) == name)
                area = GetObjectArea(program.Database(), object);
        });
        // Areas are shown with two decimals, so a tiny correction would prove nothing: 100 less
        // 0.001 still reads 100.00, while 100 less 0.02 reads 99.98.
        ASSERT_GT(std::abs(area.correction), 0.01);
        EXPECT_EQ(parcels->GetDisplayInfo(0, 3).text,
                  qv::FormatFixed(area.value - (isCorrected ? area.correction : 0), 2));
        results->close();
        // No event loop runs between the passes, so pending deletions are carried out by hand.
        // Otherwise closed windows could still be among the frame's children in the second pass.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

TEST_F(Settlement, LeavesOutAParcelThatWasRemovedAfterTheChoice)
{
    boxes.answer = QvButton::Yes;
    program.Document().Register().ResetCodeRights(true);
    auto* window = new CAccountParamDlg(program);
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->show();
    window->findChild<QPushButton*>(u"choose"_s)->click();
    program.Frame().findChildren<QDialog*>(u"selectObjects"_s).back()->accept(); // all parcels
    const auto parcels = program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI"));
    // Counted before the removal, hence the count - 1 below.
    const std::size_t count = parcels.size();
    ASSERT_FALSE(program.Database().RemoveObject(parcels.front()).IsError());
    // Drops what was said during the choice, so that only messages from accept are compared.
    boxes.texts.clear();
    window->accept();
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("usunięto: 1")));
    // The window stays open with the corrected number and no result appears, so the user sees the
    // loss before anything is settled.
    EXPECT_EQ(window->findChild<QLineEdit*>(u"count"_s)->text().toULongLong(), count - 1);
    EXPECT_TRUE(program.Frame().findChildren<CAccountResultDlg*>().isEmpty());
}
