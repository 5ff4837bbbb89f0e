#include "../shell/shellfixture.h"
#include "core/operationhost.h"
#include "gui/printing/mapsheet.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/processes.h"
#include "qvcommon/files/safefile.h"
#include "qvcontrols/printing/printjob.h"

#include <QPrinter>

using namespace Qt::StringLiterals;
using testing::HasSubstr;

namespace {

// The demonstration job, as the program shows it.
class PrintedMap : public testing::Test
{
protected:
    PrintedMap()
    {
        place.View().resize(800, 600);
        EXPECT_FALSE(place.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        const CQvRect whole = place.View().GetSource()->GetWholeExtent();
        const CQvPoint2 middle{(whole.minX + whole.maxX) / 2, (whole.minY + whole.maxY) / 2};
        area = {middle.x - 70, middle.y - 100, middle.x + 70, middle.y + 100};
    }
    QString File(const QString& name) const
    {
        return QDir(qEnvironmentVariable("QV_SHOTS", folder.path())).filePath(name);
    }
    CQvError Print(const QString& file, const qv::MapSheet& sheet, qv::OperationHost& host)
    {
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFileName(file);
        printer.setPageSize(QPageSize(QPageSize::A3));
        printer.setPageOrientation(QPageLayout::Landscape);
        return qv::PrintMapSheet(printer, place.View(), sheet, host);
    }

    QTemporaryDir folder;
    qv::test::OwnSettings settings;
    qv::test::Script script;
    qv::Workplace place{script.Questions()};
    qv::SilentHost host;
    CQvRect area;
};

// Rows of dots that the wall of the school takes in the picture of a place on it.
int WidthOfWall(const QImage& picture)
{
    int dark = 0;
    for (int y = 0; y < picture.height(); ++y)
        dark += qGray(picture.pixel(picture.width() / 2, y)) < 128;
    return dark;
}

QRect DarkPart(const QImage& picture)
{
    QRect dark;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (qGray(picture.pixel(x, y)) < 128)
                dark |= QRect(x, y, 1, 1);
    return dark;
}

} // namespace

TEST_F(PrintedMap, HasLinesOfTheSameWidthInEveryScale)
{
    const CQvPoint2 wall{5701416.96, 6498690};
    for (const double metresPerMillimetre : {0.25, 0.5, 1.0, 2.0}) {
        const double reach = metresPerMillimetre; // a square of two millimetres
        const CQvRect around{wall.x - reach, wall.y - reach, wall.x + reach, wall.y + reach};
        const auto [image, error] =
            qv::DrawMapSheet(place.View(), {.area = around, .metresPerMillimetre = metresPerMillimetre}, host);
        ASSERT_FALSE(error.IsError()) << error.GetMessage();
        EXPECT_NEAR(WidthOfWall(image), 0.35 / 25.4 * 300, 1) << metresPerMillimetre;
    }
}

TEST(MapPage, TurnsAsTheMapNeedsIt)
{
    const QPageLayout upright(QPageSize(QPageSize::A4), QPageLayout::Portrait, {5, 5, 5, 5}, QPageLayout::Millimeter);
    const struct
    {
        double width, height, metresPerMillimetre; // the area in metres
        bool isTurned, fits;
    } cases[] = {
        {100, 100, 0.5, false, true}, // 20 x 20 cm
        {140, 100, 0.5, true, true},  // 28 x 20 cm
        {143.5, 100, 0.5, true, true}, {145, 100, 0.5, true, false},
        {100, 300, 0.5, false, false}, {300, 100, 0, true, true}, // as large as the page allows
        {100, 300, 0, false, true},
    };
    for (const auto& one : cases) {
        const qv::MapSheet sheet{.area = {0, 0, one.height, one.width}, .metresPerMillimetre = one.metresPerMillimetre};
        const QPageLayout page = qv::TurnedFor(upright, sheet);
        EXPECT_EQ(page.orientation() == QPageLayout::Landscape, one.isTurned) << one.width << " x " << one.height;
        EXPECT_EQ(qv::FitsOnPage(page, sheet), one.fits) << one.width << " x " << one.height;
    }
}

TEST_F(PrintedMap, IsADocumentWithRealLetters)
{
    const QString file = File(u"mapa.pdf"_s);
    const CQvError printed = Print(file, {.area = area, .metresPerMillimetre = 0.5, .stamp = "Trial"}, host);
    ASSERT_FALSE(printed.IsError()) << printed.GetMessage();
    const QString text = File(u"mapa.txt"_s);
    ASSERT_FALSE(ExecuteCommand("pdftotext", {file, text}).IsError());
    std::string letters;
    ASSERT_FALSE(qv::ReadWholeFile(qv::PathFromQt(text), letters).IsError());
    EXPECT_THAT(letters, HasSubstr("Kościelna"));
}

// Surveyors lay a ruler on it.
TEST_F(PrintedMap, IsAsLargeOnPaperAsItsScaleSays)
{
    const qv::MapSheet sheet{.area = area, .metresPerMillimetre = 0.5};
    const QString file = File(u"skala.pdf"_s);
    ASSERT_FALSE(Print(file, sheet, host).IsError());
    ASSERT_FALSE(
        ExecuteCommand("pdftoppm", {u"-r"_s, u"300"_s, u"-png"_s, u"-singlefile"_s, file, File(u"skala"_s)}).IsError());
    const auto [picture, error] = qv::DrawMapSheet(place.View(), sheet, host);
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    const QRect printed = DarkPart(QImage(File(u"skala.png"_s))), drawn = DarkPart(picture);
    EXPECT_GT(drawn.width(), 4000);
    EXPECT_NEAR(printed.width(), drawn.width(), 6);
    EXPECT_NEAR(printed.height(), drawn.height(), 6);
}

TEST_F(PrintedMap, StopsWhenTheUserWants)
{
    script.stop = true;
    qv::test::Script::Host stopping(script);
    const QString file = File(u"nic.pdf"_s);
    EXPECT_TRUE(Print(file, {.area = area, .metresPerMillimetre = 0.5}, stopping).IsCancelled());
}

// Its pages are still being made when the user gives up.
TEST_F(PrintedMap, StoppingThePreviewClosesIt)
{
    script.stop = true;
    qv::test::Script::Host stopping(script);
    int drawn = 0;
    qv::PreviewPrint(nullptr, u"mapa"_s, [&](QPrinter& printer) {
        ++drawn;
        return qv::PrintMapSheet(printer, place.View(), {.area = area}, stopping);
    });
    EXPECT_EQ(drawn, 1);
}

TEST_F(PrintedMap, IsAPictureOfThreeHundredDots)
{
    area = {area.minX, area.minY, area.minX + 100, area.minY + 200};
    const auto [image, error] =
        qv::DrawMapSheet(place.View(), {.area = area, .metresPerMillimetre = 2, .blackAndWhite = false}, host);
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    EXPECT_EQ(image.size(), QSize(1181, 591));
    area.maxX += 10'000;
    EXPECT_THAT(qv::DrawMapSheet(place.View(), {.area = area, .metresPerMillimetre = 0.25}, host).error.GetMessage(),
                HasSubstr("rozmiar"));
}

TEST_F(PrintedMap, HasColoursOnlyWhenTheyAreWanted)
{
    for (const bool blackAndWhite : {true, false}) {
        const auto [image, error] = qv::DrawMapSheet(
            place.View(), {.area = area, .metresPerMillimetre = 2, .blackAndWhite = blackAndWhite}, host);
        ASSERT_FALSE(error.IsError()) << error.GetMessage();
        int coloured = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                coloured += QColor(image.pixel(x, y)).saturation() > 30;
        EXPECT_EQ(coloured > 0, !blackAndWhite) << coloured;
    }
}

// In colours it stands out, in black it would be one more building.
TEST_F(PrintedMap, ShowsRemovedObjectsInTheirColourOnly)
{
    const auto draw = [&](bool blackAndWhite) {
        return qv::DrawMapSheet(place.View(), {.area = area, .metresPerMillimetre = 2, .blackAndWhite = blackAndWhite},
                                host)
            .value;
    };
    for (const OBJHANDLE object : place.Database().FindInExtent(area, OBJSEL::Areas))
        static_cast<void>(place.Database().RemoveObject(object));
    const QImage plain = draw(true), colourful = draw(false);
    qv::ViewSettings colours = place.View().GetSettings();
    colours.changeColouring = qv::ChangeColouring::On | qv::ChangeColouring::Removed;
    place.View().SetSettings(colours);
    EXPECT_EQ(draw(true), plain);
    EXPECT_NE(draw(false), colourful);
}

// It comes in strips, and nobody must see where they meet.
TEST_F(PrintedMap, IsTheSamePictureInAFile)
{
    const qv::MapSheet sheet{.area = {area.minX, area.minY, area.minX + 200, area.minY + 150},
                             .metresPerMillimetre = 0.5,
                             .blackAndWhite = false};
    const auto [image, error] = qv::DrawMapSheet(place.View(), sheet, host);
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    const std::filesystem::path file = qv::PathFromQt(File(u"mapa.png"_s));
    EXPECT_FALSE(qv::SaveMapSheet(file, place.View(), sheet, host).IsError());
    const QImage saved = QImage(qv::PathToQt(file)).convertToFormat(image.format());
    EXPECT_EQ(saved.size(), QSize(3543, 4724)); // of a strip each ten million dots
    // Lines are cut where a strip ends, which moves a shade of grey here and there.
    constexpr int mostInRow = 100, visible = 8;
    for (int y = 0; y < image.height(); ++y) {
        int differences = 0;
        for (int x = 0; x < image.width(); ++x)
            differences += std::abs(qGray(saved.pixel(x, y)) - qGray(image.pixel(x, y))) > visible;
        ASSERT_LE(differences, mostInRow) << y;
    }
    EXPECT_EQ(saved.dotsPerMeterX(), 11811);
}
