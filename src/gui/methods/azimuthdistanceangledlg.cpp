/*
 * Keeps a list of points, picked on the map or typed by code, name or coordinates, and shows for
 * each the azimuth, distance and angle computed from the sequence. Changes of the rows lead to
 * Refresh, which computes all measures anew, redraws the lines on the map and keeps a row without
 * a place at the end for the next point. A typed name is looked up through names_, whose answer
 * may come at once or later, after a question to the user. TakePoint handles both cases. The
 * report prints the list as it is displayed.
 */
#include "gui/methods/azimuthdistanceangledlg.h"

#include "core/reports/filehead.h"
#include "gui/register/gselectcode.h"
#include "gui/shell/services/report.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// These follow the order in which MakeList adds the columns, as does the enumeration in CellAfter.
constexpr int codeColumn = 0, nameColumn = 1;

// A value that is not set gives an empty cell. TakeCoordinate compares with this text, so it has
// to be the one that the list shows.
std::string Text(double value, int decimals)
{
    return qv::IsSet(value) ? qv::FormatFixed(value, decimals) : std::string();
}

std::string Grads(double radians, int decimals)
{
    return qv::IsSet(radians) ? qv::FormatFixed(GMShownGrads(GMRad2Grad(radians), decimals), decimals) : std::string();
}

void FillDecimals(QComboBox& list, int chosen)
{
    QString text = u"0"_s;
    // Each entry shows its precision by example: 0, 0.1, 0.12 and so on up to 0.12345678. The
    // index equals the number of decimals, which is why the choice can be set by index below.
    for (int decimals = 0; decimals <= 8; ++decimals) {
        list.addItem(text, decimals);
        text += (decimals == 0 ? u"."_s : QString()) + QString::number(decimals + 1);
    }
    list.setCurrentIndex(std::clamp(chosen, 0, 8));
}

} // namespace

CAzimuthDistanceAngleDlg::CAzimuthDistanceAngleDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::AzimuthDistanceAngle, "azimuths", u"Azymut, odległość, kąt"_s),
      marks_(place.View()), names_(place, *this)
{
    qv::Form form(this);
    MakeList();
    form.Row(list_);
    auto* pick = Make<QPushButton>("pick", u"&Wskaż>"_s);
    auto* remove = Make<QPushButton>("remove", u"&Usuń"_s);
    form.Row(pick, remove);
    lengthDecimals_ = Make<CQvComboBox>("lengthDecimals");
    angleDecimals_ = Make<CQvComboBox>("angleDecimals");
    FillDecimals(*lengthDecimals_, Decimals());
    FillDecimals(*angleDecimals_, Document().GetSettings().angleDecimals);
    QList<qv::Form> halves = form.Columns(2);
    halves[0].Row(u"Precyzja &odległości:"_s, lengthDecimals_);
    halves[1].Row(u"Precyzja &kątów:"_s, angleDecimals_);
    corrects_ = Make<QCheckBox>("corrects", u"Uwzględnij &poprawkę odwzorowawczą"_s);
    corrects_->setChecked(true);
    form.Row(corrects_);
    auto* toViewer = Make<QRadioButton>("toViewer", u"Na &drukarkę"_s);
    toFile_ = Make<QRadioButton>("toFile", u"Do p&liku"_s);
    toViewer->setChecked(true);
    form.Row(toViewer, toFile_);
    form.Buttons({MakeOk(u"&Raport"_s), MakeCancel(u"&Zamknij"_s)});

    connect(pick, &QPushButton::clicked, this, [this] { PickPoints(); });
    connect(remove, &QPushButton::clicked, this, &CAzimuthDistanceAngleDlg::RemoveRows);
    const auto canRemove = [this, remove] { remove->setEnabled(!list_->IsNoSelection()); };
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, canRemove);
    connect(list_, &CQvListCtrlEx::cellEdited, this, &CAzimuthDistanceAngleDlg::Refresh);
    connect(corrects_, &QCheckBox::toggled, this, &CAzimuthDistanceAngleDlg::Refresh);
    // Rows follow their objects when the map changes. The measures are computed again only if at
    // least one point moved.
    connect(&Document(), &CTesseraDoc::objectsChanged, this, [this] {
        std::size_t moved = 0;
        for (CListPoint& row : list_->Rows())
            moved += row.FollowMap(Database());
        if (moved > 0)
            Refresh();
    });
    // Precision changes only the texts, so the list is redrawn without computing anything.
    for (QComboBox* decimals : {lengthDecimals_, angleDecimals_})
        connect(decimals, &QComboBox::currentIndexChanged, list_, [this] { list_->Refresh(); });
    // Adds the first empty row, and needs the list and the correction box to exist already.
    Refresh();
    canRemove();
    resize(760, 480);
}

void CAzimuthDistanceAngleDlg::MakeList()
{
    const auto number = [](const QString& title, int width) {
        return ListColumn{.title = title, .width = width, .right = true};
    };
    // The pointer to member lets X and Y share one function for showing and one for typing.
    const auto coordinate = [this](double CQvPoint2::*value) {
        return [this, value](const CListPoint& row) { return ListCell{Text(row.point.*value, Decimals())}; };
    };
    const auto typed = [this](double CQvPoint2::*value) {
        return [this, value](CListPoint& row, const std::string& text) {
            TakeCoordinate(row, value, text);
            return true;
        };
    };
    const auto angle = [this](double qv::AzimuthRow::*value) {
        // The box is read each time a cell is shown. MakeList runs before the box is made, so no
        // cell may be asked for until the constructor has filled it.
        return [this, value](const CListPoint& row) {
            return ListCell{Grads(row.measures.*value, angleDecimals_->currentData().toInt())};
        };
    };
    using Column = qv::TableList<CListPoint>::Column;
    std::vector<Column> columns;
    columns.push_back(
        {{.title = u"Kod"_s, .width = 80},
         [](const CListPoint& row) { return ListCell{row.code}; },
         [this](CListPoint& row, const std::string& code) {
             TakeCode(row, code);
             return true;
         },
         CellType::Text,
         [this](const std::string& code) { return qv::ChoosePointCode(Document().Register(), code, this); }});
    columns.push_back({{.title = u"Nazwa"_s, .width = 100},
                       [](const CListPoint& row) { return ListCell{row.name}; },
                       [this](CListPoint& row, const std::string& name) {
                           TakeName(row, name);
                           return true;
                       },
                       CellType::Text});
    columns.push_back({number(u"X"_s, 100), coordinate(&CQvPoint2::x), typed(&CQvPoint2::x), CellType::Real});
    columns.push_back({number(u"Y"_s, 100), coordinate(&CQvPoint2::y), typed(&CQvPoint2::y), CellType::Real});
    columns.push_back({number(u"Azymut [g]"_s, 95), angle(&qv::AzimuthRow::azimuth)});
    columns.back().look.tooltip = u"Azymut z tego punktu do poprzedniego"_s;
    columns.push_back({number(u"Odległość [m]"_s, 105), [this](const CListPoint& row) {
                           return ListCell{Text(row.measures.distance, lengthDecimals_->currentData().toInt())};
                       }});
    columns.push_back({number(u"Kąt [g]"_s, 95), angle(&qv::AzimuthRow::angle)});
    for (Column& column : columns)
        column.look.sortAs = SortAs::Nothing; // each point is measured from the one above it
    list_ = new qv::TableList<CListPoint>(std::move(columns), this);
    list_->setObjectName("points"_L1);
    list_->SetNextCell([this](const CListPoint& row, CellPlace edited) {
        // While the user is being asked which point is meant, no next cell is opened. GoOnBelow
        // continues once the answer is there.
        return names_.IsAsking() ? CellPlace{-1, 0} : CellAfter(edited, row);
    });
    qv::HintWhileEmpty(*list_, u"Wskaż punkty na mapie albo wpisz je w wierszach listy."_s, 1);
}

// Where Tab leads. A point that is found needs no more; the next one begins with what the user typed for this one: its
// code, its name or its coordinates.
CellPlace CAzimuthDistanceAngleDlg::CellAfter(CellPlace edited, const CListPoint& typed)
{
    enum Cell
    {
        Code,
        Name,
        X,
        Y
    };
    // From X it is always on to Y. A code or a name that found no point leads to the next column,
    // so after an unknown name the user types X.
    if (edited.column == X || (edited.column != Y && !typed.isFound))
        return {edited.row, edited.column + 1};
    // The row below opens at the code if one was typed here, at X if this point has no name, and
    // otherwise at the name.
    return {edited.row + 1, typed.isCodeTyped ? Code : typed.name.empty() ? X : Name};
}

qv::MapSteps CAzimuthDistanceAngleDlg::PickPoints()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    for (;;) {
        const std::vector<CListPoint>& rows = list_->Rows();
        // The last row waits for a place, so the point before it is the one in the second row from
        // the end. With a single row there is none, and a default point is passed.
        const CQvPoint2 last = rows.size() > 1 ? rows[rows.size() - 2].point : CQvPoint2();
        const auto picked = co_await map.PickPoint({.prompt = u"Wskaż punkt:"_s, .from = last});
        if (!picked)
            break;
        CListPoint row;
        row.point = picked->Place(Database());
        row.object = picked->Handle();
        // A vertex gives only its place and handle. Code and name are filled in just for objects
        // that are points of their own.
        if (const MapObject* object = picked->Object(Database()); object && !object->IsVertexPoint()) {
            row.code = object->code->name;
            row.name = Database().GetObjectName(*object);
        }
        // Takes the place of the waiting row, including anything typed in it. Refresh then adds a
        // new one, which the next turn of the loop fills.
        list_->Rows().back() = row;
        Refresh();
    }
}

void CAzimuthDistanceAngleDlg::RemoveRows()
{
    list_->RemoveSelectedRows();
    // Has to be tested before Refresh, which puts an empty row back, so the list would no longer
    // be empty.
    if (list_->Rows().empty())
        NothingToLose();
    Refresh();
}

void CAzimuthDistanceAngleDlg::TakeName(CListPoint& row, const std::string& name)
{
    // Cleared even if the name is only confirmed, so that CellAfter leads on to the coordinates.
    row.isFound = false;
    if (name == row.name)
        return;
    // Must be set before Find, since TakePoint drops an answer whose name differs from that of the
    // row.
    row.name = name;
    row.object = {};
    const CQvPoint2 before = std::exchange(row.point, {}); // belongs to another name
    // The code of the row tells points of one name apart, unless it was that of the former point.
    if (!Find(row, row.code) && !Find(row, {})) {
        // Neither search took the name up, so it names a new point: coordinates that stood in the
        // row are kept, and the code goes.
        row.code.clear();
        row.point = before;
    }
}

void CAzimuthDistanceAngleDlg::TakeCode(CListPoint& row, const std::string& code)
{
    row.isFound = false;
    const std::string typed = qv::ToUpper(code);
    // The code is compared in capitals, so typing the same one in small letters changes nothing.
    if (typed == row.code)
        return;
    // Coordinates in a row without a code are kept, as they may have been typed by hand.
    if (!row.code.empty())
        row.point = {}; // of an object with another code
    row.object = {};
    row.code = typed;
    // Decides where the next row opens, in CellAfter and in GoOnBelow. Emptying the code turns it
    // off.
    row.isCodeTyped = !typed.empty();
    Find(row, typed);
}

bool CAzimuthDistanceAngleDlg::Find(CListPoint& row, const std::string& code)
{
    // The index comes from the address, so the row has to be an element of the list itself and not
    // a copy.
    const auto index = static_cast<std::size_t>(&row - list_->Rows().data());
    const std::string name = row.name;
    // Holds the index and the name by value, because the answer may come after the rows were
    // replaced and a reference to the row would dangle.
    const auto take = [=, this](OBJHANDLE point) { TakePoint(index, name, point); };
    // The point of the row above goes along with the search, or a default point for the first row.
    // An empty name is not searched for.
    return !name.empty() && names_.Find(name, code, index > 0 ? list_->Rows()[index - 1].point : CQvPoint2(), take);
}

void CAzimuthDistanceAngleDlg::TakePoint(std::size_t row, const std::string& name, OBJHANDLE point)
{
    const MapObject* object = Database().GetLiveObject(point);
    // An answer that comes late may no longer fit: the object may be gone, the row removed, or
    // another name typed in it. It is then dropped.
    if (!object || row >= list_->Rows().size() || list_->Rows()[row].name != name)
        return;
    list_->Rows()[row].code = object->code->name;
    list_->Rows()[row].point = object->position;
    list_->Rows()[row].object = point;
    list_->Rows()[row].isFound = true;
    if (names_.IsAsking()) // else the cell is still being left
        GoOnBelow(row);
}

void CAzimuthDistanceAngleDlg::GoOnBelow(std::size_t row)
{
    // Comes first, because a point found for the last row needs a new row below it before editing
    // can start there.
    Refresh();
    activateWindow();
    const int next = list_->GetViewPos(static_cast<int>(row)) + 1;
    if (list_->Rows()[row].isCodeTyped)
        list_->StartEditExtCtrl(next, codeColumn);
    else
        list_->StartEditCtrl(next, nameColumn);
}

// A value that is only confirmed keeps the decimals that are not shown.
void CAzimuthDistanceAngleDlg::TakeCoordinate(CListPoint& row, double CQvPoint2::*coordinate, const std::string& typed)
{
    // With two decimals 100.1234 is shown as 100.12, and leaving that text as it is keeps
    // 100.1234.
    if (typed == Text(row.point.*coordinate, Decimals()))
        return;
    // Coordinates typed by hand no longer belong to the object, so its code and handle go. The
    // name stays as a label.
    row.code.clear();
    row.isCodeTyped = false;
    row.object = {};
    // Text that is not a number unsets the coordinate, which then shows as an empty cell.
    row.point.*coordinate = qv::ParseReal(typed).value_or(qv::NotSet);
}

void CAzimuthDistanceAngleDlg::Refresh()
{
    std::vector<CListPoint> rows = list_->Rows();
    // Keeps the rule that the last row has no place yet, also for an empty list. PickPoints writes
    // into that row and the report leaves it out.
    if (rows.empty() || rows.back().HasPlace())
        rows.emplace_back();
    QvPoints2 points;
    for (const CListPoint& row : rows)
        points.push_back(row.point);
    // A null pointer stands for distances without the correction of the projection.
    const auto measures = qv::ComputeAzimuths(points, corrects_->isChecked() ? &Database().GetJob().ucs : nullptr);
    std::vector<qv::DisplayItem> lines;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        rows[i].measures = measures[i];
        // The line starts at the row above, so the first row must come back without a distance.
        if (qv::IsSet(measures[i].distance))
            lines.push_back(qv::MapMarks::Line({CQvPoint3(points[i - 1]), CQvPoint3(points[i])},
                                               Document().GetSettings().markColour));
    }
    marks_.Show(std::move(lines));
    // With the same number of rows the contents are replaced in place and the selection is not
    // touched here. Only a row that was added gets selected.
    if (rows.size() == list_->Rows().size()) {
        list_->Rows() = std::move(rows);
        list_->Refresh();
    } else {
        list_->SetRows(std::move(rows));
        list_->SelectRow(list_->GetRowCount() - 1); // what is typed next belongs there
    }
}

void CAzimuthDistanceAngleDlg::accept()
{
    const auto target =
        qv::ChooseReportTarget(toFile_->isChecked() ? qv::ReportOutlet::File : qv::ReportOutlet::Viewer,
                               Document().GetPath().parent_path() / qv::PathFromText("Azymut odległość kąt"_pl), this);
    // Without a target nothing is written, and the dialog stays open with its list.
    if (!target)
        return;
    CQvReport report("Azymut, odległość, kąt"_pl, target->style);
    report.PutText(qv::FormatReportHeader(Database(), Document().GetPath(), "Azymut, odległość, kąt"_pl,
                                          corrects_->isChecked() ? "Odległość z poprawką odwzorowawczą\n"_pl : ""));
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"Kod", "Nazwa", "X", "Y", "Azymut [g]", "Odległość [m]"_pl, "Kąt [g]"_pl})
        report.Cell(title, {.isHeader = true});
    // Leaves out the last row, which waits for a point: three rows give two in the report. Adding
    // to i instead of subtracting from the size also holds for an empty list, where an unsigned
    // size would wrap round.
    for (std::size_t i = 0; i + 1 < list_->Rows().size(); ++i) {
        report.Row();
        // The texts come from the list, so the report has the same decimals as the screen. The
        // titles above must keep the order of the columns.
        for (int column = 0; column < list_->GetColumnCount(); ++column)
            report.Cell(list_->GetDisplayInfo(static_cast<int>(i), column).text,
                        {.across = column < 2 ? CQvReport::Left : CQvReport::Right});
    }
    // Only a finished report counts as saving the list. The dialog is not closed here, so more
    // points can be added afterwards.
    if (qv::FinishReport(report, *target))
        NothingToLose();
}
