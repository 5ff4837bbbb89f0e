// How the main window looks with a job.
#include "gui/program/tesseraapp.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/test/windows.h"

#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// The village street of the demonstration job, as README.md shows it.
std::shared_ptr<QWidget> OpenMainWindow()
{
    const auto program = std::make_shared<CTesseraApp>();
    program->Frame().showNormal();
    program->Frame().resize(1280, 800);
    program->OpenJob(qv::DataFolder() / "Roboty/Demo.pqf");
    QSignalSpy sharp(&program->View(), &CTesseraView::pictureSharp);
    program->View().ZoomToRect({5701330, 6498430, 5701440, 6498630});
    EXPECT_TRUE(sharp.wait(20000));
    QTest::mouseMove(&program->View(), program->View().rect().center());
    return {program, &program->Frame()};
}

} // namespace

TEST(MainWindow, LooksRight)
{
    EXPECT_THAT(qv::test::CheckLook(u"map"_s, OpenMainWindow), testing::IsEmpty());
}
