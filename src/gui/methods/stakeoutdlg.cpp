/*
 * Keeps the point list, the buttons, the map sketch and the report of a stake-out window, while
 * derived classes supply the computation, the sketch items and the report text through virtual
 * methods. The rows of the list are the data: AddPoints brings them in, ChangePoint gives them
 * their kind and value, and Run passes a copy to Compute. Whatever makes results stale goes
 * through Reset, which clears them and takes a kept sketch off the map. The flag isComputed_
 * governs the report and sketch buttons. Finish has to run first, since it creates the list that
 * nearly everything here reads.
 */
#include "gui/methods/stakeoutdlg.h"

#include "core/register/alignments.h"
#include "gui/editing/record/record.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/methods/oppositechangepoint.h"
#include "gui/shell/documentdrawing.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QLineEdit>
#include <QPushButton>

#include <algorithm>
#include <cmath>
#include <unordered_set>

using namespace Qt::StringLiterals;
using Kind = CQvOppositePoint::Kind;

namespace {

constexpr double usualTextHeight = 1.8; // millimetres of the map

// Carries over strokes and texts and leaves out items of other kinds; of a stroke's pen only the
// colour survives.
std::vector<JobDrawing::Element> AsDrawing(const std::vector<qv::DisplayItem>& items)
{
    std::vector<JobDrawing::Element> elements;
    for (const qv::DisplayItem& item : items)
        if (const auto* line = std::get_if<qv::StrokeItem>(&item)) {
            elements.emplace_back(CPrimPolyline{{line->pen.colour}, line->points});
        } else if (const auto* text = std::get_if<qv::TextItem>(&item)) {
            CPrimText label{{text->colour}};
            label.text = text->text;
            label.position = text->position;
            label.height = text->height;
            // Label takes a quarter turn off the upright azimuth to get its angle, so for its
            // texts this sum gives that azimuth back.
            label.angle = text->angle + qv::Pi / 2; // the azimuth of the writing
            label.horizontalAlignment =
                text->horizontal == qv::TextItem::Horizontal::Right ? qv::alignments::Right : qv::alignments::Left;
            elements.emplace_back(std::move(label));
        }
    return elements;
}

} // namespace

StakeOutDlg::StakeOutDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title)
    : MapDialog(place, number, name, title), textHeight_(usualTextHeight)
{
}

// A kept sketch stays on the map for the printout.
StakeOutDlg::~StakeOutDlg() = default;

const MapObject* StakeOutDlg::ObjectOf(const CQvOppositePoint& point) const
{
    // The point keeps the handle as an int, as AddPoints stored it. Going back through uint32_t
    // restores a handle with the top bit set, which is negative as an int. The result is null once
    // the object is no longer live, so callers test it.
    return Database().GetLiveObject(OBJHANDLE::FromValue(static_cast<std::uint32_t>(point.object)));
}

QComboBox* StakeOutDlg::MakeDecimals(const char* name, int usual)
{
    auto* list = Make<CQvComboBox>(name);
    QString text = u"0"_s;
    for (int decimals = 0; decimals <= 8; ++decimals) {
        list->addItem(text, decimals);
        // Each text grows out of the one before: "0", ".1", ".12" and so on up to ".12345678" for
        // 8 decimals.
        text = decimals == 0 ? u".1"_s : text + QString::number(decimals + 1);
    }
    // Index and number of decimals coincide, so `usual` serves directly as the index; outside 0 to
    // 8 it becomes 2.
    list->setCurrentIndex(usual >= 0 && usual <= 8 ? usual : 2);
    // Connected after the box is filled and set, so that building it does not refresh the list.
    // Finish creates the list before it calls addFields, which makes list_ valid for boxes built
    // there.
    connect(list, &QComboBox::currentIndexChanged, this, [this] { list_->Refresh(); });
    return list;
}

std::string StakeOutDlg::Text(double value, const QComboBox* decimals) const
{
    return qv::IsSet(value) ? qv::FormatFixed(value, decimals->currentData().toInt()) : std::string();
}

std::vector<StakeOutDlg::Column> StakeOutDlg::PointColumns() const
{
    const auto role = [](const CQvOppositePoint& point) {
        return ListCell{point.kind == Kind::Start       ? "Stanowisko"
                        : point.kind == Kind::Reference ? FromQt(u"Nawiązanie"_s)
                                                        : "Punkt"};
    };
    // Code and name are looked up on the map for each cell, not kept in the row. A point whose
    // object is gone gets empty cells until FollowPoints removes it.
    const auto object = [this](auto text) {
        return [this, text](const CQvOppositePoint& point) {
            const MapObject* one = ObjectOf(point);
            return ListCell{one ? text(*one) : std::string()};
        };
    };
    // Coordinates come from the row's own copy, the place that was computed with; FollowPoints
    // brings it into line with the map.
    const auto coordinate = [this](double CQvPoint2::*value) {
        return [this, value](const CQvOppositePoint& point) {
            return ListCell{qv::FormatFixed(point.point.*value, Document().GetSettings().coordinateDecimals)};
        };
    };
    const auto metres = [](const QString& title) {
        return ListColumn{.title = title, .width = 95, .sortAs = SortAs::Value, .right = true};
    };
    return {{{.title = u"Rola"_s, .width = 95}, role},
            {{.title = u"Kod"_s, .width = 75}, object([](const MapObject& one) { return one.code->name; })},
            {{.title = u"Nazwa"_s, .width = 85},
             object([this](const MapObject& one) { return Database().GetObjectName(one); })},
            {metres(u"X"_s), coordinate(&CQvPoint2::x)},
            {metres(u"Y"_s), coordinate(&CQvPoint2::y)}};
}

// The order of steps matters: the list must exist before addFields and the signal connections use
// it, and MakeButtons must come before UpdateButtons, because the button pointers have no value
// until then.
void StakeOutDlg::Finish(std::vector<Column> valueColumns, const std::function<void(qv::Form&, qv::Form&)>& addFields)
{
    std::vector<Column> columns = PointColumns();
    for (Column& column : valueColumns)
        columns.push_back(std::move(column));
    list_ = new qv::TableList<CQvOppositePoint>(std::move(columns), this);
    list_->setObjectName("points"_L1);
    qv::HintWhileEmpty(*list_,
                       u"Wybierz punkty. Potem oznacz wśród nich stanowisko i nawiązanie przyciskiem 'Zmień...'."_s);
    qv::Form form(this);
    form.Row(list_);
    MakeButtons(form);
    QList<qv::Form> halves = form.Columns(2);
    addFields(halves[0], halves[1]);
    auto* textHeight = MakeTextHeight();
    halves[1].Row(u"Wys. &tekstów [mm]:"_s, textHeight);
    // Later, since it may ask: the field is also left while windows change places, and none may open then.
    const auto take = [this] {
        // A new text height redraws only a sketch that already lies on the map; otherwise it just
        // waits for the next one.
        if (Fields().Store() && !sketch_.empty())
            KeepSketch();
    };
    connect(textHeight, &QLineEdit::editingFinished, this, take, Qt::QueuedConnection);
    auto* close = MakeCancel(u"&Zamknij"_s);
    close->setAutoDefault(false); // Enter in a field is no reason to lose the list
    form.Buttons({close});
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, &StakeOutDlg::UpdateButtons);
    connect(list_, &CQvListCtrlEx::cellActivated, this, &StakeOutDlg::ChangePoint);
    // Edits on the map reach the list at once, so results for a moved station do not wait for the
    // next computation to disappear.
    connect(&Document(), &CTesseraDoc::objectsChanged, this, &StakeOutDlg::FollowPoints);
    UpdateButtons();
    resize(820, 560);
}

QLineEdit* StakeOutDlg::MakeTextHeight()
{
    auto* edit = Make<QLineEdit>("textHeight");
    const auto show = [this, edit] { edit->setText(ToQt(qv::FormatGeneral(textHeight_))); };
    // An emptied field hands back no action, so textHeight_ keeps its former value.
    Fields().Add(edit, show, [this, edit, show]() -> qv::Binder::Reading {
        if (edit->text().isEmpty())
            return {};
        const double typed = qv::TypedReal(*edit).value_or(0);
        return {{}, [this, show, typed] {
                    // Text that is no number was read as 0, and 0 or less brings back the usual
                    // 1.8 mm. Calling show again puts the value really taken into the field.
                    textHeight_ = typed > 0 ? typed : usualTextHeight;
                    show();
                }};
    });
    return edit;
}

void StakeOutDlg::MakeButtons(qv::Form& form)
{
    const auto button = [this](const char* name, const QString& text, auto run) {
        auto* made = Make<QPushButton>(name, text);
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, run);
        return made;
    };
    auto* choose = button("choose", u"&Wybierz>"_s, [this] { ChoosePoints(); });
    remove_ = button("remove", u"&Usuń"_s, [this] { RemovePoints(); });
    change_ = button("change", u"Z&mień..."_s, [this] { ChangePoint(); });
    find_ = button("find", u"Z&najdź>"_s, [this] { FindPoint(); });
    more_ = button("more", u"W&ięcej..."_s, [this] { ShowRecord(); });
    // These need what stands in the fields.
    const auto result = [&, this](const char* name, const QString& text, auto run) {
        return button(name, text, [this, run] {
            if (Fields().Store())
                run();
        });
    };
    // WarnOfExceeded follows whether or not Run succeeded, so an override cannot take fresh
    // results for granted.
    compute_ = result("compute", u"&Oblicz"_s, [this] {
        Run();
        WarnOfExceeded();
    });
    report_ = result("report", u"&Raport..."_s, [this] { WriteReport(); });
    mark_ = result("mark", u"Z&aznacz"_s, [this] { KeepSketch(); });
    show_ = result("show", u"&Pokaż>"_s, [this] { ShowSketch(); });
    form.Row(choose, remove_, change_, find_, more_);
    form.Row(compute_, report_, mark_, show_);
}

// Derives the state of the buttons from selection, rows and isComputed_, so it has to be called
// after a change to any of these.
void StakeOutDlg::UpdateButtons()
{
    const Points& points = GetPoints();
    const auto has = [&points](Kind kind) {
        return std::ranges::find(points, kind, &CQvOppositePoint::kind) != points.end();
    };
    remove_->setEnabled(!list_->IsNoSelection());
    change_->setEnabled(list_->IsSingleSelection());
    more_->setEnabled(list_->IsSingleSelection());
    find_->setEnabled(!points.empty());
    // One station and one reference are enough; a list without further points can be computed too.
    compute_->setEnabled(has(Kind::Start) && has(Kind::Reference));
    for (QPushButton* needsResults : {report_, mark_, show_})
        needsResults->setEnabled(isComputed_);
}

void StakeOutDlg::ChoosePoints()
{
    ObjectChoice choice;
    choice.limits.kind = OBJSEL::Points;
    choice.chosen = [this](const std::vector<OBJHANDLE>& objects) { AddPoints(objects); };
    SelectObjectsFor(*this, Place(), std::move(choice));
}

void StakeOutDlg::AddPoints(const std::vector<OBJHANDLE>& objects)
{
    Points points = GetPoints();
    std::unordered_set<int> known;
    for (const CQvOppositePoint& point : points)
        known.insert(point.object);
    for (const OBJHANDLE handle : objects) {
        const int object = static_cast<int>(handle.Value());
        // insert fails both for a point already in the list and for one that comes twice in the
        // same choice, so an object gets no second row.
        if (!known.insert(object).second)
            continue;
        CQvOppositePoint point;
        point.object = object;
        point.point = CQvPoint3(Database().GetObjectByHandle(handle)->position);
        points.push_back(point);
    }
    // Results of the other rows are kept, as a new point changes nothing they were computed from.
    list_->SetRows(std::move(points));
    UpdateButtons();
}

void StakeOutDlg::RemovePoints()
{
    bool wasNeeded = false;
    // Asked before the rows go, since their kinds cannot be read afterwards. Removing a point of
    // kind New leaves the other results valid; removing a station or a reference takes away what
    // they rest on.
    for (const int row : list_->GetSelected())
        wasNeeded |= GetPoints()[static_cast<std::size_t>(row)].kind != Kind::New;
    list_->RemoveSelectedRows();
    if (wasNeeded)
        Reset();
    if (GetPoints().empty())
        NothingToLose();
    UpdateButtons();
}

void StakeOutDlg::ChangePoint()
{
    CQvOppositePoint* point = list_->SelectedRow();
    const MapObject* object = point ? ObjectOf(*point) : nullptr;
    if (!object)
        return;
    // Looks for this kind among the other rows, leaving out the edited one by its address. With
    // row 0 as the station, changing row 2 finds it and bars a second station, while changing row
    // 0 finds none and lets it stay one.
    const auto other = [&](Kind kind) {
        return std::ranges::find_if(list_->Rows(),
                                    [&](const CQvOppositePoint& one) { return &one != point && one.kind == kind; });
    };
    const auto end = list_->Rows().end();
    COppositeChangePoint::Rules rules;
    rules.code = ToQt(object->code->name);
    rules.name = ToQt(Database().GetObjectName(*object));
    rules.decimals = Document().GetSettings().coordinateDecimals;
    // MayHaveManyReferences tells the two measurements apart. With many references the given value
    // is a direction in grads that belongs to a reference; with a single one it is a running
    // measure in metres, which the station has as well.
    rules.valueLabel = MayHaveManyReferences() ? u"&Kierunek nawiązania [g]:"_s : u"&Miara bieżąca [m]:"_s;
    rules.canBeStation = other(Kind::Start) == end;
    rules.canBeReference = MayHaveManyReferences() || other(Kind::Reference) == end;
    rules.stationHasValue = !MayHaveManyReferences();
    rules.value = GivenValue();
    // Evaluated when the dialog asks for it. Without another point as the station there is nothing
    // to measure from, so the proposal stays unset.
    rules.proposal = [&] {
        const auto station = other(Kind::Start);
        return station == end ? qv::NotSet : ProposeValue(*point, *station);
    };
    if (COppositeChangePoint(*point, rules, this).exec() == QDialog::Accepted) {
        // Any accepted dialog drops the results, even when the point was and remains an ordinary
        // one.
        Entered();
        Reset();
    }
    UpdateButtons();
}

qv::MapSteps StakeOutDlg::FindPoint()
{
    // This object lives in the coroutine's frame, so it holds across the co_await until the
    // picking is over, also on the early return.
    const qv::Suspended hidden(*this);
    qv::PointAsk ask;
    ask.prompt = u"Wskaż punkt:"_s;
    ask.takesPlaces = false;
    const qv::MapAsker map(Place(), list_); // for the list: the point is in it already
    const auto picked = co_await map.PickPoint(ask);
    if (!picked)
        co_return;
    // Searched only after the pick, so that the index fits the rows as they are then. It counts in
    // data order, and GetViewPos turns it into the place in the sorted view.
    const auto row =
        std::ranges::find(GetPoints(), static_cast<int>(picked->Handle().Value()), &CQvOppositePoint::object);
    if (row == GetPoints().end())
        QvMessageBox(u"Wskazanego punktu nie ma na liście."_s);
    else
        list_->SelectRow(list_->GetViewPos(static_cast<int>(row - GetPoints().begin())));
}

void StakeOutDlg::ShowRecord()
{
    const CQvOppositePoint* point = list_->SelectedRow();
    if (!point || !ObjectOf(*point))
        return;
    qv::RecordRequest request;
    request.object = ObjectOf(*point)->handle;
    request.opener = this;
    OpenRecord(Place(), std::move(request));
}

void StakeOutDlg::Run()
{
    // Erased points go and moved ones get their present place before anything is computed. If a
    // station or reference was erased or a point moved, the old results are gone even if Compute
    // then fails.
    FollowPoints();
    // Compute works on a copy. On an error the copy is dropped, and the rows and isComputed_ stay
    // as they were.
    Points points = GetPoints();
    if (const CQvError error = Compute(points); error.IsError()) {
        DisplayError(error);
        return;
    }
    // Has to be set before UpdateButtons, which enables the report and sketch buttons by it.
    isComputed_ = true;
    list_->SetRows(std::move(points));
    UpdateButtons();
}

void StakeOutDlg::Reset()
{
    // The flag falls before the clearing starts, so a further Reset only refreshes the list and
    // the buttons. The kept sketch goes together with the results it shows.
    if (std::exchange(isComputed_, false)) {
        ClearResults(list_->Rows());
        DropSketch();
    }
    list_->Refresh();
    UpdateButtons();
}

// What was computed for the former place of a point would be set out on the ground.
void StakeOutDlg::FollowPoints()
{
    std::vector<int> gone;
    bool areMoved = false;
    for (int row = 0; row < std::ssize(GetPoints()); ++row) {
        CQvOppositePoint& point = list_->Rows()[static_cast<std::size_t>(row)];
        const MapObject* object = ObjectOf(point);
        if (!object) {
            // Only noted here: removing rows inside the loop would shift the indexes of those
            // behind.
            gone.push_back(row);
        } else if (!point.point.EqualsXY(object->position, 0)) {
            // With a tolerance of 0 even the smallest shift in x or y leads here; the height is
            // not compared.
            point.point = CQvPoint3(object->position);
            areMoved = true;
        }
    }
    if (!gone.empty()) {
        // RemovePoints works on the selection, so the erased rows are selected first. It also
        // resets the results when a station or a reference is among them.
        list_->SetSelected(gone);
        RemovePoints();
    }
    // One Reset serves all moved points, and ClearResults then sees only the rows that remain.
    if (areMoved)
        Reset();
}

double StakeOutDlg::TextHeight() const
{
    const auto scale = static_cast<CQvBaseScale::QvScales>(Database().GetJob().mapScale);
    // Turns millimetres of the map into metres on the ground: with a scale denominator of 500, 1.8
    // mm gives 1.8 * 500 / 1000 = 0.9 m.
    return textHeight_ * CQvScale::GetScaleDenom(scale) / 1000;
}

void StakeOutDlg::DropSketch()
{
    // The handles leave sketch_ as they are passed on, so a second call has nothing left to
    // remove.
    if (!sketch_.empty())
        qv::RemoveFromDrawing(Document(), std::exchange(sketch_, {}));
}

std::vector<qv::DisplayItem> StakeOutDlg::CurrentSketch() const
{
    Points shown, chosen;
    // Station and references are needed in any sketch, so they are taken whether selected or not.
    // With a station, a reference and three new points of which one is selected, three points are
    // drawn; with only the station selected, all five.
    for (const CQvOppositePoint& point : GetPoints())
        if (point.kind != Kind::New)
            shown.push_back(point);
    for (const int row : list_->GetSelected())
        if (const CQvOppositePoint& point = GetPoints()[static_cast<std::size_t>(row)]; point.kind == Kind::New)
            chosen.push_back(point);
    if (chosen.empty())
        return Sketch(GetPoints(), TextHeight());
    shown.insert(shown.end(), chosen.begin(), chosen.end());
    return Sketch(shown, TextHeight());
}

void StakeOutDlg::KeepSketch()
{
    // The former sketch goes first, so this window has no more than one in the drawing. The new
    // handles must be kept, as DropSketch finds the sketch by them.
    DropSketch();
    sketch_ = qv::AddToDrawing(Document(), qv::MarkLayer, AsDrawing(CurrentSketch()));
    if (list_->IsNoSelection()) // else other points may lack
        NothingToLose();
}

qv::MapSteps StakeOutDlg::ShowSketch()
{
    // This and the marks live in the coroutine's frame and so last while the user looks. Unlike
    // KeepSketch, nothing is added to the job's drawing.
    const qv::Suspended hidden(*this);
    qv::MapMarks marks(Place().View());
    marks.Show(CurrentSketch());
    co_await Map().Look(std::vector<OBJHANDLE>());
}

qv::DisplayItem StakeOutDlg::Label(const std::string& text, const CQvPoint2& place, double azimuth, double height,
                                   qv::Colour colour)
{
    const double upright = qv::UprightAngle(azimuth);
    // An azimuth left as it is differs by 0 or a full turn, cosine 1; one turned round for reading
    // differs by half a turn, cosine -1. The cosine spares normalising the angles.
    const bool isTurned = std::cos(upright - azimuth) < 0;
    const double gap = height / 10;
    qv::TextItem label;
    label.text = text;
    // Steps back from the end of the line by one text height, then sideways by a tenth of it. With
    // a height of 2.0 the anchor lies 2.0 before `place` and 0.2 off the line.
    label.position = GMPolar(GMPolar(place, azimuth, -height), upright - qv::Pi / 2, gap);
    label.height = height;
    label.angle = upright - qv::Pi / 2;
    // Writing along the line ends at the anchor, turned writing begins there. Either way the text
    // runs back along the line and not beyond its end.
    label.horizontal = isTurned ? qv::TextItem::Horizontal::Left : qv::TextItem::Horizontal::Right;
    label.colour = colour;
    return label;
}

std::string StakeOutDlg::PointTable(std::string_view heads,
                                    const std::function<std::string(const CQvOppositePoint&)>& values) const
{
    const int decimals = Document().GetSettings().coordinateDecimals;
    const auto padded = [](std::string text, std::size_t width) {
        // Pads but never shortens, because the larger of the two sizes is taken.
        text.resize(std::max(text.size(), width), ' ');
        return text;
    };
    // Long names widen their column: cut off, two points could look alike.
    std::size_t nameWidth = 12;
    for (const CQvOppositePoint& point : GetPoints())
        if (const MapObject* object = ObjectOf(point))
            nameWidth = std::max(nameWidth, Database().GetObjectName(*object).size());

    // The widths between the bars, 3, 7, the name, 12 and 12, match the row format below. `heads`
    // and the texts from `values` must agree in width in the same way.
    const std::string heading =
        "|Typ|  Kod  |" + padded("   Nazwa", nameWidth) + "|    X[m]    |    Y[m]    |" + std::string(heads) + "\n";
    // The border is the heading with its signs exchanged: "|Typ|  Kod  |" becomes "+---+-------+".
    // Dashes come first; the other way round, the plus signs would turn into dashes as well.
    std::string border = heading;
    std::ranges::replace_if(
        border, [](char sign) { return sign != '|' && sign != '\n'; }, '-');
    std::ranges::replace(border, '|', '+');
    std::string text = border + heading + border;
    for (const CQvOppositePoint& point : GetPoints())
        if (const MapObject* object = ObjectOf(point)) {
            const char* const kind = point.kind == Kind::Start ? "S" : point.kind == Kind::Reference ? "N" : " ";
            text += qv::Format("| %s | %s|%s|%12s|%12s|%s\n", kind, padded(object->code->name, 6),
                               padded(Database().GetObjectName(*object), nameWidth),
                               qv::FormatFixed(point.point.x, decimals), qv::FormatFixed(point.point.y, decimals),
                               values(point));
        }
    return text + border;
}

void StakeOutDlg::WriteReport()
{
    if (reportFile_.empty())
        reportFile_ = Document().GetSettings().jobsFolder / "RAPORT.TXT";
    const auto answer = QvSaveFile({.title = u"Raport"_s,
                                    .types = {{u"Pliki raportu"_s, u"txt"_s}, {u"Wszystkie pliki"_s, u""_s}},
                                    .proposed = reportFile_});
    if (!answer)
        return;
    // Remembered before writing, so that after a failure the next attempt proposes the same file.
    // The work counts as kept only once the file is written.
    reportFile_ = answer->file;
    if (const CQvError error = qv::WriteTextFile(reportFile_, ReportText()); error.IsError())
        DisplayError(error);
    else
        NothingToLose();
}
