/*
 * Drives the window that chooses which codes are shown, and the one that composes a name format,
 * through their named child widgets as a user would. The effects are read back from the register,
 * from the view and from the widgets. The fixture opens a private copy of the demonstration job
 * before each test, and the windows work on that same program, so a click in a window can be
 * checked in the document right after it.
 */
#include "../shell/shellfixture.h"
#include "gui/register/gtableproperty.h"
#include "gui/register/gvisibilityobjects.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/test/windows.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTreeWidget>

using namespace Qt::StringLiterals;
using testing::IsEmpty;

namespace {

// The members depend on their order: the job path needs the folder, and the program needs the
// script's questions. They go in reverse, so the program is gone before the folder with its job is
// removed.
class Visibility : public testing::Test
{
protected:
    Visibility()
    {
        std::filesystem::copy_file(qv::DataFolder() / "Roboty/Demo.pqf", job);
        OpenJob();
        program.Frame().resize(900, 700);
        program.Frame().show();
    }
    void OpenJob()
    {
        const CQvError error = program.Document().OpenJob(job);
        EXPECT_FALSE(error.IsError()) << error.GetMessage();
    }
    CGVisibilityObjects* Open() { return qv::OpenModeless<CGVisibilityObjects>(nullptr, program); }
    // Looked up anew at each call, because a test may replace the register or read the job again.
    // The code has to exist, as the result is dereferenced unchecked.
    const CODESTC& Parcel() { return *program.Document().Register().GetCodeByName("GESDZI"); }
    bool IsShown(OBJHANDLE object) { return program.View().GetSource()->GetList(object) != nullptr; }
    static void Find(QWidget& window, const QString& words)
    {
        window.findChild<QLineEdit*>(u"words"_s)->setText(words);
        window.findChild<QAbstractButton*>(u"next"_s)->click();
    }
    static void Click(QWidget& window, const QString& name) { window.findChild<QAbstractButton*>(name)->click(); }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    QTemporaryDir folder;
    std::filesystem::path job = qv::PathFromQt(folder.filePath(u"Praca.pqf"_s));
    qv::test::Script script;
    qv::Workplace program{script.Questions()};
};

} // namespace

TEST_F(Visibility, UnderANameLeavesThatOfTheJobAlone)
{
    // The handle is used again after the job is read a second time, which counts on the same file
    // giving the parcel the same handle.
    const OBJHANDLE parcel = program.Database().GetObjectsOfCode(Parcel())[0];
    ASSERT_TRUE(IsShown(parcel));
    CGVisibilityObjects* window = Open();
    Find(*window, u"dział ewid"_s);
    Click(*window, u"objects"_s);
    // The click on "objects" changes only the choice in the window; the view follows at "apply".
    EXPECT_TRUE(IsShown(parcel));
    Click(*window, u"apply"_s);
    EXPECT_FALSE(IsShown(parcel));

    window->findChild<QComboBox*>(u"configurations"_s)->setEditText(u"Bez działek"_s);
    // QLineEdit sends textEdited only for a user's typing, not for setEditText, so the signal is
    // sent by hand.
    emit window->findChild<QComboBox*>(u"configurations"_s)->lineEdit()->textEdited(u"Bez działek"_s);
    Click(*window, u"saveConfiguration"_s);
    window->accept();
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_EQ(program.Document().Register().GetConfigurationName(), FromQt(u"Bez działek"_s));
    // Reading the job back shows the parcel again: the hidden state went under the new name and
    // not into the job's own settings.
    OpenJob();
    EXPECT_TRUE(Parcel().settings.visible);
    EXPECT_TRUE(IsShown(parcel));
}

TEST_F(Visibility, FollowsAnotherCodeSet)
{
    CGVisibilityObjects* window = Open();
    Find(*window, u"dział ewid"_s);
    qv::SilentHost host;
    // The same file loaded twice gives equal codes in other objects, so whatever the window kept
    // of the first register no longer holds. The window stays open over the exchange.
    auto other = CGCodeRegister::Load(program.Document().Register().GetRegisterFile(), {}, host);
    ASSERT_FALSE(other.IsError());
    EXPECT_FALSE(program.Document().ChangeRegister(std::move(other.value), 2).IsError());
    Find(*window, u"dział ewid"_s);
    Click(*window, u"objects"_s);
    Click(*window, u"apply"_s);
    EXPECT_FALSE(Parcel().settings.visible);
    program.Document().NewJob();
}

TEST_F(Visibility, TheChosenGroupStaysChosenInAnotherConfiguration)
{
    CGVisibilityObjects* window = Open();
    auto* groups = window->findChild<QTreeWidget*>(u"groups"_s);
    QTreeWidgetItem* const category = groups->topLevelItem(2);
    groups->setCurrentItem(category->child(1));
    // Kept as text, since the items may be built anew by the click below; the old pointers are not
    // used after it.
    const QString name = groups->currentItem()->text(0);
    boxes.answer = QvButton::Yes;
    Click(*window, u"standard"_s);
    EXPECT_EQ(groups->currentItem()->text(0), name);
    EXPECT_TRUE(groups->currentItem()->parent()->isExpanded());
    EXPECT_FALSE(groups->topLevelItem(0)->isExpanded());
}

TEST_F(Visibility, AGroupWithBothIsHiddenByTheFirstClick)
{
    qv::CodeChoices choices(program.Document().Register());
    ASSERT_FALSE(choices.Categories().empty());
    const std::array codes = {choices.Categories()[0].tables[0].codes};
    const auto common = [&] { return choices.Common(codes, [](const CodeSettings& one) { return one.visible; }); };
    EXPECT_EQ(common(), true);
    choices.At(codes[0].first).settings.visible = false;
    // Common gives a value only if all codes of the range agree. The range is half open: with
    // first 0 and last 3, one hidden code of three gives nullopt, while with last 1 the only code
    // is hidden and the answer is false.
    EXPECT_EQ(common(), codes[0].last - codes[0].first > 1 ? std::nullopt : std::optional(false));
    EXPECT_EQ(choices.Changed().size(), 1u);
}

TEST_F(Visibility, NamesAreComposedOfFieldsAndTexts)
{
    CGTableProperty editor(program.Document().Register(), Parcel(), "", nullptr);
    editor.show();
    Click(editor, u"addText"_s);
    auto* format = editor.findChild<QLineEdit*>(u"format"_s);
    EXPECT_EQ(format->text(), u"'DOWOLNY TEKST'"_s);
    // The text between the quotes is selected, so typing replaces it and leaves the quotes.
    EXPECT_EQ(format->selectedText(), u"DOWOLNY TEKST"_s);
    format->setText(u"_nothing_like_that"_s);
    editor.accept();
    // An unknown field name keeps the window open; a known field and a quoted text, parted by a
    // comma, let it close.
    EXPECT_TRUE(editor.isVisible());
    format->setText(u"_number,'x'"_s);
    editor.accept();
    EXPECT_FALSE(editor.isVisible());
    EXPECT_EQ(editor.GetFormat(), "_number,'x'");
}

TEST_F(Visibility, WindowsLookRight)
{
    // CheckLook is given a way to make the window instead of a finished one, and an empty result
    // means that it found nothing to report.
    EXPECT_THAT(qv::test::CheckLook(u"widocznosc"_s, [&] { return std::make_unique<CGVisibilityObjects>(program); }),
                IsEmpty());
    EXPECT_THAT(qv::test::CheckLook(u"nazwa"_s,
                                    [&] {
                                        return std::make_unique<CGTableProperty>(program.Document().Register(),
                                                                                 Parcel(), "_number", nullptr);
                                    }),
                IsEmpty());
}
