/*
 * Lays out the results of a network computation as tables in a report that the caller has already
 * begun. Observations come first, then fixed points, approximate and adjusted coordinates, and
 * last the plain lines on averaged observations and the largest position error. A helper class
 * holds the report and the decimals of the model, and its two table methods share one routine for
 * the heading and the title row. A table without rows leaves no trace, not even its heading. The
 * titles and the cells are matched by position alone, so a column has to be changed in both
 * places.
 */
#include "core/network/networkreport.h"

#include "core/coretext.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace qv {

namespace {

using Form = CQvReport::CellForm;

constexpr Form leftHead{.across = CQvReport::Left, .isHeader = true};
constexpr Form rightHead{.across = CQvReport::Right, .isHeader = true};
const Form leftCell{.across = CQvReport::Left, .borders = CQvReport::Border::Sides};
const Form rightCell{.across = CQvReport::Right, .borders = CQvReport::Border::Sides};

// Sorts its own copy, so the order in the model stays as it was. The sort is stable: points whose
// numbers have the same NumberValue keep their order from the model.
template <typename Point>
std::vector<Point> ByNumber(std::vector<Point> points)
{
    std::ranges::stable_sort(points, {}, [](const Point& point) { return NumberValue(point.number); });
    return points;
}

// Keeps a reference to the report, which therefore has to outlive the writer, but reads the
// decimals once at construction.
class TablesOfReport
{
public:
    TablesOfReport(CQvReport& report, const NetworkModel& model) : report_(report), decimals_(model.GetDecimals()) {}

    // Each row gives one cell for each point that has a number, then six values, so three points
    // need nine titles and two points need eight.
    void Observations(std::string_view heading, const std::vector<AdjustedRow>& rows,
                      std::initializer_list<std::string_view> titles, bool isAngular)
    {
        if (rows.empty())
            return;
        const int decimals = isAngular ? decimals_.angles : decimals_.lengths;
        // Only the observed and the adjusted value go through the conversion to grads. Errors and
        // corrections are printed in the unit in which they are stored.
        const auto shown = [=](double value) { return isAngular ? GMShownGrads(value, decimals) : value; };
        Table(heading, titles, rightHead);
        for (const AdjustedRow& row : rows) {
            report_.Row();
            // An unused point gives no cell at all. An empty cell here would push the values of
            // azimuths and lengths one column away from their titles.
            for (const std::string& point : row.points)
                if (!point.empty())
                    report_.Cell(point, rightCell);
            const int errors = isAngular ? decimals : decimals_.LengthErrors();
            report_.Cell(shown(row.observed), decimals, rightCell);
            report_.Cell(row.observedError, errors, rightCell);
            report_.Cell(shown(row.adjusted), decimals, rightCell);
            for (const double value : {row.adjustedError, row.correction, row.correctionError})
                report_.Cell(value, errors, rightCell);
        }
    }

    // The columns are chosen by pointers to members, so one method serves fixed and computed
    // points. Titles must cover code, number, then the values, then the errors, which have their
    // own number of decimals.
    template <typename Point>
    void Points(std::string_view heading, const std::vector<Point>& points,
                std::initializer_list<std::string_view> titles, std::initializer_list<double Point::*> values,
                std::initializer_list<double Point::*> errors = {})
    {
        if (points.empty())
            return;
        Table(heading, titles, leftHead);
        for (const Point& point : ByNumber(points)) {
            report_.Row();
            report_.Cell(point.code, leftCell);
            report_.Cell(point.number, rightCell);
            for (double Point::*value : values)
                report_.Cell(point.*value, decimals_.lengths, rightCell);
            for (double Point::*value : errors)
                report_.Cell(point.*value, decimals_.LengthErrors(), rightCell);
        }
    }

private:
    void Table(std::string_view heading, std::initializer_list<std::string_view> titles, const Form& first)
    {
        report_.PutText(heading);
        report_.Table();
        report_.Row(CQvReport::HeaderGrey);
        // The first title is recognised by its address, not its text, so the loop variable must
        // stay a reference; a copy would never match.
        for (const std::string_view& title : titles)
            report_.Cell(title, &title == titles.begin() ? first : rightHead);
    }

    CQvReport& report_;
    NetworkDecimals decimals_;
};

} // namespace

void ReportNetwork(CQvReport& report, const NetworkModel& model, const NetworkResults& results)
{
    TablesOfReport writer(report, model);
    writer.Observations("\nKĄTY"_pl, results.angles,
                        {"Nr (L)", "Nr (C)", "Nr (P)", "Kąt[g]"_pl, "mK[g]", "K wyr.[g]", "mK w.[g]", "V[g]", "mV[g]"},
                        true);
    writer.Observations("\nAZYMUTY", results.azimuths,
                        {"Nr (P)", "Nr (K)", "Azymut[g]", "mA[g]", "A wyr.[g]", "mA w.[g]", "V[g]", "mV[g]"}, true);
    writer.Observations("\nODLEGŁOŚCI"_pl, results.lengths,
                        {"Nr (P)", "Nr (K)", "D[m]", "mD[m]", "D wyr.[m]", "mD w.[m]", "V[m]", "mV[m]"}, false);
    writer.Points("\nPUNKTY STAŁE"_pl, model.FixedPoints(), {"Kod", "Nr", "X", "Y"},
                  {&CONSTPNT_STC::x, &CONSTPNT_STC::y});
    writer.Points("\nWSPÓŁRZĘDNE PRZYBLIŻONE"_pl, model.ComputedPoints(), {"Kod", "Nr", "X", "Y"},
                  {&RESULT_STC::xApprox, &RESULT_STC::yApprox});
    writer.Points("\nWSPÓŁRZĘDNE WYRÓWNANE"_pl, model.ComputedPoints(), {"Kod", "Nr", "X", "Y", "mX", "mY", "mp"},
                  {&RESULT_STC::xAdjusted, &RESULT_STC::yAdjusted},
                  {&RESULT_STC::mx, &RESULT_STC::my, &RESULT_STC::mp});
    // Remarks of the model and texts from the computation share this one heading, so it is needed
    // when either list has something.
    if (!model.Remarks().empty() || !results.averaged.empty())
        report.PutText("\nUŚREDNIONE OBSERWACJE"_pl);
    for (const NetworkRemark& remark : model.Remarks())
        report.PutText(remark.text);
    for (const std::string& text : results.averaged)
        report.PutText(text);
    if (const std::string text = LargestErrorText(model); !text.empty())
        report.PutText(text);
}

// Tells three cases apart: a point with a position error gives the sentence about the largest one,
// adjusted coordinates without any such error give the note on missing control, and neither gives
// an empty text. Of equal errors the first in the model's order is named.
std::string LargestErrorText(const NetworkModel& model)
{
    constexpr int textLargestError = 1436;
    const RESULT_STC* worst = nullptr;
    bool isComputed = false;
    for (const RESULT_STC& point : model.ComputedPoints()) {
        isComputed |= IsSet(point.xAdjusted);
        if (IsSet(point.mp) && (!worst || point.mp > worst->mp))
            worst = &point;
    }
    if (!worst)
        return isComputed ? "Punktów nic nie kontroluje: obserwacji jest tylko tyle, ile trzeba do ich obliczenia."_pl
                          : std::string();
    // The arguments are the number of decimals, the error and the point number; the stored text
    // has to take them in this order.
    return Format(CoreText(textLargestError), model.GetDecimals().LengthErrors(), worst->mp, worst->number);
}

} // namespace qv
