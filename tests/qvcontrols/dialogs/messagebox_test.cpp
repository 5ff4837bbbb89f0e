/*
 * Opens message boxes and error messages, answers them as a user would, and checks what comes
 * back: the button, the check box, the log and the address of a report mail. A box blocks its
 * caller, so WhenOpen queues the user's part before the call that opens it. Where only the texts
 * matter, the answerBoxes hook takes the place of the window. The hook and the error log are
 * settings of the whole program, so a test that sets them also has to clear them.
 */
#include "qvcommon/files/errorlog.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/dialogs/boxdlg.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/program.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QUrlQuery>

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;
using namespace Qt::StringLiterals;

namespace {

// Acts on the box that the next call opens.
template <typename Act>
void WhenOpen(Act act)
{
    // Must be called before the box is opened: the timer fires in the event loop of the box, when
    // that is the active modal widget. act is copied, as it runs after this function has returned.
    QTimer::singleShot(0, qApp, [act] { act(*QApplication::activeModalWidget()); });
}

// Qt lists children in the order in which they were added, so the order of the texts can be
// compared too.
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
        // The wait cursor set below must be lifted while the user has to answer, and be back
        // afterwards.
        EXPECT_EQ(QApplication::overrideCursor(), nullptr);
        // The box starts from the caller's true, so one click turns it to false, which is written
        // back through the pointer.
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
        // The focus is on the button that unfolds the explanation, so Space presses that one and
        // the box stays open.
        QTest::keyClick(box.focusWidget(), Qt::Key_Space);
        EXPECT_TRUE(explanation->isVisible());
        EXPECT_EQ(explanation->toPlainText(), u"why"_s);
        box.findChild<QPushButton*>()->click();
    });
    EXPECT_EQ(DisplayError(CQvError("what", "why")), QvButton::Ok);
    // Would wait for ever if it opened a window.
    EXPECT_EQ(DisplayError(CQvError::Cancelled()), QvButton::Ok);
}

TEST(DisplayError, WritesEveryErrorOnceToTheLog)
{
    std::vector<std::string> shown;
    qv::Program().answerBoxes = [&](const QString& text, const QvBoxOptions&) {
        shown.push_back(text.toStdString());
        return QvButton::Ok;
    };
    const QTemporaryDir folder;
    const QString log = folder.filePath(u"errors.log"_s);
    qv::ShowErrorsOfLibraries(qv::PathFromQt(log));
    DisplayError(CQvError("first"));
    // An error from another thread is handed to the main thread and shown only when its event loop
    // runs, hence the wait after join().
    std::thread([] { qv::ShowError(CQvError("second")); }).join();
    QTest::qWait(0);
    bool checked = false;
    // An error shown with a check box is displayed but left out of the log, as the count of 0
    // below confirms.
    DisplayError(CQvError("third"), {.checked = &checked});
    EXPECT_THAT(shown, ElementsAre("first", "second", "third"));

    qv::ShowErrorsOfLibraries("/no/such/folder/errors.log");
    DisplayError(CQvError("fourth"));
    // Four errors, five texts: with a log that cannot be written, one more message appears.
    EXPECT_EQ(shown.size(), 5U);

    // The log is detached and the hook cleared before the file is read and the folder removed.
    qv::SetErrorReporting({});
    qv::Program().answerBoxes = {};
    QFile file(log);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray content = file.readAll();
    EXPECT_EQ(content.count("first"), 1);
    EXPECT_EQ(content.count("second"), 1);
    EXPECT_EQ(content.count("third"), 0);
}

TEST(ReportMail, DataCannotAddMailFields)
{
    // Written into the address as it is, "&bcc=" would start a new field, "#" would cut off the
    // rest, and "%41" would turn into "A". With proper encoding there are exactly two fields, and
    // the body decodes to the same characters. Only line breaks change, from \n to \r\n.
    const QUrl address = qv::ReportMail(CQvError("a&bcc=x@y#?%41+\nb"), u"pomoc@example.org"_s, u"Wersja 7"_s);
    EXPECT_EQ(address.path(), u"pomoc@example.org"_s);
    EXPECT_FALSE(address.hasFragment());
    const QUrlQuery fields(address);
    ASSERT_EQ(fields.queryItems().size(), 2);
    EXPECT_EQ(fields.queryItemValue(u"body"_s, QUrl::FullyDecoded),
              u"Wersja 7\r\n---\r\nBłąd:\r\na&bcc=x@y#?%41+\r\nb\r\n---\r\n\r\nKomentarz:\r\n"_s);
}
