/*
 * Drives two small selection windows through their child widgets, as a user would with keys and
 * clicks. The code list is opened with three allowed codes out of four taken from the register,
 * and a callback stands in for the window in which a code is chosen. That callback hands back
 * `answer` and counts its calls in `asked`, so a test can tell a name that was taken directly from
 * one that led to a choice. The filter window needs no register and is tested by itself.
 */
#include "core/operationhost.h"
#include "gui/editing/selection/selectobjscodesdlg.h"
#include "gui/editing/selection/selectobjsfiltercopydlg.h"
#include "gui/shell/selectcodesetdlg.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/test/typing.h"
#include "qvcontrols/test/windows.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTest>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class SelectionCodes : public testing::Test
{
protected:
    SelectionCodes()
    {
        qv::SilentHost silent;
        codes = std::move(CGCodeRegister::Load(qv::GetCodeSetIniPath("Demo"), {}, silent).value);
        // The register has to hold at least four codes, as the index is not checked here.
        for (int i = 0; i < 4; ++i)
            code.push_back(codes->GetCodes()[i].get());
    }

    // The last of the four codes is not allowed.
    std::unique_ptr<CSelectObjsCodesDlg> Open(std::vector<int> chosen)
    {
        const std::vector<int> allowed{code[0]->number, code[1]->number, code[2]->number};
        // The callback captures `this` for `answer` and `asked`, so the dialog must not outlive
        // the fixture. `allowed` is copied into it, because the local vector is gone once Open()
        // returns.
        return std::make_unique<CSelectObjsCodesDlg>(*codes, allowed, std::move(chosen),
                                                     [this, allowed](const std::vector<int>& offered, QWidget*) {
                                                         EXPECT_EQ(offered, allowed);
                                                         ++asked;
                                                         return answer;
                                                     });
    }
    static void Add(const CSelectObjsCodesDlg& dialog, const QString& name)
    {
        auto* edit = dialog.findChild<QLineEdit*>(u"name"_s);
        QTest::keyClicks(edit, name);
        dialog.findChild<QPushButton*>(u"add"_s)->click();
        // The field is expected to be empty after each outcome: added, already listed, chosen or
        // given up.
        EXPECT_EQ(edit->text(), QString());
    }

    // Owns the entries that `code` and `answer` point to.
    std::unique_ptr<CGCodeRegister> codes;
    std::vector<const CODESTC*> code;
    // Null stands for a user who closes the choice without taking a code.
    const CODESTC* answer = nullptr;
    int asked = 0;
};

} // namespace

TEST_F(SelectionCodes, EnterTakesTheTypedCodeAndThenEndsTheWindow)
{
    const auto dialog = Open({});
    dialog->show();
    QApplication::setActiveWindow(dialog.get());
    dialog->findChild<QLineEdit*>(u"name"_s)->setFocus();
    // Enter with text in the field adds the code and keeps the window open. Ctrl+Enter further
    // down adds the third code and closes the window in one stroke.
    qv::test::Type(code[0]->name + "{Enter}" + code[1]->name + "{Enter}");
    EXPECT_TRUE(dialog->isVisible());
    qv::test::Type(code[2]->name + "{Ctrl+Enter}");
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_THAT(dialog->GetCodes(), ElementsAre(code[0]->number, code[1]->number, code[2]->number));
}

TEST_F(SelectionCodes, TypedNamesAreAddedOnce)
{
    const auto dialog = Open({code[0]->number});
    Add(*dialog, ToQt(code[1]->name).toLower());
    Add(*dialog, ToQt(code[1]->name));
    EXPECT_THAT(dialog->GetCodes(), ElementsAre(code[0]->number, code[1]->number));
    // The name was typed in lower case first, yet the row shows the register's spelling.
    EXPECT_EQ(dialog->findChild<QListWidget*>()->item(1)->text(), ToQt(code[1]->name));
    EXPECT_EQ(asked, 0);
}

TEST_F(SelectionCodes, OtherNamesLeadToAChoice)
{
    const auto dialog = Open({code[0]->number});
    Add(*dialog, u"nie ma"_s);
    Add(*dialog, ToQt(code[3]->name));
    EXPECT_THAT(dialog->GetCodes(), ElementsAre(code[0]->number));
    answer = code[2];
    // An empty field asks as well. Both calls bring code[2], which is listed once, and the count
    // of 4 is made up of the unknown name, the code that is not allowed and these two.
    Add(*dialog, {});
    Add(*dialog, {});
    EXPECT_THAT(dialog->GetCodes(), ElementsAre(code[0]->number, code[2]->number));
    EXPECT_EQ(asked, 4);
}

TEST_F(SelectionCodes, RemovesTheMarkedCodeUntilNoneIsLeft)
{
    const int lost = 1'000'000; // in no register
    const auto dialog = Open({code[0]->number, lost, code[1]->number});
    auto* list = dialog->findChild<QListWidget*>();
    auto* remove = dialog->findChild<QPushButton*>(u"remove"_s);
    list->setCurrentRow(1);
    remove->click();
    EXPECT_THAT(dialog->GetCodes(), ElementsAre(code[0]->number, code[1]->number));
    // No row is marked anew between the clicks: the mark left after each removal has to fall on a
    // remaining row.
    remove->click();
    EXPECT_THAT(dialog->GetCodes(), ElementsAre(code[0]->number));
    remove->click();
    // One click more than there are rows, to show that an empty list is left alone.
    remove->click();
    EXPECT_THAT(dialog->GetCodes(), IsEmpty());
}

TEST(SelectionFilterCopy, WaitsForATick)
{
    CSelectObjsFilterCopyDlg dialog({u"Działki"_s, u"Budynki"_s, u"Punkty"_s});
    dialog.show();
    auto* ok = dialog.findChild<QPushButton*>(u"ok"_s);
    ok->click();
    EXPECT_TRUE(dialog.isVisible());

    auto* list = dialog.findChild<QListWidget*>();
    list->setCurrentRow(1);
    // Space ticks the current row, and GetTicked() answers with positions in the list given to the
    // constructor, so "Budynki" is 1.
    QTest::keyClick(list, Qt::Key_Space);
    EXPECT_THAT(dialog.GetTicked(), ElementsAre(1));
    ok->click();
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
}

TEST_F(SelectionCodes, NothingIsCutOff)
{
    EXPECT_THAT(qv::test::CheckLook(u"codes"_s, [&] { return Open({code[0]->number, code[1]->number}); }), IsEmpty());
    const QStringList groups{u"Działki ewidencyjne"_s, u"Budynki"_s};
    EXPECT_THAT(
        qv::test::CheckLook(u"filterCopy"_s, [&] { return std::make_unique<CSelectObjsFilterCopyDlg>(groups); }),
        IsEmpty());
}
