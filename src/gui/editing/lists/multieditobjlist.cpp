/*
 * Shows one row for each object handle it keeps and reads the object from the database when a cell
 * is asked for, so no object data is copied here. A data row is an index into objects_, while a
 * view row is a place on the screen; GetIndex and GetViewPos translate between them. Adding,
 * dropping and ordering by modification take the data rows from ShownRows, alter that list and
 * pass it to Rearrange, which rebuilds objects_ and renumbers the selection. A handle can outlive
 * its object until DropGoneObjects runs, so lookups have to expect null.
 */
#include "gui/editing/lists/multieditobjlist.h"

#include "core/attributes/attributes.h"
#include "core/attributes/objectdescformat.h"
#include "core/database/objectset.h"
#include "qvcommon/text/numbers.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/readable.h"

#include <QSignalBlocker>

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace {

using Column = MultiEditObjList::Column;

struct ColumnLook
{
    QStringView title;
    int width;
    SortAs sortAs = SortAs::Text;
};

// Indexed by the value of Column, so the entries must stay in the order of that enumeration.
// Coordinates sort by value, since in plain text order 1000.00 would come before 999.00.
constexpr std::array<ColumnLook, std::size_t(Column::Count)> looks = {{{u"Kod", 90},
                                                                       {u"Nazwa", 125},
                                                                       {u"Identyfikator", 260},
                                                                       {u"X", 90, SortAs::Value},
                                                                       {u"Y", 90, SortAs::Value},
                                                                       {u"Status", 90},
                                                                       {u"Data utworzenia", 135},
                                                                       {u"Data modyfikacji", 135}}};

// Objects entered here, changed ones and unchanged ones; of each those that were removed since follow.
int ModificationRank(const MapObject& object)
{
    // Entered is tested first and wins over changes. The comparison adds 0 or 1: an entered object
    // that is active gets 0, a changed one that was removed 3, an unchanged one that was removed
    // 5.
    const int state = object.flags.Has(ObjectFlag::Entered) ? 0 : object.flags.HasAny(AnyChange) ? 2 : 4;
    return state + !object.active;
}
// One above the highest rank, 5; it also sets the number of groups in ArrangeByModification.
constexpr int rankOfMissing = 6;

} // namespace

MultiEditObjList::MultiEditObjList(const CGDatabase& database, const Columns& columns, QWidget* parent)
    : CQvListCtrlEx(parent), database_(database)
{
    // The place is the number of columns so far, so each one is appended and the given order is
    // kept.
    for (const Column column : columns)
        InsertObjectColumn(column, int(columns_.size()));
}

bool MultiEditObjList::HasColumn(Column column) const
{
    return std::ranges::find(columns_, column) != columns_.end();
}

void MultiEditObjList::InsertObjectColumn(Column column, int place)
{
    const ColumnLook& look = looks[std::size_t(column)];
    ListColumn made{
        .title = look.title.toString(), .width = look.width, .sortAs = look.sortAs, .right = column != Column::Code};
    if (column == Column::Code) // in the order of the register, which keeps related codes together
        made.compare = [this](int a, int b) {
            // A row whose object is gone counts as 0. Only the sign of the difference matters: 120
            // against 300 gives -180, which puts the first row before the second.
            const auto number = [this](int dataRow) {
                const MapObject* object = ObjectOf(dataRow);
                return object ? object->code->number : 0;
            };
            return number(a) - number(b);
        };
    columns_.insert(columns_.begin() + place, column); // the list asks for the cells at once
    InsertColumn(place, made);
}

void MultiEditObjList::ToggleColumn(Column column)
{
    if (const auto shown = std::ranges::find(columns_, column); shown != columns_.end()) {
        // The place is worked out before erase, which invalidates the iterator.
        const int place = int(shown - columns_.begin());
        columns_.erase(shown);
        DeleteColumn(place);
    } else {
        // A column comes back before the first shown one with a higher value, or at the end if
        // there is none. With Code, X and Status shown, Y goes to place 2.
        const auto next = std::ranges::find_if(columns_, [=](Column other) { return other > column; });
        InsertObjectColumn(column, int(next - columns_.begin()));
    }
}

void MultiEditObjList::SetObjects(const std::vector<OBJHANDLE>& objects)
{
    objects_.clear();
    objects_.reserve(objects.size());
    // One pass for each kind groups the objects and keeps their order within a group: {L1, P1, L2,
    // P2} becomes {P1, P2, L1, L2}. Gone objects are left out. The argument must not be objects_
    // itself, which has been cleared by now.
    for (const ObjectKind kind : {ObjectKind::Point, ObjectKind::Line, ObjectKind::Area, ObjectKind::Info})
        std::ranges::copy_if(objects, std::back_inserter(objects_), [&](OBJHANDLE object) {
            return object.Kind() == kind && database_.GetLiveObject(object);
        });
    UpdateVirtualSize(int(objects_.size()));
}

// Null when the object is gone. The index is not checked, so it must be a valid data row.
const MapObject* MultiEditObjList::ObjectOf(int dataRow) const
{
    return database_.GetLiveObject(objects_[std::size_t(dataRow)]);
}

std::vector<OBJHANDLE> MultiEditObjList::GetSelectedObjects() const
{
    std::vector<OBJHANDLE> selected;
    for (const int dataRow : GetSelected())
        if (ObjectOf(dataRow))
            selected.push_back(objects_[std::size_t(dataRow)]);
    return selected;
}

// New objects come after the rows shown now. Each takes the size before its push as its data row,
// so the first one added to 5 objects gets 5. Duplicates are not looked for; the caller has to
// filter them.
void MultiEditObjList::AddObjects(const std::vector<OBJHANDLE>& objects)
{
    std::vector<int> rows = ShownRows();
    for (const OBJHANDLE object : objects) {
        rows.push_back(int(objects_.size()));
        objects_.push_back(object);
    }
    Rearrange(rows);
}

void MultiEditObjList::DropGoneObjects()
{
    std::vector<int> rows = ShownRows();
    // Without a gone object Rearrange is skipped, and the focus stays where it is.
    if (std::erase_if(rows, [this](int dataRow) { return !ObjectOf(dataRow); }) > 0)
        Rearrange(rows);
}

// Handles that are not listed are ignored. The rows are in view order, so the focus goes to the
// topmost match; without a match the selection is emptied and the focus is not moved.
void MultiEditObjList::SelectObjects(const std::vector<OBJHANDLE>& objects)
{
    const qv::ObjectSet wanted(objects);
    std::vector<int> rows = ShownRows();
    std::erase_if(rows, [&](int dataRow) { return !wanted.Contains(objects_[std::size_t(dataRow)]); });
    SetSelected(rows);
    if (!rows.empty())
        SetFocusedRow(GetViewPos(rows.front()));
}

void MultiEditObjList::PutSelectedFirst()
{
    std::vector<int> rows = ShownRows();
    // Stable, so both parts keep their order: data rows 4, 1, 3 with 3 selected become 3, 4, 1.
    std::ranges::stable_partition(rows, [this](int dataRow) { return IsRowSelected(GetViewPos(dataRow)); });
    Rearrange(rows);
}

void MultiEditObjList::SortByModification()
{
    // Must be read before the column sorting is cleared below. Repeated calls switch the
    // direction, but after a sort by column the newest come first again.
    const bool isNewestFirst = !IsSortedByColumn() && modificationOrder_ == ModificationOrder::NewestFirst;
    modificationOrder_ = isNewestFirst ? ModificationOrder::NewestLast : ModificationOrder::NewestFirst;
    SetSortColArr({}, false);
    ArrangeByModification();
}

void MultiEditObjList::SortAgain()
{
    // Sorting by column takes precedence over a remembered order by modification; with neither,
    // the rows stay as they are.
    if (IsSortedByColumn())
        QSort();
    else if (modificationOrder_ != ModificationOrder::None)
        ArrangeByModification();
}

void MultiEditObjList::ArrangeByModification()
{
    const CQvWaitCursor waiting;
    // One group for each rank from 0 to 6, filled in view order, so equal rows keep their order.
    // For newest last the rank is mirrored: 0 goes to group 6, and missing objects go to group 0.
    std::array<std::vector<int>, rankOfMissing + 1> ranked;
    for (const int dataRow : ShownRows()) {
        const MapObject* object = ObjectOf(dataRow);
        const int rank = object ? ModificationRank(*object) : rankOfMissing;
        ranked[std::size_t(modificationOrder_ == ModificationOrder::NewestFirst ? rank : rankOfMissing - rank)]
            .push_back(dataRow);
    }
    std::vector<int> rows;
    for (const std::vector<int>& equal : ranked)
        rows.insert(rows.end(), equal.begin(), equal.end());
    Rearrange(rows);
}

std::vector<int> MultiEditObjList::ShownRows() const
{
    std::vector<int> dataRows;
    dataRows.reserve(objects_.size());
    for (int row = 0; row < GetRowCount(); ++row)
        dataRows.push_back(GetIndex(row));
    return dataRows;
}

// Takes old data rows in the wanted order; those not named are dropped. From A, B, C with C
// selected, rows {2, 0} give C, A with row 0 selected. Data rows then match view rows, which is
// why the focus is set without GetViewPos.
void MultiEditObjList::Rearrange(const std::vector<int>& dataRows)
{
    // The selection is noted by old data rows, so it has to be read before objects_ is replaced.
    std::vector<std::uint8_t> wasSelected(objects_.size());
    for (const int dataRow : GetSelected())
        wasSelected[std::size_t(dataRow)] = true;
    std::vector<OBJHANDLE> objects;
    std::vector<int> selected;
    objects.reserve(dataRows.size());
    for (const int dataRow : dataRows) {
        if (wasSelected[std::size_t(dataRow)])
            selected.push_back(int(objects.size()));
        objects.push_back(objects_[std::size_t(dataRow)]);
    }
    objects_ = std::move(objects);
    {
        // Signals are held back while the old selection does not fit the new rows. The block ends
        // before SetSelected, so listeners can hear of the final selection.
        const QSignalBlocker once(this);
        UpdateVirtualSize(int(objects_.size()));
    }
    SetSelected(selected);
    SetFocusedRow(selected.empty() ? 0 : selected.front());
}

QColor MultiEditObjList::ColourOf(const MapObject& object) const
{
    // The first match decides: a removed object is red even if it was entered or changed here.
    const QColor colour = !object.active                          ? QColor(255, 0, 0)
                          : object.flags.Has(ObjectFlag::Entered) ? QColor(0, 0, 255)
                          : object.flags.HasAny(AnyChange)        ? QColor(0, 150, 0)
                                                                  : QColor();
    return qv::Readable(colour, palette());
}

std::string MultiEditObjList::CellText(const MapObject& object, Column column) const
{
    // Only points with a set coordinate show one; other kinds get an empty cell.
    const auto metres = [&](double value) {
        return object.Kind() == ObjectKind::Point && qv::IsSet(value)
                   ? qv::FormatFixed(value, database_.GetSettings().coordinateDecimals)
                   : std::string();
    };
    switch (column) {
    case Column::Code:
        return object.IsVertexPoint() ? std::string() : object.code->name;
    case Column::Name:
        return FormatObjectName(database_, object);
    case Column::Identifier:
        return FormatAttrValue(database_, object, SystemField::Identifier);
    case Column::X:
        return metres(object.position.x);
    case Column::Y:
        return metres(object.position.y);
    case Column::Status:
        return FormatAttrValue(database_, object, SystemField::Status);
    case Column::Created:
        return FormatAttrValue(database_, object, SystemField::CreationDate);
    case Column::Modified:
        return FormatAttrValue(database_, object, SystemField::ModificationDate);
    case Column::Count:
        break;
    }
    return {};
}

// The column is a place among the shown columns and not a Column value, so it is translated
// through columns_. A row whose object is gone gets an empty cell.
ListCell MultiEditObjList::GetDisplayInfo(int dataRow, int column)
{
    const MapObject* object = ObjectOf(dataRow);
    if (!object)
        return {};
    const Column shown = columns_[std::size_t(column)];
    return {.text = CellText(*object, shown),
            .icon = shown == Column::Code ? icons_.Get(*object) : QIcon(),
            .colour = ColourOf(*object)};
}
