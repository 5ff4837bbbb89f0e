#include "gui/editing/points/boundarydlg.h"

#include "gui/shell/services/objectlist.h"
#include "gui/shell/services/recordmoredlg.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"

#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

BoundaryDlg::BoundaryDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title,
                         std::vector<OBJHANDLE> offered)
    : MapDialog(place, number, name, title), offered_(std::move(offered))
{
}

void BoundaryDlg::AddObjectGroup(qv::Form& form)
{
    qv::Form group = form.Group(u"Obiekty złożone:"_s);
    objects_ = Make<ObjectList>("objects", Database(),
                                ObjectList::Options{.columns = ObjectList::Columns::Name, .icons = true});
    group.Row(objects_);
    show_ = Make<QPushButton>("showObjects", u"&Pokaż>"_s);
    auto* more = Make<QPushButton>("moreOfObject", u"&Więcej..."_s);
    remove_ = Make<QPushButton>("removeObjects", u"&Usuń"_s);
    defaults_ = Make<QPushButton>("allObjects", u"&Domyślne"_s);
    group.Row(show_, more, remove_, defaults_);
    for (QPushButton* button : {show_, remove_, defaults_})
        button->setAutoDefault(false);
    remove_->setToolTip(u"Pomija zaznaczone obiekty; na mapie zostają bez zmian"_s);

    connect(show_, &QPushButton::clicked, this, [this] { LookAt(objects_->GetSelectedObjects()); });
    connect(remove_, &QPushButton::clicked, this, &BoundaryDlg::RemoveSelected);
    connect(defaults_, &QPushButton::clicked, this, [this] { Offer(offered_); });
    connect(objects_, &ObjectList::selectedRowsChanged, this, &BoundaryDlg::ObjectsChanged);
    FollowWithDetails(objects_, more);
    Offer(offered_);
}

void BoundaryDlg::Offer(std::vector<OBJHANDLE> objects)
{
    offered_ = std::move(objects);
    objects_->SetObjects(offered_);
    ObjectsChanged();
}

std::vector<OBJHANDLE> BoundaryDlg::ListedObjects() const
{
    std::vector<OBJHANDLE> objects;
    std::ranges::transform(objects_->GetRows(), std::back_inserter(objects), &ObjectList::Row::object);
    return objects;
}

void BoundaryDlg::RemoveSelected()
{
    std::vector<OBJHANDLE> rest = ListedObjects();
    const std::vector<OBJHANDLE> dropped = objects_->GetSelectedObjects();
    const auto first = std::ranges::find(rest, dropped.front()) - rest.begin();
    std::erase_if(rest, [&](OBJHANDLE one) { return std::ranges::find(dropped, one) != dropped.end(); });
    objects_->SetObjects(rest);
    objects_->SelectRow(std::min(static_cast<int>(first), objects_->GetRowCount() - 1));
    ObjectsChanged();
}

void BoundaryDlg::ObjectsChanged()
{
    show_->setEnabled(!objects_->IsNoSelection());
    remove_->setEnabled(!objects_->IsNoSelection());
    defaults_->setEnabled(objects_->GetRows().size() < offered_.size());
}

void BoundaryDlg::FollowWithDetails(ObjectList* list, QPushButton* more)
{
    more->setAutoDefault(false);
    const auto current = [this, list] {
        const std::vector<OBJHANDLE> selected = list->GetSelectedObjects();
        const MapObject* object = selected.size() == 1 ? Database().GetLiveObject(selected.front()) : nullptr;
        return object && !object->IsVertexPoint() ? object->handle : OBJHANDLE();
    };
    const auto follow = [more, current] {
        more->setEnabled(static_cast<bool>(current()));
        CRecordMoreDlg::Follow(current());
    };
    const auto show = [this, current] {
        if (const OBJHANDLE object = current())
            CRecordMoreDlg::Show(Document(), object, this);
    };
    connect(list, &ObjectList::selectedRowsChanged, this, follow);
    connect(list, &ObjectList::cellActivated, this, show);
    connect(more, &QPushButton::clicked, this, show);
    more->setEnabled(false);
}

qv::MapSteps BoundaryDlg::LookAt(std::vector<OBJHANDLE> objects)
{
    const qv::Suspended hidden(*this);
    co_await Map().Look(std::move(objects), u"Naciśnij Enter lub kliknij."_s);
}

QString qv::DescribePick(const CGDatabase& database, const PickedPoint& point)
{
    const int decimals = database.GetSettings().coordinateDecimals;
    const CQvPoint2 place = point.Place(database);
    const MapObject* object = point.Object(database);
    const std::string named = object && !object->IsVertexPoint()
                                  ? Format("Kod:%s Nazwa:%s ", object->code->name, point.Name(database))
                                  : std::string();
    return ToQt(named + Format("x:%.*lf y:%.*lf. ", decimals, place.x, decimals, place.y));
}
