// Values typed without looking at the screen. Keys go the way of real ones, through the window that has the keyboard.
#include "qvcontrols/controls/coordinateedit.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/test/typing.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QToolButton>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

// A polar measurement in short.
struct Measurement : CQvDialog
{
    // The fields are made by the initialisers of the members below, after the base class and
    // before this body. They are therefore created in another order than the rows, and the Tab
    // order that the tests expect is that of the rows.
    Measurement() : CQvDialog("measurement", u"Pomiar"_s)
    {
        qv::Form form(this);
        // Stands in the first row but is read-only: typing has to start in the code field all the
        // same.
        auto* computed = Make<QLineEdit>("computed", u"100.00"_s);
        computed->setReadOnly(true);
        form.Row(u"Odległość obliczona:"_s, computed);
        form.Row(u"&Kod:"_s, code, Make<QPushButton>("choose", u"Wy&bierz..."_s));
        form.Row(u"&Odległość:"_s, Fields().Real(Make<QLineEdit>("distance"), distance), reduced, slope);
        form.Row(u"Ki&erunek:"_s, Fields().Real(Make<QLineEdit>("direction"), direction));
        // An empty field counts as 0 here, which is the last number in many of the expected
        // strings.
        form.Row(u"&X:"_s, Fields().Real(x, north, {.empty = 0}));
        form.Buttons({MakeOk(u"&Zapisz"_s), MakeCancel(u"&Anuluj"_s)});
        // Runs when the field is left or Enter is pressed in it, so a "?" brings its message
        // before anything is stored.
        connect(code, &QLineEdit::editingFinished, this, [this] {
            if (code->text() == u"?"_s)
                qv::Refuse(code, u"Błędny kod."_s);
        });
    }
    CQvError Apply() override
    {
        // Reads the bound variables, not the fields, so the texts must have been taken over before
        // this is called. The casts drop the fractions, which keeps the expected strings short.
        stored.push_back(FromQt(code->text()) + " " + std::to_string(int(distance)) + " " +
                         std::to_string(int(direction)) + " " + std::to_string(int(north)));
        return CQvError::Cancelled(); // stays open for the next one
    }

    double distance = 0, direction = 0, north = 0;
    std::vector<std::string> stored;
    QLineEdit* code = Make<QLineEdit>("code");
    QRadioButton* reduced = Make<QRadioButton>("reduced", u"Zre&dukowana"_s);
    QRadioButton* slope = Make<QRadioButton>("slope", u"&Niezredukowana"_s);
    qv::CoordinateEdit* x = Make<qv::CoordinateEdit>("x");
};

struct Keys : testing::Test
{
    void SetUp() override
    {
        dialog.show();
        // Typed keys go to the active window, so showing the dialog is not enough.
        QApplication::setActiveWindow(&dialog);
    }
    Measurement dialog;
};

} // namespace

TEST_F(Keys, TabGoesFromValueToValue)
{
    // One Tab per value: from the code past the "choose" button to the distance, then past the two
    // radio buttons to the direction.
    qv::test::Type("A1{Tab}20{Tab}100{Tab}7{Enter}");
    EXPECT_THAT(dialog.stored, ElementsAre("A1 20 100 7"));
}

TEST_F(Keys, AChoiceLeadsToItsField)
{
    // Alt+N chooses the button and moves the keyboard to the distance, so 20 lands there without a
    // Tab. After the click on the other button 30 replaces the 20, while the code and the
    // direction stay as they were.
    qv::test::Type("A1{Alt+N}20{Tab}100{Enter}");
    EXPECT_TRUE(dialog.slope->isChecked());
    QTest::mouseClick(dialog.reduced, Qt::LeftButton);
    qv::test::Type("30{Enter}");
    EXPECT_THAT(dialog.stored, ElementsAre("A1 20 100 0", "A1 30 100 0"));
}

// Who types on has not seen the message: what he types is no answer.
TEST_F(Keys, AMessageIsNotClosedByTheNextValue)
{
    int messages = 0;
    QTimer::singleShot(0, [&] {
        // The first round types a whole value with its Enter into the open message and must not
        // close it; the second types a bare Enter, which does. If the first Enter closed it, the
        // count would stop at 1.
        for (; QApplication::activeModalWidget(); ++messages)
            qv::test::Type(messages == 0 ? "20{Tab}100{Enter}" : "{Enter}");
    });
    QvMessageBox(u"Brak punktu."_s);
    EXPECT_EQ(messages, 2);
}

// A real message: its own Enter comes while the first one still waits.
TEST_F(Keys, AnEnterThatBroughtAMessageIsUsedUp)
{
    std::vector<std::string> messages;
    QTimer answering;
    // Type() does not return while the message is open, so the answer has to come from a timer
    // that is already running. It fires again and again, and a second message would show up as a
    // second entry in the list.
    QObject::connect(&answering, &QTimer::timeout, [&] {
        if (auto* box = QApplication::activeModalWidget()) {
            messages.push_back(box->objectName().toStdString());
            qv::test::Type("{Enter}");
        }
    });
    answering.start(0);
    qv::test::Type("?{Enter}");
    EXPECT_THAT(messages, ElementsAre("messageBox"));
    EXPECT_THAT(dialog.stored, IsEmpty());
    EXPECT_TRUE(dialog.isVisible());
    qv::test::Type("A1{Enter}"); // replaces what was refused
    EXPECT_THAT(dialog.stored, ElementsAre("A1 0 0 0"));
}

TEST_F(Keys, AnEnterHeldDownCountsOnce)
{
    // The last argument marks the key as an automatic repeat, which is how Qt reports a key that
    // is held down. Such an Enter must store nothing.
    QKeyEvent again(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, u"\r"_s, true);
    QApplication::sendEvent(dialog.focusWidget(), &again);
    EXPECT_THAT(dialog.stored, IsEmpty());
}

// The next key comes a tenth of a second later and belongs to the next value.
TEST_F(Keys, TheKeysOfAButtonActAtOnce)
{
    // After each storing the keyboard is back in the code field with the old text ready to be
    // replaced; otherwise the second entry would not be a plain "A2".
    qv::test::Type("A1{Alt+Z}A2{Ctrl+Enter}A3{Ctrl+Return}A4{Enter}A5{Enter}");
    EXPECT_THAT(dialog.stored, ElementsAre("A1 0 0 0", "A2 0 0 0", "A3 0 0 0", "A4 0 0 0", "A5 0 0 0"));
}

TEST_F(Keys, EnterPressesTheButtonThatHasTheKeyboard)
{
    auto* choose = dialog.findChild<QPushButton*>(u"choose"_s);
    int chosen = 0;
    QObject::connect(choose, &QPushButton::clicked, [&] { ++chosen; });
    choose->setFocus();
    // The default button follows the keyboard: while "choose" has it, Enter must not reach OK.
    EXPECT_TRUE(choose->isDefault());
    EXPECT_FALSE(dialog.GetOk()->isDefault());
    qv::test::Type("{Enter}");
    EXPECT_EQ(chosen, 1);

    // A tool button cannot be a default button as a push button can, so its Enter is checked
    // separately. It is a local with the dialog as its parent: it is destroyed before the fixture
    // and takes itself off the dialog.
    QToolButton turn(&dialog);
    QObject::connect(&turn, &QToolButton::clicked, [&] { ++chosen; });
    turn.show();
    turn.setFocus();
    qv::test::Type("{Enter}");
    EXPECT_EQ(chosen, 2);
    EXPECT_THAT(dialog.stored, IsEmpty());

    // Back in a field, OK is the default again, and Enter stores instead of clicking.
    dialog.code->setFocus();
    EXPECT_FALSE(choose->isDefault());
    EXPECT_TRUE(dialog.GetOk()->isDefault());
    qv::test::Type("A1{Enter}");
    EXPECT_EQ(chosen, 2);
    EXPECT_THAT(dialog.stored, ElementsAre("A1 0 0 0"));
}

TEST_F(Keys, TheLetterOfAButtonEndsTheTypingAsAClickDoes)
{
    int messages = 0;
    qv::Program().answerBoxes = [&](const QString&, const QvBoxOptions&) {
        ++messages;
        return QvButton::Ok;
    };
    // A letter with Alt need not move the focus by itself, so the check of the field has to be
    // brought about before the button acts. Here it refuses "?", and nothing is stored.
    qv::test::Type("?{Alt+Z}");
    EXPECT_EQ(messages, 1);
    EXPECT_THAT(dialog.stored, IsEmpty());
    qv::test::Type("?{Alt+A}");
    // The hook refers to a local, and the dialog of the fixture outlives this body.
    qv::Program().answerBoxes = {};
    EXPECT_EQ(messages, 1) << "what is given up may be wrong";
    EXPECT_FALSE(dialog.isVisible());
}

TEST_F(Keys, ALetterWithAltIsNoText)
{
    // Alt+O leads to the distance, where 3 replaces the 2, and Alt+K leads back to the code, where
    // A2 replaces what stood there.
    qv::test::Type("A{Alt+Q}{Ctrl+Alt+B}1{Tab}2{Alt+O}3{Alt+K}A2{Enter}");
    EXPECT_THAT(dialog.stored, ElementsAre("A2 3 0 0"));
}

TEST_F(Keys, ACoordinateIsReplacedOrGoesOn)
{
    // With the beginning 57 alone the field counts as empty and gives 0. In the second round 01
    // goes on from it to 5701. In the third 58 stands by itself and does not become 5758. The
    // stored strings start with a space because the code is empty.
    dialog.x->SetBeginning(u"57"_s);
    qv::test::Type("{Tab}1{Tab}2{Tab}{Enter}"); // a mere beginning is no value
    dialog.code->setFocus();
    qv::test::Type("{Tab}{Tab}{Tab}01{Enter}");
    dialog.code->setFocus();
    qv::test::Type("{Tab}{Tab}{Tab}58{Enter}");
    EXPECT_THAT(dialog.stored, ElementsAre(" 1 2 0", " 1 2 5701", " 1 2 58"));
}

TEST_F(Keys, TwoAndThreeClicksTakeTheWholeNumber)
{
    auto* distance = dialog.findChild<QLineEdit*>(u"distance"_s);
    for (const bool isThirdClick : {false, true}) {
        dialog.code->setFocus();
        qv::test::Type("{Tab}45.1234");
        // A selection that stopped at the decimal point would hold only 45 or 1234.
        QTest::mouseDClick(distance, Qt::LeftButton, {}, distance->rect().center());
        QCoreApplication::processEvents();
        // A click that follows a double click closely enough counts as the third and takes its own
        // way through the line edit, so it is checked in a second round.
        if (isThirdClick)
            QTest::mouseClick(distance, Qt::LeftButton, {}, distance->rect().center());
        EXPECT_EQ(distance->selectedText(), u"45.1234"_s) << isThirdClick;
    }
}

TEST(Choices, ASpaceIsALetterOfTheNameThatIsBeingTyped)
{
    struct Case
    {
        const char* keys;
        const char* chosen;
        bool isOpen = false;
    };
    // Two names begin with "Punkty", so the choice depends on the letters after the space. If that
    // space opened the list instead, the search would break off. With nothing typed yet a space
    // does open the list, and the current entry stays.
    const Case cases[] = {
        {"Punkty os", "Punkty osnowy"},
        {" Punkty os{Enter}", "Punkty osnowy"}, // in the open list
        {" ", "Budynki", true},
    };
    for (const auto& [keys, chosen, isOpen] : cases) {
        CQvDialog window("choices", {});
        auto* list = new QComboBox(&window);
        list->addItems({u"Budynki"_s, u"Punkty graniczne"_s, u"Punkty osnowy"_s});
        window.show();
        QApplication::setActiveWindow(&window);
        qv::test::Type(keys);
        EXPECT_EQ(list->currentText().toStdString(), chosen) << keys;
        EXPECT_EQ(list->view()->isVisible(), isOpen) << keys;
        list->hidePopup();
        QTest::qWait(QApplication::keyboardInputInterval()); // else the names become one
    }
}

TEST(Pages, TheFirstValueIsReplacedByWhatIsTyped)
{
    CQvDialog dialog("pages", u"Ustawienia"_s);
    auto* pages = new QTabWidget(&dialog);
    auto* decimals = new QSpinBox;
    decimals->setValue(2);
    const auto add = [pages](const QString& title, QWidget* field) {
        auto* page = new QWidget;
        qv::Form(page).Row(u"Wartość:"_s, field);
        pages->addTab(page, title);
    };
    add(u"&Robota"_s, new QLineEdit);
    add(u"&Liczby"_s, decimals);
    dialog.show();
    QApplication::setActiveWindow(&dialog);
    // The keyboard starts on the tabs, and the Tab leads into the first page. Alt+L turns to the
    // second page, where the 2 in the field must be selected: 3 then replaces it instead of making
    // 23 or 32.
    qv::test::Type("{Tab}x{Alt+L}3"); // from the tabs into the page
    EXPECT_EQ(decimals->value(), 3);
}

TEST(Messages, OneEnterClosesThemAlsoWithAnExplanation)
{
    QTimer::singleShot(0, [] {
        qv::test::Type("{Enter}");
        // If one Enter was not enough, the message is closed here after the failure is noted;
        // otherwise DisplayError would never return.
        if (QWidget* message = QApplication::activeModalWidget()) {
            ADD_FAILURE();
            message->close();
        }
    });
    DisplayError(CQvError("Poza obszarem roboty.", "X = 57"));
}

TEST(Questions, EnterChangesNothingUnlessTheQuestionSaysSo)
{
    std::vector<QvButton> answers;
    // Queues a bare Enter and then opens the question, so the answer is whatever button is the
    // default. Passing {} for usual leaves that choice to the box.
    const auto ask = [&](std::vector<QvBoxButton> buttons, QvButton usual) {
        QTimer::singleShot(0, [] { qv::test::Type("{Enter}"); });
        answers.push_back(QvMessageBox(u"Usunąć?"_s, {.buttons = std::move(buttons), .defaultButton = usual}));
    };
    // Left to itself the box prefers Cancel, then No. A default that is named wins, even where
    // there is a Cancel, and a lone button is the default in any case.
    ask({QvButton::Yes, QvButton::No}, {});
    ask({QvButton::Yes, QvButton::No, QvButton::Cancel}, {});
    ask({QvButton::Yes, QvButton::No, QvButton::Cancel}, QvButton::No);
    ask({QvButton::Yes, QvButton::No}, QvButton::Yes);
    ask({QvButton::Ok}, {});
    EXPECT_THAT(answers, ElementsAre(QvButton::No, QvButton::Cancel, QvButton::No, QvButton::Yes, QvButton::Ok));
}
