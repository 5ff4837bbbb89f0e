// The list of map objects that dialogs show: picked points, objects found in one place, vertices to add.
//
//     auto* points = new ObjectList(database, {.columns = ObjectList::Columns::Position}, this);
//     points->SetObjects(picked);
//     ... points->GetSelectedObjects() ...
//
// A row keeps the handle only and reads the rest when it is seen, so it always shows the object as it is now; call
// Refresh after a change.
#pragma once

#include "core/database/gdatabase.h"
#include "gui/shell/services/kindicons.h"
#include "qvcontrols/lists/qvlistctrlex.h"

class ObjectList : public CQvListCtrlEx
{
    Q_OBJECT

public:
    // Each choice has the columns of those before it, too.
    enum class Columns
    {
        Code,
        Name,
        Position,
        Height
    };
    struct Options
    {
        Columns columns = Columns::Position;
        bool codeDescriptions = false; // behind the short code
        bool icons = false;            // of the kind of object
    };
    struct Row
    {
        OBJHANDLE object;
        CQvPoint2 place = {}; // of a row without an object
    };

    // The database must outlive the list.
    ObjectList(const CGDatabase& database, Options options, QWidget* parent = nullptr);

    // Rows of objects that are gone are left out; the others keep their order.
    void SetRows(std::vector<Row> rows, bool selected = false);
    void SetObjects(const std::vector<OBJHANDLE>& objects, bool selected = false);
    const std::vector<Row>& GetRows() const { return data_; }

    // Those that are still there, in the order of the list.
    std::vector<OBJHANDLE> GetSelectedObjects() const;

    ListCell GetDisplayInfo(int dataRow, int column) override;

private:
    std::string CodeText(const MapObject& object) const;
    std::string Metres(double value) const;

    const CGDatabase& database_;
    const Options options_;
    const qv::KindIcons icons_;
    std::vector<Row> data_;
};
