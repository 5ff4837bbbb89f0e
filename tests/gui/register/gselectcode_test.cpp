/*
 * Drives the dialog that picks a code from a register: its filters, the completion while typing,
 * the search by words, the tree and what it remembers. Most tests load a small register from the
 * text below and work through a subclass that finds the widgets by name and reads back what they
 * show. Recent codes and shown types live in the register, so dialogs opened on the same one
 * affect each other, while the fixture loads a new one for each test. The last code is remembered
 * when a dialog is accepted.
 */
#include "../../core/register/smallregister.h"
#include "gui/register/gselectcode.h"
#include "gui/shell/selectcodesetdlg.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/test/windows.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QTreeWidget>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Every register also has the notes, QVNOTA. The number of SLU begins like that of RURA, the name of SLUP like that of
// SLU.
constexpr const char* catalogue = R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=Ewidencja,Grunty i budynki
GRUPA=Załamania,CORNERS,Punkty wspólne
POLE=_code,1,2,8,0,0,Kod
KOD=100,ZAL,Punkt załamania,64,0,,0,0,0
GRUPA=Działki,PARCELS,Działki ewidencyjne
POLE=_code,1,2,8,0,0,Kod
KOD=300,DZI,Działka gruntowa,4,0,,255,0,2060,,100
KATEGORIA=Uzbrojenie,Sieci
GRUPA=Urządzenia,DEVICES,Urządzenia sieci
POLE=_code,1,2,8,0,0,Kod
KOD=201,SLUP,Słup oświetleniowy (stalowy),1,0,,255,0,0
KOD=20,SLU,Słup,1,0,,255,0,0
GRUPA=Przewody,PIPES,Przewody sieci
POLE=_code,1,2,8,0,0,Kod
KOD=205,RURA,Rura stalowa oświetlenia,2,0,,255,0,2060,,100
)"_pl;

// The members are set after the constructor of the base class has built the widgets, so findChild
// can already find them. combo has to stay before line, which is read from it.
struct Dialog : CGSelectCode
{
    using CGSelectCode::CGSelectCode;

    QComboBox* combo = findChild<QComboBox*>(u"code"_s);
    QLineEdit* line = combo->lineEdit();
    QTreeWidget* tree = findChild<QTreeWidget*>(u"tree"_s);

    void Type(const char* text)
    {
        // Selecting the old text makes the first key replace it. The keys arrive one by one, so
        // the completion runs after each of them as it does for a user.
        line->selectAll();
        QTest::keyClicks(line, QString::fromUtf8(text));
    }
    void Click(const char* name) { findChild<QAbstractButton*>(QLatin1StringView(name))->click(); }
    std::string Status() const { return findChild<QLabel*>(u"status"_s)->text().toStdString(); }
    // The names of the codes in the tree.
    std::vector<std::string> Codes() const
    {
        std::vector<std::string> names;
        // Items without children count as codes, and the name is the text up to the first space.
        // Hidden items are left out, so the result follows the filters in the order of the tree.
        for (QTreeWidgetItemIterator item(tree, QTreeWidgetItemIterator::NotHidden); *item; ++item)
            if ((*item)->childCount() == 0)
                names.push_back((*item)->text(0).section(u' ', 0, 0).toStdString());
        return names;
    }
    // This acts on the dialog and does not just read it: accept() closes it when a code is found
    // and makes that code the last one. No code gives an empty string.
    std::string Chosen()
    {
        accept();
        const CODESTC* code = GetSelectedCode();
        return code ? code->name : "";
    }
};

class SelectCodeTest : public testing::Test
{
protected:
    // The handler belongs to the whole program, and a test below sets one that refers to its own
    // local list. It must be gone before the next test runs.
    ~SelectCodeTest() override { qv::Program().answerBoxes = {}; }

    const CODESTC* Code(const char* name) const { return codes->GetCodeByName(name); }

    std::unique_ptr<CGCodeRegister> codes = LoadSmallRegister(catalogue);
};

} // namespace

TEST_F(SelectCodeTest, ShowsWhatMayBeChosen)
{
    constexpr CodeRights insert = CodeRight::Insert;
    // DZI gets no rights and the other codes get Insert, so a case that asks for the right must
    // lose DZI and nothing else.
    for (const auto& code : codes->GetCodes())
        codes->GetSettings(code.get())->rights = code->name == "DZI" ? CodeRights() : insert;
    const TABLESTC* devices = codes->GetTable("Urządzenia"_pl);
    ASSERT_TRUE(devices);

    // The lists keep the order of the catalogue, so SLUP with 201 comes before SLU with 20. ZAL is
    // in the catalogue but in none of the lists, not even where its number 100 is asked for. There
    // the missing right also removes 300, and just RURA with 205 is left.
    const struct
    {
        CGSelectCode::Choice choice;
        std::vector<std::string> shown;
    } cases[] = {
        {{}, {"DZI", "SLUP", "SLU", "RURA", "QVNOTA"}},
        {{.rights = insert}, {"SLUP", "SLU", "RURA", "QVNOTA"}},
        {{.kinds = {2}}, {"SLUP", "SLU", "QVNOTA"}},
        {{.kinds = {5}}, {"DZI", "RURA"}},
        {{.kinds = {2, 6}}, {"DZI", "SLUP", "SLU", "RURA", "QVNOTA"}},
        {{.codes = {100, 205, 300}, .rights = insert}, {"RURA"}},
        {{.tables = {devices}}, {"SLUP", "SLU"}},
        {{.kinds = {1}}, {}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Dialog(*codes, each.choice).Codes(), each.shown);

    // A single table stands open.
    const Dialog dialog(*codes, {.tables = {devices}});
    EXPECT_TRUE(dialog.tree->topLevelItem(0)->child(0)->isExpanded());
}

TEST_F(SelectCodeTest, FindsWhatIsTyped)
{
    Dialog dialog(*codes, {});
    // For each input: the text in the field afterwards, the part of it that is selected, and the
    // status. After "r" the typed letter stays and the rest is selected, so the next key replaces
    // the proposal. "20" is the number of SLU but also begins 201 and 205, so the status shows SLU
    // while the field is left alone. "slu" keeps the name unselected, since a further p leads to
    // SLUP.
    const struct
    {
        const char* typed;
        const char* text;
        const char* selected;
        const char* status;
    } cases[] = {
        {"r", "RURA - Rura stalowa oświetlenia", "URA - Rura stalowa oświetlenia",
         "205 RURA - Rura stalowa oświetlenia"},
        {"205", "RURA - Rura stalowa oświetlenia", "RURA - Rura stalowa oświetlenia",
         "205 RURA - Rura stalowa oświetlenia"},
        {"20", "20", "", "20 SLU - Słup"},
        {"slu", "SLU - Słup", " - Słup", "20 SLU - Słup"},
        {"slup", "SLUP - Słup oświetleniowy (stalowy)", "SLUP - Słup oświetleniowy (stalowy)",
         "201 SLUP - Słup oświetleniowy (stalowy)"},
        {"100", "100", "", ""},
        {"x", "x", "", ""},
    };
    for (const auto& each : cases) {
        dialog.Type(each.typed);
        EXPECT_EQ(dialog.line->text(), QString::fromUtf8(each.text)) << each.typed;
        EXPECT_EQ(dialog.line->selectedText(), QString::fromUtf8(each.selected)) << each.typed;
        EXPECT_EQ(dialog.Status(), each.status) << each.typed;
    }

    // What was completed can be deleted again.
    dialog.Type("ru");
    // After "ru" the field holds RU and the selected rest. The first Backspace removes the rest
    // and the second the U. The R must not be completed again, yet accepting it still finds RURA.
    QTest::keyClick(dialog.line, Qt::Key_Backspace);
    QTest::keyClick(dialog.line, Qt::Key_Backspace);
    EXPECT_EQ(dialog.line->text(), u"R"_s);
    EXPECT_EQ(dialog.Chosen(), "RURA");
}

TEST_F(SelectCodeTest, TypingReplacesTheProposal)
{
    Dialog dialog(*codes, {.proposed = Code("RURA")});
    dialog.show();
    // The keys go to the combo box itself and not to its line edit. The letter must replace the
    // whole proposal and not be added to it.
    QTest::keyClicks(dialog.combo, u"d"_s);
    EXPECT_EQ(dialog.combo->currentText(), u"DZI - Działka gruntowa"_s);
    // Moving with the arrow key must leave the field in the same state, so that the next letter
    // starts a new code again.
    QTest::keyClick(dialog.combo, Qt::Key_Down);
    QTest::keyClicks(dialog.combo, u"r"_s);
    EXPECT_EQ(dialog.Chosen(), "RURA");
}

TEST_F(SelectCodeTest, FindsByWordsOfTheDescription)
{
    Dialog dialog(*codes, {});
    auto* words = dialog.findChild<QLineEdit*>(u"words"_s);
    dialog.show();
    words->setFocus();
    // Both words have to begin a word of the description, in either order and without regard to
    // case. That fits "Słup oświetleniowy (stalowy)" as well as "Rura stalowa oświetlenia".
    words->setText(u"STAL, oświetl"_s);
    // The third Return starts again from the top, since there are just two matches. Return in this
    // field searches on and must not accept the dialog.
    for (const char* found : {"201 SLUP", "205 RURA", "201 SLUP"}) {
        QTest::keyClick(words, Qt::Key_Return);
        EXPECT_THAT(dialog.Status(), testing::StartsWith(found));
        EXPECT_TRUE(dialog.isVisible());
    }
    // "lowa" stands inside "stalowa" but does not begin a word, so nothing is found and the code
    // found last stays chosen.
    words->setText(u"lowa"_s);
    dialog.Click("next");
    EXPECT_THAT(dialog.Status(), testing::HasSubstr("Żaden"));
    EXPECT_TRUE(dialog.combo->currentText().startsWith(u"SLUP"_s));
}

TEST_F(SelectCodeTest, ChoosesInTheTreeByKeyboard)
{
    Dialog dialog(*codes, {.proposed = Code("SLUP")});
    dialog.show();
    dialog.tree->setFocus();
    QTest::keyClick(dialog.tree, Qt::Key_Down);
    EXPECT_EQ(dialog.combo->currentText(), u"SLU - Słup"_s);
    // A group only tells what it is.
    QTest::keyClick(dialog.tree, Qt::Key_Left);
    EXPECT_EQ(dialog.Status(), "Urządzenia sieci");
    // Return on the group accepts the code that was reached last, SLU.
    QTest::keyClick(dialog.tree, Qt::Key_Return);
    ASSERT_TRUE(dialog.GetSelectedCode());
    EXPECT_EQ(dialog.GetSelectedCode(), Code("SLU"));
}

TEST_F(SelectCodeTest, RemembersCodesAndTypes)
{
    {
        Dialog dialog(*codes, {.proposed = Code("RURA")});
        // Switches the areas off. The choice outlives this dialog, which is why DZI is missing
        // from the tree of the next one.
        dialog.Click("areas");
        EXPECT_EQ(dialog.Chosen(), "RURA");
    }
    {
        Dialog dialog(*codes, {});
        EXPECT_THAT(dialog.Codes(), ElementsAre("SLUP", "SLU", "RURA", "QVNOTA"));
        EXPECT_EQ(dialog.combo->currentText(), u"RURA - Rura stalowa oświetlenia"_s);
        // With the areas already off, these three leave no type shown. The tree is then empty, and
        // the last code may no longer stand in the field.
        for (const char* type : {"points", "lines", "info"})
            dialog.Click(type);
        EXPECT_THAT(dialog.Codes(), IsEmpty());
        EXPECT_EQ(dialog.combo->count(), 1);
        EXPECT_EQ(dialog.combo->currentText(), u""_s);
        dialog.Click("allTypes");
        EXPECT_EQ(dialog.Codes().size(), 5U);
        dialog.reject();
        EXPECT_FALSE(dialog.GetSelectedCode());
    }
    // The last code is not offered where it may not be chosen.
    EXPECT_EQ(Dialog(*codes, {.kinds = {4}}).combo->currentText(), u""_s);
}

TEST(RecentCodes, AreTenAndGoOnInAnotherRegister)
{
    qv::SilentHost silent;
    const auto first = CGCodeRegister::Load(qv::GetCodeSetIniPath("Demo"), {}, silent);
    // One more than the list holds. Adding 0 to 10 pushes out 0, and adding 5 again moves it to
    // the front without a second entry: 5, 10, 9, 8, 7, 6, 4, 3, 2, 1.
    const auto many = first.value->GetCodes().first(11);
    for (const auto& code : many)
        first.value->AddRecentCode(*code);
    first.value->AddRecentCode(*many[5]);
    first.value->SetShownTypes(CodeType::Line);

    CGCodeRegister empty; // a new job has one until its code set is chosen
    // This register has no codes to show as recent, but it must still hand the choices on, because
    // the next register gets them from here and not from the first.
    empty.KeepCatalogueChoices(*first.value);
    EXPECT_THAT(empty.GetRecentCodes(), IsEmpty());
    const auto next = CGCodeRegister::Load(first.value->GetRegisterFile(), {}, silent);
    next.value->KeepCatalogueChoices(empty);
    const auto recent = next.value->GetRecentCodes();
    ASSERT_EQ(recent.size(), 10U);
    // Names are compared because the second load has code objects of its own, so the pointers
    // would differ.
    EXPECT_EQ(recent.front()->name, many[5]->name);
    EXPECT_EQ(recent.back()->name, many[1]->name);
    EXPECT_EQ(next.value->GetShownTypes(), CodeTypes(CodeType::Line));
}

TEST_F(SelectCodeTest, StaysOpenWithoutACode)
{
    QStringList boxes;
    // Answers message boxes in place of a user and keeps their texts. It refers to the local list,
    // so the fixture removes it afterwards.
    qv::Program().answerBoxes = [&](const QString& text, const QvBoxOptions&) {
        boxes.append(text);
        return QvButton::Ok;
    };
    Dialog dialog(*codes, {});
    dialog.show();
    // Nothing is typed, proposed or remembered in this new register, so accept() has no code to
    // take. It must say so once and leave the dialog open.
    EXPECT_EQ(dialog.Chosen(), "");
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(boxes, QStringList(u"Nie wybrano kodu obiektu."_s));

    Dialog ofPoints(*codes, {.kinds = {2}});
    // RURA is in the register but does not pass the filter. The message has to name the code,
    // unlike the one for an empty field.
    ofPoints.Type("RURA");
    EXPECT_EQ(ofPoints.Chosen(), "");
    EXPECT_THAT(boxes.last().toStdString(), testing::StartsWith("Kodu RURA nie można tu wybrać"));
}

TEST(SelectCode, HasRoomForItsTexts)
{
    qv::SilentHost host;
    const auto codes = CGCodeRegister::Load(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini", {}, host);
    ASSERT_FALSE(codes.IsError());
    const CODESTC* proposed = codes.value->GetCodeByName("GULKOP");
    // Makes a new dialog at each call, so the look check and the resizing below do not share one.
    const auto open = [&] {
        return std::make_unique<CGSelectCode>(*codes.value, CGSelectCode::Choice{.proposed = proposed});
    };
    // The narrow button shows its one sign whole, though the style would like it wider.
    EXPECT_THAT(qv::test::CheckLook(u"selectcode"_s, open), testing::Each(testing::HasSubstr("next:")));

    const auto dialog = open();
    dialog->show();
    const auto* tree = dialog->findChild<QTreeWidget*>();
    const int height = tree->height();
    // The added height has to go to the tree in full and not to the spaces between the other
    // widgets. The events are processed first so that the layout has been applied.
    dialog->resize(dialog->width(), dialog->height() + 100);
    QApplication::processEvents();
    EXPECT_EQ(tree->height(), height + 100);
}
