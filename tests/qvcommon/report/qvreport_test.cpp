/*
 * Checks reports written as HTML, plain text and CSV. A test makes the same kind of calls in
 * order, PutText, Table, Row and Cell, and then takes the result as a string or has it written to
 * a file. The file tests add checksums, extending an existing report, pictures copied beside the
 * page, and a disk that fills up.
 */
#include "../files/scratch.h"
#include "qvcommon/base/qvpoint.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/report/qvreport.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

class Report : public ScratchTest
{
};

void AddParcels(CQvReport& report, std::string_view first)
{
    report.PutText("Działki"_pl, {.style = CQvReport::Bold});
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    report.Cell("Nr", {.isHeader = true});
    report.Cell("Pow.", {.isHeader = true});
    report.Row();
    report.Cell(first);
    // The double nearest to 1.005 lies slightly below it, so plain rounding would give 1.00; the
    // tests expect 1.01.
    report.Cell(1.005, 2, {.across = CQvReport::Right});
}

std::string TextOf(CQvReport& report)
{
    const auto [text, error] = report.GetResult();
    return error.IsError() ? error.GetMessage() : text;
}

std::string MadeBy(CQvReport::Style style, const std::function<void(CQvReport&)>& fill)
{
    // The title is left empty so that the output holds nothing but what the callback puts in.
    CQvReport report({}, style);
    fill(report);
    return TextOf(report);
}

} // namespace

TEST_F(Report, ShowsTextsAsTyped)
{
    CQvReport report("a<b & \"c\"");
    AddParcels(report, "a<b & \"c\"\nd");
    report.PutText("x  y", {.style = CQvReport::Monospaced});
    report.PutSheet("<i>");
    const std::string page = TextOf(report);
    EXPECT_THAT(page, HasSubstr("<title>a&lt;b &amp; &quot;c&quot;</title>"));
    EXPECT_THAT(page, HasSubstr(">a&lt;b &amp; &quot;c&quot;<br>\nd</td>"));
    EXPECT_THAT(page, HasSubstr("<td align='right' valign='middle'>1.01</td>"));
    EXPECT_THAT(page, HasSubstr("<tr style='background-color:#E0E0E0'>"));
    // There is no call that ends a table: a text after it closes the open row and table first.
    EXPECT_THAT(page, HasSubstr("</tr>\n</table>\n<tt>x&nbsp;&nbsp;y</tt><br>\n"));
    EXPECT_THAT(page, HasSubstr("&lt;i&gt;</P>"));
    EXPECT_THAT(page, EndsWith("</body>\n</html>\n"));
}

TEST_F(Report, CellsHaveTheBordersOfTheirTable)
{
    const std::string page = MadeBy(CQvReport::Style::Html, [](CQvReport& report) {
        report.Table(CQvReport::TableStyle::Plain);
        report.Row();
        report.Cell("");
        // A new table ends the previous one and brings back the default borders, so the cells
        // after it no longer carry border:none.
        report.Table();
        report.Row();
        // The lowest byte of a Colour is red, which is why 0x0000FF is written as #FF0000.
        report.Cell("a", {.borders = CQvReport::Border::Sides, .rowSpan = 2, .colour = qv::Colour{0x0000FF}});
        // A value that is not set gives an empty cell, which in HTML holds a non-breaking space.
        report.Cell(qv::NotSet, 2, {.columnSpan = 3});
    });
    EXPECT_THAT(page, HasSubstr("'border:none;'>&nbsp;<"));
    EXPECT_THAT(
        page,
        HasSubstr(
            "'border:1px solid black;border-top:none;border-bottom:none;background-color:#FF0000;' rowspan='2'>a<"));
    EXPECT_THAT(page, HasSubstr("<td valign='middle' colspan='3'>&nbsp;</td>"));
}

TEST_F(Report, PlainTextsKeepRowsAndLinesApart)
{
    const auto fill = [](CQvReport& report) {
        report.PutText("one ", {.lineBreak = false});
        report.PutText("line");
        report.Table();
        report.Row();
        report.Cell("a");
        report.Cell("b\"c");
        report.Cell("d,e");
        report.Row();
        report.Cell("two\nlines");
        report.Cell(7);
        report.PutText("end", {.lineBreak = false});
    };
    // Plain text separates cells with tabs and leaves quotes and line breaks alone. CSV quotes a
    // field that holds a comma, a quote or a line break, and doubles the quotes inside. Both end
    // the last line even if the text asked for no break.
    EXPECT_EQ(MadeBy(CQvReport::Style::Text, fill), "one line\na\tb\"c\td,e\ntwo\nlines\t7\nend\n");
    EXPECT_EQ(MadeBy(CQvReport::Style::Csv, fill), "one line\na,\"b\"\"c\",\"d,e\"\n\"two\nlines\",7\nend\n");
}

TEST_F(Report, ValuesOfPlainTextsStandBelowTheirHeadings)
{
    // Fields covered by a span stay empty so that values keep their column: the second row starts
    // with a comma because Nr reaches down into it. Empty fields at the end of a row are left out.
    // A rounded -0.001 loses its minus sign, and the line break inside a cell becomes a single \n.
    const std::string text = MadeBy(CQvReport::Style::Csv, [](CQvReport& report) {
        report.Table();
        report.Row();
        report.Cell("Nr", {.rowSpan = 2});
        report.Cell("Place", {.columnSpan = 2});
        report.Cell("Name", {.rowSpan = 3});
        report.Row();
        report.Cell("X");
        report.Cell("Y");
        report.Row();
        report.Cell(1);
        report.Cell(-1.005, 2);
        report.Cell(-0.001, 2);
        report.Row();
        report.Cell(2);
        report.Cell("a\r\nb");
    });
    EXPECT_EQ(text, "Nr,Place,,Name\n,X,Y\n1,-1.01,0.00\n2,\"a\nb\"\n");
}

TEST_F(Report, AnExtendedFileKeepsWhatItHeldAndHasOneChecksum)
{
    for (const auto& [style, name] :
         {std::pair(CQvReport::Style::Html, "day.html"), {CQvReport::Style::Csv, "day.csv"}})
        for (const char* number : {"11", "22", "33"}) {
            CQvReport report("Dzień"_pl, style);
            AddParcels(report, number);
            // The first round finds no file to extend and must create it; the next two add to it.
            const CQvError error = report.GetResult(Path(name), {.checksum = true, .extend = true});
            ASSERT_FALSE(error.IsError()) << error.GetMessage();
            // Checked after each round, since a checksum left over from the previous one would no
            // longer cover the longer file.
            ASSERT_EQ(qv::CheckFileChecksum(Path(name)), qv::ChecksumState::Match) << name << number;
        }
    const std::string page = ContentOf(Path("day.html"));
    EXPECT_THAT(page, testing::ContainsRegex("<html>[^$]*>11<[^$]*>22<[^$]*>33<[^$]*</body>"));
    // First and last position agree only if the closing tag occurs once, so new parts go before it
    // rather than after the old page.
    EXPECT_EQ(page.find("</body>"), page.rfind("</body>"));
    const std::string table = "Działki\r\nNr,Pow.\r\n"_pl;
    // Files have \r\n line ends, unlike the string result, and each added part repeats the title.
    EXPECT_THAT(ContentOf(Path("day.csv")),
                StartsWith("Dzień\r\n\r\n"_pl + table + "11,1.01\r\n" + "Dzień\r\n\r\n"_pl + table + "22,1.01\r\n"));
}

TEST_F(Report, LongTextsAndPicturesArriveWhole)
{
    Put("t.png", "picture");
    CQvReport report;
    const std::string line(1000, 'x');
    for (int i = 0; i < 1000; ++i) {
        // The picture comes in the middle of a million characters, so its place among the texts
        // has to survive however the output is collected.
        if (i == 500)
            report.PutImage(Path("t.png"), "a/rys 1#.png", "Rysunek");
        report.PutText(line);
    }
    // The leading parent folders are dropped, so the copy stays inside the folder of the report's
    // pictures.
    report.PutImage(Path("t.png"), "../../out.png");
    const CQvError error = report.GetResult(Path("wykaz.html"));
    ASSERT_EQ(error.GetCode(), 0) << error.GetMessage();
    const std::string page = ContentOf(Path("wykaz.html"));
    EXPECT_GT(page.size(), 1000u * 1000);
    // The link is percent-encoded, the space as %20 and the hash as %23, while the file on disk
    // keeps its plain name.
    EXPECT_THAT(page, HasSubstr("x<br>\r\n<br><img src=\"wykaz_pliki/a/rys%201%23.png\" width=100% alt=\"Rysunek\">"));
    EXPECT_EQ(ContentOf(Path("wykaz_pliki/a/rys 1#.png")), "picture");
    EXPECT_EQ(ContentOf(Path("wykaz_pliki/out.png")), "picture");
}

class ReportOnAFullDisk : public FullDiskTest
{
};

TEST_F(ReportOnAFullDisk, LeavesTheOldReport)
{
    for (const auto& [style, name] : {std::pair(CQvReport::Style::Html, "a.html"), {CQvReport::Style::Text, "a.txt"}}) {
        Put(name, "old");
        CQvReport report({}, style);
        // Two million characters have to reach the disk, so the failure comes while writing. The
        // old file must survive it, even though extending starts from its content.
        for (int i = 0; i < 2000; ++i)
            report.PutText(std::string(1000, 'x'));
        EXPECT_TRUE(report.GetResult(Path(name), {.extend = true}).IsError());
        EXPECT_EQ(ContentOf(Path(name)), "old");
    }
}
