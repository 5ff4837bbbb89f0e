#include "qvcontrols/controls/checklistbox.h"
#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/controls/menubutton.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/choosecolor.h"
#include "qvcontrols/dialogs/colorbutton.h"
#include "qvcontrols/dialogs/hyperlink.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/program.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QColorDialog>
#include <QDateTimeEdit>
#include <QDesktopServices>
#include <QLineEdit>
#include <QTabWidget>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

TEST(CQvComboBox, OpensAsWideAsTheLongestItem)
{
    CQvComboBox combo;
    combo.setFixedWidth(60);
    combo.addItem(u"Państwowy układ współrzędnych geodezyjnych 2000, strefa 7"_s);
    combo.show();
    combo.showPopup();
    EXPECT_GE(combo.view()->viewport()->width(), combo.fontMetrics().horizontalAdvance(combo.itemText(0)));
}

TEST(CQvComboBox, TakesTheEntryThatWasTypedWhole)
{
    CQvComboBox combo;
    combo.addItems({u"1:500"_s, u"1:1000"_s, u"1:2000"_s, u"1:5000"_s});
    QTest::keyClicks(&combo, u"1:500"_s);
    EXPECT_EQ(combo.currentText(), u"1:500"_s);
    QTest::keyClicks(&combo, u"0"_s);
    EXPECT_EQ(combo.currentText(), u"1:5000"_s);

    combo.setCurrentIndex(0);
    QTest::qWait(QApplication::keyboardInputInterval() + 1);
    combo.showPopup();
    QTest::keyClicks(combo.view(), u"1:500"_s);
    QTest::keyClick(combo.view(), Qt::Key_Return);
    EXPECT_EQ(combo.currentText(), u"1:500"_s) << "in the open list, too";
}

TEST(CQvComboBox, LeavesTheKeyThatTurnsPages)
{
    QTabWidget pages;
    auto* combo = new CQvComboBox;
    pages.addTab(combo, u"1"_s);
    pages.addTab(new QWidget, u"2"_s);
    pages.show();
    QTest::keyClick(combo, Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(pages.currentIndex(), 1);
}

TEST(CQvCheckComboBox, TicksWithTheListOpen)
{
    CQvCheckComboBox combo;
    combo.addItems({u"10 - A"_s, u"20 - B"_s, u" - C"_s});
    int changes = 0;
    QObject::connect(&combo, &CQvCheckComboBox::checksChanged, [&] { ++changes; });
    combo.show();
    combo.showPopup();
    QAbstractItemView* list = combo.view();
    const auto click = [&](int row, Qt::MouseButton button) {
        QTest::mouseClick(list->viewport(), button, {}, list->visualRect(list->model()->index(row, 0)).center());
    };
    // The list takes no release right after it opened, in case the same click opened it.
    QTest::qWait(QApplication::doubleClickInterval() + 50);

    click(0, Qt::LeftButton);
    click(1, Qt::LeftButton);
    EXPECT_TRUE(list->isVisible());
    EXPECT_EQ(combo.GetText(), u"10; 20"_s);
    QTest::keyClick(list, Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(combo.GetText(), u"10; 20;  - C"_s);
    click(0, Qt::RightButton);
    EXPECT_EQ(combo.GetText(), QString());
    list->setCurrentIndex(list->model()->index(1, 0));
    QTest::keyClick(list, Qt::Key_Space);
    EXPECT_EQ(combo.GetText(), u"20"_s);
    EXPECT_EQ(changes, 5);
    EXPECT_TRUE(list->isVisible());
    EXPECT_FALSE(combo.GetCheck(7));
}

TEST(QvChooseColor, GivesTheColourOfTheLayerOrTheInitialOne)
{
    const auto press = [](const QString& button) {
        QTimer::singleShot(0, qApp, [=] {
            auto* dialog = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
            if (button.isEmpty())
                dialog->reject();
            else
                dialog->findChild<QPushButton*>(button)->click();
        });
    };
    const qv::Colour red = qv::Colour::FromRgb(255, 0, 0);
    press(u"asLayer"_s);
    EXPECT_EQ(QvChooseColor(red), qv::InheritedColour);
    press({});
    EXPECT_EQ(QvChooseColor(red), red);

    QTimer::singleShot(0, qApp, [] {
        auto* dialog = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
        dialog->setCurrentColor(QColor(1, 2, 3));
        dialog->accept();
    });
    CQvColorButton button;
    button.click();
    EXPECT_EQ(button.GetButtonColor().value, 0x030201U);
}

TEST(CQvExtColorButton, TellsAClickOnTheSquare)
{
    CQvExtColorButton button(u"Tło"_s);
    button.resize(200, 40);
    button.show();
    QTest::mouseClick(&button, Qt::LeftButton, {}, QPoint(195, 20));
    EXPECT_FALSE(button.IsColorRectSelected());
    const int textAndSquare = button.iconSize().width() + 4 + button.fontMetrics().horizontalAdvance(button.text());
    QTest::mouseClick(&button, Qt::LeftButton, {}, QPoint((200 - textAndSquare) / 2 + 5, 20));
    EXPECT_TRUE(button.IsColorRectSelected());
    EXPECT_FALSE(button.IsColorRectSelected());
}

TEST(CQvDateTimeCtrl, ShowsAFormOfItsWindow)
{
    CQvDateTimeCtrl control;
    control.SetFormat(u"dd.MM.yyyy, HH"_s);
    control.SetDateTime({2024, 5, 6, 13, 45});
    EXPECT_EQ(control.findChild<QLineEdit*>()->text(), u"06.05.2024, 13"_s);
    EXPECT_EQ(control.GetDateTime(), CQvDateTime(2024, 5, 6, 13));
}

TEST(CQvDateTimeCtrl, MayStayWithoutAValue)
{
    CQvDateTimeCtrl control(CQvDateTimeCtrl::Date, true);
    control.show();
    auto* edit = control.findChild<QDateTimeEdit*>();
    EXPECT_TRUE(control.GetDateTime().IsNull());
    EXPECT_EQ(edit->text(), QString());

    QTest::mouseClick(edit, Qt::LeftButton);
    EXPECT_FALSE(control.GetDateTime().IsNull());
    control.SetDateTime(CQvDateTime(2024, 5, 6));
    EXPECT_EQ(edit->text(), u"2024-05-06"_s);
    EXPECT_EQ(control.GetDateTime(), CQvDateTime(2024, 5, 6));

    control.SetDateTime({});
    EXPECT_EQ(edit->text(), QString());
}

TEST(CQvDateTimeCtrl, TakesADateWithOrWithoutItsSigns)
{
    for (const QString& typed : {u"2025-05-06"_s, u"20250506"_s, u"2025.05.06"_s}) {
        CQvDateTimeCtrl control(CQvDateTimeCtrl::Date, true);
        control.show();
        control.findChild<QCheckBox*>()->setChecked(true);
        auto* edit = control.findChild<QDateTimeEdit*>();
        edit->setSelectedSection(QDateTimeEdit::YearSection);
        QTest::keyClicks(edit, typed);
        EXPECT_EQ(control.GetDateTime(), CQvDateTime(2025, 5, 6)) << typed.toStdString();
    }
}

TEST(CQvDateTimeCtrl, MovesOnWhileDigitsAreTyped)
{
    CQvDateTimeCtrl control(CQvDateTimeCtrl::DateAndTime);
    control.show();
    auto* edit = control.findChild<QDateTimeEdit*>();
    edit->setFocus();
    edit->setSelectedSection(QDateTimeEdit::YearSection);
    QTest::keyClicks(edit, u"202403091530"_s);
    EXPECT_EQ(control.GetDateTime(), CQvDateTime(2024, 3, 9, 15, 30));
}

TEST(CQvDateTimeCtrl, TakesAWholeDateWhenEverythingIsSelected)
{
    CQvDateTimeCtrl control(CQvDateTimeCtrl::DateAndTime, true);
    control.SetDateTime(CQvDateTime(2020, 5, 6, 7, 8));
    control.show();
    control.findChild<QDateTimeEdit*>()->selectAll();
    QTest::keyClicks(control.findChild<QDateTimeEdit*>(), u"2027-01-02 12:37"_s);
    EXPECT_EQ(control.GetDateTime(), CQvDateTime(2027, 1, 2, 12, 37));
}

TEST(CQvDateTimeCtrl, ReplacesThePartThatWasClicked)
{
    const struct
    {
        int letter; // behind which the click falls
        QString typed;
        CQvDateTime date;
    } cases[] = {
        {2, u"2025"_s, {2025, 5, 6}},
        {4, u"2025-11-12"_s, {2025, 11, 12}},
        {6, u"11"_s, {2024, 11, 6}},
        {9, u"15"_s, {2024, 5, 15}},
    };
    for (const auto& [letter, typed, date] : cases) {
        CQvDateTimeCtrl control(CQvDateTimeCtrl::Date, true);
        control.SetDateTime(CQvDateTime(2024, 5, 6));
        control.show();
        auto* line = control.findChild<QLineEdit*>();
        QPoint place(0, line->height() / 2);
        while (line->cursorPositionAt(place) < letter)
            ++place.rx();
        QTest::mouseClick(line, Qt::LeftButton, {}, place);
        QTest::keyClicks(control.findChild<QDateTimeEdit*>(), typed);
        EXPECT_EQ(control.GetDateTime(), date) << typed.toStdString();
    }
}

TEST(CQvMenuButton, RepeatsTheCommandChosenLast)
{
    CQvMenuButton button(CQvMenuButton::Split);
    button.AddCommand(1, u"Krótki"_s);
    button.AddCommand(2, u"Pełny"_s);
    std::vector<int> chosen;
    QObject::connect(&button, &CQvMenuButton::commandChosen, [&](int command) { chosen.push_back(command); });
    button.show();

    // The menu keeps the event loop until it is closed.
    const auto inMenu = [&](Qt::Key key) {
        QTimer::singleShot(0, &button, [&button, key] {
            EXPECT_TRUE(button.GetButtonMenu()->isVisible());
            if (key != Qt::Key_Escape)
                button.GetButtonMenu()->setActiveAction(button.GetButtonMenu()->actions()[1]);
            QTest::keyClick(button.GetButtonMenu(), key);
        });
    };
    QTest::keyClick(&button, Qt::Key_Return);
    inMenu(Qt::Key_Return);
    QTest::keyClick(&button, Qt::Key_Down);
    EXPECT_EQ(button.text(), u"Pełny"_s);
    button.click();
    inMenu(Qt::Key_Escape);
    QTest::keyClick(&button, Qt::Key_Down);
    EXPECT_EQ(button.GetMenuItemCmdID(), 2);

    button.EnableMenuItem(2, false);
    inMenu(Qt::Key_Escape);
    button.click();
    EXPECT_THAT(chosen, testing::ElementsAre(1, 2, 2));
}

TEST(CQvMenuButton, DropDownOpensByMouseAndKeys)
{
    CQvMenuButton button(CQvMenuButton::DropDown);
    button.setText(u"Zmiany"_s);
    button.AddCommand(1, u"Cofnij"_s);
    button.show();
    int opened = 0;
    QObject::connect(button.GetButtonMenu(), &QMenu::aboutToShow, &button, [&] {
        ++opened;
        QTimer::singleShot(0, button.GetButtonMenu(), &QMenu::close);
    });
    QTest::mouseClick(&button, Qt::LeftButton);
    EXPECT_EQ(opened, 1);
    for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return, Qt::Key_Down}) {
        opened = 0;
        QTest::keyClick(&button, key);
        EXPECT_EQ(opened, 1) << key;
    }
    EXPECT_EQ(button.text(), u"Zmiany"_s);
}

TEST(CQvCheckListBox, ChangesAllSelectedItems)
{
    CQvCheckListBox list;
    for (const QString& text : {u"A"_s, u"B"_s, u"C"_s})
        list.AddItem(text);
    list.show();
    list.item(0)->setSelected(true);
    list.setCurrentItem(list.item(1), QItemSelectionModel::Select);
    QTest::keyClick(&list, Qt::Key_Space);
    EXPECT_TRUE(list.GetCheck(0));
    EXPECT_TRUE(list.GetCheck(1));
    EXPECT_FALSE(list.GetCheck(2));
    list.SetCheck(0, false);
    EXPECT_TRUE(list.GetCheck(1));
}

namespace {

struct Browser : QObject
{
    Q_OBJECT

public:
    Browser() { QDesktopServices::setUrlHandler(u"https"_s, this, "Open"); }
    ~Browser() override { QDesktopServices::unsetUrlHandler(u"https"_s); }
    Q_INVOKABLE void Open(const QUrl& url) { opened = url; }
    QUrl opened;
};

} // namespace

TEST(CHyperLink, LooksAsItsWindowWants)
{
    CHyperLink link(u"Mapa"_s, u"https://example.org"_s);
    EXPECT_EQ(link.GetLinkColour(), QColor(0, 0, 238));
    link.SetColours(Qt::red, Qt::green, Qt::blue);
    link.SetLinkCursor(Qt::WhatsThisCursor);
    link.SetUnderline(false);
    link.show();
    const auto has = [&](const QColor& colour) { return link.text().contains(colour.name()); };
    EXPECT_TRUE(has(Qt::red) && !link.text().contains(u"underline"_s));
    emit link.linkHovered(u"#"_s);
    EXPECT_EQ(link.cursor().shape(), Qt::WhatsThisCursor);
    link.SetVisited(true);
    EXPECT_TRUE(has(Qt::green));
    link.setAttribute(Qt::WA_UnderMouse);
    QEnterEvent enter({}, {}, {});
    QApplication::sendEvent(&link, &enter);
    EXPECT_TRUE(has(Qt::blue));
    link.setAttribute(Qt::WA_UnderMouse, false);
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(&link, &leave);
    EXPECT_TRUE(has(Qt::green));
}

TEST(CHyperLink, OpensOnlyWebPages)
{
    Browser browser;
    std::vector<std::string> messages;
    qv::Program().answerBoxes = [&](const QString& text, const QvBoxOptions&) {
        messages.push_back(text.toStdString());
        return QvButton::Ok;
    };
    CHyperLink link({}, u"https://example.org/a?b=1"_s);
    emit link.linkActivated({});
    EXPECT_EQ(browser.opened, QUrl(u"https://example.org/a?b=1"_s));
    EXPECT_TRUE(link.GetVisited());

    for (const QString& address : {u"file:///bin/sh"_s, u"C:\\Windows\\calc.exe"_s, u"https:///x"_s, u"\\\\host\\a"_s})
        link.SetURL(address), emit link.linkActivated({});
    EXPECT_EQ(messages.size(), 4U);
    EXPECT_FALSE(link.GetVisited());
    qv::Program().answerBoxes = {};
}

#include "behaviour_test.moc"
