/*
 * Checks reports saved as workbooks in the old and the new format. The Workbook tests run once per
 * format: a callback fills a report, the file is written, and a Python script prints what
 * independent packages read in it. That print is compared, so the two formats must give the same
 * cells, looks and merged ranges. The ReportSheet tests skip the file and work on the writer and
 * the sheets directly.
 */
#include "../files/scratch.h"
#include "qvcommon/report/qvreport.h"
#include "qvcommon/report/workbook/qvreportwriter.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"

#include <QProcess>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::HasSubstr;

namespace {

// What other programs read in the file.
std::string Reading(const std::filesystem::path& file)
{
    QProcess python;
    // The readers are packages of the system's own Python.
    python.start(u"/usr/bin/python3"_s,
                 {qEnvironmentVariable("QV_SOURCE_DIR") + u"/tests/qvcommon/report/workbook.py"_s, qv::PathToQt(file)});
    python.waitForFinished();
    // Error output is appended, so a failing script shows up in the compared text instead of as an
    // empty reading.
    return FromQt(QString::fromUtf8(python.readAllStandardOutput() + python.readAllStandardError()));
}

class Workbook : public ScratchTest, public testing::WithParamInterface<CQvReport::Style>
{
protected:
    std::filesystem::path File() const { return Path(GetParam() == CQvReport::Style::Xls ? "a.xls" : "a.xlsx"); }
    // Returns the reading, or the error message if saving failed, so a test can look for either in
    // the same string. Each call in a test writes to the same path.
    std::string Made(const std::function<void(CQvReport&)>& fill) const
    {
        CQvReport report("title", GetParam());
        fill(report);
        const CQvError error = report.GetResult(File());
        return error.IsError() ? error.GetMessage() : Reading(File());
    }
};

void FillReport(CQvReport& report)
{
    // Without a line break the next text continues this one, and both end up in a single cell.
    report.PutText("Działki "_pl, {.lineBreak = false});
    report.PutText("a<b & \"c\"");
    report.Table(CQvReport::TableStyle::Bordered, "Wykaz");
    report.Row(CQvReport::HeaderGrey);
    report.Cell("Nr", {.rowSpan = 2, .style = CQvReport::Bold});
    report.Cell("Położenie"_pl, {.columnSpan = 2});
    report.Row(qv::Colour{0x0000FF});
    report.Cell("X");
    report.Cell("Y");
    report.Row();
    report.Cell(7, {.borders = CQvReport::Border::Sides});
    report.Cell(1.5, 2, {.borders = CQvReport::Border::Sides});
    report.PutSheet("Zażółć"_pl);
    report.PutText("second");
}

} // namespace

TEST_P(Workbook, OtherProgramsReadItsTextsAndLook)
{
    // In the reading * is bold, # the background and ^ a border, which cells with mere side
    // borders lack. Merged ranges are first row, last row, first column, last column: (2, 3, 0, 0)
    // is Nr over two rows. Text and table heading stretch over the three columns of the table.
    EXPECT_EQ(Made(FillReport), "sheet Arkusz 1\n"
                                "Działki a<b & \"c\"||\n"
                                "Wykaz||\n"
                                "Nr*#E0E0E0^|Położenie#E0E0E0^|\n"
                                "|X#FF0000^|Y#FF0000^\n"
                                "7|1.50|\n"
                                "merged [(0, 0, 0, 2), (1, 1, 0, 2), (2, 2, 1, 2), (2, 3, 0, 0)]\n"
                                "sheet Zażółć\n"
                                "second\n"
                                "merged []\n"_pl);
}

TEST_P(Workbook, TextsStandBelowCellsThatAreTallerThanTheirTable)
{
    // The cell covers rows 0 to 2 though its table has one row, so the text must go to row 3 or it
    // would fall inside the merged range.
    const std::string reading = Made([](CQvReport& report) {
        report.Table();
        report.Row();
        report.Cell("a", {.rowSpan = 3});
        report.PutText("b");
    });
    EXPECT_THAT(reading, HasSubstr("merged [(0, 2, 0, 0)]"));
    EXPECT_THAT(reading, HasSubstr("\nb\n"));
}

TEST_P(Workbook, HoldsManyLongTexts)
{
    // Lengths grow to over 19,000 characters, too long for one record of the old format, and each
    // odd text holds a letter outside Latin-1. The number at the end tells the texts apart.
    const auto text = [](int i) {
        return std::string(std::size_t(i) * 97, 'x') + (i % 2 ? "ł"_pl : "") + std::to_string(i);
    };
    const std::string reading = Made([&](CQvReport& report) {
        report.Table();
        for (int i = 0; i < 200; ++i) {
            report.Row();
            report.Cell(text(i));
        }
    });
    for (int i = 0; i < 200; ++i)
        ASSERT_NE(reading.find("\n" + text(i) + "^\n"), std::string::npos) << i;
}

TEST_P(Workbook, NamesWhatItCannotHold)
{
    const bool isOld = GetParam() == CQvReport::Style::Xls;
    Put(File().filename().string(), "old");
    // One character more than a cell can hold; the message has to name the limit.
    const std::string tooLong = Made([](CQvReport& report) { report.PutText(std::string(32'768, 'x')); });
    EXPECT_THAT(tooLong, HasSubstr("32767"));
    const std::string tooWide = Made([&](CQvReport& report) {
        report.Row();
        // The loop runs one cell past the widest row, 257 or 16,385 cells. For the old format the
        // message points to the new one.
        for (int i = 0; i <= (isOld ? 256 : 16'384); ++i)
            report.Cell(i);
    });
    EXPECT_THAT(tooWide, HasSubstr(isOld ? "XLSX" : "16384"));
    EXPECT_EQ(ContentOf(File()), "old");
    CQvReport report({}, GetParam());
    // Workbooks cannot be extended, so asking for it is an error.
    EXPECT_TRUE(report.GetResult(File(), {.extend = true}).IsError());
}

INSTANTIATE_TEST_SUITE_P(Kinds, Workbook, testing::Values(CQvReport::Style::Xls, CQvReport::Style::Xlsx),
                         [](const auto& kind) { return kind.param == CQvReport::Style::Xls ? "Xls" : "Xlsx"; });

TEST(ReportSheet, RefusesPartsOfMergedCells)
{
    CQvReportWriterXlsx writer("");
    EXPECT_TRUE(writer.MergeCells({{0, 0}, {1, 1}}));
    // Ranges include both corners, so cell (1, 1) would belong to two of them.
    EXPECT_FALSE(writer.MergeCells({{1, 1}, {2, 2}}));
    EXPECT_TRUE(writer.MergeCells({{0, 2}, {0, 3}}));
    writer.SetCell(0, 0, "a");
    // A merged range takes its text in the top left cell; writing to a covered one throws.
    EXPECT_THROW(writer.SetCell(1, 1, "b"), std::invalid_argument);
    const std::vector<std::string> texts = {"c", "d"};
    writer.WriteHeaderRow(std::vector<std::string>());
    writer.AddSheet("x");
    writer.WriteHeaderRow(texts);
    writer.WriteRow(texts);
    // Rows are counted per sheet: the header and one row on the new sheet make 2, whatever the
    // first sheet holds.
    EXPECT_EQ(writer.Sheet().GetNextRow(), 2u);
}

TEST(ReportSheet, GrowsWithItsTexts)
{
    qv::ReportSheet sheet("a");
    sheet.GetCell({0, 0}).text = "12345678";
    sheet.GetCell({0, 1}).text = "12345\n1234567890";
    sheet.GetCell({1, 0}).text = std::string(30, 'x');
    ASSERT_TRUE(sheet.Merge({{1, 0}, {1, 1}}));
    sheet.Finish();
    // The columns need 8 and 10 characters for their own longest lines. The merged text needs 30,
    // so the missing 12 are split evenly: 8 + 6 = 14 and 10 + 6 = 16.
    EXPECT_EQ(sheet.GetColumnWidths(), (std::vector<std::uint32_t>{14, 16}));
    EXPECT_EQ(sheet.GetRowHeights(), (std::vector<std::uint32_t>{2, 1}));
}

TEST(ReportSheet, NamesSuitOtherPrograms)
{
    std::vector<qv::ReportSheet> sheets;
    for (const char* name :
         {"a/b[1]", "A_B_1_", "", "0123456789012345678901234567890123", "0123456789012345678901234567890"})
        sheets.emplace_back(name);
    // Names are compared without regard to case, so the second one gets a number. They are cut to
    // 31 characters, number included: 27 digits and " (2)". Slashes and brackets become
    // underscores.
    EXPECT_THAT(qv::NamesForSheets(sheets),
                testing::ElementsAre("a_b_1_", "A_B_1_ (2)", "Arkusz", "0123456789012345678901234567890",
                                     "012345678901234567890123456 (2)"));
}
