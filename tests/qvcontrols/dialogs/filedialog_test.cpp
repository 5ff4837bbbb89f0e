/*
 * Checks how the type chosen in a file dialog and the extension of a name settle each other, first
 * on bare strings and then through real dialogs. A dialog call returns only when the dialog has
 * closed, so a test queues the user's part with a zero timer before the call, and it runs in the
 * dialog's own event loop. That part finds the dialog as the active modal widget, fills it in and
 * accepts it; the test then compares the returned file and type. Files that must exist are made in
 * a temporary folder that goes with the test.
 */
#include "qvcommon/files/paths.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/program.h"

#include <QApplication>
#include <QComboBox>
#include <QFile>
#include <QFileDialog>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// The tests name a type by its place here: 0 is PNG, 1 is JPEG, 2 takes names as they are. A new
// entry belongs at the end, or the numbers below shift.
const std::vector<QvFileType> types = {
    {u"Obraz PNG"_s, u"png"_s}, {u"Obraz JPEG"_s, u"jpg *.jpeg"_s}, {u"Wszystkie pliki"_s, u""_s}};

} // namespace

TEST(FileNames, FollowTheType)
{
    // The extension is compared without regard to case. An unknown extension or none at all falls
    // back to type 0.
    EXPECT_EQ(qv::TypeOfName(u"plan.JPG"_s, types), 1);
    EXPECT_EQ(qv::TypeOfName(u"plan.doc"_s, types), 0);
    EXPECT_EQ(qv::TypeOfName(u"plan"_s, types), 0);

    // Only an extension that belongs to a listed type is exchanged. In "ul.Polna" the part after
    // the dot is not one, so the name stays whole.
    EXPECT_EQ(qv::NameOfType(u"plan.png"_s, types, 1), u"plan.jpg"_s);
    EXPECT_EQ(qv::NameOfType(u"plan"_s, types, 1), u"plan"_s);
    EXPECT_EQ(qv::NameOfType(u"ul.Polna"_s, types, 1), u"ul.Polna"_s);
    EXPECT_EQ(qv::NameOfType(u"plan.png"_s, types, 2), u"plan.png"_s);

    struct Case
    {
        QString typed;
        int type;
        QString written;
    };
    // A lone dot at the end is used, not doubled: "plan." becomes "plan.jpg". An extension of no
    // listed type counts as part of the name, so "plan.txt" becomes "plan.txt.png". The dot in
    // "a.b/plan" belongs to the folder. "plan.jpeg" already fits the second pattern of type 1 and
    // keeps its spelling.
    for (const Case& test :
         {Case{u"plan"_s, 1, u"plan.jpg"_s}, Case{u"plan."_s, 1, u"plan.jpg"_s}, Case{u"plan.png"_s, 1, u"plan.jpg"_s},
          Case{u"plan.PNG"_s, 0, u"plan.PNG"_s}, Case{u"plan.txt"_s, 0, u"plan.txt.png"_s},
          Case{u"a.b/plan"_s, 0, u"a.b/plan.png"_s}, Case{u"Działka 12.5"_s, 0, u"Działka 12.5.png"_s},
          Case{u"ul.Polna 5"_s, 1, u"ul.Polna 5.jpg"_s}, Case{u"plan.jpeg"_s, 1, u"plan.jpeg"_s},
          Case{u"plan"_s, 2, u"plan"_s}})
        EXPECT_EQ(qv::FinalName(test.typed, types, test.type), test.written);
}

TEST(QvSaveFile, AsksBeforeItReplacesTheFinalName)
{
    const QTemporaryDir folder;
    // The temporary QFile leaves an empty file behind and closes it at once. The name typed later
    // has no extension, so the question can come only if the check is made on the completed name.
    ASSERT_TRUE(QFile(folder.filePath(u"wynik.csv"_s)).open(QIODevice::WriteOnly));

    int questions = 0;
    qv::Program().answerBoxes = [&](const QString&, const QvBoxOptions&) {
        return ++questions == 1 ? QvButton::No : QvButton::Yes;
    };
    // The first answer is No, so the dialog comes back once.
    const auto choose = [] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        dialog->selectNameFilter(dialog->nameFilters()[4]);
        // QFileDialog::accept() is protected, so the call goes through QDialog; being virtual, it
        // still runs the file dialog's own version.
        static_cast<QDialog*>(dialog)->accept();
    };
    QTimer::singleShot(0, qApp, [&] {
        // The second round is queued before the first one accepts, so it is ready when the dialog
        // comes back after the No.
        QTimer::singleShot(0, qApp, choose);
        choose();
    });
    const auto answer = QvSelectReportFile(qv::PathFromQt(folder.filePath(u"wynik"_s)));
    // The hook refers to a local counter and must be gone before an assertion can leave the test.
    qv::Program().answerBoxes = {};
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->file.filename(), "wynik.csv");
    EXPECT_EQ(answer->style, CQvReport::Style::Csv);
    EXPECT_EQ(questions, 2);
}

TEST(QvSaveFile, TakesTheTypeOfATypedExtension)
{
    const QTemporaryDir folder;
    QTimer::singleShot(0, qApp, [&] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        // The type list is not touched, so type 1 can come only from the typed ".jpg".
        dialog->findChild<QLineEdit*>()->setText(folder.filePath(u"plan.jpg"_s));
        static_cast<QDialog*>(dialog)->accept();
    });
    const auto answer = QvSaveFile({.title = u"Plan"_s, .types = types});
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->file.filename(), "plan.jpg");
    EXPECT_EQ(answer->type, 1);
}

TEST(QvSaveFile, ASheetKeepsItsNumberWhenTheTypeIsChosen)
{
    const QTemporaryDir folder;
    QString shown;
    QTimer::singleShot(0, qApp, [&] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        auto* edit = dialog->findChild<QLineEdit*>(u"fileNameEdit"_s);
        auto* kinds = dialog->findChild<QComboBox*>(u"fileTypeCombo"_s);
        shown = edit->text();
        kinds->setFocus();
        // One step down goes from type 0 to type 1. The ".21" must not be taken for an extension
        // then: the result is "6.179.21.jpg", not "6.179.jpg".
        QTest::keyClick(kinds, Qt::Key_Down);
        static_cast<QDialog*>(dialog)->accept();
    });
    const auto answer =
        QvSaveFile({.title = u"Arkusz"_s, .types = types, .proposed = qv::PathFromQt(folder.filePath(u"6.179.21"_s))});
    EXPECT_EQ(shown, u"6.179.21"_s);
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->file.filename(), "6.179.21.jpg");
}

TEST(QvOpenFile, FindsAFileByItsNameAlone)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(QFile(folder.filePath(u"Wieś.pqf"_s)).open(QIODevice::WriteOnly));
    QTimer::singleShot(0, qApp, [] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        dialog->findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(u"Wieś"_s);
        static_cast<QDialog*>(dialog)->accept();
    });
    QTimer closer; // when the name leads nowhere
    QObject::connect(&closer, &QTimer::timeout, [] { QApplication::activeModalWidget()->close(); });
    // Without this a dialog that stays open would block the call below for good. The context-free
    // timer keeps firing until the function ends.
    closer.start(2000);
    const auto answer = QvOpenFile(
        {.title = u"Otwórz"_s, .types = {{u"Roboty"_s, u"pqf *.pqv"_s}}, .proposed = qv::PathFromQt(folder.path())});
    ASSERT_TRUE(answer);
    EXPECT_EQ(qv::PathToQt(answer->filename()), u"Wieś.pqf"_s);
}
