// The commands for drawings as the user meets them: files are asked for, outcomes told.
#include "../shell/shellfixture.h"
#include "core/exchange/dxf/dxfimport.h"
#include "core/operationhost.h"
#include "gui/exchange/dxfcommands.h"
#include "gui/program/tesseraapp.h"
#include "gui/shell/workplace.h"
#include "qvcommon/dxf/dxfoutput.h"
#include "qvcommon/files/safefile.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QStatusBar>
#include <QTimer>

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

// Runs the drawing commands on a whole Workplace. The members are built in the order of
// declaration, so the settings, the script and the box answers exist before place, which takes
// script.Questions(), and outlive it.
class DxfCommandsTest : public testing::Test
{
protected:
    DxfCommandsTest()
    {
        RegisterDxfCommands(place);
        boxes.answer = QvButton::No;
    }

    // Writes pairs to a.dxf in the temporary folder and imports that file through the dialog.
    // Groups are parted by "|", group code first. A second call in one test writes the same file
    // again, while the drawing in place keeps what was loaded before.
    void Import(std::string_view pairs)
    {
        qv::DxfOutput out;
        out.Pairs(pairs);
        const std::filesystem::path file = qv::PathFromQt(folder.filePath(u"a.dxf"_s));
        ASSERT_FALSE(qv::WriteWholeFile(file, out.GetText()).IsError());
        // Queued before Run, because the file dialog is modal: Run comes back only after it has
        // closed, and the timer fires inside the dialog's own event loop.
        QTimer::singleShot(0, &place, [file] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            dialog->selectFile(qv::PathToQt(file));
            // QFileDialog declares accept() protected, while QDialog has it public. The call is
            // virtual, so the file dialog's own version still runs.
            static_cast<QDialog*>(dialog)->accept();
        });
        place.Commands().Run(Command::ImportDxf);
    }
    std::string Status() { return place.Frame().statusBar()->currentMessage().toStdString(); }

    qv::test::OwnSettings settings;
    qv::test::Script script;
    qv::test::BoxAnswers boxes;
    QTemporaryDir folder;
    qv::Workplace place{script.Questions()};
};

} // namespace

TEST_F(DxfCommandsTest, AGoodDrawingNeedsNoWords)
{
    Import("0 SECTION|2 ENTITIES|0 LINE|8 A|10 1|20 2|11 3|21 4|0 ENDSEC|0 EOF");
    EXPECT_EQ(Status(), "Gotowe! (wczytano elementów rysunku: 1)");
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_TRUE(place.Document().IsModified());
}

TEST_F(DxfCommandsTest, WhatIsMissingIsTold)
{
    // After one good line come an insert of an undefined block, a point at x = 1e20 and a line cut
    // off without coordinates or ENDSEC. One element arrives, and the last box tells of both the
    // open section and the faulty element.
    Import(
        "0 SECTION|2 ENTITIES|0 LINE|8 A|10 1|20 2|11 3|21 4|0 INSERT|2 nowhere|10 1|20 1|0 POINT|10 1e20|20 1|0 LINE");
    EXPECT_EQ(Status(), "Wczytano elementów rysunku: 1");
    EXPECT_THAT(boxes.texts, Contains(HasSubstr("'nowhere'")));
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Brak zakończenia sekcji 'ENTITIES'"));
    EXPECT_THAT(boxes.texts.back(), HasSubstr("z błędami: 1"));
    EXPECT_EQ(place.Database().Drawing().Elements().size(), 1U);

    // A drawing of nothing but a fill yields 0 elements. The count of 1 at the end is still the
    // line from the first import, so neither of the later files adds to the drawing or clears it.
    Import("0 SECTION|2 ENTITIES|0 SOLID|10 0|20 0|11 1|21 0|12 0|22 1|0 ENDSEC|0 EOF");
    EXPECT_EQ(Status(), "Wczytano elementów rysunku: 0, pominięto wypełnień: 1");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Nie wczytano żadnego"));

    Import("no drawing");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("ENTITIES"));
    EXPECT_EQ(place.Database().Drawing().Elements().size(), 1U);
}

TEST_F(DxfCommandsTest, EachFaultyElementIsShownUntilTheUserHasSeenEnough)
{
    int questions = 0;
    QString told;
    qv::Program().answerBoxes = [&](const QString& text, const QvBoxOptions& options) {
        told = text;
        // A box with a check box counts as a question. The first gets false and the second true,
        // which ends the asking: five faulty inserts lead to 2 questions, yet the closing text
        // still counts all 5.
        if (options.checked)
            *options.checked = ++questions == 2;
        return QvButton::No;
    };
    std::string inserts;
    for (int i = 0; i < 5; ++i)
        inserts += "|0 INSERT|2 nowhere|10 1|20 1";
    Import("0 SECTION|2 ENTITIES" + inserts + "|0 ENDSEC|0 EOF");
    EXPECT_EQ(questions, 2);
    EXPECT_THAT(told.toStdString(), HasSubstr("z błędami: 5"));
}

TEST(DxfExport, DrawsTheJobAsTheUserHasChosen)
{
    const qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    const QTemporaryDir folder;
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    int files = 0;
    const auto written = [&](bool asRegulated, bool withNames, double nameHeight) {
        DocumentSettings chosen = program.Document().GetSettings();
        chosen.showPointNames = withNames;
        chosen.pointNameHeight = nameHeight;
        program.Document().SetSettings(chosen);
        // The question about displaying names gets No, the one about the regulations gets No
        // unless asRegulated is set, and whatever else is asked gets Yes.
        boxes.whenAsked = [=](const std::string& text) {
            const bool keepsNames = text.find("wyświetlania nazw") != text.npos;
            return keepsNames || (text.find("wg rozporządzeń") != text.npos && !asRegulated) ? QvButton::No
                                                                                             : QvButton::Yes;
        };
        // A new number for each export keeps a result from being mistaken for an earlier file.
        const QString file = folder.filePath(QString::number(++files) + u".dxf"_s);
        program.Commands().Run(Command::ExportDxf);
        QTimer answers; // the objects are found first
        // The file dialog comes up at a moment that isn't known here, so the timer looks for it
        // every 10 ms instead of once.
        answers.callOnTimeout([file] {
            if (auto* question = qobject_cast<QFileDialog*>(QApplication::activeModalWidget())) {
                question->findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(file);
                static_cast<QDialog*>(question)->accept();
            }
        });
        answers.start(10);
        // Run has returned with this dialog still open. Accepting it leads on to the file
        // question, and the file must be complete when accept() returns, since it is read right
        // after.
        program.Frame().findChildren<QDialog*>(u"selectObjects"_s).back()->accept(); // all objects
        std::string text;
        EXPECT_FALSE(qv::ReadWholeFile(qv::PathFromQt(file), text).IsError());
        return text;
    };
    const std::string plain = written(false, false, 2), named = written(false, true, 2);
    // Equal settings must give equal text to the byte. Without that, the differences found below
    // would prove nothing about the one setting changed in each.
    EXPECT_TRUE(plain == written(false, false, 2));
    EXPECT_FALSE(plain == written(true, false, 2)) << "other names of layers";
    EXPECT_FALSE(plain == named);
    EXPECT_FALSE(named == written(false, true, 3));

    qv::SilentHost host;
    // files has reached 5 by now, so this is 5.dxf, the export with names of height 3. It is read
    // back into the same job it was drawn from.
    const std::filesystem::path last = qv::PathFromQt(folder.filePath(QString::number(files) + u".dxf"_s));
    ASSERT_FALSE(qv::ImportDxf(program.Database(), last, host).IsError());
    const std::vector<const def_symbol*> symbols = program.Database().Drawing().BlockDefs();
    // Keeps the loop below from passing merely because there were no symbols to look at.
    EXPECT_GT(symbols.size(), 10U);
    for (const def_symbol* symbol : symbols)
        EXPECT_THAT(symbol->name, testing::Not(HasSubstr("~"))) << "a second one beside that of the code set";
}
