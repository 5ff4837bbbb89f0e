#include "gui/editing/points/removepointdlg.h"

#include "core/editing/boundarypoints.h"
#include "gui/shell/services/objectlist.h"

#include <QPushButton>

using namespace Qt::StringLiterals;

CRemovePointDlg::CRemovePointDlg(qv::Workplace& place, OBJHANDLE point, std::vector<OBJHANDLE> objects,
                                 std::size_t left)
    : BoundaryDlg(place, WindowNumber::RemovePoint, "removePoint", u"Odejmij punkt"_s, std::move(objects)),
      point_(point)
{
    qv::Form form(this);
    qv::Form removed = form.Group(u"Odejmowany punkt:"_s);
    auto* list = Make<ObjectList>("point", Database(), ObjectList::Options{});
    list->setFixedHeight(list->GetApproximateViewHeight(2));
    list->SetObjects({point}, true);
    auto* more = Make<QPushButton>("moreOfPoint", u"Wię&cej..."_s);
    removed.Row(list);
    removed.Row(more);
    FollowWithDetails(list, more);
    more->setEnabled(!Database().GetLiveObject(point)->IsVertexPoint());
    AddObjectGroup(form);
    if (left > 0)
        form.Text(
            u"Obiekty, które zachowają punkt, bo nie mogą bez niego istnieć lub nie wolno ich zmieniać: %1."_s.arg(
                left));
    form.Buttons({MakeOk(), MakeCancel()});
    resize(470, 460);
}

CQvError CRemovePointDlg::Apply()
{
    const std::vector<OBJHANDLE> objects = ListedObjects();
    if (objects.empty())
        return {};
    CGDatabase::Transaction together(Database());
    CQvError error = qv::ChangeBoundary(
        Database(), objects, [this](const MapObject& object) { return qv::TakePointOut(Database(), object, point_); });
    if (error.IsError())
        return error;
    for (const OBJHANDLE point : qv::FindPointsInPlace(Database(), point_))
        Database().EraseUnusedVertexPoint(point);
    together.Commit();
    return {};
}
