/*
 * Writes a report on a transformation by tie points: first its parameters, then a table with a row
 * for each point, and the mean errors last. The columns of descriptive data depend on the points,
 * so they are chosen before the table begins; the header and the rows then go through the same
 * list, which keeps them aligned.
 */
#include "core/transformation/tiereport.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace {

// An affine transformation has four coefficients and two pairs of origins to show; any other type
// is described by one origin and a, b, u and v.
std::string Parameters(const QvCommonPointsTransformation& used)
{
    using enum QvCommonPointsTransformation::TransformationType;
    if (used.GetType() == Affine)
        return qv::Format("Współczynniki transformacji:\n  x0 = %.3lf\n  y0 = %.3lf\n  X0 = %.3lf\n  Y0 = %.3lf\n"
                          "  A1 = %lf\n  A2 = %lf\n  A3 = %lf\n  A4 = %lf\n"_pl,
                          used.Get_x0(), used.Get_y0(), used.Get_X0(), used.Get_Y0(), used.Get_A1(), used.Get_A2(),
                          used.Get_A3(), used.Get_A4());
    return qv::Format("Współczynniki transformacji:\n  x0 = %.3lf\n  y0 = %.3lf\n"
                      "  a = %lf\n  b = %lf\n  u = %lf\n  v = %lf\n"_pl,
                      used.Get_x0(), used.Get_y0(), used.Get_a(), used.Get_b(), used.Get_u(), used.Get_v());
}

// Ties a heading to the field of PointData that fills it, so that one list can drive both the
// header and the rows.
struct DataColumn
{
    const char* title;
    std::string qv::PointData::*value;
    // Applies to the values; the headings are centred regardless.
    CQvReport::HAllign across = CQvReport::Left;
};

std::vector<DataColumn> UsedColumns(std::span<const qv::TiePoint> points)
{
    std::vector<DataColumn> columns{{"Kod", &qv::PointData::code},
                                    {"Nazwa", &qv::PointData::name},
                                    {"Nowy numer", &qv::PointData::newNumber, CQvReport::Right},
                                    {"Dotychczasowy numer", &qv::PointData::formerNumber},
                                    {"Numer obrębu"_pl, &qv::PointData::precinct, CQvReport::Right},
                                    {"Numer arkusza ew.", &qv::PointData::sheet, CQvReport::Right},
                                    {"Id zgłoszenia"_pl, &qv::PointData::application}};
    // A column goes when its field is empty in every point, and a single filled value keeps it for
    // all. With no points at all, every column goes.
    std::erase_if(columns, [points](const DataColumn& column) {
        return std::ranges::all_of(points,
                                   [&](const qv::TiePoint& point) { return (point.data.*column.value).empty(); });
    });
    return columns;
}

} // namespace

// The accuracy must come from these same points in the same order: its residuals and point errors
// are read by the index of the point, without a check of their number.
void qv::WriteTieReport(CQvReport& report, const QvCommonPointsTransformation& transformation,
                        std::span<const TiePoint> points, const QvCommonPointsTransformation::Accuracy& accuracy,
                        int decimals)
{
    constexpr CQvReport::CellForm centred{.across = CQvReport::Centre};
    const std::vector<DataColumn> columns = UsedColumns(points);
    report.PutText(Parameters(transformation));
    report.PutText("\nPunkty łączne:\n"_pl);
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    // Spans X, Y and the data columns. If only code and name are in use, that makes 2 + 2 = 4, and
    // with the 5 of the secondary system each row has 9 cells.
    report.Cell("Punkty w układzie pierwotnym"_pl,
                {.across = CQvReport::Centre, .columnSpan = 2 + static_cast<int>(columns.size())});
    report.Cell("Punkty w układzie wtórnym"_pl, {.across = CQvReport::Centre, .columnSpan = 5});
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"X", "Y"})
        report.Cell(title, centred);
    // The data columns stand between the primary and the secondary coordinates, here as in the
    // rows below.
    for (const DataColumn& column : columns)
        report.Cell(column.title, centred);
    for (const char* title : {"X", "Y", "Vx", "Vy", "Mpo"})
        report.Cell(title, centred);
    const auto numbers = [&](std::initializer_list<double> values, int shown) {
        for (const double value : values)
            report.Cell(value, shown, {.across = CQvReport::Right});
    };
    for (std::size_t i = 0; i < points.size(); ++i) {
        const TiePoint& point = points[i];
        report.Row();
        numbers({point.primary.x, point.primary.y}, decimals);
        for (const DataColumn& column : columns)
            report.Cell(point.data.*column.value, {.across = column.across});
        numbers({point.secondary.x, point.secondary.y}, decimals);
        // Deviations get at least four decimals: with coordinates shown to 2, a residual of 0.0012
        // would otherwise appear as 0.00.
        numbers({accuracy.residuals[i].x, accuracy.residuals[i].y, accuracy.pointErrors[i]},
                DeviationDecimals(decimals));
    }
    report.PutText(Format("\nBłąd średni na punktach łącznych = %.4lf\n"_pl, accuracy.meanError));
    report.PutText(Format("Błąd średni transformacji = %.4lf\n\n\n"_pl, accuracy.meanErrorOfTransformation));
}
