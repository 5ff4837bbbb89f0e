// Many map objects as rows: what each is, where it lies, and by its colour what became of it in this job. A row keeps
// the handle only and reads the rest when it is seen.
#pragma once

#include "core/database/gdatabase.h"
#include "gui/shell/services/kindicons.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <vector>

class MultiEditObjList : public CQvListCtrlEx
{
    Q_OBJECT

public:
    // The numbers stand in the settings.
    enum class Column : std::uint8_t
    {
        Code = 0,
        Name,
        Identifier,
        X,
        Y,
        Status,
        Created,
        Modified,
        Count
    };
    using Columns = std::vector<Column>;

    // The database must outlive the list.
    MultiEditObjList(const CGDatabase& database, const Columns& columns, QWidget* parent = nullptr);

    const Columns& GetColumns() const { return columns_; }
    bool HasColumn(Column column) const;
    // A column that comes back stands among its neighbours by number.
    void ToggleColumn(Column column);

    // Points first, then lines, areas and objects without geometry. Objects that are gone get no row.
    void SetObjects(const std::vector<OBJHANDLE>& objects);
    const std::vector<OBJHANDLE>& GetObjects() const { return objects_; }
    void AddObjects(const std::vector<OBJHANDLE>& objects);
    void DropGoneObjects();

    // Those that are still there, in the order of the list.
    std::vector<OBJHANDLE> GetSelectedObjects() const;
    void SelectObjects(const std::vector<OBJHANDLE>& objects);
    void PutSelectedFirst();

    // New objects first, then changed and unchanged ones; each time the other way round, until a column is sorted by.
    void SortByModification();
    // Puts objects that have changed where they belong now.
    void SortAgain();

    ListCell GetDisplayInfo(int dataRow, int column) override;

private:
    const MapObject* ObjectOf(int dataRow) const;
    void InsertObjectColumn(Column column, int place);
    std::string CellText(const MapObject& object, Column column) const;
    QColor ColourOf(const MapObject& object) const;
    enum class ModificationOrder : std::uint8_t
    {
        None,
        NewestFirst,
        NewestLast
    };
    bool IsSortedByColumn() const { return GetClickedColumn() >= 0; }
    void ArrangeByModification();
    std::vector<int> ShownRows() const; // data rows, from the top
    // An order that no column has, or fewer rows. Which are selected stays.
    void Rearrange(const std::vector<int>& dataRows);

    const CGDatabase& database_;
    const qv::KindIcons icons_;
    Columns columns_; // as they stand in the list
    std::vector<OBJHANDLE> objects_;
    ModificationOrder modificationOrder_ = ModificationOrder::None; // until a column is sorted by
};
