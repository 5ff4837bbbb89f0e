// The windows that other programs may use: the choice of rasters from a folder, and the look at a single file.
#include "gui/rasters/displayrasdlg.h"
#include "gui/rasters/rasterchooser.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvimage/codecs/imagefiles.h"
#include "samplepicture.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QDesktopServices>
#include <QDialog>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTextBrowser>
#include <QTimer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace qv;

namespace {

// Stands in for the program that asks for rasters. The chooser first wants a point and then shows
// what it found there in a modal list; both are answered here without a user. PickPoint()
// therefore queues the answer to the list before it gives the point back.
struct Chooser : CQvRasterManager
{
    std::optional<CQvPoint2> PickPoint() override
    {
        QTimer::singleShot(0, [] {
            auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            // Takes whatever the list offers, so the number of rasters chosen at the end tells how
            // many were found under the point.
            dialog->findChild<QListWidget*>()->selectAll();
            dialog->accept();
        });
        return CQvPoint2{5, 105};
    }
    std::optional<CQvRect> PickWindow() override { return {}; }
    void SetRasterFolder(const std::filesystem::path&) override {}
};

QWidget* Preview()
{
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->objectName() == u"preview"_s && window->isVisible())
            return window;
    return nullptr;
}

QString ShownTitle()
{
    return Preview() ? Preview()->windowTitle() : QString();
}

void ChooseZoom(const QString& text)
{
    // Queued before the event is sent, because the menu runs its own loop inside sendEvent() and
    // the callers count on the new zoom at once. The closing is needed as well: trigger() leaves a
    // menu open.
    QTimer::singleShot(0, [=] {
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        for (QAction* choice : menu->actions())
            if (choice->text() == text)
                choice->trigger();
        menu->close();
    });
    QContextMenuEvent event(QContextMenuEvent::Mouse, {}, {});
    QApplication::sendEvent(Preview(), &event);
}

} // namespace

TEST(RasterChooser, OffersWhatLiesUnderThePoint)
{
    const QTemporaryDir folder;
    const auto path = [&](const char* name) { return PathFromQt(folder.filePath(QLatin1StringView(name))); };
    // With pixels of size 1 the 20 x 10 pictures reach from 0 to 20 and from 100 to 120 to the
    // east. The point picked, {5, 105}, has its northing first: 5 fits the height of both, 105
    // lies in b.png alone.
    for (const auto& [name, left] : {std::pair("a.png", 0.), std::pair("b.png", 100.)}) {
        ASSERT_FALSE(IMGSaveImage(path(name), IMGFileType::Png, test::SamplePicture(20, 10, 1)).IsError());
        ASSERT_FALSE(IMGSaveTFWParameterFile(path(name), 10, {left, 0, 1, 1}).IsError());
    }
    Chooser chooser;
    QTimer::singleShot(0, [] { QApplication::activeModalWidget()->findChild<QPushButton*>(u"pickPoint"_s)->click(); });
    ASSERT_TRUE(chooser.Start(PathFromQt(folder.path())));
    ASSERT_EQ(chooser.GetRasters().size(), 1u);
    EXPECT_EQ(chooser.GetRasters()[0].getPathAndName().second, "b.png");
}

TEST(RasterPreview, ShowsOneFileAtATime)
{
    const QTemporaryDir folder;
    const auto path = [&](const char* name) { return PathFromQt(folder.filePath(QLatin1StringView(name))); };
    ASSERT_FALSE(IMGSaveImage(path("a.png"), IMGFileType::Png, test::SamplePicture(2000, 2000, 1)).IsError());
    CQvDisplayRasDlg::Start(path("a.png"), u"Szkic"_s);
    EXPECT_TRUE(ShownTitle().startsWith(u"Szkic ("_s)) << ShownTitle().toStdString();
    ChooseZoom(u"100%"_s);
    const auto* area = Preview()->findChild<QScrollArea*>();
    QScrollBar* bar = area->horizontalScrollBar();
    bar->setValue(700);
    ChooseZoom(u"200%"_s);
    // At 100% the middle of the view shows column 700 + half. At 200% the same spot is at twice
    // that, and the bar stands half a view before it. With a view 400 wide, 900 becomes 1800 and
    // the bar goes to 1600.
    const int half = area->viewport()->width() / 2;
    EXPECT_NEAR(bar->value(), 2 * (700 + half) - half, 3) << "what was in the middle stays there";
    EXPECT_EQ(ShownTitle(), u"Szkic (200%)"_s);

    CQvDisplayRasDlg::Start(path("brak.png"), u"Brak"_s);
    EXPECT_FALSE(QApplication::activeModalWidget());
    EXPECT_FALSE(area->isVisible());
    EXPECT_EQ(ShownTitle(), u"Szkic (200%)"_s) << "nothing but the picture goes";
    ASSERT_FALSE(WriteWholeFile(path("opis.txt"), "opis").IsError());
    CQvDisplayRasDlg::Start(path("opis.txt"), u"Opis"_s);
    EXPECT_EQ(ShownTitle(), u"Opis"_s);
    ASSERT_FALSE(WriteWholeFile(path("opis.RTF"), R"({\rtf1 {\b Opis} sekcji})").IsError());
    CQvDisplayRasDlg::Start(path("opis.RTF"), u"Sekcja"_s);
    EXPECT_EQ(ShownTitle(), u"Sekcja"_s);
    CQvDisplayRasDlg::Stop();
    EXPECT_FALSE(Preview());
    // Opened before the deletion of the stopped window is carried out. The zoom outlives that
    // window too: 200% was chosen in the old one.
    CQvDisplayRasDlg::Start(path("a.png"), u"Szkic"_s);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(ShownTitle(), u"Szkic (200%)"_s) << "a new window, which does not go with the old one";

    // Takes the place of the desktop: setSource() receives the URL and keeps it for the
    // comparison. The handler is unset while the browser still exists, as it refers to it.
    QTextBrowser desktop;
    QDesktopServices::setUrlHandler(u"file"_s, &desktop, "setSource");
    CQvDisplayRasDlg::Start(path("opis.txt"), u"Opis"_s, nullptr, true);
    QDesktopServices::unsetUrlHandler(u"file"_s);
    EXPECT_EQ(desktop.source().toLocalFile(), folder.filePath(u"opis.txt"_s));
    EXPECT_FALSE(Preview());
}
