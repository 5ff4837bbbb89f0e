// The commands for drawings as the user meets them: files are asked for, outcomes told.
#include "../shell/shellfixture.h"
#include "gui/exchange/dxfcommands.h"
#include "gui/shell/workplace.h"
#include "qvcommon/dxf/dxfoutput.h"
#include "qvcommon/files/safefile.h"

#include <QApplication>
#include <QFileDialog>
#include <QStatusBar>
#include <QTimer>

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

class DxfCommandsTest : public testing::Test
{
protected:
    DxfCommandsTest()
    {
        RegisterDxfCommands(place);
        boxes.answer = QvButton::No;
    }

    void Import(std::string_view pairs)
    {
        qv::DxfOutput out;
        out.Pairs(pairs);
        const std::filesystem::path file = qv::PathFromQt(folder.filePath(u"a.dxf"_s));
        ASSERT_FALSE(qv::WriteWholeFile(file, out.GetText()).IsError());
        QTimer::singleShot(0, &place, [file] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            dialog->selectFile(qv::PathToQt(file));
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
    Import(
        "0 SECTION|2 ENTITIES|0 LINE|8 A|10 1|20 2|11 3|21 4|0 INSERT|2 nowhere|10 1|20 1|0 POINT|10 1e20|20 1|0 LINE");
    EXPECT_EQ(Status(), "Wczytano elementów rysunku: 1");
    EXPECT_THAT(boxes.texts, Contains(HasSubstr("'nowhere'")));
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Brak zakończenia sekcji 'ENTITIES'"));
    EXPECT_THAT(boxes.texts.back(), HasSubstr("z błędami: 1"));
    EXPECT_EQ(place.Database().Drawing().Elements().size(), 1U);

    Import("0 SECTION|2 ENTITIES|0 SOLID|10 0|20 0|11 1|21 0|12 0|22 1|0 ENDSEC|0 EOF");
    EXPECT_EQ(Status(), "Wczytano elementów rysunku: 0, pominięto wypełnień: 1");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("Nie wczytano żadnego"));

    Import("no drawing");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("ENTITIES"));
    EXPECT_EQ(place.Database().Drawing().Elements().size(), 1U);
}
