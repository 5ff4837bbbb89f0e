// Chosen objects go into a file that the user may name in any way, but never over the open job.
#include "../shell/shellfixture.h"
#include "gui/editing/lists/saveselecteddlg.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/files/safefile.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QStatusBar>
#include <QTimer>

using namespace Qt::StringLiterals;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// Runs the whole program on the demonstration job, with exports going to a temporary folder. Tests
// open the dialog by its command, hand it objects directly and read back what was written.
class ExportOfChosenObjects : public testing::Test
{
protected:
    ExportOfChosenObjects()
    {
        EXPECT_FALSE(program.Document().OpenJob(job).IsError());
        DocumentSettings changed = program.Document().GetSettings();
        changed.jobsFolder = jobs;
        // Without backups no .bak file may appear beside an export, and without full precision
        // coordinates are written with two decimals; tests below rely on both.
        changed.createBackup = changed.fullPrecisionInExports = false;
        program.Document().SetSettings(changed);
    }
    CSaveSelectedDlg& Open()
    {
        program.Frame().Commands().Run(Command::Export);
        // The dialog is found by type among the children of the frame, so one left from an earlier
        // call could be returned instead of the new one.
        return *program.Frame().findChild<CSaveSelectedDlg*>();
    }
    std::string Written(const char* name) const
    {
        std::string text;
        EXPECT_FALSE(qv::ReadWholeFile(jobs / name, text).IsError());
        return text;
    }

    const qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    const QTemporaryDir folder;
    // jobs is made from folder, so it must be declared after it. The program comes last and is
    // thus destroyed first, while its folder, settings and answers still exist.
    const std::filesystem::path job = qv::DataFolder() / "Roboty/Demo.pqf", jobs = qv::PathFromQt(folder.path());
    CTesseraApp program;
};

} // namespace

TEST_F(ExportOfChosenObjects, NamesItsFileAndSparesTheOpenJob)
{
    auto* dialog = &Open();
    auto* path = dialog->findChild<QLineEdit*>(u"path"_s);
    dialog->accept(); // without a path, then without objects
    path->setText(u"wynik"_s);
    dialog->accept();
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_THAT(boxes.texts, testing::IsEmpty());

    const CODESTC& parcels = *program.Document().Register().GetCodeByName("GESDZI");
    dialog->SetObjects({program.Database().GetObjectsOfCode(parcels)[0]});
    // The full path of the open job must be refused even though an object is now chosen.
    path->setText(qv::PathToQt(job));
    dialog->accept();
    EXPECT_THAT(boxes.texts, testing::ElementsAre(HasSubstr("otwartej roboty")));
    EXPECT_TRUE(dialog->isVisible());

    boxes.answer = QvButton::Yes; // the one object lacks those around it
    path->setText(u"wynik"_s);
    dialog->accept();
    EXPECT_FALSE(dialog->isVisible()) << testing::PrintToString(boxes.texts);
    // The name was given without folder or suffix; the dialog adds the jobs folder and .pqf.
    const std::filesystem::path written = jobs / "wynik.pqf";
    ASSERT_TRUE(std::filesystem::exists(written));
    // One parcel, even with what it needs around it, must take less room than the whole job.
    EXPECT_LT(std::filesystem::file_size(written), std::filesystem::file_size(job));
}

TEST_F(ExportOfChosenObjects, TakesAlongWhatTheBoxesSay)
{
    boxes.answer = QvButton::Yes;
    OBJHANDLE tied;
    program.Database().ForEachObject(OBJSEL::Areas, [&](const MapObject& area) {
        if (!area.Parts().relations.empty())
            tied = area.handle;
        // Turns false at the first area that has relations, which ends the search.
        return !tied;
    });
    ASSERT_TRUE(tied);
    const auto countWritten = [&](bool withPoints, bool withRelated) {
        CSaveSelectedDlg& dialog = Open();
        dialog.SetObjects({tied});
        dialog.findChild<QLineEdit*>(u"path"_s)->setText(u"wynik.stq"_s);
        dialog.findChild<QCheckBox*>(u"vertexPoints"_s)->setChecked(withPoints);
        dialog.findChild<QCheckBox*>(u"related"_s)->setChecked(withRelated);
        dialog.accept();
        // Delivers pending deletions, since no event loop runs here; otherwise the next Open might
        // find the dialog just accepted.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        const std::string text = Written("wynik.stq");
        int count = 0;
        // Counts lines that begin with "A,". In "H\nA,1\nB\nA,2" the matches are at 1 and 7, which
        // gives 2; stepping by one keeps the same match from being found again.
        for (std::size_t at = 0; (at = text.find("\nA,", at)) != text.npos; ++at)
            ++count;
        // The number told to the user must agree with the records really in the file.
        EXPECT_EQ(program.Frame().statusBar()->currentMessage(), u"Gotowe! (%1 obiektów)"_s.arg(count));
        return count;
    };
    // The bare object is the measure: each box, ticked alone, must add at least one more.
    EXPECT_EQ(countWritten(false, false), 1);
    EXPECT_GT(countWritten(true, false), 1);
    EXPECT_GT(countWritten(false, true), 1);
    EXPECT_FALSE(std::filesystem::exists(jobs / "wynik.stq.bak")) << "nobody wanted one";
}

TEST_F(ExportOfChosenObjects, WritesTheChosenColumnsInTheChosenPrecision)
{
    const CODESTC& code = *program.Document().Register().GetCodeByName("GUPGZA");
    // Six decimals make the rounding visible: .123456 must come out as .12 and .654321 as .65.
    const OBJHANDLE point = program.Database().AddObject(MapObject(code, {5701000.123456, 6498000.654321}));
    CSaveSelectedDlg& dialog = Open();
    dialog.SetObjects({point});
    // Must be set before the click below, which blocks in the modal question until this answers
    // it.
    QTimer::singleShot(0, &program, [this] {
        auto* question = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(question);
        question->selectNameFilter(question->nameFilters().filter(u"tekstowe X,Y,H"_s).value(0));
        question->findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(qv::PathToQt(jobs / "punkty.txt"));
        static_cast<QDialog*>(question)->accept();
    });
    dialog.findChild<QPushButton*>(u"file"_s)->click();
    dialog.accept();
    // The line must start with the coordinate and the code must be absent, which proves that the
    // chosen filter decides the columns.
    EXPECT_THAT(Written("punkty.txt"), AllOf(HasSubstr("\n5701000.12\t6498000.65\t"), Not(HasSubstr("GUPGZA"))));
}
