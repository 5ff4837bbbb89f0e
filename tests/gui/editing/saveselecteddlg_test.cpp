// Chosen objects go into a file that the user may name in any way, but never over the open job.
#include "../shell/shellfixture.h"
#include "gui/editing/lists/saveselecteddlg.h"
#include "gui/program/tesseraapp.h"

#include <QLineEdit>

using namespace Qt::StringLiterals;
using testing::HasSubstr;

TEST(ExportOfChosenObjects, NamesItsFileAndSparesTheOpenJob)
{
    const qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    const QTemporaryDir folder;
    const std::filesystem::path job = qv::DataFolder() / "Roboty/Demo.pqf", jobs = qv::PathFromQt(folder.path());
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(job).IsError());
    DocumentSettings documentSettings = program.Document().GetSettings();
    documentSettings.jobsFolder = jobs;
    program.Document().SetSettings(documentSettings);

    program.Frame().Commands().Run(Command::Export);
    auto* dialog = program.Frame().findChild<CSaveSelectedDlg*>();
    ASSERT_TRUE(dialog);
    auto* path = dialog->findChild<QLineEdit*>(u"path"_s);
    path->setText(u"wynik"_s);
    dialog->accept();
    EXPECT_THAT(boxes.texts, testing::ElementsAre(HasSubstr("Nie wybrano")));

    const CODESTC& parcels = *program.Document().Register().GetCodeByName("GESDZI");
    dialog->SetObjects({program.Database().GetObjectsOfCode(parcels)[0]});
    boxes.texts.clear();
    path->setText(qv::PathToQt(job));
    dialog->accept();
    EXPECT_THAT(boxes.texts, testing::ElementsAre(HasSubstr("otwartej roboty")));
    EXPECT_TRUE(dialog->isVisible());

    boxes.answer = QvButton::Yes; // the one object lacks those around it
    path->setText(u"wynik"_s);
    dialog->accept();
    EXPECT_FALSE(dialog->isVisible()) << testing::PrintToString(boxes.texts);
    const std::filesystem::path written = jobs / "wynik.pqf";
    ASSERT_TRUE(std::filesystem::exists(written));
    EXPECT_LT(std::filesystem::file_size(written), std::filesystem::file_size(job));
}
