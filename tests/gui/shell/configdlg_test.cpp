/*
 * Works the configuration dialog against a document and program settings held by the fixture,
 * without the main window. A test opens the dialog, sets its controls by object name, accepts or
 * rejects it, and then reads the document, the settings and the messages that came up. A job first
 * needs its foundation of code set, office and coordinate system; until that is complete accept
 * refuses and writes nothing. Tests about later behaviour therefore call GiveFoundation first,
 * after which the dialog shows code set and system as plain text.
 */
#include "core/register/offices.h"
#include "gui/shell/configdlg.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/test/windows.h"
#include "shellfixture.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>

#include <fstream>

using namespace Qt::StringLiterals;
using qv::ChangeColouring;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// The script is declared before the document, which takes its questions when it is built. Dialogs
// belong to the tests and are gone before the members they work on.
class Configuration : public testing::Test
{
protected:
    // The dialog is shown without blocking, so a test can call accept itself and still examine the
    // dialog afterwards.
    std::unique_ptr<CConfigDlg> Open()
    {
        auto dialog = std::make_unique<CConfigDlg>(document, program);
        dialog->show();
        return dialog;
    }
    static void Choose(CConfigDlg& dialog, const char* list, const QString& text)
    {
        auto* combo = dialog.findChild<QComboBox*>(QLatin1StringView(list));
        // Setting index -1 would silently clear the list, so a missing text is reported here. The
        // ASSERT leaves only this helper; the test goes on.
        ASSERT_GE(combo->findText(text), 0) << list;
        combo->setCurrentIndex(combo->findText(text));
    }
    // Name and type must both fit a control of the dialog, as the pointer is dereferenced
    // unchecked.
    template <typename Control = QCheckBox>
    static Control& Find(CConfigDlg& dialog, const char* name)
    {
        return *dialog.findChild<Control*>(QLatin1StringView(name));
    }
    // Goes the user's way through the dialog, which also leaves the document marked as modified.
    void GiveFoundation()
    {
        const auto dialog = Open();
        Choose(*dialog, "codeSet", u"Demo"_s);
        dialog->findChild<QComboBox*>(u"office"_s)->setCurrentIndex(1);
        Choose(*dialog, "system", u"2000_18"_s);
        dialog->accept();
        ASSERT_TRUE(document.HasCoordinateSystem());
    }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
    ProgramSettings program;
};

} // namespace

TEST_F(Configuration, ANewJobGetsItsFoundationWithEverythingElseAtOnce)
{
    const auto dialog = Open();
    // These two have nothing to do with the foundation. They are ticked first to show that a
    // refused accept does not write them either.
    Find(*dialog, "lineWidths").click();
    Find(*dialog, "colourChanges").click();
    auto* codeSet = dialog->findChild<QComboBox*>(u"codeSet"_s);
    EXPECT_EQ(codeSet->currentText(), QString());
    // Each accept stops at the first thing missing, so filling in one more item each time brings
    // the three messages in this order.
    dialog->accept();
    codeSet->setCurrentIndex(0);
    dialog->accept();
    dialog->findChild<QComboBox*>(u"office"_s)->setCurrentIndex(1);
    dialog->accept();
    EXPECT_THAT(boxes.texts,
                ElementsAre(HasSubstr("Zestaw kodów"), HasSubstr("Praca dla ODGiK"), HasSubstr("Układ współrzędnych")));
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_FALSE(document.IsModified());
    EXPECT_FALSE(document.GetSettings().showLineWidths);
    EXPECT_FALSE(program.view.changeColouring.Has(ChangeColouring::On));

    Choose(*dialog, "system", u"2000_18"_s);
    Choose(*dialog, "scale", u"1:1000"_s);
    dialog->accept();
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_EQ(document.Database().GetJob().ucs.GetName(), "2000_18");
    // The chosen 1:1000 is held as 4, and job and register have to agree on it.
    EXPECT_EQ(document.Database().GetJob().mapScale, 4);
    EXPECT_EQ(document.Register().GetMapScale(), 4);
    EXPECT_EQ(document.Register().GetOffice(), 1);
    EXPECT_FALSE(document.Register().GetCodes().empty());
    // The register was replaced on accept, so the database has to refer to the document's present
    // one.
    EXPECT_EQ(&document.Database().GetRegister(), &document.Register());
    EXPECT_TRUE(document.IsModified());
    EXPECT_TRUE(document.GetSettings().showLineWidths);
    // 0x1F is 16 + 8 + 4 + 2 + 1, five flags at once: a single click on the main box has brought
    // all the kinds along.
    EXPECT_EQ(program.view.changeColouring.ToBits(), 0x1Fu);
}

TEST_F(Configuration, ACodeSetThatCannotBeLoadedChangesNothing)
{
    QTemporaryDir data;
    const std::filesystem::path folder = qv::PathFromQt(data.path()) / "System_cfg";
    std::filesystem::copy(qv::DataFolder() / "System_cfg", folder, std::filesystem::copy_options::recursive);
    // Replaces the content of the copied file. The stream is a temporary, so the text is written
    // and the file closed by the end of this statement.
    std::ofstream(folder / "Demo/QvOrvex.ini") << "[NIC]\n";
    // Set before the dialog is opened, so that it works from the copied folder from the start.
    qputenv("QV_DATA_DIR", data.path().toLocal8Bit());

    const auto dialog = Open();
    Choose(*dialog, "codeSet", u"Demo"_s);
    dialog->findChild<QComboBox*>(u"office"_s)->setCurrentIndex(1);
    Choose(*dialog, "system", u"2000_18"_s);
    Find(*dialog, "lineWidths").click();
    dialog->accept();
    // The environment belongs to the whole process, and later tests need the usual data again.
    qunsetenv("QV_DATA_DIR");

    EXPECT_EQ(boxes.texts.size(), 1u);
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_EQ(dialog->focusWidget()->objectName(), u"codeSet"_s);
    EXPECT_FALSE(document.HasCoordinateSystem());
    EXPECT_FALSE(document.GetSettings().showLineWidths);
    // The office was chosen in the dialog as well, but nothing is taken over once the code set
    // fails.
    EXPECT_EQ(document.Register().GetOffice(), 0);
}

// A job that was opened without a coordinate system brings the rest along.
TEST_F(Configuration, WhatTheJobHasIsProposedAndStays)
{
    qv::SilentHost silent;
    auto codes = CGCodeRegister::Load(qv::GetCodeSetIniPath("Demo"), {.officeIndex = 2}, silent);
    ASSERT_FALSE(document.ChangeRegister(std::move(codes.value), 2).IsError());
    // The address is kept to show that accept leaves the loaded register in place and does not
    // read the code set again.
    const CGCodeRegister* loaded = &document.Register();
    const auto dialog = Open();
    // The centre has one system only.
    dialog->accept();
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_EQ(document.Database().GetJob().ucs.GetName(), "2000_21");
    EXPECT_EQ(&document.Register(), loaded);
}

TEST_F(Configuration, AJobKeepsItsFoundation)
{
    GiveFoundation();
    // GiveFoundation has marked the document as modified; cleared here, the mark tells at the end
    // about this dialog alone.
    document.SetDocModified(false);
    const auto dialog = Open();
    EXPECT_EQ(Find<QLabel>(*dialog, "codeSetText").text(), u"Demo"_s);
    EXPECT_EQ(Find<QLabel>(*dialog, "systemText").text(), u"2000_18"_s);
    EXPECT_FALSE(dialog->findChild<QComboBox*>(u"system"_s));
    Find<QLineEdit>(*dialog, "erasedX").setText(u"3"_s);
    Find<QLineEdit>(*dialog, "precision").setText(u"0,05"_s);
    dialog->reject();
    // A rejected dialog writes nothing, so the value is still the -1 of a job where none was
    // given.
    EXPECT_EQ(document.GetSettings().erasedDigitsX, -1);

    // The same dialog comes back with what was typed, and this time accept writes it: "3" as 3,
    // and "0,05" with its decimal comma as 0.05.
    dialog->show();
    dialog->accept();
    EXPECT_EQ(document.GetSettings().erasedDigitsX, 3);
    EXPECT_EQ(document.Database().GetSettings().checkPrecision, 0.05);
    // These settings are stored without counting as a change of the job.
    EXPECT_FALSE(document.IsModified());
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(Configuration, RoundingInExportsNeedsConsent)
{
    GiveFoundation();
    const auto dialog = Open();
    Find(*dialog, "fullPrecision").click();
    boxes.answer = QvButton::No;
    dialog->accept();
    // A refusal leaves the dialog open at the box in question and the setting as it was; the same
    // accept goes through once the answer is Yes.
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_EQ(dialog->focusWidget()->objectName(), u"fullPrecision"_s);
    EXPECT_TRUE(document.GetSettings().fullPrecisionInExports);
    boxes.answer = QvButton::Yes;
    dialog->accept();
    EXPECT_FALSE(document.GetSettings().fullPrecisionInExports);
}

TEST_F(Configuration, SystemsOfferTheirOwnScales)
{
    const auto dialog = Open();
    auto* office = dialog->findChild<QComboBox*>(u"office"_s);
    auto* scale = dialog->findChild<QComboBox*>(u"scale"_s);
    office->setCurrentIndex(1);
    Choose(*dialog, "system", u"2000_18"_s);
    EXPECT_EQ(scale->currentText(), u"1:500"_s);
    Choose(*dialog, "system", u"1992"_s);
    // This system does not offer 1:500, so the list moves to another entry instead of staying
    // empty. That is no choice of the user's, and so 1:500 returns with the first system.
    EXPECT_EQ(scale->findText(u"1:500"_s), -1);
    EXPECT_GE(scale->currentIndex(), 0);
    Choose(*dialog, "system", u"2000_18"_s);
    EXPECT_EQ(scale->currentText(), u"1:500"_s) << "nobody has chosen another one";
    // Without an office there is no system, and without a system there are no scales.
    office->setCurrentIndex(0);
    EXPECT_EQ(scale->count(), 0);
}

TEST_F(Configuration, AJobShowsItsOwnScaleWhereItsSystemHasNone)
{
    // SetJob takes a whole job, so a copy is changed and handed back. Only the system is
    // exchanged; the scale stays as it was, though the new system does not offer it.
    auto job = document.Database().GetJob();
    job.ucs = CQvUcs::GetQvUcs("1992").value;
    document.Database().SetJob(std::move(job));
    const auto dialog = Open();
    EXPECT_EQ(dialog->findChild<QComboBox*>(u"scale"_s)->currentText(), u"1:500"_s);
}

// After a click on a kind, the main box is ticked exactly if some kind is. Switching the main box
// off leaves the kinds ticked, and switching it on with none ticked takes them all.
TEST_F(Configuration, ColouringOfChangesIsNeverWithoutAKind)
{
    program.view.changeColouring = {};
    const auto dialog = Open();
    QCheckBox& all = Find(*dialog, "colourChanges");
    QCheckBox& removed = Find(*dialog, "removed");
    QCheckBox& entered = Find(*dialog, "entered");
    removed.click();
    EXPECT_TRUE(all.isChecked());
    EXPECT_FALSE(entered.isChecked());
    all.click();
    EXPECT_TRUE(removed.isChecked());
    // "removed" was the only kind ticked, so this click leaves none and the main box stays off.
    removed.click();
    EXPECT_FALSE(all.isChecked());
    all.click();
    EXPECT_TRUE(removed.isChecked() && entered.isChecked());
    all.click();
    removed.click();
    EXPECT_TRUE(all.isChecked()) << "the others are ticked";
}

TEST_F(Configuration, TheAutoSaveBoxFollowsItsMinutes)
{
    GiveFoundation();
    const auto dialog = Open();
    QCheckBox& box = Find(*dialog, "autoSave");
    QLineEdit& minutes = Find<QLineEdit>(*dialog, "autoSaveMinutes");
    box.setChecked(false);
    minutes.clear();
    // The keys are sent one by one, as the box is to follow typing.
    QTest::keyClicks(&minutes, u"15"_s);
    EXPECT_TRUE(box.isChecked());
    // Unticking empties the field but the number is remembered, so the next click brings 15 back.
    box.click();
    EXPECT_EQ(minutes.text(), QString());
    box.click();
    EXPECT_EQ(minutes.text(), u"15"_s);
    // The nearest numbers outside 1 to 120; each is refused with its own message and the dialog
    // stays open.
    for (const QString& wrong : {u"0"_s, u"121"_s}) {
        minutes.clear();
        QTest::keyClicks(&minutes, wrong);
        dialog->accept();
    }
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("od 1 do 120"), HasSubstr("od 1 do 120")));
    box.click();
    dialog->accept();
    // No minutes are stored as 0, which stands for switched off. The wrong 121 no longer hinders
    // accept once the box is unticked.
    EXPECT_EQ(document.GetSettings().autoSaveMinutes, 0);
}

TEST_F(Configuration, LooksRight)
{
    program.canCheckForUpdate = true;
    // Gives a maker of the dialog for one page. The index is captured by value, because the maker
    // is called after this lambda has returned.
    const auto page = [this](int index) {
        return [this, index] {
            auto dialog = std::make_unique<CConfigDlg>(document, program);
            dialog->findChild<QTabWidget*>()->setCurrentIndex(index);
            return dialog;
        };
    };
    // Taken before the foundation is given, while the first page still has lists to choose from.
    // The same page is checked again below under another name, when it shows fixed texts.
    EXPECT_THAT(qv::test::CheckLook(u"configuration-new"_s, page(0)), IsEmpty());
    GiveFoundation();
    for (const int index : {0, 1, 2, 3})
        EXPECT_THAT(qv::test::CheckLook(u"configuration-%1"_s.arg(index), page(index)), IsEmpty());
}
