#include "qvcontrols/dialogs/boxdlg.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/cursors.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

using testing::ElementsAre;
using namespace Qt::StringLiterals;

namespace {

// Acts on the box that the next call opens.
template <typename Act>
void WhenOpen(Act act)
{
    QTimer::singleShot(0, qApp, [act] { act(*QApplication::activeModalWidget()); });
}

std::vector<std::string> ButtonTexts(const QWidget& box)
{
    std::vector<std::string> texts;
    for (const auto* button : box.findChildren<QPushButton*>())
        texts.push_back(button->text().toStdString());
    return texts;
}

} // namespace

TEST(QvMessageBox, EscAnswersOnlyWhatCannotBeMistaken)
{
    using enum QvButton;
    struct Case
    {
        std::vector<QvBoxButton> buttons;
        QvButton afterEscAndEnter;
    };
    // Where Esc does nothing, Enter then gives the default answer.
    for (const Case& test : {Case{{Ok}, Ok}, Case{{Yes, No, Cancel}, Cancel}, Case{{Yes, No}, No}}) {
        WhenOpen([](QWidget& box) {
            QTest::keyClick(&box, Qt::Key_Escape);
            if (box.isVisible())
                QTest::keyClick(box.focusWidget(), Qt::Key_Return);
        });
        EXPECT_EQ(QvMessageBox(u"?"_s, {.buttons = test.buttons, .defaultButton = No}), test.afterEscAndEnter);
    }
}

TEST(QvMessageBox, ShowsTheCallersTextsAndCheckBox)
{
    bool checked = true;
    WhenOpen([](QWidget& box) {
        EXPECT_THAT(ButtonTexts(box), ElementsAre("&Zapisz", "&Nie"));
        EXPECT_EQ(box.findChild<QCheckBox*>()->text(), u"Nie wyświetlaj tego okna w przyszłości"_s);
        EXPECT_EQ(QApplication::overrideCursor(), nullptr);
        box.findChild<QCheckBox*>()->click();
        box.findChild<QPushButton*>()->click();
    });
    const CQvWaitCursor wait;
    EXPECT_EQ(QvMessageBox(u"?"_s, {.buttons = {{QvButton::Yes, u"&Zapisz"_s}, QvButton::No}, .checked = &checked}),
              QvButton::Yes);
    EXPECT_FALSE(checked);
    EXPECT_EQ(QApplication::overrideCursor()->shape(), Qt::WaitCursor);
}

TEST(DisplayError, UnfoldsTheExplanation)
{
    WhenOpen([](QWidget& box) {
        EXPECT_EQ(box.windowTitle(), u"Błąd"_s);
        EXPECT_THAT(ButtonTexts(box), ElementsAre("OK", "&Więcej >>"));
        const auto* explanation = box.findChild<QPlainTextEdit*>();
        EXPECT_FALSE(explanation->isVisible());
        QTest::keyClick(box.focusWidget(), Qt::Key_Space);
        EXPECT_TRUE(explanation->isVisible());
        EXPECT_EQ(explanation->toPlainText(), u"why"_s);
        box.findChild<QPushButton*>()->click();
    });
    EXPECT_EQ(DisplayError(CQvError("what", "why")), QvButton::Ok);
    // Would wait for ever if it opened a window.
    EXPECT_EQ(DisplayError(CQvError::Cancelled()), QvButton::Ok);
}

TEST(ReportMail, DataCannotAddMailFields)
{
    const QUrl address = qv::ReportMail(CQvError("a&bcc=x@y#?%41\nb"), u"pomoc@example.org"_s, u"Wersja 7"_s);
    EXPECT_EQ(address.path(), u"pomoc@example.org"_s);
    EXPECT_FALSE(address.hasFragment());
    EXPECT_EQ(address.query(QUrl::FullyEncoded).count(u'&'), 1);
    EXPECT_TRUE(
        address.toEncoded().contains("Wersja%207%0D%0A---%0D%0AB%C5%82%C4%85d:%0D%0Aa%26bcc%3Dx%40y%23%3F%2541") ||
        address.toEncoded().contains("B%C5%82%C4%85d%3A%0D%0Aa%26bcc%3Dx%40y%23%3F%2541"))
        << address.toEncoded().toStdString();
}
