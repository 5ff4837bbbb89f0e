/*
 * Lets the user pick the two ends of a line and keeps them tied to the map. A pick goes through
 * StartLinePick and Take to Show, which fills the list, draws the line and remembers where the
 * ends stood. When objects change, FollowMap compares that memory with the present places and
 * tells the owner only of a real difference. Coordinates are read from the database on each
 * request, so callers must check IsComplete before they ask for points or the length.
 */
#include "gui/methods/measuringline.h"

#include "qvcommon/geometry/vectors.h"
#include "qvcommon/report/qvreport.h"
#include "qvcommon/text/numbers.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

C2PntsListCtrl::C2PntsListCtrl(qv::Workplace& place, const QString& pickText, QWidget* parent)
    : QWidget(parent), place_(place), marks_(place.View())
{
    const auto number = [this](double value) {
        return ListCell{qv::IsSet(value) ? qv::FormatFixed(value, place_.Document().GetSettings().coordinateDecimals)
                                         : std::string()};
    };
    const auto column = [](const QString& title, int width) {
        return ListColumn{.title = title, .width = width, .right = true};
    };
    list_ = new qv::TableList<qv::PickedPoint>(
        {{{.title = u"Kod"_s, .width = 70}, [this](const auto& end) { return ListCell{CodeOf(end)}; }},
         {{.title = u"Nazwa"_s, .width = 90},
          [this](const auto& end) { return ListCell{end.Name(place_.Database())}; }},
         {column(u"X"_s, 95), [=, this](const auto& end) { return number(PointOf(end).x); }},
         {column(u"Y"_s, 95), [=, this](const auto& end) { return number(PointOf(end).y); }},
         {column(u"H"_s, 60), [=, this](const auto& end) { return number(PointOf(end).z); }}},
        this);
    list_->setObjectName("line"_L1);
    list_->setFixedHeight(list_->GetApproximateViewHeight(2));
    qv::HintWhileEmpty(*list_, u"Wskaż dwa punkty linii."_s);
    list_->setMinimumWidth(430); // all columns: a scroll bar would cover the second point
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto* pick = new QPushButton(pickText, this);
    pick->setObjectName("pickLine"_L1);
    pick->setAutoDefault(false);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(list_);
    rows->addWidget(pick, 0, Qt::AlignLeft);
    connect(pick, &QPushButton::clicked, this, [this] { StartLinePick(); });
    connect(&place.Document(), &CTesseraDoc::objectsChanged, this, &C2PntsListCtrl::FollowMap);
}

// Looks the end up anew each time, so a moved object gives its new place. The height comes from
// the object's attribute; a free place, or a height that is no number, leaves z not set.
CQvPoint3 C2PntsListCtrl::PointOf(const qv::PickedPoint& end) const
{
    CQvPoint3 point(end.Place(place_.Database()));
    const MapObject* object = end.Object(place_.Database());
    point.z = object ? qv::ParseReal(object->ValueOf(SystemField::Height)).value_or(qv::NotSet) : qv::NotSet;
    return point;
}

// Free places and vertices of other objects have no code of their own and give an empty text.
std::string C2PntsListCtrl::CodeOf(const qv::PickedPoint& end) const
{
    const MapObject* object = end.Object(place_.Database());
    return object && !object->IsVertexPoint() ? object->code->name : std::string();
}

// An end without a handle is a free place, which cannot be erased. One with a handle whose object
// is no longer found makes the line incomplete.
bool C2PntsListCtrl::IsComplete() const
{
    return ends_.size() == 2 && std::ranges::none_of(ends_, [this](const qv::PickedPoint& end) {
               return end.Handle() && !end.Object(place_.Database());
           });
}

double C2PntsListCtrl::Length() const
{
    return GMVectLen(GetFirstPoint(), GetSecondPoint());
}

// Runs as a coroutine: the window stays hidden and the asker alive until the last co_await is
// over. The first question returns no end when the user gives up, one for a point, or two for a
// side, which skips the loop.
qv::MapSteps C2PntsListCtrl::StartLinePick()
{
    const qv::Suspended hidden(*window());
    const qv::MapAsker map(place_, this);
    marks_.Clear();
    std::vector<qv::PickedPoint> ends =
        co_await map.PickPointOrSide({.prompt = u"Wskaż pierwszy punkt linii pomiarowej:"_s});
    while (ends.size() == 1) {
        const auto second = co_await map.PickPoint(
            {.prompt = u"Wskaż drugi punkt linii pomiarowej:"_s, .from = ends.front().Place(place_.Database())});
        // Giving up the second point drops the first as well. A second point in the same place as
        // the first is not taken, and the question is asked again, because such a line would have
        // no direction.
        if (!second)
            ends.clear();
        else if (second->Place(place_.Database()) != ends.front().Place(place_.Database()))
            ends.push_back(*second);
    }
    // Runs for an empty pick too, so the former line is gone and the owner disables what depends
    // on it.
    Take(std::move(ends));
}

void C2PntsListCtrl::Take(std::vector<qv::PickedPoint> ends)
{
    ends_ = std::move(ends);
    Show();
    emit linePicked();
}

void C2PntsListCtrl::Show()
{
    // Must be renewed with each showing, or FollowMap would report the same change again.
    shown_ = Places();
    list_->SetRows(ends_);
    marks_.Clear();
    if (IsComplete())
        marks_.Show(
            {qv::MapMarks::Line({GetFirstPoint(), GetSecondPoint()}, place_.Document().GetSettings().markColour)});
}

// Of points that are still there.
std::vector<CQvPoint3> C2PntsListCtrl::Places() const
{
    // An erased end is left out, so the result gets shorter and FollowMap notices the loss even
    // where the other end stands still.
    std::vector<CQvPoint3> places;
    for (const qv::PickedPoint& end : ends_)
        if (!end.Handle() || end.Object(place_.Database()))
            places.push_back(PointOf(end));
    return places;
}

// The signal comes for changes to other objects too; without the comparison each of them would
// make the owner compute anew.
void C2PntsListCtrl::FollowMap()
{
    const auto isSame = [](const CQvPoint3& a, const CQvPoint3& b) { return a.x == b.x && a.y == b.y && a.z == b.z; };
    if (std::ranges::equal(shown_, Places(), isSame))
        return;
    Show();
    emit lineMoved();
}

void C2PntsListCtrl::Report(CQvReport& report, std::initializer_list<const char*> titles) const
{
    const int decimals = place_.Document().GetSettings().coordinateDecimals;
    const auto text = [decimals](const char* name, double value) {
        return name + (qv::IsSet(value) ? qv::FormatFixed(value, decimals) : std::string());
    };
    // Titles and ends advance together, so there may be no more titles than ends.
    auto end = ends_.begin();
    for (const char* title : titles) {
        const CQvPoint3 point = PointOf(*end);
        report.Row();
        for (const std::string& cell : {std::string(title), CodeOf(*end), end->Name(place_.Database()),
                                        text("X = ", point.x), text("Y = ", point.y), text("H = ", point.z)})
            report.Cell(cell);
        ++end;
    }
}
