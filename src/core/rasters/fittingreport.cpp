/*
 * Writes the result of a fitting into a report: the coefficients of the transformation, a table of
 * the tie points with their residuals and errors, and the two mean errors. The type of the
 * transformation decides which coefficients are printed, and the rest is the same for all types.
 */
#include "core/rasters/fittingreport.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

namespace {

// Any type other than Affine is printed with the four coefficients a, b, u and v, so a new type
// with other coefficients needs a branch of its own.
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

} // namespace

void qv::WriteFittingReport(CQvReport& report, const QvCommonPointsTransformation& transformation,
                            std::span<const TiePoint> points, const QvCommonPointsTransformation::Accuracy& accuracy,
                            int decimals)
{
    report.PutText(Parameters(transformation));
    report.PutText("\nPunkty łączne:\n"_pl);
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    // The spans 2 + 5 cover the seven titles below, and the rows of points fill the same seven
    // cells; a new column has to be added in all three places.
    report.Cell("Punkty w układzie pierwotnym"_pl, {.across = CQvReport::Centre, .columnSpan = 2});
    report.Cell("Punkty w układzie wtórnym"_pl, {.across = CQvReport::Centre, .columnSpan = 5});
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"X", "Y", "X", "Y", "Vx", "Vy", "Mpo"})
        report.Cell(title, {.across = CQvReport::Centre});
    for (std::size_t i = 0; i < points.size(); ++i) {
        report.Row();
        const auto& [primary, secondary] = points[i];
        // Residuals and point errors are matched to points by index, so `accuracy` must hold a
        // value for every point, in the same order.
        const CQvPoint2& residual = accuracy.residuals[i];
        for (const double value :
             {primary.x, primary.y, secondary.x, secondary.y, residual.x, residual.y, accuracy.pointErrors[i]})
            report.Cell(value, decimals, {.across = CQvReport::Right});
    }
    report.PutText(Format("\nBłąd średni na punktach łącznych = %.4lf\n"_pl, accuracy.meanError));
    report.PutText(Format("Błąd średni transformacji = %.4lf\n\n\n"_pl, accuracy.meanErrorOfTransformation));
}
