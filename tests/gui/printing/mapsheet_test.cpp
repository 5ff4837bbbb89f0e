/*
 * Checks what a map looks like once it leaves the screen, by counting and comparing dots. The
 * fixture opens the demonstration job in a workplace and picks a piece from its middle; the tests
 * turn pieces of the map into a picture, a PNG file, a PDF or a print preview. Pictures have 300
 * dots to an inch, so a length on paper becomes millimetres / 25.4 * 300 dots. Drawing runs under
 * a host, which can also make it stop. PDFs are read back with pdftotext and pdftoppm, which must
 * be installed.
 */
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
        // The area is 140 m from south to north (x) and 200 m from west to east (y). At 0.5 m to a
        // millimetre that is 280 by 400 mm, which goes on A3 laid on its side.
        const CQvRect whole = place.View().GetSource()->GetWholeExtent();
        const CQvPoint2 middle{(whole.minX + whole.maxX) / 2, (whole.minY + whole.maxY) / 2};
        area = {middle.x - 70, middle.y - 100, middle.x + 70, middle.y + 100};
    }
    QString File(const QString& name) const
    {
        // With QV_SHOTS set, the files go to that folder and stay there to be looked at; otherwise
        // they vanish with the temporary one.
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
    // Looks at the middle column alone, so the wall has to cross it and nothing else dark may.
    int dark = 0;
    for (int y = 0; y < picture.height(); ++y)
        dark += qGray(picture.pixel(picture.width() / 2, y)) < 128;
    return dark;
}

QRect DarkPart(const QImage& picture)
{
    // A null rectangle united with a dot is that dot, so the first one needs no special case. A
    // picture without dark dots gives a null rectangle.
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
        // 0.35 mm are 4.1 dots, and a line may take one more or less depending on where its edges
        // fall.
        EXPECT_NEAR(WidthOfWall(image), 0.35 / 25.4 * 300, 1) << metresPerMillimetre;
    }
}

TEST_F(PrintedMap, HasLengthsOfEdgesInOneHeightInEveryScale)
{
    // 10 km south of the area, to keep the triangle away from what is drawn there. Its sides are
    // long enough to leave the strip below to the text: at 2 m to a millimetre the slanting side
    // is already 80 m up where the strip, which reaches 8 m up, begins.
    const double south = area.minX - 10'000, west = area.minY, size = 200;
    MapObject parcel(*place.Document().Register().GetCodeByName("GESDZI"));
    for (const CQvPoint2& corner : {CQvPoint2{south, west}, {south, west + size}, {south + size, west + size}})
        parcel.EditParts().visible.push_back({place.Database().AddVertexPoint(corner).Index(), {}});
    parcel.EditParts().visible.push_back(parcel.EditParts().visible.front());
    const OBJHANDLE added = place.Database().AddObject(parcel);
    place.Database().SetObjectFlags(added, {}, ObjectFlag::EdgeLengths);
    for (const double metresPerMillimetre : {0.25, 0.5, 1.0, 2.0}) {
        // The length of its southern side, without the side itself.
        const double middle = west + size / 2, reach = 10 * metresPerMillimetre;
        const CQvRect above{south + 0.3 * metresPerMillimetre, middle - reach, south + 4 * metresPerMillimetre,
                            middle + reach};
        const auto [image, error] =
            qv::DrawMapSheet(place.View(), {.area = above, .metresPerMillimetre = metresPerMillimetre}, host);
        ASSERT_FALSE(error.IsError()) << error.GetMessage();
        const QRect text = DarkPart(image);
        constexpr double dots = 300 / 25.4, height = 1.8; // of letters; brackets are a little higher
        EXPECT_NEAR(text.height(), 1.3 * height * dots, 4) << metresPerMillimetre;
        // From the lower edge of the picture to the top of the text, counted in heights of a
        // letter: 0.46 and one letter, less the 0.3 mm that the strip leaves out above the side.
        // That makes 1.29 * 1.8 mm, about 27 dots.
        EXPECT_NEAR(image.height() - text.top(), (0.46 + 1 - 0.3 / height) * height * dots, 4) << metresPerMillimetre;
    }
}

TEST_F(PrintedMap, ShowsSignsInSmallScales)
{
    const auto draw = [&] {
        return qv::DrawMapSheet(place.View(), {.area = area, .metresPerMillimetre = 5}, host).value;
    };
    const QImage all = draw();
    for (const OBJHANDLE sign : place.Database().FindInExtent(area, OBJSEL::Points))
        static_cast<void>(place.Database().RemoveObject(sign));
    // Were signs left out at this scale, taking them away would change nothing in the picture.
    EXPECT_NE(draw(), all);
}

TEST_F(PrintedMap, IsADocumentWithRealLetters)
{
    const QString file = File(u"mapa.pdf"_s);
    const CQvError printed = Print(file, {.area = area, .metresPerMillimetre = 0.5, .stamp = "Trial"}, host);
    ASSERT_FALSE(printed.IsError()) << printed.GetMessage();
    const QString text = File(u"mapa.txt"_s);
    // This finds words where the PDF holds text; letters drawn as mere outlines would give none.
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
    // At 300 dots to an inch the page can be measured against DrawMapSheet in the same unit.
    // -singlefile keeps a page number out of the name, so the result is skala.png.
    ASSERT_FALSE(
        ExecuteCommand("pdftoppm", {u"-r"_s, u"300"_s, u"-png"_s, u"-singlefile"_s, file, File(u"skala"_s)}).IsError());
    const auto [picture, error] = qv::DrawMapSheet(place.View(), sheet, host);
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    const QRect printed = DarkPart(QImage(File(u"skala.png"_s))), drawn = DarkPart(picture);
    // The full width is 400 mm or 4724 dots, and a nearly empty picture would prove little about
    // the scale. Six dots are half a millimetre.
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
        // Counts how often pages are asked for: after a stop the preview must not ask again.
        ++drawn;
        return qv::PrintMapSheet(printer, place.View(), {.area = area}, stopping);
    });
    EXPECT_EQ(drawn, 1);
}

TEST_F(PrintedMap, IsAPictureOfThreeHundredDots)
{
    // 100 m north by 200 m east are 50 by 100 mm at this scale: 590.6 dots in height and 1181.1 in
    // width, rounded to 591 and 1181.
    area = {area.minX, area.minY, area.minX + 100, area.minY + 200};
    const auto [image, error] =
        qv::DrawMapSheet(place.View(), {.area = area, .metresPerMillimetre = 2, .blackAndWhite = false}, host);
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    EXPECT_EQ(image.size(), QSize(1181, 591));
    // 10.1 km at 0.25 m to a millimetre would be 40 m of paper, some 477,000 dots, and has to be
    // refused.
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
    // Both are drawn after the removal, so that the settings are all that differs from the later
    // pictures.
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
    // 400 mm in height and 300 in width make 4724 by 3543 dots, nearly 17 million, so the picture
    // does not fit into one strip.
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
    // Judged row by row, since a bad seam spoils a few rows and a sum over the whole picture would
    // hide it.
    for (int y = 0; y < image.height(); ++y) {
        int differences = 0;
        for (int x = 0; x < image.width(); ++x)
            differences += std::abs(qGray(saved.pixel(x, y)) - qGray(image.pixel(x, y))) > visible;
        ASSERT_LE(differences, mostInRow) << y;
    }
    EXPECT_EQ(saved.dotsPerMeterX(), 11811);
}
