/*
 * Drives the report dialog by the object names of its child widgets, as a user would: columns go
 * from the offered list to the chosen one, and accepting writes the report. Open gives a fresh
 * dialog on the same document each time, so whatever outlives one dialog must have been stored
 * outside it. A test that writes to a file calls SaveAs before accept, because accept opens a
 * modal question and does not return until that is answered. Results are judged by the files, the
 * texts of the message boxes and whether the dialog stays visible.
 */
#include "../shell/shellfixture.h"
#include "gui/editing/lists/reportdlg.h"
#include "qvcontrols/test/windows.h"

#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QStandardPaths>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// The parcels of the demonstration job.
class ListReportDialog : public testing::Test
{
protected:
    ListReportDialog()
    {
        // Standard paths asked for from here on lead to Qt's test locations, not to the user's own
        // folders.
        QStandardPaths::setTestModeEnabled(true);
        EXPECT_FALSE(document.OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        for (const OBJHANDLE object :
             document.Database().GetObjectsOfCode(*document.Register().GetCodeByName("GESDZI")))
            parcels.push_back(object);
        EXPECT_GT(parcels.size(), 10u);
    }
    std::unique_ptr<CReportDlg> Open() { return std::make_unique<CReportDlg>(document, parcels); }

    static void Add(CReportDlg& dialog, std::initializer_list<QString> paths)
    {
        auto* offered = dialog.findChild<QListWidget*>(u"offered"_s);
        for (const QString& path : paths) {
            const auto found = offered->findItems(path, Qt::MatchExactly);
            // ASSERT needs a function that returns void, and it leaves only this helper: after a
            // failure the test goes on without the remaining columns.
            ASSERT_EQ(found.size(), 1) << path.toStdString();
            // The add button works on the current item, so the item must be made current before
            // the click.
            offered->setCurrentItem(found.front());
            dialog.findChild<QPushButton*>(u"add"_s)->click();
        }
    }
    static void Click(CReportDlg& dialog, const QString& name) { dialog.findChild<QAbstractButton*>(name)->click(); }
    // Answers the question for a file, as soon as it appears.
    static void SaveAs(const QString& file)
    {
        // A zero timer fires when an event loop next runs, here the loop of the modal question.
        // The path is captured by value because SaveAs has returned by then.
        QTimer::singleShot(0, qApp, [file] {
            auto* question = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(question);
            // The closing bracket tells similar suffixes apart: for wykaz.xls the text sought is
            // "*.xls)", which "(*.xlsx)" does not contain.
            for (const QString& filter : question->nameFilters())
                if (filter.contains(u"*."_s + QFileInfo(file).suffix() + u')'))
                    question->selectNameFilter(filter);
            // This is the name of the edit in Qt's own file dialog; a native one has no such
            // child.
            question->findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(file);
            // accept is protected in QFileDialog but public and virtual in QDialog, so the call
            // through the base still runs the file dialog's version.
            static_cast<QDialog*>(question)->accept();
        });
    }

    qv::test::OwnSettings settings;
    // Must stay above the document, whose constructor takes the questions from it.
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
    std::vector<OBJHANDLE> parcels;
};

} // namespace

TEST_F(ListReportDialog, LooksRight)
{
    EXPECT_THAT(qv::test::CheckLook(u"wykaz"_s,
                                    [&] {
                                        auto dialog = Open();
                                        Add(*dialog, {u"Lp."_s});
                                        return dialog;
                                    }),
                IsEmpty());
}

TEST_F(ListReportDialog, WritesTheChosenColumnsInEveryFormat)
{
    const qv::test::BoxAnswers boxes;
    const QTemporaryDir folder;
    // Setting QV_SHOTS keeps the reports for viewing; otherwise they vanish with the temporary
    // folder.
    const QDir target(qEnvironmentVariable("QV_SHOTS", folder.path()));
    for (const char* name : {"wykaz.html", "wykaz.txt", "wykaz.csv", "wykaz.xls", "wykaz.xlsx"}) {
        const auto dialog = Open();
        dialog->show();
        Add(*dialog, {u"Lp."_s, u"Numer działki"_s, u"Pkt.X"_s});
        Click(*dialog, u"toFile"_s);
        SaveAs(target.filePath(QLatin1StringView(name)));
        dialog->accept();
        EXPECT_FALSE(dialog->isVisible());
        // A missing file has size 0, so this also proves that the file exists.
        EXPECT_GT(QFileInfo(target.filePath(QLatin1StringView(name))).size(), 1000) << name;
    }
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(ListReportDialog, StaysOpenWhenNothingWasWritten)
{
    const qv::test::BoxAnswers boxes;
    const auto dialog = Open();
    dialog->show();
    // No column is chosen yet, so this ends in a message before any file is asked for, and no
    // answer is prepared.
    dialog->accept();
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Nie wybrano")));
    Add(*dialog, {u"Lp."_s});
    Click(*dialog, u"toFile"_s);
    // Ordinary files cannot be created under /proc, whoever runs the test, so the writing must
    // fail.
    SaveAs(u"/proc/wykaz.html"_s);
    dialog->accept();
    EXPECT_THAT(boxes.texts, ElementsAre(testing::_, HasSubstr("/proc/wykaz.html")));
    EXPECT_TRUE(dialog->isVisible());
    // The list holds one row more than the added columns: one column gives 2 here, and two give 3
    // in the next test.
    EXPECT_EQ(dialog->findChild<QListWidget*>(u"chosen"_s)->count(), 2);
}

TEST_F(ListReportDialog, KeepsItsChoiceUnderAName)
{
    auto dialog = Open();
    Add(*dialog, {u"Lp."_s, u"Numer działki"_s});
    dialog->findChild<QListWidget*>(u"chosen"_s)->setCurrentRow(1);
    // Typing adds to the label already shown. Quotes and a comma check that the stored form keeps
    // characters that often serve as separators.
    QTest::keyClicks(dialog->findChild<QLineEdit*>(u"label"_s), u" \"a\",b"_s);
    auto* names = dialog->findChild<QComboBox*>(u"configurations"_s);
    names->lineEdit()->selectAll();
    QTest::keyClicks(names->lineEdit(), u"Moje"_s);
    Click(*dialog, u"saveConfiguration"_s);

    // The new dialog is built before the assignment destroys the old one, so the choice must have
    // been stored by the click, not on closing. Pointers to the old child widgets dangle
    // afterwards.
    dialog = Open();
    names = dialog->findChild<QComboBox*>(u"configurations"_s);
    names->setCurrentIndex(names->findText(u"Moje"_s));
    // setCurrentIndex does not emit activated, which Qt keeps for a choice made by the user, so
    // the test emits it.
    emit names->activated(names->currentIndex());
    auto* chosen = dialog->findChild<QListWidget*>(u"chosen"_s);
    ASSERT_EQ(chosen->count(), 3);
    chosen->setCurrentRow(1);
    EXPECT_EQ(dialog->findChild<QLineEdit*>(u"label"_s)->text(), u"Numer działki \"a\",b"_s);
}

// There is no other way to put a column elsewhere.
TEST_F(ListReportDialog, AColumnKeepsItsLabelWhenItGoesAndComesBack)
{
    const auto dialog = Open();
    Add(*dialog, {u"Lp."_s, u"Numer działki"_s});
    auto* chosen = dialog->findChild<QListWidget*>(u"chosen"_s);
    auto* label = dialog->findChild<QLineEdit*>(u"label"_s);
    chosen->setCurrentRow(1);
    label->selectAll();
    QTest::keyClicks(label, u"Dz."_s);
    Click(*dialog, u"remove"_s);
    // A column is inserted before the current row, so this brings the removed one back at the top
    // instead of second.
    chosen->setCurrentRow(0);
    Add(*dialog, {u"Numer działki"_s});
    chosen->setCurrentRow(0);
    EXPECT_EQ(label->text(), u"Dz."_s);
}
