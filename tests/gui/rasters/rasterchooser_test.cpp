// The windows that other programs may use: the choice of rasters from a folder, and the look at a single file.
#include "gui/rasters/displayrasdlg.h"
#include "gui/rasters/rasterchooser.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvimage/codecs/imagefiles.h"
#include "samplepicture.h"

#include <QApplication>
#include <QDialog>
#include <QListWidget>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTimer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace qv;

namespace {

struct Chooser : CQvRasterManager
{
    std::optional<CQvPoint2> PickPoint() override
    {
        QTimer::singleShot(0, [] {
            auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            dialog->findChild<QListWidget*>()->selectAll();
            dialog->accept();
        });
        return CQvPoint2{5, 105};
    }
    std::optional<CQvRect> PickWindow() override { return {}; }
    void SetRasterFolder(const std::filesystem::path&) override {}
};

} // namespace

TEST(RasterChooser, OffersWhatLiesUnderThePoint)
{
    const QTemporaryDir folder;
    const auto path = [&](const char* name) { return PathFromQt(folder.filePath(QLatin1StringView(name))); };
    for (const auto& [name, left] : {std::pair("a.png", 0.), std::pair("b.png", 100.)}) {
        ASSERT_FALSE(IMGSaveImage(path(name), IMGFileType::Png, test::SamplePicture(20, 10, 1)).IsError());
        ASSERT_FALSE(IMGSaveTFWParameterFile(path(name), 10, {left, 0, 1, 1}).IsError());
    }
    Chooser chooser;
    QTimer::singleShot(0, [] { QApplication::activeModalWidget()->findChild<QPushButton*>(u"pickPoint"_s)->click(); });
    ASSERT_TRUE(chooser.Start(PathFromQt(folder.path())));
    ASSERT_EQ(chooser.GetRasters().size(), 1u);
    EXPECT_EQ(chooser.GetRasters()[0].GetPath().filename(), "b.png");

    CQvDisplayRasDlg::Start(path("a.png"), u"Szkic"_s);
    const auto shown = [] {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->objectName() == u"preview"_s && window->isVisible())
                return window->windowTitle();
        return QString();
    };
    EXPECT_TRUE(shown().startsWith(u"Szkic ("_s)) << shown().toStdString();
    ASSERT_FALSE(WriteWholeFile(path("opis.txt"), "opis").IsError());
    CQvDisplayRasDlg::Start(path("opis.txt"), u"Opis"_s);
    EXPECT_EQ(shown(), u"Opis"_s);
    ASSERT_FALSE(WriteWholeFile(path("opis.RTF"), R"({\rtf1 {\b Opis} sekcji})").IsError());
    CQvDisplayRasDlg::Start(path("opis.RTF"), u"Sekcja"_s);
    EXPECT_EQ(shown(), u"Sekcja"_s);
    CQvDisplayRasDlg::Stop();
    EXPECT_EQ(shown(), QString());
}
