// Controls that few dialogs need: the tree with check boxes, windows for reading, pictures of codes, picking a row.
#include "qvcontrols/controls/checktree.h"
#include "qvcontrols/controls/codeimages.h"
#include "qvcontrols/lists/askforsinglerowdatadlg.h"
#include "qvcontrols/lists/emptyhint.h"
#include "qvcontrols/printing/textdlg.h"

#include <QAbstractButton>
#include <QApplication>
#include <QListWidget>
#include <QPainter>
#include <QPointer>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

// Two groups with two codes each.
struct CheckTree : testing::Test
{
    CheckTree()
    {
        for (int group = 0; group < 2; ++group) {
            auto* parent = new QTreeWidgetItem(&tree, {u"Grupa"_s});
            for (int i = 0; i < 2; ++i)
                codes.push_back(new QTreeWidgetItem(parent, {u"Kod"_s}));
        }
        // An item has a check box only once a check state has been set, so the unticked ones need
        // this too.
        for (QTreeWidgetItem* code : codes) {
            code->setCheckState(0, Qt::Unchecked);
            code->parent()->setCheckState(0, Qt::Unchecked);
        }
        tree.expandAll();
        tree.resize(200, 300);
        tree.show();
    }
    // Three signs for each group, the group itself before its two codes: xxx..x is a full first
    // group and a second one with just its last code ticked.
    std::string Ticks() const
    {
        std::string ticks;
        for (int i = 0; i < 2; ++i) {
            const QTreeWidgetItem* group = tree.topLevelItem(i);
            // child() gives a pointer to a non-const item; the casts bring all three to one type,
            // which the braced list needs.
            for (const QTreeWidgetItem* item : {group, static_cast<const QTreeWidgetItem*>(group->child(0)),
                                                static_cast<const QTreeWidgetItem*>(group->child(1))})
                ticks += CQvTreeCtrl::GetCheck(item) ? 'x' : '.';
        }
        return ticks;
    }

    CQvTreeCtrl tree;
    // 0 and 1 lie in the first group, 2 and 3 in the second; the tree owns them.
    std::vector<QTreeWidgetItem*> codes;
};

} // namespace

TEST_F(CheckTree, ParentsFollowTheirChildren)
{
    QSignalSpy told(&tree, &CQvTreeCtrl::checksChanged);
    tree.setCurrentItem(codes[0]);
    codes[1]->setSelected(true);
    codes[3]->setSelected(true);
    // Codes 0, 1 and 3 are selected now, and one key press ticks them together: the first group is
    // full and gets its tick, the second lacks code 2. The three changes are told by a single
    // signal.
    QTest::keyClick(&tree, Qt::Key_Space);
    EXPECT_EQ(Ticks(), "xxx..x");
    EXPECT_EQ(told.count(), 1);
    tree.SetCheck(codes[1], false);
    EXPECT_EQ(Ticks(), ".x...x");
    tree.SetCheck(tree.topLevelItem(1), true);
    EXPECT_EQ(Ticks(), ".x.xxx");

    codes[1]->setCheckState(0, Qt::Checked);
    EXPECT_TRUE(tree.UpdateChecks());
    EXPECT_EQ(Ticks(), "xxxxxx");
    codes[3]->parent()->setCheckState(0, Qt::Unchecked);
    codes[3]->setCheckState(0, Qt::Unchecked);
    EXPECT_FALSE(tree.UpdateChecks());
    EXPECT_EQ(Ticks(), "xxx.x.");
}

TEST_F(CheckTree, RowsAreFoundByTheirData)
{
    // The same data stands in both groups, so that the item given as the start decides which one
    // is found; code 3 has nothing below it and gives none.
    codes[1]->setData(0, Qt::UserRole, 7);
    codes[2]->setData(0, Qt::UserRole, 7);
    EXPECT_EQ(CQvTreeCtrl::GetNextItem(codes[1]), codes[2]->parent());
    EXPECT_EQ(CQvTreeCtrl::GetNextItem(codes[3]), nullptr);
    EXPECT_EQ(tree.ItemFromData(7), codes[1]);
    EXPECT_EQ(tree.ItemFromData(7, codes[1]->parent()), codes[1]);
    EXPECT_EQ(tree.ItemFromData(7, codes[2]->parent()), codes[2]);
    EXPECT_EQ(tree.ItemFromData(7, codes[3]), nullptr);
}

TEST_F(CheckTree, HiddenRowsAreNotSelected)
{
    codes[0]->setSelected(true);
    codes[2]->setSelected(true);
    // Folding the group hides code 0, which loses its selection with that; code 2 is still in
    // sight and keeps it.
    codes[0]->parent()->setExpanded(false);
    EXPECT_THAT(tree.selectedItems(), ElementsAre(codes[2]));
}

TEST(HtmlCtrl, RunsOnlyItsOwnCommandsAndLoadsNothing)
{
    CHtmlCtrl page;
    int runs = 0;
    const QString html = u"<a href='app:Pokaz'>Pokaż</a><img src='file:///etc/hostname'>"_s;
    page.SetHTML(html, {{u"pokaz"_s, [&] { ++runs; }}});
    // The click is given by hand as a signal; the capitals show that case does not matter in the
    // name of a command.
    emit page.anchorClicked(QUrl(u"APP:POKAZ"_s));
    EXPECT_EQ(runs, 1);
    const QVariant picture = page.document()->resource(QTextDocument::ImageResource, QUrl(u"file:///etc/hostname"_s));
    EXPECT_TRUE(picture.toByteArray().isEmpty());
    // Set without commands, the same page no longer answers to the one given before.
    page.SetHTML(html);
    emit page.anchorClicked(QUrl(u"app:pokaz"_s));
    EXPECT_EQ(runs, 1);
}

TEST(HtmlCtrl, ReadsTextsAsTheyAreMeant)
{
    // In HTML the word charset counts only inside a meta tag: a title or body that merely mentions
    // it leaves the bytes to be read as UTF-8. Plain text keeps its spaces and signs, and with no
    // charset named its bytes are read as windows-1250.
    const struct
    {
        std::string text;
        const char* type;
        QString shown;
    } cases[] = {
        {"a  <b> & c\n  \xB3\xB9ka", "text/plain", u"a  <b> & c\n  łąka"_s},
        {"\xC5\x82\xC4\x85ka", "text/plain; charset=UTF-8", u"łąka"_s},
        {"<head><title>charset</title></head><body>\xC5\x82\xC4\x85ka", "text/html", u"łąka"_s},
        {"<head><meta content='text/html; charset=windows-1250'></head><body>\xB3\xB9ka", "text/html", u"łąka"_s},
        {"<HEAD><meta charset=\"iso-8859-2\"></HEAD><body>\xB3\xB1ka", "text/html", u"łąka"_s},
        {"charset=windows-1250 \xC5\x82", "text/html", u"charset=windows-1250 ł"_s},
    };
    for (const auto& one : cases) {
        CHtmlCtrl page;
        page.SetHTML(CHtmlCtrl::ConvertHtml2Ansi(one.text, one.type));
        EXPECT_EQ(page.toPlainText(), one.shown) << one.text;
    }
}

TEST(DisplayTxt, ShowsRichText)
{
    QvDisplayTxt(u"{\\rtf1\\ansi Dzia\\'b3ka {\\b 12/3}}"_s, true, u"Opis"_s, true, nullptr, true);
    QWidget* window = nullptr;
    for (QWidget* open : QApplication::topLevelWidgets())
        if (open->isVisible() && open->windowTitle() == u"Opis"_s)
            window = open;
    ASSERT_TRUE(window);
    EXPECT_EQ(window->findChild<CHtmlCtrl*>()->toPlainText().trimmed(), u"Działka 12/3"_s);
    // Must not stay open, as OneWindowShowsAllPages collects each visible window that has a
    // CHtmlCtrl.
    window->close();
}

TEST(HtmlCtrl, OneWindowShowsAllPages)
{
    QvDisplayHTMLDlg("<b>pierwsza</b>", "text/html", u"Raport"_s, nullptr, true);
    QvDisplayHTMLDlg("druga & <b>", "text/plain", u"Raport"_s, nullptr, true);
    // The third call is modal and blocks, so the check is queued beforehand and runs in its event
    // loop; it also has to close the window, or the call would not come back.
    QTimer::singleShot(0, [] {
        QWidget* modal = QApplication::activeModalWidget();
        ASSERT_TRUE(modal);
        EXPECT_EQ(modal->findChild<CHtmlCtrl*>()->toPlainText(), u"trzecia"_s);
        modal->close();
    });
    QvDisplayHTMLDlg("<b>trzecia</b>", "text/html", u"Raport"_s);
    QStringList shown;
    for (const QWidget* window : QApplication::topLevelWidgets())
        if (const auto* page = window->findChild<const CHtmlCtrl*>(); page && window->isVisible())
            shown += page->toPlainText();
    // The second page took the place of the first in the same window, and the modal one left that
    // window as it was.
    EXPECT_THAT(shown, ElementsAre(u"druga & <b>"_s));
    QvStopHTMLDlg();
    QvStopHTMLDlg();
}

TEST(CodeImages, FollowKindFlagsAndState)
{
    using Images = CQvCodeImageList;
    const std::string_view a = "a", b = "b";
    EXPECT_EQ(Images::GetCodeImageIndex(1, 0, 1), 2);
    EXPECT_EQ(Images::GetCodeImageIndex(1, 0, 2), 5);
    EXPECT_EQ(Images::GetCodeImageIndex(1, 0, 0), 6);
    EXPECT_EQ(Images::GetCodeImageIndex(2, 0x401, 1, a, a), 24);
    EXPECT_EQ(Images::GetCodeImageIndex(2, 0x403, 1, a, b), 32);
    EXPECT_EQ(Images::GetCodeImageIndex(32, 0x501 | 0x800, 1), 72);
    EXPECT_EQ(Images::GetCodeImageIndex(4, 0, 2, {}, {}, true), 117);
    EXPECT_EQ(Images::GetCodeImageIndex(3, 0, 1), 121);
    EXPECT_EQ(Images::GetCodeImageIndex(3, 0, 2), 124);
    // The loop below demands an icon for each index in front of GetUserIconOffset; 124 lies beyond
    // that, and this test gives no icon for it.
    EXPECT_TRUE(Images::GetCodeIcon(124).isNull());

    QPixmap all(20 * 20, 7 * 20);
    all.fill(Qt::white);
    QPainter painter(&all);
    for (int i = 0; i < Images::GetUserIconOffset(); ++i) {
        const QIcon icon = Images::GetCodeIcon(i);
        ASSERT_FALSE(icon.isNull());
        // One column for each picture, one row for each state.
        const int place = i < 2 ? i * 7 : i + 12;
        icon.paint(&painter, place / 7 * 20 + 2, place % 7 * 20 + 2, 16, 16);
    }
    painter.end();
    if (const QString folder = qEnvironmentVariable("QV_SHOTS"); !folder.isEmpty())
        all.scaledToWidth(960).save(folder + u"/codes.png"_s);
}

TEST(AskForSingleRowData, RemembersWhatWasPicked)
{
    using Dialog = CQvAskForSingleRowDataDlg;
    Dialog dialog(u"Wybierz"_s, {{.title = u"Numer"_s}}, {{"id1", {"10"}}, {"id2", {"2"}}, {"id3", {"7"}}},
                  {.browse = true, .show = true, .create = true, .several = true});
    auto* list = dialog.findChild<CQvListCtrlEx*>(u"rows"_s);
    const auto button = [&](const char* name) { return dialog.findChild<QAbstractButton*>(QLatin1StringView(name)); };
    EXPECT_FALSE(button("ok")->isEnabled() || button("browse")->isEnabled());
    // These are data rows, id1 and id2. The view puts 2 before 10, which is why id2 comes first
    // among the picked ids.
    list->SetSelected({0, 1});
    EXPECT_TRUE(button("ok")->isEnabled() && !button("browse")->isEnabled());
    button("show")->click();
    EXPECT_EQ(dialog.result(), Dialog::Show);
    EXPECT_THAT(dialog.GetPickedObjectIdArr(), ElementsAre("id2", "id1"));
    EXPECT_EQ(dialog.GetPickedObjectId(), "");
    // New needs no selection and leaves the ids picked before untouched, while reject further down
    // clears them.
    list->SetSelected({});
    button("new")->click();
    EXPECT_EQ(dialog.result(), Dialog::New);
    EXPECT_THAT(dialog.GetPickedObjectIdArr(), ElementsAre("id2", "id1"));
    dialog.reject();
    EXPECT_THAT(dialog.GetPickedObjectIdArr(), IsEmpty());
    list->SetSelected({0});
    for (const auto& [name, result] : {std::pair("ok", 0), {"cancel", 1}, {"browse", 2}, {"new", 3}, {"show", 4}}) {
        // DoModal blocks until a button ends it, so the click is queued before the call.
        QTimer::singleShot(0, button(name), &QAbstractButton::click);
        EXPECT_EQ(int(dialog.DoModal()), result) << name;
    }
}

TEST(EmptyHint, GoesWithItsList)
{
    auto* list = new QListWidget;
    list->addItem(u"50/4"_s);
    qv::HintWhileEmpty(*list, u"Dodaj działki."_s);
    // QPointer turns null when the hint is deleted, so the last line shows that it went with the
    // list as its child.
    const QPointer<QWidget> hint = list->findChild<QWidget*>(u"hint"_s);
    ASSERT_TRUE(hint);
    EXPECT_TRUE(hint->isHidden());
    delete list; // empties itself first
    EXPECT_FALSE(hint);
}
