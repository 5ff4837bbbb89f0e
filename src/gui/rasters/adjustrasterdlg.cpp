#include "gui/rasters/adjustrasterdlg.h"

#include "core/exchange/filehead.h"
#include "core/rasters/fittingreport.h"
#include "core/rasters/resampling.h"
#include "gui/rasters/rasterlist.h"
#include "gui/rasters/tiepointdlg.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr std::size_t largestPointFile = std::size_t(100) << 20;

const std::vector<QvFileType>& PointFileTypes()
{
    static const std::vector<QvFileType> types = {{u"Pliki punktów łącznych"_s, u"txt"_s},
                                                  {u"Wszystkie pliki"_s, u""_s}};
    return types;
}

} // namespace

CAdjustRasterDlg::CAdjustRasterDlg(qv::Workplace& place, std::size_t raster)
    : MapDialog(place, 1262, "fitRaster", u"Wpasowywanie rastra"_s), raster_(raster), lines_(place.View())
{
    const RASTERSTC& fitted = qv::RastersOf(Database())[raster];
    const double metresPerMillimetre =
        CQvScale::GetScaleDenom(static_cast<CQvBaseScale::QvScales>(Database().GetJob().mapScale)) / 1000.;
    grid_.cellWidth = grid_.cellHeight = 100 * metresPerMillimetre;
    grid_.x = fitted.x0;
    grid_.y = fitted.y0;
    LayOut();
    UpdateButtons();
}

// --- Look

void CAdjustRasterDlg::MakeTable()
{
    const int decimals = Document().GetSettings().coordinateDecimals;
    const int heightDecimals = Document().GetSettings().heightDecimals;
    const auto number = [](double value, int places) {
        return ListCell{qv::IsSet(value) ? qv::FormatFixed(value, places) : std::string()};
    };
    const auto column = [&](const QString& title, int places, double (*value)(const Row&)) {
        return qv::TableList<Row>::Column{{.title = title, .width = 75, .sortAs = SortAs::Value, .right = true},
                                          [=](const Row& row) { return number(value(row), places); }};
    };
    table_ = new qv::TableList<Row>(
        {{{.title = u"Lp."_s, .width = 40, .sortAs = SortAs::Value, .right = true},
          [this](const Row& row) { return ListCell{std::to_string(&row - table_->Rows().data() + 1)}; }},
         column(u"Xp"_s, decimals, [](const Row& row) { return row.point.primary.x; }),
         column(u"Yp"_s, decimals, [](const Row& row) { return row.point.primary.y; }),
         column(u"Hp"_s, heightDecimals, [](const Row& row) { return row.point.primary.z; }),
         column(u"Xw"_s, decimals, [](const Row& row) { return row.point.secondary.x; }),
         column(u"Vx"_s, decimals, [](const Row& row) { return row.residual.x; }),
         column(u"Yw"_s, decimals, [](const Row& row) { return row.point.secondary.y; }),
         column(u"Vy"_s, decimals, [](const Row& row) { return row.residual.y; }),
         column(u"Mpo"_s, decimals, [](const Row& row) { return row.error; }),
         column(u"Hw"_s, heightDecimals, [](const Row& row) { return row.point.secondary.z; })},
        this);
    table_->setObjectName("points"_L1);
    table_->setMinimumWidth(fontMetrics().averageCharWidth() * 110);
    table_->setMinimumHeight(table_->GetApproximateViewHeight(8));
    connect(table_, &CQvListCtrlEx::selectedRowsChanged, this, &CAdjustRasterDlg::UpdateButtons);
}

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
    connect(method, &QComboBox::currentIndexChanged, this, [this, method] {
        method_ = static_cast<Method>(method->currentData().toInt());
        Reset();
    });

    qv::Form points = form.Group(u"Punkty łączne"_s);
    MakeTable();
    points.Row(table_);
    pickAgain_ = AddButton("pickAgain", u"Zmień pkt.r.>"_s, [this] { PickAgain(table_->GetSelected()); });
    edit_ = AddButton("edit", u"&Zmień..."_s, [this] { Edit(); });
    remove_ = AddButton("remove", u"&Usuń"_s, [this] { Remove(); });
    points.Row(AddButton("pick", u"&Wskaż>"_s, [this] { PickPairs(); }),
               AddButton("pickGrid", u"Wskaż wg &siatki>"_s, [this] { PickByGrid(); }),
               AddButton("add", u"&Dodaj..."_s, [this] { Add(); }), edit_, pickAgain_, remove_,
               AddButton("read", u"W&czytaj..."_s, [this] { Read(); }),
               AddButton("save", u"Z&apisz..."_s, [this] { Save(); }));

    compute_ = AddButton("compute", u"&Oblicz"_s, [this] { Compute(); });
    pointsError_ = Make<QLineEdit>("pointsError");
    transformationError_ = Make<QLineEdit>("transformationError");
    for (QLineEdit* edit : {pointsError_, transformationError_})
        edit->setReadOnly(true);
    form.Row(u"Błąd średni:"_s, pointsError_, compute_);
    form.Row(u"Błąd średni wart. wyrównanej:"_s, transformationError_);
    form.Buttons({MakeOk(), MakeCancel()});
}

void CAdjustRasterDlg::UpdateButtons()
{
    const std::size_t selected = table_->GetSelected().size();
    edit_->setEnabled(selected == 1);
    pickAgain_->setEnabled(selected > 0);
    remove_->setEnabled(selected > 0);
    compute_->setEnabled(!table_->Rows().empty());
}

std::vector<qv::TiePoint> CAdjustRasterDlg::Points() const
{
    std::vector<qv::TiePoint> points;
    for (const Row& row : table_->Rows())
        points.push_back(row.point);
    return points;
}

void CAdjustRasterDlg::Reset()
{
    transformation_.reset();
    pointsError_->clear();
    transformationError_->clear();
    std::vector<QvPoints3> ways;
    for (Row& row : table_->Rows()) {
        row.residual = {};
        row.error = qv::NotSet;
        if (!row.point.primary.IsNull() && !row.point.secondary.IsNull())
            ways.push_back({row.point.primary, row.point.secondary});
    }
    lines_.Show(std::move(ways));
    table_->Refresh();
    UpdateButtons();
}

// --- Points

CQvPoint3 CAdjustRasterDlg::PlaceWithHeight(const qv::PickedPoint& picked) const
{
    CQvPoint3 place(picked.Place(Database()));
    if (const MapObject* point = picked.Object(Database()))
        place.z = qv::ParseReal(point->ValueOf("_H")).value_or(qv::NotSet);
    return place;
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
        qv::PointAsk ask{.prompt = u"Wskaż punkt rastra"_s};
        const auto onRaster = co_await map.PickPoint(ask);
        if (!onRaster)
            break;
        Row row;
        row.point.primary = PlaceWithHeight(*onRaster);
        ask.prompt = u"Wskaż rzeczywisty punkt na mapie"_s;
        ask.from = row.point.primary;
        const auto onMap = co_await map.PickPoint(ask);
        if (!onMap)
            break;
        row.point.secondary = PlaceWithHeight(*onMap);
        table_->AddRow(row);
        Reset();
    }
}

qv::MapSteps CAdjustRasterDlg::PickAgain(std::vector<int> rows)
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    for (const int index : rows) {
        qv::TiePoint& point = table_->Rows()[static_cast<std::size_t>(index)].point;
        ZoomTo(point.primary.IsNull() ? point.secondary : point.primary);
        const qv::PointAsk ask{.prompt = u"Wskaż punkt rastra"_s};
        const auto picked = co_await map.PickPoint(ask);
        if (!picked)
            break;
        table_->Rows()[static_cast<std::size_t>(index)].point.primary = PlaceWithHeight(*picked);
        Reset();
    }
    // Nodes of a grid that were not shown any more.
    std::vector<Row> left = table_->Rows();
    while (!left.empty() && left.back().point.primary.IsNull())
        left.pop_back();
    if (left.size() != table_->Rows().size())
        table_->SetRows(std::move(left));
    Reset();
}

qv::MapSteps CAdjustRasterDlg::PickByGrid()
{
    {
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
    std::vector<Row> nodes;
    std::vector<int> all;
    for (int column = 0; column < grid_.columns; ++column)
        for (int row = 0; row < grid_.rows; ++row) {
            nodes.emplace_back().point.secondary = {grid_.x + row * grid_.cellHeight,
                                                    grid_.y + column * grid_.cellWidth};
            all.push_back(static_cast<int>(all.size()));
        }
    table_->SetRows(std::move(nodes));
    Reset();
    PickAgain(all);
}

void CAdjustRasterDlg::Add()
{
    Row row;
    const DocumentSettings& settings = Document().GetSettings();
    if (CSecondCoordinateDlg(row.point, settings.coordinateDecimals, settings.heightDecimals, this).exec() !=
        QDialog::Accepted)
        return;
    table_->AddRow(row);
    Reset();
}

void CAdjustRasterDlg::Edit()
{
    Row* row = table_->SelectedRow();
    const DocumentSettings& settings = Document().GetSettings();
    if (row && CSecondCoordinateDlg(row->point, settings.coordinateDecimals, settings.heightDecimals, this).exec() ==
                   QDialog::Accepted)
        Reset();
}

void CAdjustRasterDlg::Remove()
{
    table_->RemoveSelectedRows();
    Reset();
}

void CAdjustRasterDlg::Read()
{
    const auto file = QvOpenFile({.title = u"Wczytaj punkty łączne"_s,
                                  .types = PointFileTypes(),
                                  .proposed = Document().GetSettings().jobsFolder / "PUNKTY.TXT",
                                  .parent = this});
    if (!file)
        return;
    std::string text;
    if (const CQvError error = qv::ReadWholeFile(*file, text, largestPointFile); error.IsError()) {
        DisplayError(error);
        return;
    }
    std::vector<Row> rows = table_->Rows();
    const std::size_t before = rows.size();
    for (const qv::TiePoint& point : qv::ReadTiePoints(text))
        rows.push_back({point});
    if (rows.size() == before)
        QvMessageBox(u"Plik nie zawiera punktów łącznych."_s, {.icon = QvIcon::Warning});
    table_->SetRows(std::move(rows));
    Reset();
}

void CAdjustRasterDlg::Save()
{
    const auto answer = QvSaveFile({.title = u"Zapisz punkty łączne"_s,
                                    .types = PointFileTypes(),
                                    .proposed = Document().GetSettings().jobsFolder / "PUNKTY.TXT",
                                    .parent = this,
                                    .asksToReplace = false});
    if (!answer)
        return;
    std::string text;
    std::error_code ignored;
    if (std::filesystem::exists(answer->file, ignored)) {
        const QvButton added =
            QvMessageBox(u"Dopisać dane do pliku?"_s,
                         {.icon = QvIcon::Warning, .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel}});
        if (added == QvButton::Cancel)
            return;
        if (added == QvButton::Yes)
            if (const CQvError error = qv::ReadTextFile(answer->file, text); error.IsError()) {
                DisplayError(error);
                return;
            }
        if (!text.empty() && !text.ends_with('\n'))
            text += '\n';
    }
    text += qv::FormatTiePoints(Points());
    if (const CQvError error = qv::WriteTextFile(answer->file, text); error.IsError())
        DisplayError(error);
}

// --- The transformation

void CAdjustRasterDlg::Compute()
{
    const std::vector<qv::TiePoint> points = Points();
    QvPoints2 primary;
    QvPoints2 secondary;
    for (const qv::TiePoint& point : points) {
        primary.push_back(point.primary);
        secondary.push_back(point.secondary);
    }
    const auto refuse = [](const QString& reason) { QvMessageBox(reason, {.icon = QvIcon::Warning}); };
    if (method_ == Method::Affine && points.size() < 3)
        return refuse(u"Potrzebne conajmniej trzy punkty!"_s);
    if (points.size() < 2)
        return refuse(u"Potrzebne co najmniej dwa punkty!"_s);
    if (std::ranges::all_of(primary, [&](const CQvPoint2& point) { return point == primary.front(); }))
        return refuse(u"Potrzebne co najmniej dwa punkty o różnych współrzędnych!"_s);

    QvCommonPointsTransformation transformation;
    CQvError error = transformation.SetTransParam(primary, secondary, method_, false);
    if (!error.IsError()) {
        auto computed = transformation.CalculateTransParam();
        error = computed.error;
        accuracy_ = std::move(computed.value);
    }
    if (error.IsError()) {
        DisplayError(error.SetErrFileAndLine());
        return;
    }
    transformation_ = std::move(transformation);
    for (std::size_t i = 0; i < points.size(); ++i) {
        table_->Rows()[i].residual = accuracy_.residuals[i];
        table_->Rows()[i].error = accuracy_.pointErrors[i];
    }
    table_->Refresh();
    pointsError_->setText(ToQt(qv::FormatFixed(accuracy_.meanError, 4)));
    transformationError_->setText(ToQt(qv::FormatFixed(accuracy_.meanErrorOfTransformation, 4)));
}

CQvError CAdjustRasterDlg::WriteReport() const
{
    const auto* title = method_ == Method::Affine ? "Raport z wpasowania rastra metodą AFINICZNĄ"_pl
                                                  : "Raport z wpasowania rastra metodą HELMERTA"_pl;
    CQvReport report("Raport z wpasowania rastra");
    report.PutText(qv::FormatReportHeader(Database(), Document().GetPath(), title));
    qv::WriteFittingReport(report, *transformation_, Points(), accuracy_, Document().GetSettings().coordinateDecimals);
    return report.GetResult(Document().GetSettings().jobsFolder / "RASTER.HTML", {.checksum = true, .extend = true})
        .SetErrFileAndLine();
}

CQvError CAdjustRasterDlg::Apply()
{
    if (!transformation_)
        return CQvError("Najpierw oblicz współczynniki transformacji!"_pl);
    auto fitted = [&] {
        const auto host = Place().MakeHost(u"Wpasowywanie rastra"_s);
        host->BeginStep("Proszę czekać..."_pl);
        return qv::FitRaster(qv::RastersOf(Database())[raster_], *transformation_,
                             {.ground = Place().View().GetSettings().background,
                              .progress = [&](double percent) { return host->Progress(percent); }});
    }();
    if (fitted.IsError())
        return fitted.error;
    qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& rasters) { rasters[raster_] = std::move(fitted.value); });
    // The raster is fitted, whatever becomes of the report.
    if (const CQvError error = WriteReport(); error.IsError())
        DisplayError(error);
    return {};
}
