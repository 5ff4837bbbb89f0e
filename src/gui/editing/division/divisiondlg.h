// What the windows that divide an object share: each part is completed in its record, and then all of them take the
// place of the object, or nothing changes.
#pragma once

#include "core/editing/objectdivision.h"
#include "core/editing/objectedit.h"
#include "gui/picks/mapdialog.h"

#include <functional>
#include <optional>

class DivisionDlg : public MapDialog
{
    Q_OBJECT

public:
    void done(int result) override;

protected:
    DivisionDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title);

    using Store = std::function<CQvError(const MapObject& object)>;
    // Lets the user complete an object; `store` takes it, or refuses it and keeps the record open. Nothing when the
    // user gave up. The object may be like the one that it replaces.
    qv::MapQuestion<std::optional<MapObject>> Complete(MapObject object, Store store, OBJHANDLE replaced = {});
    // What the record of a part begins with, beside the first one.
    enum class Offered
    {
        PartBefore,   // what was typed for it
        DividedObject // what is cut off changes nothing about the rest
    };
    // With the object as it was when it was divided, and the vertices of each part. Closes the window when the parts
    // are stored.
    qv::MapSteps EnterParts(MapObject whole, bool removes, std::vector<std::vector<VERTSTC>> parts, Offered offered);

    // Some are filled in, and nothing is stored yet.
    bool HasParts() const { return hasParts_; }
    // The parts were stored in the order in which they were given.
    virtual void PartsStored() {}
    virtual void GivenUp() { done(Rejected); }

    // Vertex points that the parts need; they go when the parts are not stored.
    qv::ObjectEdit& Points() { return points_; }

private:
    bool AcceptsNumber(const MapObject& part, const std::vector<MapObject>& others) const;

    qv::ObjectEdit points_;
    bool isLeaving_ = false; // and takes the record of a part with it
    bool hasParts_ = false;
};
