/*
 * Gathers pairs of points, the primary one on the raster as it lies now and the secondary one
 * where it belongs, and on OK moves the raster by the transformation the panel has found. The
 * pairs live in the rows of points_, which three coroutines fill while the dialog is suspended:
 * PickPairs adds whole pairs, PickAgain sets the raster side of given rows, and PickByGrid makes
 * rows from a grid and leaves the rest to PickAgain. Apply takes the panel's result, replaces the
 * raster in the database and then writes the report.
 */
#include "gui/rasters/adjustrasterdlg.h"

#include "core/rasters/resampling.h"
#include "core/reports/filehead.h"
#include "core/transformation/jobtransformation.h"
#include "core/transformation/tiereport.h"
#include "gui/rasters/rasterlist.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

#include <cmath>
#include <limits>

using namespace Qt::StringLiterals;

CAdjustRasterDlg::CAdjustRasterDlg(qv::Workplace& place, std::size_t raster)
    : MapDialog(place, WindowNumber::AdjustRaster, "fitRaster", u"Wpasowywanie rastra"_s), raster_(raster)
{
    const RASTERSTC& fitted = qv::RastersOf(Database())[raster];
    // Ground metres for a millimetre on paper: with a denominator of 500 it is 0.5, so the grid
    // first offered has cells of 100 mm, which are 50 m.
    const double metresPerMillimetre =
        CQvScale::GetScaleDenom(static_cast<CQvBaseScale::QvScales>(Database().GetJob().mapScale)) / 1000.;
    grid_.cellWidth = grid_.cellHeight = 100 * metresPerMillimetre;
    grid_.x = fitted.x0;
    grid_.y = fitted.y0;
    LayOut();
    UpdateButtons();
}

// --- Look

QPushButton* CAdjustRasterDlg::AddButton(const char* name, const QString& text, std::function<void()> action)
{
    auto* button = Make<QPushButton>(name, text);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, std::move(action));
    return button;
}

void CAdjustRasterDlg::LayOut()
{
    qv::Form form(this);
    auto* method = Make<QComboBox>("method");
    form.Row(u"&Metoda transformacji:"_s,
             Fields().Choice(method, method_, {{u"Afiniczna"_s, Method::Affine}, {u"Helmerta"_s, Method::Conformal}}));
    // points_ is still null here, so the choice must not change before the panel is made below.
    connect(method, &QComboBox::currentIndexChanged, this,
            [this, method] { points_->SetMethod(static_cast<Method>(method->currentData().toInt())); });

    pickAgain_ = AddButton("pickAgain", u"Zmień pkt.r.>"_s, [this] { PickAgain(points_->Table().GetSelected()); });
    qv::Form points = form.Group(u"Punkty łączne"_s);
    points.Row(AddButton("pick", u"&Wskaż>"_s, [this] { PickPairs(); }),
               AddButton("pickGrid", u"Wskaż wg &siatki>"_s, [this] { PickByGrid(); }), pickAgain_);
    points_ = new TiePointPanel(Place(), false, this);
    points.Row(points_);
    connect(points_, &TiePointPanel::changed, this, &CAdjustRasterDlg::UpdateButtons);
    form.Buttons({MakeOk(), MakeCancel()});
}

void CAdjustRasterDlg::UpdateButtons()
{
    pickAgain_->setEnabled(!points_->Table().GetSelected().empty());
}

// --- Points

CQvPoint2 CAdjustRasterDlg::OnRaster(const qv::TiePoint& point) const
{
    if (!point.primary.IsNull())
        return point.primary;
    // A scan that waits to be fitted lies beside its place, but neighbours lie beside theirs alike.
    CQvPoint2 shift{0, 0};
    // Takes the offset of the nearest row whose raster side is known. If a neighbour belongs at
    // (100, 200) and is seen at (110, 205), a point that belongs at (150, 200) is expected at
    // (160, 205). Without such a row the shift stays zero and the secondary point itself is
    // returned.
    double nearest = std::numeric_limits<double>::max();
    for (const TiePointPanel::Row& row : points_->Table().Rows()) {
        const double distance = GMVectLen(row.point.secondary, point.secondary);
        if (row.point.primary.IsNull() || distance >= nearest)
            continue;
        nearest = distance;
        shift = {row.point.primary.x - row.point.secondary.x, row.point.primary.y - row.point.secondary.y};
    }
    return {point.secondary.x + shift.x, point.secondary.y + shift.y};
}

void CAdjustRasterDlg::ZoomTo(const CQvPoint2& point)
{
    const double half =
        20 * CQvScale::GetScaleDenom(static_cast<CQvBaseScale::QvScales>(Database().GetJob().mapScale)) / 1000.;
    Place().View().ZoomToRect({point.x - half, point.y - half, point.x + half, point.y + half});
}

qv::MapSteps CAdjustRasterDlg::PickPairs()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    while (true) {
        // Made anew for each pair, so that `from` of the last one does not carry over. The pair is
        // added only when both points are there; giving up at the second drops the first.
        qv::PointAsk ask{.prompt = u"Wskaż punkt rastra"_s};
        ask.way = onRaster_;
        const auto onRaster = co_await map.PickPoint(ask);
        if (!onRaster)
            break;
        qv::TiePoint point{{}, {}};
        point.primary = points_->PlaceOf(*onRaster);
        ask.prompt = u"Wskaż rzeczywisty punkt na mapie"_s;
        ask.from = point.primary;
        ask.way = onMap_;
        const auto onMap = co_await map.PickPoint(ask);
        if (!onMap)
            break;
        point.secondary = points_->PlaceOf(*onMap);
        points_->AddPoint(point);
    }
}

// The rows come by value because the coroutine may outlive the call that started it, and
// PickByGrid hands over a local list.
qv::MapSteps CAdjustRasterDlg::PickAgain(std::vector<int> rows)
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    for (const int index : rows) {
        // A point just picked already serves OnRaster as a neighbour for the next, so the view
        // follows the raster's offset.
        ZoomTo(OnRaster(points_->Table().Rows()[static_cast<std::size_t>(index)].point));
        qv::PointAsk ask{.prompt = u"Wskaż punkt rastra"_s};
        ask.way = onRaster_;
        const auto picked = co_await map.PickPoint(ask);
        if (!picked)
            break;
        points_->Table().Rows()[static_cast<std::size_t>(index)].point.primary = points_->PlaceOf(*picked);
        points_->Reset();
    }
    // Nodes of a grid that were not shown any more.
    std::vector<TiePointPanel::Row> left = points_->Table().Rows();
    // Only rows at the end go, so the indices before them hold. Giving up at the 13th of 40 new
    // nodes leaves 12 rows; an unset row with a set one after it stays.
    while (!left.empty() && left.back().point.primary.IsNull())
        left.pop_back();
    if (left.size() != points_->Table().Rows().size())
        points_->Table().SetRows(std::move(left));
    points_->Reset();
}

qv::MapSteps CAdjustRasterDlg::PickByGrid()
{
    {
        // The inner block ends this suspension before PickAgain begins its own.
        const qv::Suspended hidden(*this);
        const qv::MapAsker map = Map();
        while (true) {
            const int answer = CCalibNetParamDlg(grid_, &Place().Frame()).exec();
            if (answer == QDialog::Accepted)
                break;
            if (answer != CCalibNetParamDlg::PickFirstNode)
                co_return;
            const qv::PlaceAsk ask{.prompt = u"Wskaż punkt"_s};
            const auto node = co_await map.PickPlace(ask);
            if (node) {
                grid_.x = node->place.x;
                grid_.y = node->place.y;
            }
        }
    }
    std::vector<TiePointPanel::Row> nodes;
    std::vector<int> all;
    for (int column = 0; column < grid_.columns; ++column)
        for (int row = 0; row < grid_.rows; ++row) {
            // x grows with the row and y with the column, and PickAgain asks in this order, column
            // after column. With 5 rows, column 1 and row 2 give index 7, at x + 2 * cellHeight
            // and y + cellWidth.
            nodes.emplace_back().point.secondary = {grid_.x + row * grid_.cellHeight,
                                                    grid_.y + column * grid_.cellWidth};
            all.push_back(static_cast<int>(all.size()));
        }
    points_->Table().SetRows(std::move(nodes));
    points_->Reset();
    PickAgain(all);
}

// --- The transformation

CQvError CAdjustRasterDlg::WriteReport() const
{
    // Needs a result in the panel; Apply checks for it first.
    const TiePointPanel::Result& result = *points_->GetResult();
    const auto* title = result.transformation.GetType() == Method::Affine
                            ? "Raport z wpasowania rastra metodą AFINICZNĄ"_pl
                            : "Raport z wpasowania rastra metodą HELMERTA"_pl;
    CQvReport report("Raport z wpasowania rastra");
    report.PutText(qv::FormatReportHeader(Database(), Document().GetPath(), title));
    qv::WriteTieReport(report, result.transformation, points_->Points(), result.accuracy,
                       Document().GetSettings().coordinateDecimals);
    return report.GetResult(Document().GetSettings().jobsFolder / "RASTER.HTML", {.checksum = true, .extend = true})
        .SetErrFileAndLine();
}

CQvError CAdjustRasterDlg::Apply()
{
    if (!points_->GetResult())
        return CQvError("Najpierw oblicz współczynniki transformacji!"_pl);
    const auto place = [this](const CQvPoint2& point) { return points_->GetResult()->transformation.TransXY(point); };
    // Mirroring is judged at the raster side of the first pair while nothing has changed yet, so a
    // refusal leaves the raster as it was.
    if (qv::FindDistortion(place, points_->Points().front().primary).isMirrored &&
        !QvAskYesNo(u"Raster zostanie odbity lustrzanie. Sprawdź, czy punkty nie są zamienione.\nKontynuować?"_s))
        return CQvError::Cancelled();
    // Called on the spot, so that the host is gone before an error is returned or the report is
    // written. The list of rasters changes only after the fit has succeeded.
    auto fitted = [&] {
        const auto host = Place().MakeHost(u"Wpasowywanie rastra"_s);
        host->BeginStep("Proszę czekać..."_pl);
        return qv::FitRaster(qv::RastersOf(Database())[raster_], points_->GetResult()->transformation,
                             [&](double percent) { return host->Progress(percent); });
    }();
    if (fitted.IsError())
        return fitted.error;
    qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& rasters) { rasters[raster_] = std::move(fitted.value); });
    // The raster is fitted, whatever becomes of the report.
    if (const CQvError error = WriteReport(); error.IsError())
        DisplayError(error);
    return {};
}
