// The windows that transform and compare coordinates, on the demonstration job.
#include "../shell/shellfixture.h"
#include "core/register/offices.h"
#include "core/transformation/systemtransformation.h"
#include "gui/program/tesseraapp.h"
#include "gui/sheets/cutframedlg.h"
#include "gui/sheets/framecontourdlg.h"
#include "gui/transformation/comparecoordinatedlg.h"
#include "gui/transformation/coordinatetransdlg.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QFile>
#include <QLineEdit>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

class Coordinates : public testing::Test
{
protected:
    Coordinates()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        DocumentSettings changed = program.Document().GetSettings();
        changed.jobsFolder = std::filesystem::path(settings.folder.path().toStdString());
        program.Document().SetSettings(changed);
    }

    template <typename Window>
    Window& Open()
    {
        auto* window = new Window(program);
        window->setAttribute(Qt::WA_DeleteOnClose);
        window->show();
        return *window;
    }
    static void Press(QWidget& window, const char* name)
    {
        auto* button = window.findChild<QAbstractButton*>(QLatin1StringView(name));
        ASSERT_TRUE(button && button->isEnabled()) << name;
        button->click();
    }
    static void Picture(QWidget& window, const QString& name)
    {
        if (const QByteArray folder = qgetenv("QV_PICTURES"); !folder.isEmpty())
            window.grab().save(QString::fromLocal8Bit(folder) + u'/' + name + u".png"_s);
    }
    std::vector<CQvPoint2> Places()
    {
        std::vector<CQvPoint2> places;
        program.Database().ForEachObject(OBJSEL::Points,
                                         [&](const MapObject& point) { places.push_back(point.position); });
        return places;
    }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
};

} // namespace

TEST_F(Coordinates, OfTheWholeJobGoThereAndBack)
{
    boxes.answer = QvButton::Yes;
    const std::vector<CQvPoint2> before = Places();
    const std::string home(program.Database().GetJob().ucs.GetName());
    const std::string other = "1992";
    program.Document().SetFoundation(program.Database().GetJob().ucs, 0); // the demonstration's centre has one system
    const auto go = [&](const std::string& from, const std::string& to) {
        auto& window = Open<CCoordinateTrans>();
        auto* method = window.findChild<QComboBox*>(u"method"_s);
        method->setCurrentIndex(method->findText(QString::fromStdString(from + '-' + to)));
        Press(window, "wholeJob");
        window.findChild<QAbstractButton*>(u"takesAuxiliary"_s)->setChecked(false);
        Picture(window, u"transformation"_s);
        window.accept();
        EXPECT_FALSE(window.isVisible()) << (boxes.texts.empty() ? "" : boxes.texts.back());
        EXPECT_EQ(program.Database().GetJob().ucs.GetName(), to);
    };
    program.View().ZoomAll();
    ASSERT_FALSE(program.Database().FindInExtent(program.View().GetWindow()).empty());
    go(home, other);
    const std::vector<CQvPoint2> there = Places();
    EXPECT_GT(std::abs(there.front().x - before.front().x), 1e6);
    EXPECT_TRUE(program.Document().IsModified());
    EXPECT_FALSE(program.Database().FindInExtent(program.View().GetWindow()).empty());
    go(other, home);
    const std::vector<CQvPoint2> back = Places();
    ASSERT_EQ(back.size(), before.size());
    double worst = 0;
    for (std::size_t i = 0; i < back.size(); ++i)
        worst = std::max({worst, std::abs(back[i].x - before[i].x), std::abs(back[i].y - before[i].y)});
    EXPECT_LT(worst, 1e-4);
    EXPECT_TRUE(QFile::exists(settings.folder.filePath(u"TRANS.HTML"_s)));
}

TEST_F(Coordinates, AreComputedFromFourTiePoints)
{
    boxes.answer = QvButton::Yes;
    auto& window = Open<CCoordinateTrans>();
    auto& panel = *window.findChild<TiePointPanel*>();
    for (const qv::TiePoint& point : qv::ReadTiePoints("0, 0, , 1000, 2000,\n100, 0, , 1000, 2100,\n"
                                                       "100, 100, , 900, 2100,\n0, 100, , 900, 2000.04,\n"))
        panel.AddPoint(point);
    Press(window, "compute");
    ASSERT_TRUE(panel.GetResult());
    EXPECT_EQ(window.findChild<QLineEdit*>(u"pointsError"_s)->text(), u"0.0060"_s);
    EXPECT_EQ(window.findChild<QLineEdit*>(u"transformationError"_s)->text(), u"0.0030"_s);
    const CQvPoint2 middle = panel.GetResult()->transformation.TransXY(CQvPoint2{50, 50}).value;
    EXPECT_NEAR(middle.x, 950, 1e-9);
    EXPECT_NEAR(middle.y, 2050.01, 1e-9);
    Picture(window, u"tiepoints"_s);

    // The parameters of another method are not these.
    window.findChild<QComboBox*>(u"method"_s)->setCurrentIndex(0);
    EXPECT_FALSE(panel.GetResult());
    panel.AddPoint({{1, 1}, {}});
    Press(window, "compute");
    EXPECT_FALSE(panel.GetResult());
    EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("Zaznaczone punkty"));
    window.reject();
}

TEST_F(Coordinates, WindowsForSheetsAndComparisonOpen)
{
    for (QWidget* window : std::initializer_list<QWidget*>{&Open<CCompareCoordinateDlg>(), &Open<CCutFrameDlg>(),
                                                           &Open<CFrameContourDlg>()}) {
        Picture(*window, window->objectName());
        window->close();
    }
}
