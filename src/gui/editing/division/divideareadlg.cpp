/*
 * Collects an area, one of its vertices, a guide of one or two points, a size and a point code,
 * then cuts the area in two and hands both parts to EnterParts. The picked objects are kept as
 * handles and looked up again at use; ShowChoices forgets a vertex or guide that is gone and ends
 * in Follow, which opens or closes the buttons. Show and accept both go through Divide, so the
 * picture and the stored result are computed alike. Save turns the vertices of the result into
 * points, and newPoints_ lists the coded ones it added, so that GivenUp and done can erase them
 * until PartsStored empties the list.
 */
#include "gui/editing/division/divideareadlg.h"

#include "core/attributes/attributes.h"
#include "core/database/geometry.h"
#include "core/editing/newobject.h"
#include "core/editing/objectparts.h"
#include "gui/picks/singlewindow.h"
#include "gui/register/gselectcode.h"
#include "gui/shell/documentdrawing.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/colorbutton.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/readable.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include <algorithm>
#include <cmath>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

// One text for the tooltip in Follow and for the refusals in PickArea and accept.
const QString wrongCode = u"Niedopuszczalny kod nowego wierzchołka!"_s;

// With arcs as chords, closed.
QvPoints3 Outline(const QvPoints3& part)
{
    QvPoints3 line = BuildArcPolyline(part, ObjectKind::Area, 5 * qv::Degree);
    // Compared as plane points: what else a vertex carries, such as its flags, does not make a
    // closed ring count as open. The part must have at least one point.
    if (CQvPoint2(line.front()) != CQvPoint2(line.back()))
        line.push_back(line.front());
    return line;
}

void Refuse(const QString& reason)
{
    QvMessageBox(reason, {.icon = QvIcon::Warning});
}

} // namespace

CDivideAreaDlg::CDivideAreaDlg(qv::Workplace& place)
    : DivisionDlg(place, WindowNumber::DivideArea, "divideArea", u"Podział obiektów powierzchniowych"_s),
      firstColour_(place.Document().GetSettings().markColour),
      secondColour_(place.Document().GetSettings().auxiliaryMarkColour)
{
    qv::Form form(this);
    MakeObject(form);
    MakeGuide(form);
    MakeResult(form);
    save_ = MakeOk(u"&Zapisz..."_s);
    form.Buttons({save_, MakeCancel(u"Z&amknij"_s)});
    // Must come last: ShowChoices and Follow write to widgets of all three groups and to save_,
    // and these pointers are unset until the lines above have run.
    ShowChoices();
}

void CDivideAreaDlg::MakeObject(qv::Form& form)
{
    qv::Form object = form.Group(u"Obiekt powierzchniowy"_s);
    areaCode_ = Make<QLabel>("areaCode");
    areaName_ = Make<QLabel>("areaName");
    areaSize_ = Make<QLabel>("areaSize");
    auto* pick = Make<QPushButton>("pickArea", u"&Wskaż obiekt>"_s);
    removes_ = Make<QRadioButton>("removes", u"Usuń"_s);
    keeps_ = Make<QRadioButton>("keeps", u"Pozostaw"_s);
    removes_->setChecked(true);
    // The pair gets a widget of its own because radio buttons with the same parent exclude one
    // another, and bySegment_ and byPoint_ form a second pair in this dialog.
    auto* fate = Make<QWidget>("fate");
    qv::Form choice(fate);
    choice.Row(removes_, keeps_);
    object.Row(pick);
    object.Row(u"Kod:"_s, areaCode_);
    object.Row(u"Nazwa:"_s, areaName_);
    object.Row(u"Pole powierzchni:"_s, areaSize_);
    object.Row(u"Obiekt po podziale:"_s, fate);
    qv::Form vertex = form.Group(u"Punkt nowego obiektu"_s);
    pickVertex_ = Make<QPushButton>("pickVertex", u"W&skaż punkt>"_s);
    vertexText_ = Make<QLabel>("vertex");
    vertex.Row(pickVertex_, vertexText_);
    connect(pick, &QPushButton::clicked, this, [this] { PickArea(); });
    connect(pickVertex_, &QPushButton::clicked, this, [this] { PickVertex(); });
}

void CDivideAreaDlg::MakeGuide(qv::Form& form)
{
    qv::Form guide = form.Group(u"Obiekt pomocniczy"_s);
    bySegment_ = Make<QRadioButton>("bySegment", u"O&dcinek"_s);
    byPoint_ = Make<QRadioButton>("byPoint", u"P&unkt"_s);
    // Set before toggled is connected below; otherwise it would run ShowChoices while guideList_
    // and the fields of MakeResult do not exist yet.
    bySegment_->setChecked(true);
    auto* pick = Make<QPushButton>("pickGuide", u"Wskaż o&biekt pom.>"_s);
    guide.Row(bySegment_, byPoint_, pick);
    // Read once, when the columns are built, whereas ShowChoices reads the setting afresh for its
    // labels.
    const int decimals = Document().GetSettings().coordinateDecimals;
    const auto number = [decimals](const QString& title, double CQvPoint2::*value) {
        return qv::TableList<PointRow>::Column{{.title = title, .width = 100, .right = true}, [=](const PointRow& row) {
                                                   return ListCell{qv::FormatFixed(row.place.*value, decimals)};
                                               }};
    };
    const auto text = [](const QString& title, std::string PointRow::*value) {
        // The height is kept as text, yet it is set to the right like the coordinates.
        return qv::TableList<PointRow>::Column{{.title = title, .width = 90, .right = value == &PointRow::height},
                                               [=](const PointRow& row) { return ListCell{row.*value}; }};
    };
    guideList_ = new qv::TableList<PointRow>({text(u"Kod"_s, &PointRow::code), text(u"Nazwa"_s, &PointRow::name),
                                              number(u"X"_s, &CQvPoint2::x), number(u"Y"_s, &CQvPoint2::y),
                                              text(u"H"_s, &PointRow::height)},
                                             this);
    guideList_->setObjectName("guide"_L1);
    qv::HintWhileEmpty(*guideList_, u"Wskaż na mapie odcinek albo punkt pomocniczy."_s);
    guideList_->setFixedHeight(guideList_->GetApproximateViewHeight(3));
    guideList_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    guideList_->setMinimumWidth(fontMetrics().averageCharWidth() * 75);
    guide.Row(guideList_);
    connect(bySegment_, &QRadioButton::toggled, this, [this] {
        // Changing from segment to point keeps the first end as the point, so a guide of 2 becomes
        // 1. The other way round a single point stays in the list, but IsComplete then wants 2, so
        // the guide has to be picked again.
        if (byPoint_->isChecked() && guide_.size() > 1)
            guide_.resize(1);
        ShowChoices();
    });
    connect(pick, &QPushButton::clicked, this, [this] { PickGuide(); });
}

void CDivideAreaDlg::MakeResult(qv::Form& form)
{
    requested_ = Make<QLineEdit>("requested");
    form.Row(u"Powi&erzchnia nowego obiektu:"_s, requested_, new QLabel(u"[m2]"_s, this));
    code_ = Make<QLineEdit>("code");
    auto* chooseCode = Make<QPushButton>("chooseCode", u"&Kod..."_s);
    form.Row(u"Kod nowych punktów:"_s, code_, chooseCode);
    auto* first = Make<CQvColorButton>("firstColour");
    auto* second = Make<CQvColorButton>("secondColour");
    form.Row(u"Kolor 1. obiektu:"_s, Fields().Colour(first, firstColour_), new QLabel(u"Kolor 2. obiektu:"_s, this),
             Fields().Colour(second, secondColour_));
    marks_ = Make<QCheckBox>("marks", u"Zaz&nacz"_s);
    show_ = Make<QPushButton>("show", u"P&okaż>"_s);
    form.Row(marks_, show_);
    // Typing changes none of the picked objects, so both fields run Follow alone and not the whole
    // of ShowChoices.
    connect(requested_, &QLineEdit::textChanged, this, &CDivideAreaDlg::Follow);
    connect(code_, &QLineEdit::textChanged, this, &CDivideAreaDlg::Follow);
    connect(code_, &QLineEdit::editingFinished, this, [this] {
        if (const CODESTC* code = PointCode())
            code_->setText(ToQt(code->name)); // where a number or small letters were typed
    });
    connect(chooseCode, &QPushButton::clicked, this, &CDivideAreaDlg::ChooseCode);
    connect(show_, &QPushButton::clicked, this, [this] {
        // The colours that Picture reads are bound to these fields, so they are stored before
        // drawing; when that fails, nothing is shown.
        if (Fields().Store())
            Show();
    });
}

// --- What was chosen

CDivideAreaDlg::PointRow CDivideAreaDlg::Describe(OBJHANDLE handle) const
{
    // Dereferenced unchecked, so the handle must be of a live object. ShowChoices clears dead
    // handles before it calls this.
    const MapObject& point = *Point(handle);
    const bool isPlain = point.IsVertexPoint();
    return {isPlain ? "" : point.code->name, isPlain ? "" : Database().GetObjectName(point), point.position,
            std::string(point.ValueOf(SystemField::Height))};
}

void CDivideAreaDlg::ShowChoices()
{
    // Anything may have been erased on the map meanwhile.
    const MapObject* area = Area();
    // Dead handles have to go before Describe is called below. The area needs no such step, as
    // every use goes through Area(), which looks the handle up again.
    if (!Point(vertex_))
        vertex_ = {};
    // One erased end drops the whole guide, because the other end alone gives no direction.
    if (!std::ranges::all_of(guide_, [this](OBJHANDLE point) { return Point(point); }))
        guide_.clear();
    const int decimals = Document().GetSettings().coordinateDecimals;
    areaCode_->setText(area ? ToQt(area->code->name) : QString());
    areaName_->setText(area ? ToQt(Database().GetObjectName(*area)) : QString());
    // The size gets twice the decimals of the coordinates: with 2 for X and Y it is written with
    // 4.
    areaSize_->setText(area ? ToQt(qv::FormatFixed(GetObjectArea(Database(), *area).value, 2 * decimals)) + u" [m2]"_s
                            : QString());
    vertexText_->clear();
    if (vertex_) {
        const PointRow point = Describe(vertex_);
        // All four texts go in with one call of arg, so a name that itself contains %1 is not
        // filled in by a later one.
        vertexText_->setText(u"%1 %2   X: %3   Y: %4"_s.arg(ToQt(point.code), ToQt(point.name),
                                                            ToQt(qv::FormatFixed(point.place.x, decimals)),
                                                            ToQt(qv::FormatFixed(point.place.y, decimals))));
    }
    std::vector<PointRow> rows;
    for (const OBJHANDLE point : guide_)
        rows.push_back(Describe(point));
    guideList_->SetRows(std::move(rows));
    pickVertex_->setEnabled(area != nullptr);
    // Last, so that the buttons are judged by the choices that are left after the clearing above.
    Follow();
}

std::optional<double> CDivideAreaDlg::RequestedArea() const
{
    const auto area = qv::TypedReal(*requested_);
    // Zero and negative sizes count as not typed, just like text that is no number, so callers
    // need to test only for an empty result.
    return area && *area > 0 ? area : std::nullopt;
}

bool CDivideAreaDlg::IsComplete() const
{
    const auto requested = RequestedArea();
    // The order matters, since the last test dereferences Area(). The size must be strictly
    // smaller: 500 out of an area of 500 is not complete, as nothing would be left for the rest. A
    // segment needs 2 guide points, a single point needs 1.
    return Area() && Point(vertex_) && guide_.size() == (bySegment_->isChecked() ? 2U : 1U) && requested &&
           *requested < GetObjectArea(Database(), *Area()).value;
}

void CDivideAreaDlg::Follow()
{
    // The code has no say here: a preview needs none, and accept asks for it and leads to the
    // field.
    show_->setEnabled(IsComplete());
    save_->setEnabled(IsComplete());
    const auto requested = RequestedArea();
    // Kept apart from IsComplete so that the field is marked only for a size that is too large; an
    // empty field closes the buttons without a mark.
    const bool isTooLarge = requested && Area() && *requested >= GetObjectArea(Database(), *Area()).value;
    requested_->setToolTip(
        isTooLarge ? u"Powierzchnia nowego obiektu musi być mniejsza od powierzchni obiektu dzielonego!"_s : QString());
    qv::MarkFault(*requested_, isTooLarge);
    const bool isWrong = !code_->text().isEmpty() && !PointCode();
    code_->setToolTip(isWrong ? wrongCode : QString());
    qv::MarkFault(*code_, isWrong);
}

bool CDivideAreaDlg::IsVertex(OBJHANDLE point) const
{
    // Vertices hold the index of their point and not its handle, so indexes are compared. Area()
    // must be live; PickVertex tests that first.
    return std::ranges::any_of(Area()->TopologyVertices(),
                               [point](const VERTSTC& vertex) { return vertex.point == point.Index(); });
}

const CODESTC* CDivideAreaDlg::PointCode() const
{
    const CODESTC* code = Document().Register().FindCode(FromQt(code_->text().trimmed()), CodeRight::Insert);
    if (!code || (code->type != CodeType::Point && code->type != CodeType::Vertex))
        return nullptr;
    // Without an area there is no list to check against, and a code of either type passes. This is
    // why PickArea tests the typed code again once an area is known.
    const bool isAdmitted = !Area() || std::ranges::count(Area()->code->vertexCodes, code->number) > 0;
    return isAdmitted ? code : nullptr;
}

void CDivideAreaDlg::ChooseCode()
{
    constexpr int ofPoints = 2;
    CGSelectCode::Choice choice{
        .kinds = {ofPoints}, .rights = CodeRight::Insert, .withPlainVertices = true, .proposed = PointCode()};
    // With an area the catalogue gets the same vertex codes that PointCode admits, so what is
    // chosen there is not refused afterwards.
    if (Area())
        choice.codes = Area()->code->vertexCodes;
    CGSelectCode catalogue(Document().Register(), std::move(choice), this);
    // Setting the text runs Follow through textChanged, so the marks need no call here.
    if (catalogue.exec() == Accepted && catalogue.GetSelectedCode())
        code_->setText(ToQt(catalogue.GetSelectedCode()->name));
}

bool CDivideAreaDlg::GuideFits() const
{
    // A missing choice counts as fitting, so the vertex and the guide can be picked in either
    // order; whichever comes second is tested. Positions are compared and not handles, so two
    // different points at one place are refused too.
    const bool fits = bySegment_->isChecked() || guide_.empty() || !Point(vertex_) ||
                      Point(vertex_)->position != Point(guide_.front())->position;
    if (!fits)
        Refuse(u"Współrzędne punktu nowego obiektu nie mogą być takie same jak punktu pomocniczego."_s);
    return fits;
}

// --- Questions on the map

qv::MapSteps CDivideAreaDlg::PickArea()
{
    // A local of the coroutine, so it lasts across the wait for the map and until the steps
    // return, refusals included.
    const qv::Suspended hidden(*this);
    qv::ObjectAsk ask{.prompt = u"Wskaż obiekt powierzchniowy:"_s};
    ask.filter.codeTypes = CodeType::Area;
    ask.filter.rights = CodeRight::Insert;
    const auto picked = co_await Map().PickObject(ask);
    if (!picked)
        co_return;
    area_ = *picked;
    // A vertex of the former area means nothing in the new one. The guide stays, as it does not
    // depend on the area.
    vertex_ = {};
    if (!code_->text().isEmpty() && !PointCode()) {
        code_->clear();
        Refuse(wrongCode);
    }
    ShowChoices();
    // A size typed for an earlier area is kept and only warned about: with 500 in the field and a
    // new area of 300 the message comes, Follow marks the field and the buttons stay closed.
    if (const auto requested = RequestedArea(); requested && *requested >= GetObjectArea(Database(), *Area()).value)
        Refuse(u"Powierzchnia nowego obiektu musi być mniejsza od powierzchni obiektu dzielonego!"_s);
}

qv::MapSteps CDivideAreaDlg::PickVertex()
{
    const qv::Suspended hidden(*this);
    // Free places are not taken, because the choice is kept as the handle of an existing point.
    qv::PointAsk ask{.prompt = u"Wskaż punkt nowego podziału:"_s, .takesPlaces = false};
    if (const MapObject* area = Area())
        ask.preferred = area->code->vertexCodes;
    const auto picked = co_await Map().PickPoint(ask);
    // The area is looked up again after the wait, since IsVertex below dereferences it.
    if (!picked || !Area())
        co_return;
    // Stored before the tests because GuideFits reads vertex_; either refusal takes it back.
    vertex_ = picked->Handle();
    if (!IsVertex(vertex_)) {
        Refuse(u"Wskazany punkt musi być wierzchołkiem obiektu powierzchniowego!"_s);
        vertex_ = {};
    } else if (!GuideFits()) {
        vertex_ = {};
    }
    ShowChoices();
}

qv::MapSteps CDivideAreaDlg::PickGuide()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    // Cleared before asking, so giving up leaves no guide, and ShowChoices at the end shows the
    // empty list and closes the buttons.
    guide_.clear();
    const bool isSegment = bySegment_->isChecked();
    qv::PointAsk ask{.prompt = u"Wskaż obiekt pomocniczy:"_s,
                     .filter = {.codeTypes = qv::AllPoints},
                     .takesPlaces = false,
                     .way = qv::BeginningWith(qv::ViewMode::PickObject)}; // the second point is shown as the first one
    std::vector<qv::PickedPoint> picked;
    if (isSegment)
        picked = co_await map.PickPointOrSide(ask);
    else if (const auto point = co_await map.PickPoint(ask))
        picked.push_back(*point);
    // Two points at once already make the segment. After a single one the other end is asked for,
    // and giving that up drops the first too, so no half segment is stored here.
    if (isSegment && picked.size() == 1) {
        ask.prompt = u"Wskaż drugi punkt linii pomiarowej:"_s;
        ask.from = picked.front().Place(Database());
        if (const auto second = co_await map.PickPoint(ask))
            picked.push_back(*second);
        else
            picked.clear();
    }
    for (const qv::PickedPoint& point : picked)
        guide_.push_back(point.Handle());
    // Only a single point can clash with the vertex; a segment just gives the direction.
    if (!isSegment && !guide_.empty() && !GuideFits())
        guide_.clear();
    ShowChoices();
}

// --- The division

qv::Result<QvAreaDivision> CDivideAreaDlg::Divide() const
{
    QvPoints3 outline;
    QvPoints2 boundaryPoints;
    for (const VERTSTC& vertex : Area()->TopologyVertices())
        if (const MapObject* point = Database().GetVertexPoint(vertex)) {
            // The flags travel with each position through the division, and Save writes those of
            // the result into the vertices of the parts.
            outline.emplace_back(point->position);
            outline.back().flags = vertex.flags;
            // Points with a code of their own are passed on separately as well; plain vertices
            // count only as part of the outline.
            if (!point->IsVertexPoint())
                boundaryPoints.push_back(point->position);
        }
    // The end stays empty for a single point, and is filled only when the guide is a segment.
    // Area, vertex, guide and size are dereferenced unchecked, so IsComplete must hold before the
    // call.
    QvDivisionGuide guide{Point(guide_.front())->position, {}};
    if (guide_.size() > 1)
        guide.end = Point(guide_.back())->position;
    auto division = GMDivideArea(outline, guide, *RequestedArea(), Point(vertex_)->position, boundaryPoints);
    // A computation that runs well but finds no line is turned into an error, so Show and accept
    // need only one test.
    if (!division.IsError() && !division.value.IsFound())
        return CQvError(
            "Nie wyznaczono obiektów podziału!"_pl,
            "Żadna linia o tym kierunku lub przez ten punkt nie odcina takiej powierzchni po stronie punktu "
            "nowego obiektu. Wskaż punkt bliżej skraju dzielonego obiektu albo zmień powierzchnię."_pl);
    return division;
}

std::vector<qv::DisplayItem> CDivideAreaDlg::Picture(const QvAreaDivision& division) const
{
    // PartsStored uses the same colours: the second for the rest, the first for the new part.
    return {qv::MapMarks::Line(Outline(division.rest), secondColour_, 3),
            qv::MapMarks::Line(Outline(division.newPart), firstColour_, 3)};
}

qv::MapSteps CDivideAreaDlg::Show()
{
    // Computed before the window is hidden, so an error appears while the choices are still in
    // sight.
    const auto division = Divide();
    if (division.IsError()) {
        DisplayError(division.error);
        co_return;
    }
    const qv::Suspended hidden(*this);
    // Local to the coroutine, so the marks last just as long as the wait for Enter or a click
    // below.
    qv::MapMarks marks(Place().View());
    marks.Show(Picture(division.value));
    const CQvRect extent = Database().GetExtent(*Area());
    // The view moves only when the area lies wholly outside it. The margin is a quarter of the
    // width: an area 200 wide is enlarged by 50.
    if (!Place().View().GetWindow().Overlaps(extent))
        Place().View().ZoomToRect(extent.Enlarged((extent.maxX - extent.minX) / 4));
    const qv::PlaceAsk ask{.prompt = u"Naciśnij Enter lub kliknij."_s, .takesEnter = true};
    // The answer is not used; waiting for it is what keeps the picture on the map.
    co_await Map().PickPlace(ask);
}

OBJHANDLE CDivideAreaDlg::FindPoint(const CQvPoint2& place, const CODESTC& code) const
{
    // The area's own vertices come first and need an exact match but no particular code, so
    // corners that the cut leaves alone keep their points.
    for (const VERTSTC& vertex : Area()->TopologyVertices())
        if (const MapObject* point = Database().GetVertexPoint(vertex); point && point->position == place)
            return point->handle;
    constexpr double samePlace = 0.001;
    // Searched wider than the tolerance, because that holds for x and y separately: two
    // differences just under 0.001 make a distance of about 0.0014, still within 0.002.
    for (const OBJHANDLE handle : Database().FindPointsNear(place, 2 * samePlace)) {
        const MapObject& point = *Database().GetLiveObject(handle);
        if (point.code == &code && std::abs(point.position.x - place.x) < samePlace &&
            std::abs(point.position.y - place.y) < samePlace)
            return handle;
    }
    return {};
}

MapObject CDivideAreaDlg::NewPoint(const CQvPoint2& place, const CODESTC& code, const MapObject& previous) const
{
    MapObject point(code);
    // Save passes the point completed last. For the first new point that is an empty object, so
    // the point starts from its code alone.
    if (previous.code == &code) {
        point = qv::NextPoint(Database(), code, previous);
        // Comes before the loop below, which sets the three fields anew from the area being
        // divided.
        RemoveSystemAttrs(point);
    }
    // Set after the copying above, so the place from the division holds whatever NextPoint brought
    // along.
    point.position = place;
    constexpr std::string_view places[] = {"_s.Jednostka_ewidencyjna.n", "_s.Obręb.n"_pl, "_s.Arkusz_ewidencyjny.n"};
    // An empty value is passed over, so the new point does not get an empty attribute.
    for (const std::string_view field : places)
        if (const std::string_view value = Area()->ValueOf(field); !value.empty())
            SetAttrValue(Database(), point, field, value);
    return qv::WithJobData(Database(), std::move(point));
}

void CDivideAreaDlg::accept()
{
    if (!Fields().Store())
        return;
    if (code_->text().isEmpty()) {
        Refuse(u"Nie uzupełniono kodu dla nowych punktów wierzchołkowych"_s);
        qv::LeadTo(code_);
        return;
    }
    // Tested again although the button was enabled by IsComplete: the map may have changed since
    // Follow last ran, and Divide dereferences all of it.
    if (!Area() || !Point(vertex_) || !IsComplete()) {
        Refuse(u"Nie znaleziono obiektu powierzchniowego!"_s);
        ShowChoices();
        return;
    }
    if (!PointCode()) {
        Refuse(wrongCode);
        qv::LeadTo(code_);
        return;
    }
    auto division = Divide();
    if (division.IsError()) {
        DisplayError(division.error);
        return;
    }
    // Kept as a member because Save reads it across many waits and PartsStored draws it at the
    // very end.
    division_ = std::move(division.value);
    // Its choices hold until both parts are stored.
    placement_ = saveGeometry();
    hide();
    // Goes on after accept has returned. The dialog is only hidden and not closed, since the later
    // steps still use its choices.
    Save();
}

qv::MapSteps CDivideAreaDlg::Save()
{
    const CODESTC& code = *PointCode();
    const MapObject whole = *Area(); // other windows may change it while the points are completed
    std::vector<std::vector<VERTSTC>> parts;
    MapObject previous;
    // The new part goes first. When the rest reaches the ends of the cut, FindPoint can give back
    // the points just stored there, so the surveyor is not asked for them twice.
    for (const QvPoints3* part : {&division_.newPart, &division_.rest}) {
        parts.emplace_back();
        for (const CQvPoint3& vertex : *part) {
            OBJHANDLE point = FindPoint(vertex, code);
            // A plain vertex has no record to fill in and is added at once; a coded point is first
            // completed by the surveyor.
            if (!point && code.type == CodeType::Vertex) {
                point = Points().AddPoint(vertex, {.checkPosition = true}, Area()->code);
            } else if (!point) {
                // Sets the outer point by reference, which stays valid because Complete is awaited
                // in this same frame. The error tells Complete that the place was not accepted.
                const auto store = [this, &point](const MapObject& completed) {
                    point = Database().AddObject(completed, {.checkPosition = true});
                    return point ? CQvError() : CQvError("Nie można zapisać punktu w tym miejscu."_pl);
                };
                const auto completed = co_await Complete(NewPoint(vertex, code, previous), store);
                // Noted at once, so that giving up at a later vertex also erases this point.
                if (point)
                    newPoints_.push_back(point);
                if (completed)
                    previous = *completed;
            }
            // The point is also empty when its record was abandoned or its place refused; each of
            // these ends the whole division.
            if (!point || !Area()) { // erased meanwhile
                GivenUp();
                co_return;
            }
            parts.back().push_back({point.Index(), vertex.flags});
        }
    }
    EnterParts(whole, removes_->isChecked(), std::move(parts), Offered::DividedObject);
}

// The job never keeps a half-divided object; the window stays for another try.
void CDivideAreaDlg::GivenUp()
{
    DropNewPoints();
    Points().End();
    ShowChoices();
    restoreGeometry(placement_); // some desktops place a window anew
    show();
}

void CDivideAreaDlg::DropNewPoints()
{
    // Newest first. A point that cannot be erased is reported and still leaves the list, so the
    // loop ends; with an empty list nothing happens.
    for (; !newPoints_.empty(); newPoints_.pop_back())
        if (const CQvError error = Database().EraseObject(newPoints_.back()); error.IsError())
            DisplayError(error);
}

void CDivideAreaDlg::PartsStored()
{
    // From here on the points belong to the stored parts. Without this, done would erase them when
    // the window closes.
    newPoints_.clear();
    if (!marks_->isChecked())
        return;
    constexpr double width = -3; // pixels
    // Goes into the drawing of the job, unlike the marks of Show, which end with its wait.
    qv::AddToDrawing(Document(), qv::MarkLayer,
                     {CPrimPolyline{{secondColour_}, Outline(division_.rest), CPrimPolyline::Kind::Straight, width},
                      CPrimPolyline{{firstColour_}, Outline(division_.newPart), CPrimPolyline::Kind::Straight, width}});
}

void CDivideAreaDlg::done(int result)
{
    // Closing by Cancel comes through here too, so points of an unfinished division go with the
    // window. After PartsStored the list is empty and nothing is erased.
    DropNewPoints();
    DivisionDlg::done(result);
}

void qv::RegisterAreaDivision(Workplace& place)
{
    // The handler keeps a reference, so the workplace must outlive it.
    const auto open = [&place](RunningToken running) { OpenSingle<CDivideAreaDlg>(place, std::move(running)); };
    place.Commands().SetHandler(Command::DivideByArea, {.run = open, .needs = CommandNeed::CoordinateSystem});
}
