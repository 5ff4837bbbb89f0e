#include "../shell/shellfixture.h"
#include "core/operationhost.h"
#include "gui/printing/mapsheet.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/processes.h"
#include "qvcommon/files/safefile.h"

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

} // namespace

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

TEST_F(PrintedMap, StopsWhenTheUserWants)
{
    script.stop = true;
    qv::test::Script::Host stopping(script);
    const QString file = File(u"nic.pdf"_s);
    EXPECT_TRUE(Print(file, {.area = area, .metresPerMillimetre = 0.5}, stopping).IsCancelled());
}

TEST_F(PrintedMap, IsAPictureOfThreeHundredDots)
{
    area = {area.minX, area.minY, area.minX + 100, area.minY + 200};
    const auto [image, error] =
        qv::DrawMapSheet(place.View(), {.area = area, .metresPerMillimetre = 2, .blackAndWhite = false}, host);
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    EXPECT_EQ(image.size(), QSize(1181, 591));
    const std::filesystem::path file = qv::PathFromQt(File(u"mapa.png"_s));
    EXPECT_FALSE(qv::SaveMapSheet(file, image).IsError());
    EXPECT_EQ(QImage(qv::PathToQt(file)).dotsPerMeterX(), 11811);
    area.maxX += 10'000;
    EXPECT_THAT(qv::DrawMapSheet(place.View(), {.area = area, .metresPerMillimetre = 0.25}, host).error.GetMessage(),
                HasSubstr("rozmiar"));
}
