/*
 * Measures on the map in a window that keeps asking for points or objects, and registers the
 * commands that open it and the structure check. Start runs one of two coroutines, and each answer
 * goes through AddPoint or AddObject to the measurement, then to a mark on the map and to the
 * result fields. The round number ties a coroutine to the Start that began it, so only the newest
 * one acts on its answer. The current mark is the line still being extended, while the list of
 * marks serves to remove them all.
 */
#include "gui/measuring/graphinfo.h"

#include "core/database/geometry.h"
#include "gui/measuring/checkstructuredlg.h"
#include "gui/picks/singlewindow.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <QButtonGroup>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;
using qv::Measured;

namespace {

QString TitleOf(Measured kind)
{
    return kind == Measured::Length ? u"Długość"_s : kind == Measured::Area ? u"Pole powierzchni"_s : u"Współrzędne"_s;
}

// Each keeps a placement of its own.
const char* NameOf(Measured kind)
{
    return kind == Measured::Length ? "measureLength" : kind == Measured::Area ? "measureArea" : "measurePlace";
}

// Points are allowed for each kind, since AddObject treats a point object like a clicked place.
// Lines have no area, so they are left out when areas are measured.
CodeTypes TypesFor(Measured kind)
{
    return kind == Measured::Length ? qv::AllPoints | qv::LinesAndAreas
           : kind == Measured::Area ? qv::AllPoints | CodeType::Area
                                    : qv::AllPoints;
}

void SetNumber(QLineEdit& edit, double value, int decimals)
{
    edit.setText(ToQt(qv::FormatFixed(value, decimals)));
}

} // namespace

CGraphInfo::CGraphInfo(qv::Workplace& place, Measured kind)
    : MapDialog(place, WindowNumber::GraphInfo, NameOf(kind), TitleOf(kind), &place.Frame()), kind_(kind),
      measurement_(kind, place.Database().GetJob().ucs), view_(&place.View())
{
    LayOut();
}

CGraphInfo::~CGraphInfo()
{
    RemoveMarks();
}

void CGraphInfo::RemoveMarks()
{
    // The list is emptied before the loop, so a second call finds nothing to remove. view_ turns
    // null when the view is destroyed.
    for (const int mark : std::exchange(marks_, {}))
        if (view_) // which may go first when the program ends
            view_->RemoveMark(mark);
    currentMark_ = 0;
}

void CGraphInfo::LayOut()
{
    qv::Form form(this);
    const auto result = [&](const char* name, const QString& label, const QString& unit) {
        auto* edit = Make<QLineEdit>(name);
        edit->setReadOnly(true);
        form.Row(label, edit, new QLabel(unit));
        return edit;
    };
    const bool isPlace = kind_ == Measured::Coordinates;
    const QString unit = kind_ == Measured::Area ? u"[m2]"_s : u"[m]"_s;
    value_ = result("value", isPlace ? u"X:"_s : TitleOf(kind_) + u':', unit);
    correction_ = result("correction", isPlace ? u"Y:"_s : u"Poprawka:"_s, unit);
    // Show reads this state to decide whether a correction is written. For coordinates the field
    // holds Y, so it stays enabled.
    correction_->setEnabled(isPlace || Database().GetJob().ucs.IsCorrection());

    qv::Form picks = form.Group(u"Typ wskazania"_s);
    byPoints_ = Make<QRadioButton>("byPoints", u"&Punkt na mapie"_s);
    byObjects_ = Make<QRadioButton>("byObjects", u"&Obiekt"_s);
    picks.Row(byPoints_, byObjects_);
    byPoints_->setChecked(true);
    // One connection serves both ways of picking, as toggled is sent on checking and on
    // unchecking. It is made after setChecked, so that building the window asks nothing yet;
    // showEvent does that.
    connect(byPoints_, &QRadioButton::toggled, this, &CGraphInfo::Start);

    if (!isPlace) {
        qv::Form signs = form.Group(u"Typ operacji"_s);
        auto* add = Make<QRadioButton>("add", u"&Dodawanie"_s);
        auto* subtract = Make<QRadioButton>("subtract", u"Od&ejmowanie"_s);
        signs.Row(add, subtract);
        add->setChecked(true);
        connect(add, &QRadioButton::toggled, this, [this](bool adds) { SetSign(adds ? 1 : -1); });
    }
    auto* clear = Make<QPushButton>("clear", u"&Czyść"_s);
    // Asks again, because the running question may still start from a point that was just cleared.
    connect(clear, &QPushButton::clicked, this, [this] {
        Clear();
        Start();
    });
    form.Buttons({MakeOk(), clear});
}

void CGraphInfo::showEvent(QShowEvent* event)
{
    MapDialog::showEvent(event);
    // Only the first showing starts a question. When the window is shown again, round_ is above 0
    // and the question that runs is kept.
    if (round_ == 0)
        Start();
}

// The question that runs gives way to the new one.
void CGraphInfo::Start()
{
    // Outdates the coroutine that waits. If round 1 is waiting and this makes it 2, the old one
    // resumes with 1, sees the difference and ends without closing the window.
    ++round_;
    if (byPoints_->isChecked())
        PickPoints(round_);
    else
        PickObjects(round_);
}

qv::MapSteps CGraphInfo::PickPoints(int round)
{
    const qv::MapAsker map = Map();
    for (;;) {
        qv::PlaceAsk ask{.prompt = u"Wskaż punkt:"_s};
        // Points() is empty after an outline or a change of sign, so the next line begins without
        // a starting point.
        if (kind_ != Measured::Coordinates && !measurement_.Points().empty())
            ask.from = measurement_.Points().back();
        const auto picked = co_await map.PickPlace(ask);
        // Has to come before the test for an empty answer: a question that was replaced must not
        // close the window.
        if (round != round_)
            co_return;
        if (!picked)
            break;
        AddPoint(picked->place);
    }
    close();
}

qv::MapSteps CGraphInfo::PickObjects(int round)
{
    const qv::MapAsker map = Map();
    for (;;) {
        qv::ObjectAsk ask{.prompt = u"Wskaż obiekt:"_s};
        ask.filter.codeTypes = TypesFor(kind_);
        const auto picked = co_await map.PickObject(ask);
        if (round != round_)
            co_return;
        if (!picked)
            break;
        // An object that no longer lives is passed over, and the question is asked again.
        if (const MapObject* object = Database().GetLiveObject(*picked))
            AddObject(*object);
    }
    close();
}

void CGraphInfo::AddPoint(const CQvPoint2& point)
{
    // Coordinates are only shown: nothing is summed or marked, and each click replaces the last.
    if (kind_ == Measured::Coordinates) {
        const int decimals = Document().GetSettings().coordinateDecimals;
        SetNumber(*value_, point.x, decimals);
        SetNumber(*correction_, point.y, decimals);
        return;
    }
    measurement_.AddPoint(point);
    // The line is drawn anew with each point, so its shorter mark goes first.
    if (currentMark_ != 0)
        Place().View().RemoveMark(currentMark_);
    currentMark_ = 0;
    QvPoints3 line = measurement_.Points();
    // Closes the outline for drawing only: the points A, B, C are drawn as A, B, C, A. The
    // measurement keeps three.
    if (kind_ == Measured::Area)
        line.push_back(line.front());
    // A single point makes no line, so nothing is marked until the second.
    if (measurement_.Points().size() > 1)
        Mark(line);
    Show();
}

void CGraphInfo::AddObject(const MapObject& object)
{
    if (object.Kind() == ObjectKind::Point)
        return AddPoint(object.position);
    const QvPoints3 outline =
        VerticesToPolyline(Database(), object.DrawnVertices(), object.Kind(), qv::MeasuringArcStep);
    currentMark_ = 0; // what was begun stays
    measurement_.AddOutline(outline);
    Mark(outline);
    // Without this the next clicked point would remove the mark of the outline as if it were its
    // own unfinished line.
    currentMark_ = 0;
    Show();
}

// Leaves the new mark as the current one, which lets AddPoint replace it. Callers whose line is
// complete reset it afterwards.
void CGraphInfo::Mark(const QvPoints3& line)
{
    constexpr double width = -3; // pixels
    const qv::ItemPen pen{Document().GetSettings().markColour, width};
    currentMark_ = Place().View().AddMark({qv::StrokeItem{line, pen}});
    marks_.push_back(currentMark_);
}

void CGraphInfo::SetSign(int sign)
{
    measurement_.SetSign(sign);
    // The mark of the line so far stays on the map, as its length or area is still in the total.
    currentMark_ = 0;
    Start(); // a new line begins
}

// The sign is not reset, so it still agrees with the chosen radio button.
void CGraphInfo::Clear()
{
    RemoveMarks();
    measurement_.Clear();
    value_->clear();
    correction_->clear();
}

void CGraphInfo::Show()
{
    constexpr int decimals = 2;
    const qv::Measurement::Result total = measurement_.Total();
    SetNumber(*value_, total.value, decimals);
    // A disabled field stays empty, so no correction is shown where the coordinate system has
    // none.
    if (correction_->isEnabled())
        SetNumber(*correction_, total.correction, decimals);
}

void qv::RegisterMeasuring(Workplace& place)
{
    const auto measure = [&place](Command command, Measured kind) {
        const auto open = [&place, kind](RunningToken running) {
            // One that is open gives way, since its question on the map ends.
            OpenModeless<CGraphInfo>(std::move(running), place, kind);
        };
        place.Commands().SetHandler(command, {.run = open, .needs = CommandNeed::CoordinateSystem});
    };
    measure(Command::Length, Measured::Length);
    measure(Command::Area, Measured::Area);
    measure(Command::Coordinates, Measured::Coordinates);
    const auto check = [&place](RunningToken running) { OpenSingle<CGCheckStructure>(place, std::move(running)); };
    place.Commands().SetHandler(Command::CheckStructure, {.run = check, .needs = CommandNeed::CoordinateSystem});
}
