// A scanned map on its way under the job: loaded, placed, fitted, cut, ordered and saved, through the windows.
#include "../shell/shellfixture.h"
#include "core/exchange/rasters/pqrfile.h"
#include "core/exchange/rasters/rasterfile.h"
#include "core/rasters/rasterpicture.h"
#include "gui/program/tesseraapp.h"
#include "gui/rasters/adjustrasterdlg.h"
#include "gui/rasters/cutrasterdlg.h"
#include "gui/rasters/loadrasterdlg.h"
#include "gui/rasters/rastermanagerdlg.h"
#include "gui/rasters/saveemaprasterdlg.h"
#include "qvcommon/files/safefile.h"
#include "qvcontrols/test/windows.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/geotiff.h"
#include "samplepicture.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;
using namespace qv;
using namespace qv::test;

namespace {

// Runs the raster windows over the demo job. Scans are written to a temporary folder and placed
// from the lower left corner of the map in view, so that clicks given as offsets from that corner
// hit them. The usual path is Scan(), Load(), then Press() on the manager and Opened() for the
// window it brings up. File dialogs block, so their answers are queued beforehand; what message
// boxes say is gathered in boxes.
class RasterWindows : public testing::Test
{
protected:
    RasterWindows()
    {
        EXPECT_FALSE(program.Document().OpenJob(DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(900, 700);
        program.Frame().show();
        const CQvRect window = program.View().GetWindow();
        corner = {std::round(window.minX), std::round(window.minY)};
    }

    std::filesystem::path Path(const char* name) const { return PathFromQt(folder.filePath(QLatin1StringView(name))); }
    // A picture with its place beside it.
    std::filesystem::path Scan(const char* name, int depth = 1, double pixel = 0.1)
    {
        const RasterImage image = SamplePicture(400, 300, depth);
        EXPECT_FALSE(IMGSaveImage(Path(name), IMGFileType::Png, image).IsError());
        // The place begins with the easting, while x of a point is the northing. 400 x 300 pixels
        // of 0.1 m cover 40 m to the east and 30 m to the north of the corner.
        EXPECT_FALSE(IMGSaveTFWParameterFile(Path(name), 300, {corner.y, corner.x, pixel, pixel}).IsError());
        return Path(name);
    }

    const std::vector<RASTERSTC>& Rasters() { return program.Database().GetJob().rasters; }
    CRasterManagerDlg* Manager()
    {
        // The command is run at every call, not just when there is no manager yet.
        // TwoSheetsBecomeOne keeps the list from one call through the next, which works because
        // the same manager comes back.
        program.Commands().Run(Command::Rasters);
        return program.Frame().findChild<CRasterManagerDlg*>();
    }
    template <typename Window>
    Window* Opened()
    {
        for (Window* window : program.Frame().findChildren<Window*>())
            if (window->isVisible())
                return window;
        return nullptr;
    }
    static void Press(QWidget* window, const char* button)
    {
        auto* found = window->findChild<QAbstractButton*>(QLatin1StringView(button));
        ASSERT_TRUE(found) << button;
        // click() does nothing on a disabled button, so without this check a test would go on as
        // if it had pressed. A failed ASSERT leaves just this helper, not the test that called it.
        ASSERT_TRUE(found->isEnabled()) << button;
        found->click();
    }
    static void Type(QWidget* window, const char* edit, const QString& text)
    {
        auto* field = window->findChild<QLineEdit*>(QLatin1StringView(edit));
        ASSERT_TRUE(field) << edit;
        field->selectAll();
        QTest::keyClicks(field, text);
    }
    // Answers the next question for a file.
    static void WillChoose(const std::filesystem::path& file, const QString& type = {})
    {
        // Has to be queued before the press that opens the file dialog: that press does not return
        // until the dialog ends, and the timer fires in the dialog's own loop. By then this
        // function has returned, hence the copies of file and type.
        QTimer::singleShot(0, [file, type] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            if (!type.isEmpty())
                for (const QString& filter : dialog->nameFilters())
                    if (filter.startsWith(type)) {
                        dialog->selectNameFilter(filter);
                        // selectNameFilter() does not send the signal that a user's choice does,
                        // so it is sent here for whoever listens.
                        emit dialog->filterSelected(filter);
                    }
            for (QCheckBox* box : dialog->findChildren<QCheckBox*>())
                box->setChecked(box->text() == u"TFW"_s);
            dialog->selectFile(PathToQt(file));
            // accept() is protected in QFileDialog but public in QDialog; being virtual, it still
            // runs the version of the file dialog.
            static_cast<QDialog*>(dialog)->accept();
        });
    }
    void Load(const std::filesystem::path& file)
    {
        CRasterManagerDlg* manager = Manager();
        Press(manager, "new");
        WillChoose(file);
        Press(Opened<CLoadRasterDlg>(), "choose");
        Opened<CLoadRasterDlg>()->accept();
        EXPECT_TRUE(manager->isVisible());
    }
    void Click(double north, double east)
    {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {},
                          program.View().MapToScreen({corner.x + north, corner.y + east}));
    }

    OwnSettings settings;
    BoxAnswers boxes;
    QTemporaryDir folder;
    CTesseraApp program;
    CQvPoint2 corner;
};

} // namespace

TEST_F(RasterWindows, AScanWithItsPlaceIsLoadedAndKeptByTheJob)
{
    Load(Scan("mapa.png"));
    ASSERT_EQ(Rasters().size(), 1u);
    EXPECT_NEAR(Rasters()[0].x0, corner.x, 1e-6);
    EXPECT_DOUBLE_EQ(Rasters()[0].pixelSizeX, 0.1);
    EXPECT_TRUE(program.Document().IsModified());

    // Another colour leaves the size of the pixels alone.
    Press(Manager(), "change");
    auto* change = Opened<CLoadRasterDlg>();
    // 0.1 m x 300 / 0.0254 gives 1181.1024, the scale for 300 pixels to an inch, shown with one
    // decimal.
    EXPECT_EQ(change->findChild<QLineEdit*>(u"scale"_s)->text(), u"1181.1");
    EXPECT_EQ(change->findChild<QLineEdit*>(u"extent"_s)->text(), u"40.000  x  30.000");
    Press(change, "transparent");
    Press(change, "apply");
    EXPECT_GE(Rasters()[0].transparentColor, 0);
    // Worked out again from the 1181.1 in the field, the size would come to 0.0999998 and fail
    // here.
    EXPECT_DOUBLE_EQ(Rasters()[0].pixelSizeX, 0.1);
    Press(change, "turnRight");
    change->accept();
    EXPECT_EQ(Rasters()[0].picture->GetImage().value.Width(), 300);
    Press(Manager(), "undo");
    EXPECT_EQ(Rasters()[0].picture->GetImage().value.Width(), 400);

    ASSERT_FALSE(WritePqrFile(Path("kopia.pqr"), Rasters()[0]).IsError());
    EXPECT_EQ(ReadPqrFile(Path("kopia.pqr")).value.transparentColor, Rasters()[0].transparentColor);
}

TEST_F(RasterWindows, AScanOfAnotherSystemTellsWhereItLies)
{
    Load(Scan("mapa.png"));
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
    // The next scan is placed from here, far from the first. The box merely tells where it lies:
    // the raster joins the job all the same, hence two in the end.
    corner = {420000, 400000}; // in 1992
    Load(Scan("portal.png"));
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("X = 420000.00, Y = 400000.00")));
    EXPECT_EQ(Rasters().size(), 2u);
}

TEST_F(RasterWindows, GivingUpLeavesNothing)
{
    CRasterManagerDlg* manager = Manager();
    Press(manager, "new");
    WillChoose(Scan("mapa.png"));
    Press(Opened<CLoadRasterDlg>(), "choose");
    Opened<CLoadRasterDlg>()->reject();
    EXPECT_TRUE(Rasters().empty());
    EXPECT_FALSE(program.Document().IsModified());
    EXPECT_TRUE(manager->isVisible());

    Press(manager, "new");
    program.Document().NewJob(); // while the manager is hidden
    // Deletions put off with deleteLater() wait for an event loop to which the test does not
    // return, so they are carried out here before the windows are looked for.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(program.Frame().findChild<CRasterManagerDlg*>());
    EXPECT_FALSE(program.Frame().findChild<CLoadRasterDlg*>());
}

TEST_F(RasterWindows, TwoPointsPlaceAScanThatHasNoPlace)
{
    std::filesystem::path scan = Scan("mapa.png");
    Load(scan);
    Press(Manager(), "change");
    auto* change = Opened<CLoadRasterDlg>();
    Press(change, "scaleAndMove");
    EXPECT_FALSE(change->isVisible());
    // Each place on the scan is followed by where it belongs: (5, 5) goes to (10, 10) and (5, 25)
    // to (10, 50). A distance of 20 becomes 40, so the pixels grow from 0.1 to 0.2. The corner
    // stays, as 10 - 2 x 5 = 0.
    Click(5, 5);
    Click(10, 10);
    Click(5, 25);
    Click(10, 50);
    EXPECT_TRUE(change->isVisible());
    change->accept();
    const double tolerance = 2 / program.View().GetView().scale; // pixels of the screen
    EXPECT_NEAR(Rasters()[0].pixelSizeX, 0.2, 0.1 * tolerance);
    EXPECT_NEAR(Rasters()[0].y0, corner.y, 3 * tolerance);
}

TEST_F(RasterWindows, FourPointsFitAScan)
{
    Load(Scan("mapa.png", 8));
    Press(Manager(), "fit");
    auto* fit = Opened<CAdjustRasterDlg>();
    fit->accept();
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("Najpierw oblicz")));
    Press(fit, "pick");
    const double pixel = 1 / program.View().GetView().scale;
    // Every place on the scan is paired with one 8 m further north and 4 m further east. Both
    // drawn points lie three screen pixels north of their click. The click on the scan must ignore
    // its neighbour and the click on the map must take it, which makes the shift 8 m and three
    // pixels. Had both been taken, it would be 8 m, outside the tolerance of two pixels.
    for (const auto& [north, east] : {std::pair(5, 5), {5, 35}, {25, 35}, {25, 5}}) {
        program.Database().AddVertexPoint({corner.x + north + 3 * pixel, corner.y + east}); // not what the scan shows
        Click(north, east);
        program.Database().AddVertexPoint({corner.x + north + 8 + 3 * pixel, corner.y + east + 4});
        Click(north + 8, east + 4); // means this point
    }
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    ASSERT_TRUE(fit->isVisible());
    Press(fit, "compute");
    fit->accept();
    ASSERT_TRUE(Rasters()[0].fitted);
    EXPECT_NEAR(Rasters()[0].x0, corner.x + 8 + 3 * pixel, 2 * pixel);
    EXPECT_NEAR(Rasters()[0].y0, corner.y + 4, 2 * pixel);
    const auto report = program.Document().GetSettings().jobsFolder / "RASTER.HTML";
    EXPECT_TRUE(std::filesystem::exists(report));
    std::filesystem::remove(report);
}

TEST_F(RasterWindows, AfterTheFirstCrossOfAGridTheMapShowsWhereTheScanHasTheNext)
{
    Load(Scan("mapa.png", 8));
    Press(Manager(), "fit");
    auto* fit = Opened<CAdjustRasterDlg>();
    QTimer::singleShot(0, [&] {
        auto* grid = qobject_cast<CCalibNetParamDlg*>(QApplication::activeModalWidget());
        ASSERT_TRUE(grid);
        Type(grid, "x", QString::number(corner.x + 500, 'f', 0));
        grid->accept();
    });
    Press(fit, "pickGrid");
    const CQvRect first = program.View().GetWindow();
    EXPECT_NEAR((first.minX + first.maxX) / 2, corner.x + 500, 1);
    // The map has moved to the true place of the cross, 500 m away, so the scan must be brought
    // back into view before it can be clicked.
    program.View().ZoomToRect({corner.x, corner.y, corner.x + 30, corner.y + 30});
    // Shows where the scan has that first cross. The next one is expected a cell to the north of
    // the click, 0.1 m x 500 = 50 m, so the map moves to 10 + 50 = 60 north and 4 east of the
    // corner, and not to a cell beyond the true place.
    Click(10, 4);
    const CQvRect next = program.View().GetWindow();
    const double cell = 50; // ten centimetres in 1:500
    EXPECT_NEAR((next.minX + next.maxX) / 2, corner.x + 10 + cell, 1);
    EXPECT_NEAR((next.minY + next.maxY) / 2, corner.y + 4, 1);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
}

TEST_F(RasterWindows, AnAreaIsCutOut)
{
    Load(Scan("mapa.png", 8));
    Press(Manager(), "cut");
    auto* cut = Opened<CCutRasterDlg>();
    Press(cut, "byArea");
    cut->accept();
    EXPECT_THAT(boxes.texts, testing::ElementsAre("Nie wskazano wieloboku!"));
    Press(cut, "pick");
    Click(5, 5);
    Click(5, 25);
    Click(25, 5);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    cut->accept();
    const RasterImage image = Rasters()[0].picture->GetImage().value;
    // The area is 20 m wide: 200 pixels of 0.1 m and one more for the far edge. The tolerance is
    // three pixels of the screen, counted in pixels of the scan: 3 / scale metres, divided by 0.1.
    EXPECT_NEAR(image.Width(), 201, 30 / program.View().GetView().scale);
    // The slanting side runs from the lower right to the upper left, so the upper right corner of
    // the cut picture lies outside the triangle.
    EXPECT_EQ(image.GetPixel(image.Width() - 2, 2), 255u) << "paper beside the area";
}

TEST_F(RasterWindows, OrderAndVisibilityFollowTheList)
{
    Load(Scan("dolna.png"));
    Load(Scan("gorna.png"));
    CRasterManagerDlg* manager = Manager();
    auto* list = manager->findChild<QListWidget*>(u"list"_s);
    ASSERT_EQ(list->count(), 2);
    // The job keeps its rasters from the lowest up, the list shows them from the uppermost down,
    // so the first row is Rasters()[1]. Moves and ticks stay in the window until they are applied.
    EXPECT_TRUE(list->item(0)->text().endsWith(u"gorna.png"_s)) << "the uppermost first";
    list->item(0)->setCheckState(Qt::Unchecked);
    Press(manager, "down");
    EXPECT_TRUE(Rasters()[1].name.ends_with("gorna.png")) << "not yet applied";
    Press(manager, "apply");
    EXPECT_TRUE(Rasters()[0].name.ends_with("gorna.png"));
    EXPECT_FALSE(Rasters()[0].shown);

    boxes.answer = QvButton::Yes;
    Press(manager, "remove");
    ASSERT_EQ(Rasters().size(), 1u);
    EXPECT_TRUE(Rasters()[0].name.ends_with("dolna.png"));
}

TEST_F(RasterWindows, ASavedScanLiesWhereItLay)
{
    Load(Scan("mapa.png"));
    // CCITT Group 4 holds one bit per pixel, which suits a scan of depth 1 and loses nothing, so
    // the pixels can be compared exactly.
    WillChoose(Path("zapis.tif"), u"Plik TIFF (CCITT Group 4)"_s);
    Press(Manager(), "save");
    ASSERT_TRUE(boxes.texts.empty()) << boxes.texts.front();
    const auto tiff = IMGLoadParameterFromGeoTiffFile(Path("zapis.tif"));
    ASSERT_TRUE(tiff.value.place);
    EXPECT_NEAR(tiff.value.place->left, corner.y, 1e-6);
    EXPECT_TRUE(std::filesystem::exists(Path("zapis.tfw")));
    EXPECT_TRUE(IMGLoadImage(Path("zapis.tif")).value.HasSamePixels(Rasters()[0].picture->GetImage().value));
}

// Both look for "scan.tfw".
TEST_F(RasterWindows, ASavedScanDoesNotMoveItsNeighbourUnasked)
{
    const RasterImage image = SamplePicture(400, 300, 8);
    ASSERT_FALSE(IMGSaveImage(Path("scan.tif"), IMGFileType::TiffLzw, image).IsError());
    // The place goes into the TIFF itself. No scan.tfw exists yet, and one written for scan.png
    // would count for scan.tif as well.
    ASSERT_FALSE(IMGSaveGeoTifFile(Path("scan.tif"), 300, {corner.y, corner.x, 0.1, 0.1}).IsError());
    Load(Path("scan.tif"));
    // No has to come first, because after Yes both files would be there whatever the answer did.
    for (const QvButton answer : {QvButton::No, QvButton::Yes}) {
        boxes.texts.clear();
        boxes.answer = answer;
        WillChoose(Path("scan.png"), u"Portable Network Graphics"_s);
        Press(Manager(), "save");
        EXPECT_THAT(boxes.texts, testing::ElementsAre("Plik 'scan.tfw' określi też położenie rastra 'scan.tif'.\n"
                                                      "Czy zapisać?"));
        for (const char* written : {"scan.png", "scan.tfw"})
            EXPECT_EQ(std::filesystem::exists(Path(written)), answer == QvButton::Yes) << written;
    }
}

TEST_F(RasterWindows, ACadastralRasterIsNamedAfterItsPrecinct)
{
    Load(Scan("mapa.png"));
    QTimer waiting;
    // Asks again and again, because the file dialog comes up first and a single shot would meet
    // that one. It stops once the naming window is active, so that the window is filled in a
    // single time.
    QObject::connect(&waiting, &QTimer::timeout, &waiting, [&] {
        auto* names = qobject_cast<CSaveEMapRasterDlg*>(QApplication::activeModalWidget());
        if (!names)
            return;
        waiting.stop();
        Type(names, "name", u"Dolne"_s);
        Type(names, "identifier", u"../0012"_s); // no way into another folder
        names->accept();
        Type(names, "identifier", u"0012"_s);
        names->accept();
    });
    waiting.start(10);
    ASSERT_FALSE(WriteWholeFile(Path("wybrana.tif"), "would be replaced").IsError()); // and is no neighbour of itself
    WillChoose(Path("wybrana.pqg"), u"Raster Mapy Ewidencyjnej"_s);
    Press(Manager(), "save");
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("Identyfikator")));
    // The identifier names the files; of the path chosen in the dialog the folder alone is kept.
    const auto description = IMGLoadPQGParameterFile(Path("0012.tif"), {300, 400});
    ASSERT_TRUE(description.value);
    EXPECT_EQ(description.value->header.fileName, "0012.tif");
    EXPECT_NEAR(description.value->place.left, corner.y, 0.01);
    EXPECT_TRUE(IMGLoadParameterFromGeoTiffFile(Path("0012.tif")).value.place);
    EXPECT_FALSE(std::filesystem::exists(Path("wybrana.pqg")));
}

TEST_F(RasterWindows, APictureThatCannotBeWrittenGetsNoDescription)
{
    Load(Scan("mapa.png"));
    CQvError outcome("Brak miejsca.");
    // The last argument writes the picture. It reads outcome by reference, so the same window
    // meets a failure first and success at the second try.
    CSaveEMapRasterDlg names(program, Path("0012.png"), Rasters()[0], EMapRaster::DescriptionOnly, nullptr,
                             [&] { return outcome; });
    names.show();
    Type(&names, "name", u"Dolne"_s);
    names.accept();
    EXPECT_TRUE(names.isVisible());
    EXPECT_FALSE(std::filesystem::exists(Path("0012.pqg")));
    outcome = {};
    names.accept();
    EXPECT_FALSE(names.isVisible());
    EXPECT_TRUE(std::filesystem::exists(Path("0012.pqg")));
}

TEST_F(RasterWindows, TwoSheetsBecomeOne)
{
    Load(Scan("lewa.png"));
    Load(Scan("prawa.png"));
    auto* list = Manager()->findChild<QListWidget*>(u"list"_s);
    list->selectAll();
    WillChoose(Path("razem.png"), u"Portable Network Graphics"_s);
    Press(Manager(), "merge");
    ASSERT_EQ(Rasters().size(), 3u);
    EXPECT_TRUE(Rasters()[2].name.ends_with("razem.png"));
    // Both sheets have the same place and size, so the merged one is as wide as either. It is
    // added on top, and the two it was made of stay.
    EXPECT_EQ(Rasters()[2].picture->GetImage().value.Width(), 400);
    EXPECT_EQ(list->count(), 3);
}

TEST_F(RasterWindows, EveryTextCanBeRead)
{
    Load(Scan("C-bardzo-dluga-nazwa-skanu-mapy-zasadniczej-arkusz-12.png"));
    // CheckLook() is given a way to make the window, not the window itself. Several of the windows
    // are made for raster 0, so a scan has to be loaded before.
    const auto look = [&](const char* name, auto open) {
        EXPECT_THAT(CheckLook(QLatin1StringView(name), open), testing::IsEmpty()) << name;
    };
    look("rasters", [&] { return std::make_unique<CRasterManagerDlg>(program); });
    look("raster", [&] { return std::make_unique<CLoadRasterDlg>(program, 0); });
    look("fitraster", [&] { return std::make_unique<CAdjustRasterDlg>(program, 0); });
    look("cutraster", [&] { return std::make_unique<CCutRasterDlg>(program, 0); });
    look("cadastralraster", [&] {
        return std::make_unique<CSaveEMapRasterDlg>(program, Path("0012.tif"), Rasters()[0], EMapRaster::Whole,
                                                    nullptr);
    });
    CALIBNETSTC grid;
    look("grid", [&] { return std::make_unique<CCalibNetParamDlg>(grid, nullptr); });
}
