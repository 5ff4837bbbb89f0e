/*
 * Divides an area or a line along a path clicked on the map, as one chain of steps that starts in
 * the constructor. Divide first picks an object that can be divided, then feeds points to
 * TakePoint, whose answer says whether to ask for another, go on to the parts or give up. The
 * contours and the line being drawn live in division_, which ShowDivision draws and OnBoundary
 * reads to pull clicks onto an edge. The job gets its new points only in EnterAll, after the
 * question about the divided object, so giving up before that just closes the window.
 */
#include "gui/editing/division/divideobjectdlg.h"

#include "core/editing/vertexedit.h"
#include "core/presentation/displaylist.h"
#include "gui/map/itempainter.h"
#include "gui/picks/singlewindow.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QLabel>
#include <QPushButton>

#include <utility>

using namespace Qt::StringLiterals;

CDivideObjectDlg::CDivideObjectDlg(qv::Workplace& place)
    : DivisionDlg(place, WindowNumber::DivideObject, "divideObject", u"Podział obiektu"_s), shape_(place.View())
{
    qv::Form form(this);
    instruction_ = form.Text(QString());
    instruction_->setMinimumWidth(320);
    QPushButton* cancel = MakeCancel();
    cancel->setAutoDefault(false); // an Enter too many does not cost the line
    form.Buttons({cancel});
    // Last in the constructor, because the steps write to instruction_ from the start.
    Divide();
}

void CDivideObjectDlg::Instruct(const QString& text)
{
    instruction_->setText(text);
}

qv::MapSteps CDivideObjectDlg::Divide()
{
    const qv::MapAsker map = Map();
    qv::ObjectAsk object{.prompt = u"Wskaż obiekt powierzchniowy lub liniowy w osi do podziału:"_s};
    object.filter.codeTypes = qv::LinesAndAreas;
    object.filter.rights = CodeRight::Insert;
    // A refused object is reported and the question comes again. The loop ends with an accepted
    // object, which fills division_, or with the window closed.
    while (!division_) {
        Instruct(object.prompt);
        const auto picked = co_await map.PickObject(object);
        if (!picked) {
            done(Rejected);
            co_return;
        }
        if (const CQvError refusal = qv::ObjectDivision::CheckObject(*Database().GetLiveObject(*picked));
            refusal.IsError())
            DisplayError(refusal, {.parent = this});
        else
            division_.emplace(Database(), *picked);
    }
    Next next = Next::Point;
    while (next == Next::Point) {
        ShowDivision();
        const auto point = co_await map.PickPoint(NextPoint());
        // Giving up the point ends the whole division, including cuts already made. End then skips
        // the question below and counts as Cancel.
        next = point ? TakePoint(*point) : Next::End;
    }
    ShowDivision();
    const QvButton fate = next == Next::End
                              ? QvButton::Cancel
                              : QvMessageBox(u"Dzielony obiekt:"_s, {.title = u"Podział obiektu"_s,
                                                                     .icon = QvIcon::Question,
                                                                     .buttons = {{QvButton::Yes, u"&Usuń"_s},
                                                                                 {QvButton::No, u"&Pozostaw"_s},
                                                                                 {QvButton::Cancel, u"&Anuluj"_s}},
                                                                     // Its parts take its place; it can be restored.
                                                                     .defaultButton = QvButton::Yes,
                                                                     .parent = this});
    if (fate == QvButton::Cancel)
        done(Rejected);
    else
        EnterAll(fate == QvButton::Yes);
}

// What was clicked is clicked again; filled in parts are typed.
bool CDivideObjectDlg::MayDropWork()
{
    return !HasParts() || QvAskYesNo(u"Porzucić podział?"_s);
}

qv::PointAsk CDivideObjectDlg::NextPoint() const
{
    const CODESTC& code = *Database().GetLiveObject(division_->GetDivided())->code;
    const qv::VertexRules rules(Database().GetRegister(), code);
    qv::PointAsk ask{.prompt = u"Wskaż kolejne punkty podziału struktury:"_s};
    // Only points with codes that the divided object admits as vertices are offered; free places
    // depend on whether its rules take plain vertices.
    ask.filter.codes = code.vertexCodes;
    ask.takesPlaces = rules.takesVertexPoints;
    if (ask.takesPlaces)
        ask.way = way_;
    if (const QvPoints2 line = division_->GetLine(); !line.empty())
        ask.from = line.back();
    return ask;
}

// Who picks singly means the boundary below the click. Whatever is found, typed or clicked freely stays where it is.
CQvPoint2 CDivideObjectDlg::OnBoundary(const qv::PickedPoint& point) const
{
    const CQvPoint2 place = point.Place(Database());
    const CTesseraView& view = Place().View();
    if (point.Handle() || *way_ != qv::ViewMode::PickObject)
        return place;
    const CQvRect reach = view.GetPickRect(place);
    // Corners are tried before sides, so a corner within reach wins even if a side is nearer: with
    // a reach of 5, a corner 3 away is taken before a side 1 away.
    for (const bool isForCorners : {true, false}) {
        CQvPoint2 nearest = place;
        // Half the width of the pick rectangle is the limit. Each hit lowers it, so the nearest
        // one remains.
        double distance = (reach.maxX - reach.minX) / 2;
        for (const QvPoints2& contour : division_->GetContours())
            for (std::size_t i = 1; i < contour.size(); ++i) {
                const CQvPoint2 found =
                    isForCorners ? contour[i - 1]
                                 : GMPointProjectionOnSegment(contour[i - 1], contour[i], place, false).point;
                if (const double away = GMVectLen(found, place); away < distance) {
                    distance = away;
                    nearest = found;
                }
            }
        if (nearest != place)
            return nearest;
    }
    return place;
}

CDivideObjectDlg::Next CDivideObjectDlg::TakePoint(const qv::PickedPoint& point)
{
    // Must come first: the steps below work on the divided object, which may have gone while the
    // map waited.
    if (!Database().GetLiveObject(division_->GetDivided())) { // erased in another window
        DisplayError(CQvError("Dzielonego obiektu nie ma już w robocie."_pl), {.parent = this});
        return Next::End;
    }
    // After a change elsewhere the line is carried over to the object as it is now. This comes
    // before AddPoint, so the new point is pulled to the present contours and not the former ones.
    if (division_->IsOutdated()) {
        auto again = division_->DrawnAgain();
        if (!again) {
            DisplayError(CQvError("Dzielony obiekt zmieniono w innym oknie, a narysowana linia już do niego nie "
                                  "pasuje. Podziel go od nowa."_pl),
                         {.parent = this});
            return Next::End;
        }
        division_.emplace(std::move(*again));
    }
    // A refused point is reported and another one is asked for; the division goes on.
    if (const CQvError refusal = division_->AddPoint(OnBoundary(point), point.Handle()); refusal.IsError()) {
        DisplayError(refusal, {.parent = this});
        return Next::Point;
    }
    if (!division_->IsLineComplete())
        return Next::Point;
    ShowDivision();
    const bool isArea = division_->GetDivided().Kind() == ObjectKind::Area;
    // Only an area can be cut again; a line goes straight on to its parts. Two cuts of an area run
    // so: Yes after the first line gives Point, No after the second gives Parts, and Cut has run
    // twice.
    const QvButton more = isArea ? QvMessageBox(u"Kolejny podział?"_s, {.title = u"Podział obiektu"_s,
                                                                        .icon = QvIcon::Question,
                                                                        .buttons = {{QvButton::Yes, u"&Tak"_s},
                                                                                    {QvButton::No, u"&Nie"_s},
                                                                                    {QvButton::Cancel, u"&Cofnij"_s}},
                                                                        .defaultButton = QvButton::No,
                                                                        .parent = this})
                                 : QvButton::No;
    if (more == QvButton::Cancel) {
        // Dropped before Cut, so the contours stay as they were and the next click begins a new
        // line.
        division_->DropLine();
        return Next::Point;
    }
    if (const CQvError error = division_->Cut(); error.IsError()) {
        DisplayError(error, {.parent = this});
        return Next::End;
    }
    return more == QvButton::Yes ? Next::Point : Next::Parts;
}

// The parts as they are now, and the line that is being drawn.
void CDivideObjectDlg::ShowDivision()
{
    constexpr double width = -3; // pixels
    const DocumentSettings& settings = Document().GetSettings();
    std::vector<qv::DisplayItem> items;
    const auto add = [&](const QvPoints2& line, qv::Colour colour) {
        // A single point has no stroke to draw, so the first click shows as a mark.
        if (line.size() == 1) {
            items.emplace_back(qv::FigureItem{qv::Figure::Mark, line.front(), colour, true});
            return;
        }
        qv::StrokeItem stroke;
        for (const CQvPoint2& point : line)
            stroke.points.emplace_back(point);
        stroke.pen = {colour, width, {}};
        items.emplace_back(std::move(stroke));
    };
    for (const QvPoints2& contour : division_->GetContours())
        add(contour, settings.auxiliaryMarkColour);
    if (const QvPoints2 line = division_->GetLine(); !line.empty())
        add(line, settings.markColour);
    shape_.Show(std::move(items));
    // Not asked through GetLiveObject, because Divide draws once more after TakePoint has found
    // the object erased.
    if (Database().GetObjectByHandle(division_->GetDivided())->Kind() == ObjectKind::Line)
        return Instruct(u"Wskaż punkt, w którym linia ma być podzielona."_s);
    Instruct(division_->GetLine().empty() ? u"Wskaż punkt na granicy obiektu, od którego biegnie linia podziału."_s
                                          : u"Wskaż kolejne punkty aż do granicy obiektu. Esc przerywa podział."_s);
}

// --- The parts

void CDivideObjectDlg::EnterAll(bool removes)
{
    const CODESTC* code = Database().GetObjectByHandle(division_->GetDivided())->code;
    // MakeParts asks for a point at each place it needs through this call, and the points are
    // added under the code of the divided object. If it gives no parts, the window closes and
    // nothing is handed to EnterParts.
    auto parts = division_->MakeParts(
        [&](const CQvPoint2& place) { return Points().AddPoint(place, {.checkPosition = true}, code); });
    if (parts) {
        // Hidden and not closed, as the dialog still has to see the parts through.
        hide();
        EnterParts(*Database().GetLiveObject(division_->GetDivided()), removes, std::move(*parts), Offered::PartBefore);
    } else {
        DisplayError(CQvError("Linia podziału wychodzi poza zakres układu współrzędnych."_pl), {.parent = this});
        done(Rejected);
    }
}

void qv::RegisterObjectDivision(Workplace& place)
{
    place.Commands().SetHandler(
        Command::DivideObject,
        {.run = [&place](RunningToken running) { OpenSingle<CDivideObjectDlg>(place, std::move(running)); },
         .needs = CommandNeed::CoordinateSystem});
}
