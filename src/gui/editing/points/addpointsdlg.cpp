#include "gui/editing/points/addpointsdlg.h"

#include "core/database/positioncheck.h"
#include "core/editing/boundarypoints.h"
#include "gui/shell/services/objectlist.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

CAddPointsDlg::CAddPointsDlg(qv::Workplace& place, OBJHANDLE from, OBJHANDLE to, std::vector<OBJHANDLE> objects)
    : BoundaryDlg(place, WindowNumber::AddPoints, "addPoints", u"Dodaj punkt"_s, objects), from_(from), to_(to),
      onSide_(std::move(objects))
{
    qv::Form form(this);
    qv::Form added = form.Group(u"Dodawane punkty:"_s);
    points_ = Make<ObjectList>("points", Database(), ObjectList::Options{});
    qv::HintWhileEmpty(*points_, u"Wskaż na mapie punkty do dodania."_s);
    added.Row(points_);
    auto* pick = Make<QPushButton>("pick", u"W&skaż>"_s);
    show_ = Make<QPushButton>("showPoints", u"P&okaż>"_s);
    auto* more = Make<QPushButton>("moreOfPoint", u"Wię&cej..."_s);
    remove_ = Make<QPushButton>("removePoints", u"Usuń"_s);
    added.Row(pick, show_, more, remove_);
    FollowWithDetails(points_, more);
    AddObjectGroup(form);
    form.Buttons({MakeOk(), MakeCancel()});
    resize(470, 500);

    for (QPushButton* button : {pick, show_, remove_})
        button->setAutoDefault(false);
    connect(pick, &QPushButton::clicked, this, &CAddPointsDlg::PickPoints);
    connect(remove_, &QPushButton::clicked, this, &CAddPointsDlg::RemoveSelected);
    connect(show_, &QPushButton::clicked, this, [this] { LookAt(points_->GetSelectedObjects()); });
    connect(points_, &ObjectList::selectedRowsChanged, this, [this] {
        remove_->setEnabled(!points_->IsNoSelection());
        show_->setEnabled(!points_->GetSelectedObjects().empty());
    });
    ShowPoints(-1);
}

qv::MapSteps CAddPointsDlg::PickPoints()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    qv::PointAsk ask{.prompt = u"Wskaż kolejne punkty do dodania:"_s};
    if (const MapObject* object = Database().GetLiveObject(onSide_.front()))
        ask.preferred = object->code->vertexCodes;
    while (const auto point = co_await map.PickPoint(ask)) {
        Insert(*point);
        ask.prompt = qv::DescribePick(Database(), *point) + u"Wskaż punkt:"_s;
    }
    Offer(FindTakers());
}

// Before the selected point, or at the end.
void CAddPointsDlg::Insert(const qv::PickedPoint& point)
{
    const std::vector<int> selected = points_->GetSelected();
    const int place = selected.empty() ? static_cast<int>(added_.size()) : std::ranges::min(selected);
    added_.insert(added_.begin() + place, point);
    ShowPoints(selected.empty() ? -1 : place + 1);
}

void CAddPointsDlg::RemoveSelected()
{
    const std::vector<int> selected = points_->GetSelected();
    int index = 0;
    std::erase_if(added_,
                  [&](const qv::PickedPoint&) { return std::ranges::find(selected, index++) != selected.end(); });
    ShowPoints(std::min(std::ranges::min(selected), static_cast<int>(added_.size()) - 1));
    Offer(FindTakers());
}

void CAddPointsDlg::ShowPoints(int selected)
{
    std::vector<ObjectList::Row> rows;
    for (const qv::PickedPoint& point : added_)
        rows.push_back({point.Handle(), point.Place(Database())});
    points_->SetRows(std::move(rows));
    if (selected >= 0)
        points_->SelectRow(selected);
    remove_->setEnabled(selected >= 0);
    show_->setEnabled(selected >= 0);
}

qv::Result<std::vector<OBJHANDLE>> CAddPointsDlg::MakePoints()
{
    std::vector<OBJHANDLE> points;
    for (const qv::PickedPoint& point : added_) {
        const CQvPoint2 place = point.Place(Database());
        const OBJHANDLE added = point.Object(Database())
                                    ? point.Handle()
                                    : Database().AddVertexPoint(place, {.checkPosition = true},
                                                                Database().GetLiveObject(onSide_.front())->code);
        if (!added)
            return CheckPointInUcs(Database(), place);
        points.push_back(added);
    }
    return points;
}

qv::Result<MapObject> CAddPointsDlg::WithPoints(const MapObject& object, const std::vector<OBJHANDLE>& points) const
{
    return qv::PutPointsBetween(Database(), object, from_, to_, points);
}

std::vector<OBJHANDLE> CAddPointsDlg::FindTakers()
{
    std::vector<OBJHANDLE> objects = onSide_;
    const CGDatabase::Transaction trial(Database()); // is taken back
    if (const auto points = MakePoints(); !points.IsError() && !points.value.empty())
        std::erase_if(objects, [&](OBJHANDLE object) {
            const MapObject* found = Database().GetLiveObject(object);
            return !found || WithPoints(*found, points.value).IsError();
        });
    return objects;
}

CQvError CAddPointsDlg::Apply()
{
    const std::vector<OBJHANDLE> objects = ListedObjects();
    if (objects.empty() || added_.empty())
        return {};
    CGDatabase::Transaction together(Database());
    const qv::Result<std::vector<OBJHANDLE>> points = MakePoints();
    if (points.IsError())
        return points.error;
    CQvError error = qv::ChangeBoundary(Database(), objects,
                                        [&](const MapObject& object) { return WithPoints(object, points.value); });
    if (!error.IsError())
        together.Commit();
    return error;
}
