// What the page "Geometria" asks and shows on the map.
#include "core/database/geometry.h"
#include "gui/editing/points/boundarydlg.h"
#include "gui/editing/record/record.h"
#include "gui/editing/record/recordvertsadddlg.h"
#include "gui/editing/record/recordvertsdlg.h"
#include "gui/map/itempainter.h"
#include "gui/picks/mapmarks.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/modeless.h"

#include <QApplication>
#include <QPointer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr std::size_t mostNumbers = 2'000; // more would cover the map

// Each vertex with its number. That of a contour's start stands lower: the contour ends there, too.
std::vector<qv::DisplayItem> NumberVertices(const qv::VertexEdit& vertices, const qv::VertexEdit::Rows& rows,
                                            double height, const DocumentSettings& settings)
{
    std::vector<qv::DisplayItem> items;
    for (const std::size_t row : rows) {
        // A vertex may have lost its point, for instance when that was erased in another window;
        // it gets neither mark nor number.
        const MapObject* point = vertices.GetPoint(row);
        if (!point)
            continue;
        items.emplace_back(qv::FigureItem{qv::Figure::Mark, point->position, settings.markColour, true});
        // The number of rows asked for decides, not that of points found: 2000 rows are still
        // numbered, 2001 get marks alone.
        if (rows.size() > mostNumbers)
            continue;
        // Counted from 1, to match the first column of the list.
        qv::TextItem number{" " + std::to_string(row + 1), point->position, height};
        const bool startsContour = vertices.GetVertices()[row].flags.HasAny(ContourStart);
        number.vertical = startsContour ? qv::TextItem::Vertical::Top : qv::TextItem::Vertical::Bottom;
        number.colour = settings.auxiliaryMarkColour;
        items.emplace_back(std::move(number));
    }
    return items;
}

} // namespace

// The object as it is now, while more is added to it.
void CRecordVertsDlg::ShowOnMap(bool bringIntoView)
{
    // Each call builds the highlight anew from the present object, so the commands call this again
    // after a change. It stays until shown_ is reset, which each command does at its own end.
    shown_.reset();
    shown_.emplace(Place().View(), Database(), Object(), Place().Document().GetSettings().markColour);
    if (bringIntoView)
        shown_->BringIntoView(true);
}

void CRecordVertsDlg::Show()
{
    LookAt(false, QApplication::keyboardModifiers().testFlag(Qt::ControlModifier));
}

void CRecordVertsDlg::Zoom()
{
    LookAt(true, QApplication::keyboardModifiers().testFlag(Qt::ControlModifier));
}

// Moves the view to the selected vertices, numbers them and waits until the user has looked. Zoom
// differs from Show only in the value of always, which is handed to BringIntoView.
qv::MapSteps CRecordVertsDlg::LookAt(bool always, bool withOutline)
{
    // Lives in the frame of the coroutine, so the window stays suspended across co_await and comes
    // back on each way out.
    const qv::Suspended hidden(*window());
    Rows rows = SelectedVertices();
    // Nothing selected means the whole geometry.
    if (rows.empty())
        for (std::size_t row = 0; row < vertices_.GetVertices().size(); ++row)
            rows.push_back(row);
    CTesseraView& view = Place().View();
    const DocumentSettings& settings = Place().Document().GetSettings();
    // Height 0 will do here, as these items only tell where to go. The real height depends on the
    // scale, which is known only after the view has moved.
    qv::BringIntoView(view, NumberVertices(vertices_, rows, 0, settings), always);
    if (withOutline)
        ShowOnMap(false);
    constexpr int textPixels = 14;
    // Turns 14 pixels into a length on the map at the present scale: at half a metre per pixel the
    // text is 7 m high.
    const double height = GMVectLen(view.ScreenToMap({0, 0}), view.ScreenToMap({0, textPixels}));
    qv::MapMarks numbers(view);
    numbers.Show(NumberVertices(vertices_, rows, height, settings));
    co_await Map().Look(std::vector<OBJHANDLE>(), u"Naciśnij Enter lub kliknij."_s);
    // A member, not a local like the numbers, so it does not end with the coroutine.
    shown_.reset();
}

// --- Adding vertices

void CRecordVertsDlg::PickVertices()
{
    // AddButton takes members that return void, so each command on the map has such a wrapper
    // around its coroutine.
    TakePoints();
}

// Adds one vertex per pick until the user stops or a vertex is refused. Highlight, starting point
// and prompt are renewed in each round, because the last insertion has changed all three.
qv::MapSteps CRecordVertsDlg::TakePoints()
{
    const qv::Suspended hidden(*window());
    const qv::MapAsker map = Map();
    const qv::VertexRules& rules = vertices_.GetRules();
    qv::PointAsk ask{.prompt = rules.takesPointObjects ? u"Wskaż punkt:"_s : u"Wskaż XY:"_s};
    // Where vertices may lie anywhere, a bare place is accepted and admitted codes are merely
    // preferred. Otherwise the filter below holds the pick to those codes.
    ask.takesPlaces = rules.takesVertexPoints;
    ask.preferred = Object().code->vertexCodes;
    // A point of another code gives its place.
    if (!rules.takesVertexPoints)
        ask.filter.codes = Object().code->vertexCodes;
    for (;;) {
        ShowOnMap(false);
        // Asked for again each time, as the point just added is normally the one the next side
        // begins at. Without one, a default point is passed.
        const MapObject* previous = vertices_.GetPreviousPoint();
        ask.from = previous ? previous->position : CQvPoint2();
        const auto point = co_await map.PickPoint(ask);
        if (!point)
            break;
        const std::optional<QString> taken = TakePoint(*point);
        if (!taken)
            break;
        ask.prompt = *taken + u"Wskaż punkt:"_s;
    }
    shown_.reset();
}

// Gives what was taken, for the next prompt. Nothing where no vertex can be.
std::optional<QString> CRecordVertsDlg::TakePoint(const qv::PickedPoint& point)
{
    // Decides whether the vertex refers to the picked object or only takes its coordinates.
    const CQvPoint2 place = point.Place(Database());
    const MapObject* object = point.Object(Database());
    const std::vector<int>& admitted = Object().code->vertexCodes;
    const bool isAdmitted = object && std::ranges::find(admitted, object->code->number) != admitted.end();
    // An admitted object goes in by its handle. Anything else, a bare place included, becomes a
    // vertex at that place.
    if (!(isAdmitted ? vertices_.Insert(object->handle) : vertices_.InsertAt(place)))
        return {};
    // Describes what went in, not what was picked: for an object that is not admitted, just the
    // place.
    const QString given = qv::DescribePick(Database(), isAdmitted ? point : qv::PickedPoint(place));
    // The replacement is announced only for a point with a record of its own; a vertex point of
    // another object is replaced without a word.
    return object && !isAdmitted && !object->IsVertexPoint()
               ? u"Niedopuszczalny kod %1, zamieniono na "_s.arg(ToQt(object->code->name)) + given
               : given;
}

// --- Finding

void CRecordVertsDlg::Find()
{
    FindVertex();
}

// Selects in the list the vertex or side picked on the map. A miss beeps and asks again; the first
// hit ends the command.
qv::MapSteps CRecordVertsDlg::FindVertex()
{
    const qv::Suspended hidden(*window());
    const qv::MapAsker map = Map();
    ShowOnMap(false);
    qv::PointAsk ask{.prompt = u"Wskaż punkt lub segment:"_s};
    ask.way = qv::BeginningWith(qv::ViewMode::PickObject);
    for (;;) {
        const auto point = co_await map.PickPoint(ask);
        if (!point)
            break;
        const CQvPoint2 place = point->Place(Database());
        // The size of the pick rectangle comes from the view, so the distance at which a side is
        // found follows the zoom.
        const CQvRect reach = Place().View().GetPickRect(place);
        std::optional<std::size_t> row;
        // A picked object is looked up only as a vertex. The nearest side is searched for only
        // when a bare place was picked.
        if (point->Object(Database()))
            row = vertices_.FindRow(point->Handle());
        else if (const auto side = FindNearestSegment(Database(), Object(), place, reach.maxY - reach.minY))
            row = vertices_.FindSide(side->from, side->to);
        if (row) {
            // Comes before SelectCurrent, which reads the current row from vertices_.
            vertices_.SetCurrent(*row);
            SelectCurrent();
            break;
        }
        QApplication::beep();
        ask.prompt = u"Punkt nie jest wierzchołkiem obiektu. Wskaż punkt lub segment:"_s;
    }
    shown_.reset();
}

// --- Joining, circles, moving

void CRecordVertsDlg::Join()
{
    JoinObjects();
}

// Joins one picked object after another, until the user stops.
qv::MapSteps CRecordVertsDlg::JoinObjects()
{
    const qv::Suspended hidden(*window());
    const qv::MapAsker map = Map();
    // Kept apart from ask.prompt, so that each message is put before the plain question and they
    // do not pile up.
    const QString question = u"Wskaż linię lub powierzchnię:"_s;
    qv::ObjectAsk ask{.prompt = question};
    ask.filter.codeTypes = qv::LinesAndAreas;
    for (;;) {
        ShowOnMap(false);
        const auto picked = co_await map.PickObject(ask);
        if (!picked)
            break;
        const MapObject& other = *Database().GetLiveObject(*picked);
        // The object itself is ruled out before Join is tried; both refusals end in the same
        // message.
        if (*picked != Object().handle && vertices_.Join(other)) {
            ask.prompt =
                u"Kod:%1 Nazwa:%2. "_s.arg(ToQt(other.code->name), ToQt(Database().GetObjectName(other))) + question;
        } else {
            QApplication::beep();
            ask.prompt = u"Nie można dołączyć wskazanego obiektu. "_s + question;
        }
    }
    shown_.reset();
}

void CRecordVertsDlg::AddCircle()
{
    DrawCircle();
}

qv::MapSteps CRecordVertsDlg::DrawCircle()
{
    // In metres. The message below repeats the figure in its text, so the two must be changed
    // together.
    constexpr double longestRadius = 10'000;
    const qv::Suspended hidden(*window());
    const qv::MapAsker map = Map();
    const qv::PointAsk centreAsk{.prompt = u"Wskaż środek okręgu:"_s};
    const auto centre = co_await map.PickPoint(centreAsk);
    if (!centre)
        co_return;
    const CQvPoint2 place = centre->Place(Database());
    const QString rimPrompt = u"Wskaż punkt na okręgu lub wpisz promień:"_s;
    qv::PlaceAsk ask{.prompt = rimPrompt, .from = place, .otherValue = u"Promień"_s};
    for (;;) {
        const auto rim = co_await map.PickPlace(ask);
        if (!rim)
            co_return;
        // A null place means that the radius was typed. Otherwise it is the distance to the rim:
        // centre (100, 200) and rim (103, 204) give 5.
        const double radius = rim->place.IsNull() ? rim->otherValue : GMVectLen(place, rim->place);
        // Picking the centre itself gives 0 and is refused; exactly 10000 is accepted.
        if (radius > 0 && radius <= longestRadius) {
            vertices_.InsertCircle(place, radius);
            co_return;
        }
        QApplication::beep();
        ask.prompt = u"Promień musi być większy od 0 i najwyżej 10000 m. "_s + rimPrompt;
    }
}

void CRecordVertsDlg::Move()
{
    MoveVertices();
}

// Moves the selected vertices together. It relies on UpdateButtons to keep the button disabled
// without a selection, since rows.front() needs at least one row.
qv::MapSteps CRecordVertsDlg::MoveVertices()
{
    const Rows rows = SelectedVertices();
    const auto current = vertices_.GetCurrent();
    // The current vertex is the one to drag by, if it is among those moved; else the topmost one
    // is.
    const bool isCurrentMoved = current && std::ranges::find(rows, *current) != rows.end();
    const MapObject* moved = vertices_.GetPoint(isCurrentMoved ? *current : rows.front());
    if (!moved) { // erased in another window
        // Disables the button, as one of the rows no longer has a point.
        UpdateButtons();
        co_return;
    }
    // Copied before the wait, so that the pointer to the object is not needed after it.
    const CQvPoint2 from = moved->position;
    const qv::Suspended hidden(*window());
    ShowOnMap(false);
    const qv::PlaceAsk ask{.prompt = u"Wskaż XY:"_s, .from = from};
    const auto to = co_await Map().PickPlace(ask);
    shown_.reset();
    // Both ends are passed, not just the target, since several vertices may go along. Without an
    // answer nothing moves.
    if (to)
        vertices_.Move(rows, from, to->place);
}

// --- Points with a record of their own

std::vector<int> CRecordVertsDlg::PointCodes(CodeRights rights) const
{
    std::vector<int> codes;
    // Keeps the vertex codes that the register gives for these rights and that are of type Point.
    for (const int number : Object().code->vertexCodes)
        if (const CODESTC* code = Database().GetRegister().GetCodeByNumber(number, rights);
            code && code->type == CodeType::Point)
            codes.push_back(number);
    return codes;
}

void CRecordVertsDlg::AddNew()
{
    // New points are to be stored, so the right to insert is required; AddByName uses existing
    // points and asks for no right.
    const std::vector<int> codes = PointCodes(CodeRight::Insert);
    if (codes.empty())
        return;
    CGSelectCode catalogue(Place().Document().Register(), {.codes = codes, .rights = CodeRight::Insert}, window());
    if (catalogue.exec() != QDialog::Accepted || !catalogue.GetSelectedCode())
        return;
    ShowOnMap(false);
    // Shared, because it must outlive this method while the record is open. The optional lets
    // closed end the suspension at once, not when the last copy of the callback goes.
    const auto hidden = std::make_shared<std::optional<qv::Suspended>>(std::in_place, *window());
    qv::RecordRequest request{.mode = qv::RecordMode::Enter, .prepared = MapObject(*catalogue.GetSelectedCode())};
    request.codes = codes;
    request.offersAuto = true;
    request.opener = window();
    // Each stored point becomes a vertex at once, and the highlight is renewed to include it.
    request.stored = [this](OBJHANDLE point) {
        vertices_.Insert(point);
        ShowOnMap(false);
    };
    // The window is released first, whether or not the page still exists; the highlight belongs to
    // the page and needs the check.
    request.closed = [page = QPointer(this), hidden](bool) {
        hidden->reset();
        if (page)
            page->shown_.reset();
    };
    OpenRecord(Place(), std::move(request));
}

void CRecordVertsDlg::AddByName()
{
    ShowOnMap(true);
    const auto hidden = std::make_shared<qv::Suspended>(*window());
    // A function, not a value: the previous point changes with each vertex the dialog adds.
    const auto previous = [this] { return vertices_.GetPreviousPoint(); };
    const auto chosen = [this](OBJHANDLE point) {
        vertices_.Insert(point);
        ShowOnMap(false);
    };
    auto* dialog = qv::OpenModeless<CRecordVertsAddDlg>(hidden, Place(), PointCodes(), previous, chosen);
    // The highlight lasts as long as the dialog, however that is closed.
    connect(dialog, &QObject::destroyed, this, [this] { shown_.reset(); });
    // The record may go first, with the job.
    connect(this, &QObject::destroyed, dialog, &QWidget::close);
}
