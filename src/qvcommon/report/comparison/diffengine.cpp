/*
 * Lines up two texts and writes the result as an HTML table. Diff fills two partitions row by row,
 * with a blank line wherever one side has no counterpart, and everything else only reads them.
 * Counting and writing therefore need Diff to have run, and they rely on both results being
 * equally long. Titles and colours are used only while the page is written, so they may be set
 * before or after the comparison.
 */
#include "qvcommon/report/comparison/diffengine.h"

#include "qvcommon/files/textfile.h"
#include "qvcommon/report/output/htmltext.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

namespace {

using Status = CFilePartition::LineStatus;
using Format = CFilePartition::LineFormat;
using Match = CFilePartition::Match;

// The class of a line's cell in the page.
const char* ClassOf(const CFilePartition::CFileLine& line)
{
    // Each class text starts with a blank because it is pasted straight behind the cell's width.
    const auto byStatus = [&](const char* changed, const char* added, const char* deleted, const char* equal) {
        switch (line.status) {
        case Status::Changed:
            return changed;
        case Status::Added:
            return added;
        case Status::Deleted:
            return deleted;
        case Status::Equal:
            break;
        }
        return equal;
    };
    // Only titles and normal lines show their status. An added heading looks like any other
    // heading, though it still counts as a difference.
    switch (line.format) {
    case Format::Heading:
        return " class='E'";
    case Format::LineBelow:
        return " class='FSTS'";
    case Format::LineAbove:
        return " class='FSBS'";
    case Format::DoubleLineBelow:
        return " class='FSTD'";
    case Format::DoubleLineAbove:
        return " class='FSBD'";
    case Format::Title:
        return byStatus(" class='TC'", " class='TA'", " class='TD'", " class='TN'");
    case Format::Normal:
        break;
    }
    return byStatus(" class='NC'", " class='NA'", " class='ND'", "");
}

} // namespace

void CDiffEngine::SetTitles(std::string_view title, std::string_view heading, std::string_view footer)
{
    title_ = title;
    heading_ = heading;
    footer_ = footer;
}

void CDiffEngine::Diff(const CFilePartition& a, const CFilePartition& b)
{
    // Neither argument may be one of the two results, since these are emptied before the lines are
    // read. Emptying also drops the names, so they are set afterwards.
    first_.ResetContent();
    second_.ResetContent();
    first_.SetName(a.GetName());
    second_.SetName(b.GetName());
    const auto& linesA = a.GetLines();
    const auto& linesB = b.GetLines();
    // Each of the three helpers adds one line to both sides, which keeps the rows level. The blank
    // line takes over the format, so a rule above or below runs across both columns, and its
    // status is Equal, so the difference is counted once.
    const auto putSecond = [&](std::size_t line, Status status) {
        first_.AddBlankLine(linesB[line].format);
        second_.AddString(linesB[line].text, status, linesB[line].format);
    };
    const auto putFirst = [&](std::size_t line) {
        first_.AddString(linesA[line].text, Status::Deleted, linesA[line].format);
        second_.AddBlankLine(linesA[line].format);
    };
    const auto putBoth = [&](std::size_t lineA, std::size_t lineB, Status status) {
        first_.AddString(linesA[lineA].text, status, linesA[lineA].format);
        second_.AddString(linesB[lineB].text, status, linesB[lineB].format);
    };

    std::size_t i = 0, j = 0;
    // A greedy walk without backtracking. From A B C to A X B C, B is found one line further on,
    // so X is added. From A B C to A C, B is not found but C turns up later on the first side, so
    // B is deleted. From A B C to A X C neither search succeeds, and B and X become a changed
    // pair.
    while (i < linesA.size() && j < linesB.size()) {
        // A copy, because `j` must still mark the first line to be written as added when the match
        // lies further down.
        std::size_t found = j;
        const Match match = a.MatchLine(i, b, found);
        if (match == Match::Found) {
            for (; j < found; ++j)
                putSecond(j, Status::Added);
            putBoth(i++, j++, Status::Equal);
            continue;
        }
        found = i;
        // The search the other way is made only when the line is missing altogether;
        // Match::Changed leads straight to a changed pair. Demanding found > i ensures that each
        // turn moves on at least one side, without which the loop would not end.
        if (match == Match::None && b.MatchLine(j, a, found) == Match::Found && found > i)
            for (; i < found; ++i)
                putFirst(i);
        else
            putBoth(i++, j++, Status::Changed);
    }
    for (; i < linesA.size(); ++i)
        putFirst(i);
    // With nothing on the first side there is nothing to compare with, so the second is shown
    // plain and yields no differences. The reverse does not hold: an empty second side makes every
    // line of the first deleted.
    for (; j < linesB.size(); ++j)
        putSecond(j, linesA.empty() ? Status::Equal : Status::Added);
}

int CDiffEngine::CountDifferences() const
{
    const CFilePartition::Changes first = first_.HowManyChanges(), second = second_.HowManyChanges();
    // A changed pair carries its status on both sides, so second.changed is left out to count it
    // once.
    return second.added + second.deleted + first.added + first.changed + first.deleted;
}

std::string CDiffEngine::Escape(std::string_view line) const
{
    std::string result = qv::EscapedHtml(line);
    // Blanks at the beginning would disappear.
    const std::size_t textStart = std::min(result.find_first_not_of(" \t"), result.size());
    // Replacing makes the text longer, so leading blanks are recognised by their count and not by
    // position. In "  a b" textStart is 2: the first two blanks are replaced and the third stays,
    // where the browser may break the line. A tab is replaced anywhere, by a single blank.
    for (std::size_t i = 0, blanks = 0; (i = result.find_first_of(" \t", i)) != std::string::npos; ++i, ++blanks)
        if (keepSpaces_ || blanks < textStart || result[i] == '\t')
            result.replace(i, 1, "&nbsp;");
    return result;
}

std::string CDiffEngine::Head() const
{
    const auto styles = [](const std::string& kind, const std::string& look, const std::string& title) {
        return "." + kind + " { " + look + "; font-weight:bold; font-style:italic;" + title + "}\n";
    };
    const auto styleSet = [&](const std::string& before, const std::array<std::string, 3>& colours) {
        std::string text;
        // The order must match that of the colours handed in: changed, added, deleted. Together
        // with N and T this gives the class names that ClassOf uses.
        constexpr std::array kinds = {"C", "A", "D"};
        for (const char* first : {"N", "T"})
            for (std::size_t i = 0; i < kinds.size(); ++i)
                text += styles(std::string(first) + kinds[i], before + colours[i],
                               *first == 'T' ? " font-size: 130%;" : "");
        return text;
    };
    std::string page = "<HTML>\n<HEAD>\n<meta http-equiv='Content-Language' content='pl'>"
                       "<meta http-equiv='Content-Type' content='text/html; charset=windows-1250'><TITLE>" +
                       qv::EscapedHtml(title_) + "</TITLE>\n<style type='text/css'>\n";
    page += styleSet("background-color:", {colours_.changed, colours_.added, colours_.deleted});
    page += ".TN { background-color:white; font-weight: bold; font-size: 130%;}\n"
            ".E { font-weight: bold; text-decoration: underline;}\n"
            ".FSTD { border-color:black; border-bottom-style:double; border-width: 3px}\n"
            ".FSBD { border-color:black; border-top-style:double; border-width: 3px}\n"
            ".FSTS { border-color:black; border-bottom-style:solid; border-width: 1px}\n"
            ".FSBS { border-color:black; border-top-style:solid; border-width: 1px}\n@media print {\n";
    // The same selectors again, inside the print block. They must follow the screen rules, because
    // of two equal selectors the later one wins.
    page += styleSet("background-color:transparent; color:",
                     {colours_.changedPrint, colours_.addedPrint, colours_.deletedPrint});
    page += "}\n</style>\n</HEAD>\n\n<BODY BGCOLOR='#FFFFFF'>\n\n";
    if (!heading_.empty())
        page += "<font size=-1><b>" + qv::EscapedHtml(heading_) + "</b></font><br>";
    return page +
           "<table width=100% bgcolor=white style='border:none; font-family: Courier New, Helvetica, sans-serif; "
           "font-size: 75%' cellpadding=0 cellspacing=0>\n";
}

std::string CDiffEngine::SerializeAsHtml(bool withHead, bool withFoot) const
{
    // Without a head the rows continue a table that is still open, so the earlier page must have
    // been written without its foot.
    std::string page = withHead ? Head() : "<tr><td class='FSTD'> &nbsp;</td><td class='FSTD'> &nbsp;</td></tr>\n";
    const int count = CountDifferences();
    page += "<tr><td align='left'><font size=-1><b>";
    page += count == 0 ? std::string("Brak różnic."_pl) : qv::Format("Liczba znalezionych różnic: %d."_pl, count);
    page += "</b></font><br></td><td> &nbsp;</td></tr>\n<tr><td></td><td align='right'>(";
    const char* between = "";
    for (const auto& [kind, text] : {std::pair("NC", "zmieniono"), {"NA", "dodano"}, {"ND", "usunięto"_pl}}) {
        page +=
            qv::Format("%s<font size=-1 class='%s' style='font-weight:normal; font-style:normal;width:20'>%s</font>",
                       between, kind, text);
        between = "&nbsp;&nbsp;";
    }
    page += ")&nbsp;&nbsp;</td></tr>\n<tr><td> &nbsp;</td><td></td></tr>\n<tr>";
    for (const CFilePartition* side : {&first_, &second_})
        page +=
            "<td width=50% style='border-bottom:1px solid black'><b>" + qv::EscapedHtml(side->GetName()) + "</b></td>";
    page += "</tr>\n<tr><td> &nbsp;</td><td></td></tr>\n";

    for (std::size_t i = 0; i < first_.GetNBLines(); ++i) {
        const CFilePartition::CFileLine &first = first_.GetLines()[i], &second = second_.GetLines()[i];
        // A marker on either side hides the whole row, including a blank line set against it.
        if (CFilePartition::IsSynchronization(first) || CFilePartition::IsSynchronization(second))
            continue;
        page += "<tr>";
        // The blank put in front is always a leading one and becomes a hard space, so even an
        // empty line keeps its height.
        for (const CFilePartition::CFileLine* line : {&first, &second})
            page += std::string("<td width=50%") + ClassOf(*line) + ">" + Escape(" " + line->text) + "</td>";
        page += "</tr>\n";
    }
    if (withFoot)
        page += "</table>";
    page += first_.GetNBLines() == 0 ? "<br>brak danych" : "\n";
    if (withFoot)
        page += "<br><font size='-2' color='#BBBBBB'>" + qv::EscapedHtml(footer_) + "</font></BODY>\n</HTML>\n";
    return page;
}

CQvError CDiffEngine::SerializeAsHtml(const std::filesystem::path& file, bool withHead, bool withFoot) const
{
    std::string page;
    // The old content is read first and written back with the new rows behind it. If reading
    // fails, nothing is written. With a head, the page replaces whatever the file held.
    if (!withHead)
        if (CQvError error = qv::ReadTextFile(file, page); error.IsError())
            return error.SetErrFileAndLine();
    return qv::WriteTextFile(file, page + SerializeAsHtml(withHead, withFoot)).SetErrFileAndLine();
}
