#include "gui/transformation/tiepointpanel.h"

#include "gui/transformation/tiepointdlg.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/utf8.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QLineEdit>
#include <QPushButton>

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

TiePointPanel::TiePointPanel(qv::Workplace& place, bool hasData, QWidget* parent)
    : QWidget(parent), place_(place), hasData_(hasData), ways_(place.View())
{
    qv::Form form(this);
    MakeTable(hasData);
    form.Row(table_);
    auto* add = AddButton("add", u"&Dodaj..."_s, &TiePointPanel::Add);
    edit_ = AddButton("edit", u"&Zmień..."_s, &TiePointPanel::Edit);
    remove_ = AddButton("remove", u"&Usuń"_s, &TiePointPanel::Remove);
    auto* read = AddButton("read", u"W&czytaj..."_s, &TiePointPanel::Read);
    auto* save = AddButton("save", u"Z&apisz..."_s, &TiePointPanel::Save);
    form.Row(add, edit_, remove_, read, save);
    compute_ = AddButton("compute", u"&Oblicz"_s, &TiePointPanel::Compute);
    const auto shown = [this](const char* name) {
        auto* field = new QLineEdit(this);
        field->setObjectName(QLatin1StringView(name));
        field->setReadOnly(true);
        return field;
    };
    pointsError_ = shown("pointsError");
    transformationError_ = shown("transformationError");
    form.Row(u"Błąd średni:"_s, pointsError_, compute_);
    form.Row(u"Błąd średni wart. wyrównanej:"_s, transformationError_);
    Follow();
}

void TiePointPanel::MakeTable(bool hasData)
{
    const int decimals = place_.Document().GetSettings().coordinateDecimals;
    const int deviations = qv::DeviationDecimals(decimals);
    const int heightDecimals = place_.Document().GetSettings().heightDecimals;
    const auto number = [](double value, int places) {
        return ListCell{qv::IsSet(value) ? qv::FormatFixed(value, places) : std::string()};
    };
    constexpr int coordinate = 92; // wide enough for three decimals
    constexpr int small = 62;
    const auto column = [&](const QString& title, int width, int places, double (*value)(const Row&)) {
        return qv::TableList<Row>::Column{{.title = title, .width = width, .sortAs = SortAs::Value, .right = true},
                                          [=](const Row& row) { return number(value(row), places); }};
    };
    const auto text = [](const QString& title, std::string qv::PointData::*value) {
        return qv::TableList<Row>::Column{{.title = title, .width = 90},
                                          [value](const Row& row) { return ListCell{row.point.data.*value}; }};
    };
    std::vector<qv::TableList<Row>::Column> columns{
        {{.title = u"Lp."_s, .width = 40, .sortAs = SortAs::Value, .right = true},
         [this](const Row& row) { return ListCell{std::to_string(&row - table_->Rows().data() + 1)}; }},
        column(u"Xp"_s, coordinate, decimals, [](const Row& row) { return row.point.primary.x; }),
        column(u"Yp"_s, coordinate, decimals, [](const Row& row) { return row.point.primary.y; }),
        column(u"Hp"_s, small, heightDecimals, [](const Row& row) { return row.point.primary.z; }),
        column(u"Xw"_s, coordinate, decimals, [](const Row& row) { return row.point.secondary.x; }),
        column(u"Vx"_s, small, deviations, [](const Row& row) { return row.residual.x; }),
        column(u"Yw"_s, coordinate, decimals, [](const Row& row) { return row.point.secondary.y; }),
        column(u"Vy"_s, small, deviations, [](const Row& row) { return row.residual.y; }),
        column(u"Mpo"_s, small, deviations, [](const Row& row) { return row.error; }),
        column(u"Hw"_s, small, heightDecimals, [](const Row& row) { return row.point.secondary.z; })};
    if (hasData) {
        columns.insert(columns.begin() + 1,
                       {text(u"Kod"_s, &qv::PointData::code), text(u"Nazwa"_s, &qv::PointData::name)});
        for (auto& column :
             {text(u"Nowy numer"_s, &qv::PointData::newNumber),
              text(u"Dotychczasowy numer"_s, &qv::PointData::formerNumber),
              text(u"Numer obrębu"_s, &qv::PointData::precinct), text(u"Numer arkusza ew."_s, &qv::PointData::sheet)})
            columns.push_back(column);
    }
    table_ = new qv::TableList<Row>(std::move(columns), this);
    table_->setObjectName("points"_L1);
    qv::HintWhileEmpty(*table_, hasData ? u"Wskaż punkty na mapie, wybierz je, dodaj albo wczytaj z pliku."_s
                                        : u"Wskaż punkt na rastrze, a potem to samo miejsce na mapie; "
                                          "punkty można też dodać albo wczytać z pliku."_s);
    table_->setMinimumWidth(fontMetrics().averageCharWidth() * 110);
    table_->setMinimumHeight(table_->GetApproximateViewHeight(8));
    connect(table_, &CQvListCtrlEx::selectedRowsChanged, this, &TiePointPanel::Follow);
}

QPushButton* TiePointPanel::AddButton(const char* name, const QString& text, void (TiePointPanel::*action)())
{
    auto* button = new QPushButton(text, this);
    button->setObjectName(QLatin1StringView(name));
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, action);
    return button;
}

void TiePointPanel::Follow()
{
    const std::size_t selected = table_->GetSelected().size();
    edit_->setEnabled(selected == 1);
    remove_->setEnabled(selected > 0);
    compute_->setEnabled(!table_->Rows().empty());
    emit changed();
}

std::vector<qv::TiePoint> TiePointPanel::Points() const
{
    std::vector<qv::TiePoint> points;
    for (const Row& row : table_->Rows())
        points.push_back(row.point);
    return points;
}

void TiePointPanel::AddPoint(qv::TiePoint point)
{
    table_->AddRow({std::move(point)});
    ++unsavedPoints_;
    Reset();
}

bool TiePointPanel::MayDropPoints() const
{
    constexpr int minuteOfWork = 3;
    return unsavedPoints_ < minuteOfWork || table_->Rows().empty() ||
           QvAskYesNo(u"Punkty łączne nie zostały zapisane do pliku i zostaną utracone.\nKontynuować?"_s);
}

void TiePointPanel::SetMethod(Method method, bool useHausbrandt)
{
    if (method == method_ && useHausbrandt == useHausbrandt_)
        return;
    method_ = method;
    useHausbrandt_ = useHausbrandt;
    Reset();
}

void TiePointPanel::Reset()
{
    result_.reset();
    pointsError_->clear();
    transformationError_->clear();
    std::vector<qv::DisplayItem> ways;
    for (Row& row : table_->Rows()) {
        row.residual = {};
        row.error = qv::NotSet;
        if (!row.point.primary.IsNull() && !row.point.secondary.IsNull())
            ways.push_back(qv::MapMarks::Line({row.point.primary, row.point.secondary},
                                              place_.Document().GetSettings().markColour));
    }
    ways_.Show(std::move(ways));
    table_->Refresh();
    Follow();
}

CQvPoint3 TiePointPanel::PlaceOf(const qv::PickedPoint& picked) const
{
    CQvPoint3 place(picked.Place(place_.Database()));
    if (const MapObject* point = picked.Object(place_.Database()))
        place.z = qv::ParseReal(point->ValueOf(SystemField::Height)).value_or(qv::NotSet);
    return place;
}

void TiePointPanel::Add()
{
    qv::TiePoint point{{}, {}};
    while (CSecondCoordinateDlg(point, place_.Document(), hasData_, this).exec() == QDialog::Accepted) {
        AddPoint(point);
        if (!hasData_)
            return;
        // Points of one list usually share these.
        qv::TiePoint next{{}, {}};
        next.data.code = point.data.code;
        next.data.precinct = point.data.precinct;
        next.data.sheet = point.data.sheet;
        next.data.application = point.data.application;
        point = next;
    }
}

void TiePointPanel::Edit()
{
    Row* row = table_->SelectedRow();
    if (!row || CSecondCoordinateDlg(row->point, place_.Document(), hasData_, this).exec() != QDialog::Accepted)
        return;
    ++unsavedPoints_;
    Reset();
}

void TiePointPanel::Remove()
{
    table_->RemoveSelectedRows();
    Reset();
}

void TiePointPanel::Read()
{
    const auto file = QvOpenFile({.title = u"Wczytaj punkty łączne"_s,
                                  .types = PointFileTypes(),
                                  .proposed = place_.Document().GetSettings().jobsFolder / "PUNKTY.TXT",
                                  .parent = this});
    if (!file)
        return;
    std::string text;
    if (const CQvError error = qv::ReadWholeFile(*file, text, largestPointFile); error.IsError()) {
        DisplayError(error);
        return;
    }
    const qv::TiePointFile read = qv::ReadTiePoints(DecodeTextFile(std::move(text)));
    std::vector<Row> rows = table_->Rows();
    for (const qv::TiePoint& point : read.points)
        rows.push_back({point});
    if (!read.unreadable.empty())
        QvMessageBox(
            u"Wczytano punktów: %1.\nPominięto wierszy, których nie można odczytać: %2 (pierwszy z nich: %3)."_s
                .arg(read.points.size())
                .arg(read.unreadable.size())
                .arg(read.unreadable.front()),
            {.icon = QvIcon::Warning, .parent = this});
    else if (read.points.empty())
        QvMessageBox(u"Plik nie zawiera punktów łącznych."_s, {.icon = QvIcon::Warning});
    table_->SetRows(std::move(rows));
    Reset();
}

void TiePointPanel::Save()
{
    const auto answer = QvSaveFile({.title = u"Zapisz punkty łączne"_s,
                                    .types = PointFileTypes(),
                                    .proposed = place_.Document().GetSettings().jobsFolder / "PUNKTY.TXT",
                                    .parent = this,
                                    .asksToReplace = false});
    if (!answer)
        return;
    std::string text;
    std::error_code ignored;
    if (std::filesystem::exists(answer->file, ignored)) {
        if (qv::IsReadOnly(answer->file)) {
            QvMessageBox(u"Brak dostępu do pliku!"_s, {.icon = QvIcon::Warning});
            return;
        }
        const QvButton added =
            QvMessageBox(u"Dopisać dane do pliku?"_s, {.icon = QvIcon::Warning,
                                                       .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                                                       .defaultButton = QvButton::Yes});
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
    const auto write = [&] { return qv::WriteTextFile(answer->file, text + qv::FormatTiePoints(Points())); };
    if (const CQvError error = qv::Beside(write); error.IsError())
        DisplayError(error);
    else
        unsavedPoints_ = 0;
}

bool TiePointPanel::CheckPoints(const std::vector<qv::TiePoint>& points)
{
    const auto refuse = [](const QString& reason) {
        QvMessageBox(reason, {.icon = QvIcon::Warning});
        return false;
    };
    if (method_ == Method::Affine && points.size() < 3)
        return refuse(u"Potrzebne co najmniej trzy punkty!"_s);
    if (points.size() < 2)
        return refuse(u"Potrzebne co najmniej dwa punkty!"_s);
    const CQvPoint2 first = points.front().primary;
    if (std::ranges::all_of(points, [&](const qv::TiePoint& point) { return CQvPoint2(point.primary) == first; }))
        return refuse(u"Potrzebne co najmniej dwa punkty o różnych współrzędnych!"_s);
    std::vector<int> incomplete;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (points[i].primary.IsNull() || points[i].secondary.IsNull())
            incomplete.push_back(static_cast<int>(i));
    if (incomplete.empty())
        return true;
    table_->SetSelected(incomplete);
    return refuse(u"Żaden z zaznaczonych punktów nie ma współrzędnych w obu układach."_s);
}

void TiePointPanel::FollowMap()
{
    bool isMoved = false;
    for (Row& row : table_->Rows()) {
        const MapObject* object = place_.Database().GetLiveObject(row.point.data.object);
        if (!object || CQvPoint2(object->position) == CQvPoint2(row.point.primary))
            continue;
        row.point.primary = PlaceOf(qv::PickedPoint(*object));
        isMoved = true;
    }
    if (isMoved)
        Reset();
}

void TiePointPanel::Compute()
{
    FollowMap();
    const std::vector<qv::TiePoint> points = Points();
    if (!CheckPoints(points))
        return;
    QvPoints2 primary;
    QvPoints2 secondary;
    for (const qv::TiePoint& point : points) {
        primary.push_back(point.primary);
        secondary.push_back(point.secondary);
    }
    QvCommonPointsTransformation transformation;
    if (CQvError error = transformation.SetTransParam(primary, secondary, method_, useHausbrandt_); error.IsError()) {
        DisplayError(error.SetErrFileAndLine());
        return;
    }
    auto computed = transformation.CalculateTransParam();
    if (computed.IsError()) {
        DisplayError(computed.error.SetErrFileAndLine());
        return;
    }
    result_ = {std::move(transformation), std::move(computed.value)};
    const QvCommonPointsTransformation::Accuracy& accuracy = result_->accuracy;
    for (std::size_t i = 0; i < points.size(); ++i) {
        table_->Rows()[i].residual = accuracy.residuals[i];
        table_->Rows()[i].error = accuracy.pointErrors[i];
    }
    table_->Refresh();
    pointsError_->setText(ToQt(qv::FormatFixed(accuracy.meanError, 4)));
    transformationError_->setText(ToQt(qv::FormatFixed(accuracy.meanErrorOfTransformation, 4)));
    emit changed();
}
