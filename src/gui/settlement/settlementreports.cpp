// The reports of settled areas.
#include "core/attributes/units.h"
#include "core/reports/filehead.h"
#include "gui/settlement/accountresultdlg.h"
#include "gui/shell/services/report.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/gmround.h"
#include "qvcontrols/kit/busy.h"

#include <QCheckBox>
#include <QRadioButton>

#include <algorithm>
#include <map>
#include <set>

using namespace Qt::StringLiterals;

namespace {

constexpr CQvReport::CellForm right{.across = CQvReport::Right};

// Leaves its row open, so a caller can go on adding header cells to it, as ReportHorizontally does
// with one for each key.
void Head(CQvReport& report, std::initializer_list<const char*> titles)
{
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : titles)
        report.Cell(title, {.isHeader = true});
}

} // namespace

void CAccountResultDlg::Report(Layout layout)
{
    // Old results are written only if the user agrees, and this is asked before the target is
    // chosen.
    if (input_.IsOld() && !qv::MayUseOldResult(u"Czy zapisać wyniki?"_s))
        return;
    const auto target = qv::ChooseReportTarget(toFile_->isChecked() ? qv::ReportOutlet::File : qv::ReportOutlet::Viewer,
                                               Document().GetPath().parent_path() / "Wykaz", this);
    // Nothing has been written at this point, so leaving without a target has nothing to undo.
    if (!target)
        return;
    CQvReport report("Rozliczanie powierzchni", target->style);
    ReportHead(report);
    layout == Layout::Vertical ? ReportVertically(report) : ReportHorizontally(report);
    qv::FinishReport(report, *target, {.checksum = true});
}

// Describes the whole settlement: the codes come from settled_ and not from Reported(), so the
// head does not change with the parcels that the table lists.
void CAccountResultDlg::ReportHead(CQvReport& report) const
{
    report.PutText(qv::FormatReportHeader(Database(), Document().GetPath()));
    // The set names a code once, in sorted order, however many parcels share it.
    std::set<std::string> codes;
    for (const qv::SettledParcel& parcel : settled_)
        codes.insert(parcel.parcel.code);
    std::string what = title_ + " na kodach: ";
    for (const std::string& code : codes)
        what += ' ' + code;
    // Indexed by the value of rules_.rounding, so the texts must keep the order of that
    // enumeration, and a new value there needs its own text here.
    constexpr const char* roundings[] = {"błędów bezwzględnych"_pl, "błędów względnych"_pl, "powierzchni"};
    report.Table(CQvReport::TableStyle::Plain);
    // Long lines must not widen the first column of the table that follows, where there are columns.
    constexpr int columnsOfAllTables = 5;
    // Five is the fewest columns that either layout has: Lp., Kod, Nazwa, Powierzchnia and Suma
    // when horizontal without keys, or Lp. and the four titles after it when vertical.
    const auto line = [&report](const std::string& text) {
        report.Row();
        report.Cell(text, {.columnSpan = columnsOfAllTables});
    };
    line(what + '.');
    line(qv::Format("Powierzchnia w %s.", UnitName(unit_)));
    if (sums_->isChecked())
        line("Sumowanie według klucza."_pl);
    line(qv::Format("Rozrzucanie błędów zaokrągleń wg: %s"_pl, roundings[static_cast<int>(rules_.rounding)]));
    if (rules_.isCorrected)
        line("Poprawka odwzorowawcza");
}

// A parcel takes one bold row, and its parts follow in rows of their own under the same running
// number. The two header rows mirror this, the upper for parcels and the lower for parts.
void CAccountResultDlg::ReportVertically(CQvReport& report) const
{
    const bool hasGeodetic = !rules_.isCorrected;
    const bool isSummed = sums_->isChecked();
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    report.Cell("Lp.", {.rowSpan = 2, .isHeader = true});
    for (const char* title : {"Kod", "Nazwa", "Numer", "Powierzchnia"})
        report.Cell(title, {.isHeader = true});
    if (hasGeodetic)
        report.Cell("Powierzchnia geodezyjna", {.isHeader = true});
    report.Row(CQvReport::HeaderGrey); // of the parts
    // The parts must fill the four columns from Kod to Powierzchnia. Unsummed that is a key over
    // 2, a number and an area; summed it is a key over 3 and an area. The part rows below use the
    // same spans.
    report.Cell("Klucz", {.columnSpan = isSummed ? 3 : 2, .isHeader = true});
    if (!isSummed)
        report.Cell("Numer", {.isHeader = true});
    report.Cell("Powierzchnia", {.isHeader = true});
    if (hasGeodetic)
        report.Cell("", {.isHeader = true});
    int number = 0;
    qv::Busy busy;
    for (const qv::SettledParcel* parcel : Reported()) {
        (void)busy.KeepGoing(); // half a report is of no use
        const std::vector<qv::ParcelPart>& parts = PartsOf(*parcel);
        report.Row();
        // The number cell reaches down over the part rows: 3 parts give a span of 4, and a parcel
        // without parts gets 1.
        report.Cell(++number, {.rowSpan = static_cast<int>(parts.size()) + 1});
        for (const std::string& text : {parcel->parcel.code, parcel->parcel.name, parcel->parcel.number})
            report.Cell(text, {.style = CQvReport::Bold});
        // A star before the area marks a parcel whose isDistributed is false.
        report.Cell((parcel->isDistributed ? "" : "* ") + Area(parcel->area),
                    {.across = CQvReport::Right, .style = CQvReport::Bold});
        if (hasGeodetic)
            report.Cell(Area(parcel->parcel.correctedArea), right);
        for (const qv::ParcelPart& part : parts) {
            report.Row();
            report.Cell(part.key, {.columnSpan = isSummed ? 3 : 2});
            if (!isSummed)
                report.Cell(part.number);
            report.Cell(Area(part.area), right);
            // Parts have no geodetic area, but the cell keeps the row as long as the others.
            if (hasGeodetic)
                report.Cell("");
        }
    }
}

// Works on the summed parts whatever sums_ says, because a parcel has just one cell for a key.
void CAccountResultDlg::ReportHorizontally(CQvReport& report) const
{
    const bool hasGeodetic = !rules_.isCorrected;
    // Keys keep the order in which they are first met: parcels with A, B and then B, C give the
    // columns A, B, C. The header, the parcel rows and the totals all walk this list, which keeps
    // them aligned.
    std::vector<std::string> keys;
    for (const qv::SettledParcel* parcel : Reported())
        for (const qv::ParcelPart& part : parcel->summed)
            if (std::ranges::find(keys, part.key) == keys.end())
                keys.push_back(part.key);
    report.Table();
    Head(report, {"Lp.", "Kod", "Nazwa", "Powierzchnia"});
    if (hasGeodetic)
        report.Cell("Powierzchnia geodezyjna", {.isHeader = true});
    for (const std::string& key : keys)
        report.Cell(key, {.isHeader = true});
    report.Cell("Suma", {.isHeader = true});
    std::map<std::string, double> totals;
    double areas = 0, geodetic = 0, parts = 0;
    int number = 0;
    qv::Busy busy;
    for (const qv::SettledParcel* parcel : Reported()) {
        (void)busy.KeepGoing(); // half a report is of no use
        report.Row();
        report.Cell(++number);
        report.Cell(parcel->parcel.code);
        report.Cell(parcel->parcel.name);
        report.Cell((parcel->isDistributed ? "" : "* ") + Area(parcel->area), right);
        if (hasGeodetic)
            report.Cell(Area(parcel->parcel.correctedArea), right);
        double sum = 0;
        for (const std::string& key : keys) {
            const auto part = std::ranges::find(parcel->summed, key, &qv::ParcelPart::key);
            // A key that the parcel lacks gives an empty cell, not a zero, and adds nothing to the
            // sums.
            report.Cell(part == parcel->summed.end() ? std::string() : Area(part->area), right);
            if (part != parcel->summed.end()) {
                sum += part->area;
                totals[key] += part->area;
            }
        }
        report.Cell(Area(sum), right);
        areas += parcel->area;
        // Rounding comes before adding, so that the total agrees with the rows: at two decimals
        // 10.004 twice gives 20.00, while the raw sum of 20.008 would show as 20.01.
        geodetic += GMRound(parcel->parcel.correctedArea, -rules_.decimals); // as the column shows it
        parts += sum;
    }
    report.Row();
    // Spans Lp., Kod and Nazwa, so the total of the areas lands under Powierzchnia.
    report.Cell("Suma", {.columnSpan = 3, .style = CQvReport::Bold});
    report.Cell(Area(areas), right);
    if (hasGeodetic)
        report.Cell(Area(geodetic), right);
    // Each key was taken from a reported parcel, so its total was filled by the loop above.
    for (const std::string& key : keys)
        report.Cell(Area(totals[key]), right);
    report.Cell(Area(parts), right);
}
