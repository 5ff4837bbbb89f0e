/*
 * Cuts one reference line, which may be moved sideways, with a list of other lines and stores a
 * point at each crossing. Every change of the reference, the options or the list ends in Refresh,
 * which computes all crossings anew, keeps an empty row for typing and redraws the marks. Saving
 * copies the lines that cross into saved_ and walks through them with next_: SaveNext opens a
 * record for a point, or stores it directly once the user has chosen automatic storing, until the
 * window closes behind the last one.
 */
#include "gui/methods/methodintersectiondlg.h"

#include "core/editing/objectedit.h"
#include "gui/editing/record/record.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// Columns 0 to 3 hold code, name, X and Y of the first end, 4 to 7 those of the second, and 8 and
// 9 the crossing. The arithmetic on columns depends on this order.
constexpr int nameOfPoint = 1, cellsOfEnd = 4;

} // namespace

CMethodIntersectionDlg::CMethodIntersectionDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::MethodIntersection, "lineIntersection", u"Metoda przecięć linii"_s),
      reports_(place.Document()), marks_(place.View()), names_(place, *this)
{
    qv::Form form(this);
    qv::Form reference = form.Group(u"Linia odniesienia"_s);
    reference_ = Make<C2PntsListCtrl>("measuringLine", place, u"&Wskaż punkty>"_s);
    reference.Row(reference_);
    move_ = Fields().Real(Make<QLineEdit>("move"), offset_, {.decimals = 4, .dropsZeros = true});
    move_->setToolTip(u"Dodatnia wartość odsuwa linię w prawo"_s);
    reference.Row(u"&Odsuń [m]:"_s, move_);
    qv::Form cutting = form.Group(u"Linie tnące"_s);
    MakeList();
    cutting.Row(lines_);
    extends_ = Make<QCheckBox>("extends", u"&Przecinaj przedłużeniem"_s);
    auto* pick = Make<QPushButton>("pickLines", u"Wskaż &linie>"_s);
    auto* remove = Make<QPushButton>("remove", u"&Usuń linie"_s);
    cutting.Row(extends_);
    auto* show = Make<QPushButton>("show", u"Pokaż>"_s);
    cutting.Row(pick, remove, show);
    code_ = Make<CodeField>("codeField", Document().Register(), 2);
    form.Row(u"Kod:"_s, code_);
    form.Buttons({MakeOk(u"&Zapisz"_s), MakeCancel(u"&Anuluj"_s)});

    connect(reference_, &C2PntsListCtrl::linePicked, this, [this] {
        Refresh();
        lines_->setFocus();
    });
    connect(reference_, &C2PntsListCtrl::lineMoved, this, &CMethodIntersectionDlg::Refresh);
    connect(&Document(), &CTesseraDoc::objectsChanged, this, [this] {
        // Adds up instead of stopping at the first hit, because each end has to follow its own
        // object.
        std::size_t moved = 0;
        for (CLineRec& line : lines_->Rows())
            for (End* end : {&line.first, &line.second})
                moved += end->FollowMap(Database());
        if (moved > 0)
            Refresh();
    });
    connect(move_, &QLineEdit::textChanged, this, &CMethodIntersectionDlg::Refresh);
    connect(extends_, &QCheckBox::toggled, this, &CMethodIntersectionDlg::Refresh);
    connect(pick, &QPushButton::clicked, this, [this] { PickLines(); });
    connect(remove, &QPushButton::clicked, this, &CMethodIntersectionDlg::RemoveRows);
    connect(show, &QPushButton::clicked, this, [this] { LookAtMap(); });
    connect(lines_, &CQvListCtrlEx::cellEdited, this, &CMethodIntersectionDlg::Refresh);
    const auto canRemove = [this, remove] { remove->setEnabled(!lines_->IsNoSelection()); };
    // Crossing points are marked only for selected rows, so a new selection needs new marks.
    connect(lines_, &CQvListCtrlEx::selectedRowsChanged, this, [this, canRemove] {
        canRemove();
        ShowMarks();
    });
    // The signal comes only with a change of selection; the button's first state has to be set by
    // hand.
    canRemove();
    Refresh();
    resize(900, 560);
}

// The pointer to a member picks the end, so both halves of the list share one set of columns.
void CMethodIntersectionDlg::AddEndColumns(std::vector<qv::TableList<CLineRec>::Column>& columns, const QString& number,
                                           End CLineRec::*end)
{
    const auto shown = [this](double value) {
        return qv::IsSet(value) ? qv::FormatFixed(value, Document().GetSettings().coordinateDecimals) : std::string();
    };
    columns.push_back(
        {{.title = u"Kod"_s + number, .width = 65},
         [end](const CLineRec& line) { return ListCell{(line.*end).code}; },
         [this, end](CLineRec& line, const std::string& code) {
             TakeCode(line, end, code);
             return true;
         },
         CellType::Text,
         [this](const std::string& code) { return qv::ChoosePointCode(Document().Register(), code, this); }});
    columns.push_back({{.title = u"Nazwa"_s + number, .width = 75},
                       [end](const CLineRec& line) { return ListCell{(line.*end).name}; },
                       [this, end](CLineRec& line, const std::string& name) {
                           TakeName(line, end, name);
                           return true;
                       },
                       CellType::Text});
    for (const auto& [title, coordinate] : {std::pair(u"X"_s, &CQvPoint2::x), {u"Y"_s, &CQvPoint2::y}})
        columns.push_back({{.title = title + number, .width = 90, .right = true},
                           [=](const CLineRec& line) { return ListCell{shown((line.*end).point.*coordinate)}; },
                           [=](CLineRec& line, const std::string& typed) {
                               double& value = (line.*end).point.*coordinate;
                               // With two decimals, 12.3456 is shown as 12.35. Leaving the cell
                               // without a change hands back that text, and reading it would round
                               // the coordinate and cut the end off from its object.
                               if (typed == shown(value)) // keeps the decimals that are not shown
                                   return true;
                               (line.*end).code.clear();
                               (line.*end).object = {};
                               // A typed coordinate no longer belongs to the object, so its code
                               // and handle went first. Text that is no number leaves the
                               // coordinate not set.
                               value = qv::ParseReal(typed).value_or(qv::NotSet);
                               return true;
                           },
                           CellType::Real});
}

void CMethodIntersectionDlg::MakeList()
{
    std::vector<qv::TableList<CLineRec>::Column> columns;
    AddEndColumns(columns, u"1"_s, &CLineRec::first);
    AddEndColumns(columns, u"2"_s, &CLineRec::second);
    for (const auto& [title, coordinate] :
         {std::pair(u"X przecięcia"_s, &CQvPoint2::x), {u"Y przecięcia"_s, &CQvPoint2::y}})
        columns.push_back({{.title = title, .width = 95, .right = true},
                           [this, coordinate](const CLineRec& line) {
                               return ListCell{line.crossing
                                                   ? qv::FormatFixed((*line.crossing).*coordinate,
                                                                     Document().GetSettings().coordinateDecimals)
                                                   : std::string()};
                           },
                           {},
                           {}});
    lines_ = new qv::TableList<CLineRec>(std::move(columns), this);
    lines_->setObjectName("lines"_L1);
    // Chooses the cell to edit after the one just left. While the name lookup is still asking,
    // there is none: the answer goes on by itself through GoOnBehind.
    lines_->SetNextCell([this](const CLineRec& line, CellPlace edited) {
        if (names_.IsAsking())
            return CellPlace{-1, 0};
        // A point that is found needs no more.
        const bool isFound = edited.column % cellsOfEnd <= nameOfPoint &&
                             (edited.column < cellsOfEnd ? line.first : line.second).isFound;
        // A found point has its coordinates already, so X and Y are skipped: from column 1 the
        // next is (1 / 4 + 1) * 4 = 4, the code of the second end. From column 2, or when nothing
        // was found, it is simply the next column.
        return CellPlace{edited.row, isFound ? (edited.column / cellsOfEnd + 1) * cellsOfEnd : edited.column + 1};
    });
    qv::HintWhileEmpty(*lines_, u"Wskaż linie na mapie albo wpisz ich punkty w wierszach listy."_s, 1);
}

// Looks for the point first with the code in the row and then by name alone. When both fail, the
// name stays as typed, and the end keeps its former place as a free point without a code.
void CMethodIntersectionDlg::TakeName(CLineRec& line, End CLineRec::*end, const std::string& name)
{
    End& typed = line.*end;
    // Cleared even when the name is unchanged, so that going through a cell again leads on to the
    // coordinates and does not skip them.
    typed.isFound = false;
    if (name == typed.name)
        return;
    typed.name = name;
    typed.object = {};
    const CQvPoint2 before = std::exchange(typed.point, {}); // belongs to another name
    // The code tells points of one name apart, unless it was that of the former point.
    if (!Find(line, end, typed.code) && !Find(line, end, {})) {
        typed.code.clear();
        // Keeps coordinates that were typed before the point got its name.
        typed.point = before;
    }
}

// The code is compared in capitals, so typing the same one in small letters changes nothing. It
// stays in the row even when no point is found with it.
void CMethodIntersectionDlg::TakeCode(CLineRec& line, End CLineRec::*end, const std::string& code)
{
    End& typed = line.*end;
    typed.isFound = false;
    const std::string capitals = qv::ToUpper(code);
    if (capitals == typed.code)
        return;
    // Without a code the coordinates may have been typed by hand, and then they are kept.
    if (!typed.code.empty())
        typed.point = {}; // of an object with another code
    typed.object = {};
    typed.code = capitals;
    Find(line, end, capitals);
}

// True when the lookup has taken up the name; an empty name is not looked up. The point itself
// arrives through the callback, during the call or after a question to the user.
bool CMethodIntersectionDlg::Find(CLineRec& line, End CLineRec::*end, const std::string& code)
{
    const std::string name = (line.*end).name;
    // The index comes from the address, so the line must be an element of the list's own rows and
    // not a copy. The callback holds the index and not the reference, since Refresh may replace
    // the rows before the answer comes.
    const auto row = static_cast<std::size_t>(&line - lines_->Rows().data());
    const auto take = [=, this](OBJHANDLE point) {
        const MapObject* object = Database().GetLiveObject(point);
        // The answer is dropped if the object has been erased, the row is gone or another name
        // stands there by now.
        if (!object || row >= lines_->Rows().size() || (lines_->Rows()[row].*end).name != name)
            return;
        End& found = lines_->Rows()[row].*end;
        found.code = object->code->name;
        found.point = object->position;
        found.object = point;
        found.isFound = true;
        if (names_.IsAsking()) // else the cell is still being left
            GoOnBehind(row, end);
    };
    const End& other = end == &CLineRec::first ? line.second : line.first;
    // The lookup is given a place close to the line: the other end if that has one, else the
    // second end of the row above. The first row has no row above, so it passes the other end even
    // when it is not set.
    const CQvPoint2 last = other.HasPlace() || row == 0 ? other.point : lines_->Rows()[row - 1].second.point;
    return !name.empty() && names_.Find(name, code, last, take);
}

// Goes on from the first end to the code of the second, and from the second to the row below.
// Refresh has to come first, as it may be what adds that row.
void CMethodIntersectionDlg::GoOnBehind(std::size_t row, End CLineRec::*end)
{
    Refresh();
    activateWindow();
    // Cells are addressed by their position in the view, which need not be the index among the
    // rows.
    const int place = lines_->GetViewPos(static_cast<int>(row));
    if (end == &CLineRec::first)
        lines_->StartEditExtCtrl(place, cellsOfEnd);
    else
        lines_->StartEditExtCtrl(place + 1, 0);
}

// Asks for one line after another until the user gives up. A side of an object gives both ends at
// one click, and a first point left without a second ends the picking, with nothing added for it.
qv::MapSteps CMethodIntersectionDlg::PickLines()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    const auto end = [this](const qv::PickedPoint& picked) {
        End made;
        made.point = picked.Place(Database());
        made.object = picked.Handle();
        // A free place or a vertex of another object gets neither code nor name, only its
        // coordinates and the handle that was picked.
        if (const MapObject* object = picked.Object(Database()); object && !object->IsVertexPoint()) {
            made.code = object->code->name;
            made.name = Database().GetObjectName(*object);
        }
        return made;
    };
    for (;;) {
        std::vector<qv::PickedPoint> ends =
            co_await map.PickPointOrSide({.prompt = u"Wskaż pierwszy punkt linii pomiarowej:"_s});
        if (ends.size() == 1)
            if (const auto second = co_await map.PickPoint(
                    {.prompt = u"Wskaż drugi punkt linii pomiarowej:"_s, .from = ends.front().Place(Database())}))
                ends.push_back(*second);
        if (ends.size() != 2)
            break;
        // Goes in before the last row, which Refresh keeps for typing; the list must therefore
        // have at least one row here.
        lines_->Rows().insert(lines_->Rows().end() - 1, {end(ends[0]), end(ends[1])});
        Refresh();
    }
}

qv::MapSteps CMethodIntersectionDlg::LookAtMap()
{
    const qv::Suspended hidden(*this);
    co_await Map().Look(std::vector<OBJHANDLE>());
}

void CMethodIntersectionDlg::RemoveRows()
{
    lines_->RemoveSelectedRows();
    // Has to be asked before Refresh, which puts an empty row back and so makes the list look
    // filled.
    if (lines_->Rows().empty())
        NothingToLose();
    Refresh();
}

// The line that is really cut: the picked one moved by the offset, to the right if positive. There
// is none while the picked line is incomplete or the offset cannot be read, and then no row has a
// crossing.
std::optional<qv::Line> CMethodIntersectionDlg::Reference() const
{
    const auto move = qv::TypedReal(*move_);
    if (!reference_->IsComplete() || !move)
        return std::nullopt;
    return qv::MovedSideways({reference_->GetFirstPoint(), reference_->GetSecondPoint()}, *move);
}

void CMethodIntersectionDlg::Refresh()
{
    std::vector<CLineRec> rows = lines_->Rows();
    // After the last row gets its second end, an empty one follows; a last row that is still being
    // typed is enough by itself.
    if (rows.empty() || rows.back().IsComplete())
        rows.emplace_back();
    const auto reference = Reference();
    // With extensions, a crossing beyond the ends of the lines counts too; otherwise it must lie
    // within both.
    const auto where = extends_->isChecked() ? qv::Crossing::OfExtensions : qv::Crossing::WithinBoth;
    for (CLineRec& line : rows)
        line.crossing = reference && line.IsComplete()
                            ? qv::Intersect(*reference, {line.first.point, line.second.point}, where)
                            : std::nullopt;
    // With the number of rows unchanged they are replaced in place, and the last row is not
    // selected, so an edit in the middle of the list does not send the user to its end.
    if (std::ssize(rows) == lines_->GetRowCount()) {
        lines_->Rows() = std::move(rows);
        lines_->Refresh();
    } else {
        lines_->SetRows(std::move(rows));
        lines_->SelectRow(lines_->GetRowCount() - 1); // what is typed next belongs there
    }
    ShowMarks();
}

// Draws the moved reference and not the picked one, then the complete cutting lines, and on top
// the crossings of the selected rows.
void CMethodIntersectionDlg::ShowMarks()
{
    const qv::Colour base = Document().GetSettings().markColour, other = Document().GetSettings().auxiliaryMarkColour;
    std::vector<qv::DisplayItem> items;
    if (const auto reference = Reference())
        items.push_back(qv::MapMarks::Line({CQvPoint3(reference->from), CQvPoint3(reference->to)}, base));
    for (const CLineRec& line : lines_->Rows())
        if (line.IsComplete()) {
            items.push_back(qv::MapMarks::Line({CQvPoint3(line.first.point), CQvPoint3(line.second.point)}, other));
            if (line.crossing) // also where only the extension gets there
                items.push_back(
                    qv::MapMarks::Line({CQvPoint3(line.second.point), CQvPoint3(*line.crossing)}, other, 1));
        }
    for (const int row : lines_->GetSelected())
        if (const CLineRec& line = lines_->Rows()[static_cast<std::size_t>(row)]; line.crossing)
            items.push_back(qv::MapMarks::Point(*line.crossing, base));
    marks_.Show(std::move(items));
}

void CMethodIntersectionDlg::accept()
{
    if (!Fields().Store() || !code_->Require("Błędny kod obiektu punktowego."_pl))
        return;
    // A copy, because storing a point changes objects on the map and may bring on a Refresh of the
    // rows; next_ must keep counting through the same lines.
    saved_.clear();
    std::ranges::copy_if(lines_->Rows(), std::back_inserter(saved_),
                         [](const CLineRec& line) { return line.crossing.has_value(); });
    if (saved_.empty()) {
        QvMessageBox(u"Żadna linia tnąca nie przecina linii odniesienia."_s);
        return;
    }
    if (!MayLeaveOut())
        return;
    next_ = 0;
    // The first point is shown in its record in any case; only there can the user choose automatic
    // storing.
    isAuto_ = false;
    hide();
    SaveNext();
}

// The window closes behind the points, and the other lines with it.
bool CMethodIntersectionDlg::MayLeaveOut()
{
    if (!HasEntered())
        return true;
    // The empty row for typing does not count as a line left out, but a single name or place in a
    // row does.
    const auto isTyped = [](const End& end) { return end.HasPlace() || !end.name.empty(); };
    QStringList rows;
    std::vector<int> places;
    for (std::size_t i = 0; i < lines_->Rows().size(); ++i)
        if (const CLineRec& line = lines_->Rows()[i]; !line.crossing && (isTyped(line.first) || isTyped(line.second))) {
            // Positions in the view start at 0 and the user counts from 1, so the message names
            // the rows as they stand on the screen.
            places.push_back(lines_->GetViewPos(static_cast<int>(i)));
            rows << QString::number(places.back() + 1);
        }
    if (places.empty())
        return true;
    lines_->SelectRow(places.front());
    return QvAskYesNo(u"Linie tnące, które nie dają punktu, bo nie przecinają linii odniesienia: %1 (wiersze: %2).\n"
                      "Zapisać pozostałe?"_s.arg(places.size())
                          .arg(rows.join(u", "_s)),
                      QvButton::No);
}

// Needs next_ to point at a line still to be stored, and the code that accept has checked. Only
// the position in the plane is known; no height is set here.
MapObject CMethodIntersectionDlg::Prepared() const
{
    MapObject object = series_->Next(Database(), *code_->Get());
    object.position = *saved_[next_].crossing;
    return qv::WithJobData(Database(), std::move(object));
}

// Serves both the record and the loop in SaveNext. After a refusal next_ stays where it was, so
// the same point can be offered again.
CQvError CMethodIntersectionDlg::Store(const MapObject& object, bool isAuto)
{
    isAuto_ = isAuto;
    qv::ObjectEdit edit(Database());
    edit.BeginNew(object);
    const qv::Result<OBJHANDLE> added = edit.Commit();
    if (added.IsError())
        return added.error;
    // Has to come before next_ moves on, because Report takes the cutting line from saved_[next_].
    Report(*Database().GetObjectByHandle(added.value));
    ++next_;
    return {};
}

// Each record that closes as done calls this again. Of five lines with automatic storing chosen in
// the second record, the first two are stored from records, next_ is then 2, the loop stores the
// other three and the window closes.
void CMethodIntersectionDlg::SaveNext()
{
    while (isAuto_ && next_ < saved_.size())
        if (const CQvError error = Store(Prepared(), true); error.IsError()) {
            DisplayError(error);
            // Ends the loop with next_ unchanged, so the record below opens with the refused
            // point.
            isAuto_ = false; // the user sees the point that was refused
        }
    if (next_ == saved_.size()) {
        done(Accepted);
        return;
    }
    qv::RecordRequest request;
    request.mode = qv::RecordMode::Complete;
    request.prepared = Prepared();
    request.offersAuto = true;
    request.series = series_;
    request.opener = this;
    // The record stores through this function, so a refusal goes back to it and its choice of
    // automatic storing is remembered here.
    request.store = [this](const MapObject& object, bool isAuto) { return Store(object, isAuto); };
    // The guarded pointer covers a dialog that is gone before the record closes.
    request.closed = [self = QPointer(this)](bool isDone) {
        if (self && isDone)
            self->SaveNext();
        else if (self)
            self->GivenUp();
    };
    OpenRecord(Place(), std::move(request));
}

// Dropping the work closes the window, but points already stored stay in the database. If the user
// would rather keep it, the record of the same point opens again, or the list returns when nothing
// has been stored yet.
void CMethodIntersectionDlg::GivenUp()
{
    if (MayDropWork())
        done(Rejected);
    else if (next_ > 0) // back among the lines he would store the first points once more
        SaveNext();
    else
        show();
}

// Gives the line as it was picked, with its own coordinates and length; the sideways move follows
// as a row of its own.
void CMethodIntersectionDlg::StartReport()
{
    CQvReport& report = reports_.StartReportEntry();
    const int decimals = Document().GetSettings().coordinateDecimals;
    report.PutText("Raport z metody przecięć prostych"_pl, {.style = CQvReport::Bold});
    report.Table(CQvReport::TableStyle::Plain);
    report.Row();
    report.Cell("Linia odniesienia:", {.columnSpan = 6});
    reference_->Report(report, {"Punkt początkowy:"_pl, "Punkt końcowy:"_pl});
    report.Row();
    report.Cell("Odległość obliczona:"_pl);
    report.Cell(reference_->Length(), decimals, {.across = CQvReport::Right});
    report.Row();
    report.Cell("Odsunięcie:"_pl);
    report.Cell(FromQt(move_->text()), {.across = CQvReport::Right});
}

void CMethodIntersectionDlg::Report(const MapObject& object)
{
    // The heading with the reference line is written once, and the points that follow go under it.
    if (std::exchange(isNewEntry_, false))
        StartReport();
    CQvReport& report = reports_.Report();
    const int decimals = Document().GetSettings().coordinateDecimals;
    const CLineRec& line = saved_[next_];
    report.Table(CQvReport::TableStyle::Plain);
    report.Row();
    report.Cell("Linia tnąca:"_pl, {.columnSpan = 5});
    for (const auto& [title, end] :
         {std::pair("Punkt początkowy:"_pl, &line.first), {"Punkt końcowy:"_pl, &line.second}}) {
        report.Row();
        for (const std::string& cell :
             {std::string(title), end->code, end->name, "X = " + qv::FormatFixed(end->point.x, decimals),
              "Y = " + qv::FormatFixed(end->point.y, decimals)})
            report.Cell(cell);
    }
    report.Row();
    report.Cell("Odległość obliczona:"_pl);
    report.Cell(GMVectLen(line.first.point, line.second.point), decimals, {.across = CQvReport::Right});
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"Kod", "Nazwa", "X", "Y", "Odległość od początku linii tnącej"_pl})
        report.Cell(title, {.isHeader = true});
    report.Row();
    report.Cell(object.code->name);
    report.Cell(Database().GetObjectName(object));
    // Behind the beginning of the line, seen from its end, the distance is negative.
    const CQvPoint2 start = line.first.point, crossing = *line.crossing;
    // The sign of this scalar product tells on which side of the start the crossing lies. For a
    // line from (0, 0) to (10, 0), a crossing at (4, 0) gives 40 and the distance 4; one at (-3,
    // 0) gives -30 and the distance -3.
    const double ahead = (crossing.x - start.x) * (line.second.point.x - start.x) +
                         (crossing.y - start.y) * (line.second.point.y - start.y);
    const double distance = GMVectLen(start, crossing) * (ahead < 0 ? -1 : 1);
    for (const double value : {crossing.x, crossing.y, distance})
        report.Cell(value, decimals, {.across = CQvReport::Right});
}
