// The base of the windows that change a boundary shared by lines and areas: they list the objects concerned, and the
// user may leave some of them out.
#pragma once

#include "gui/picks/mapdialog.h"

#include <vector>

class ObjectList;
class QPushButton;

class BoundaryDlg : public MapDialog
{
    Q_OBJECT

protected:
    BoundaryDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title,
                std::vector<OBJHANDLE> offered);

    // "Obiekty złożone:" with the commands for them.
    void AddObjectGroup(qv::Form& form);
    std::vector<OBJHANDLE> ListedObjects() const;
    // In place of those that were listed.
    void Offer(std::vector<OBJHANDLE> objects);
    // "Więcej..." follows the list that the user works in.
    void FollowWithDetails(ObjectList* list, QPushButton* more);
    qv::MapSteps LookAt(std::vector<OBJHANDLE> objects);

private:
    void RemoveSelected();
    void ObjectsChanged();

    std::vector<OBJHANDLE> offered_;
    ObjectList* objects_ = nullptr;
    QPushButton *show_ = nullptr, *remove_ = nullptr, *defaults_ = nullptr;
};

namespace qv {

// What a pick has just given, for the prompt of the next one.
QString DescribePick(const CGDatabase& database, const PickedPoint& point);

// "Dodaj punkty" and "Odejmij punkt".
void RegisterBoundaryPoints(Workplace& place);

} // namespace qv
