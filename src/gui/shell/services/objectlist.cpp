/*
 * Shows map objects, or bare places, in a virtual list whose cells are worked out on request.
 * SetRows stores handles and tells the base class how many rows there are; GetDisplayInfo then
 * looks up the object in the database each time. Because an object can vanish after the rows were
 * set, the methods that read a row check again that it is alive.
 */
#include "gui/shell/services/objectlist.h"

#include "core/attributes/objectdescformat.h"
#include "qvcommon/text/numbers.h"

#include <QHeaderView>

using namespace Qt::StringLiterals;

namespace {

// These values are column numbers and must match the order of the InsertColumn calls. A smaller
// choice only cuts columns off the end: Columns::Position gives 0 to 3 and no H, so the numbers
// hold for each choice.
enum Column
{
    Code,
    Name,
    X,
    Y,
    H
};

} // namespace

ObjectList::ObjectList(const CGDatabase& database, Options options, QWidget* parent)
    : CQvListCtrlEx(parent), database_(database), options_(options)
{
    InsertColumn({.title = u"Kod"_s, .width = options.codeDescriptions ? 240 : 95});
    if (options.columns >= Columns::Name)
        InsertColumn({.title = u"Nazwa"_s, .width = 105, .right = true});
    if (options.columns >= Columns::Position) {
        InsertColumn({.title = u"X"_s, .width = 90, .sortAs = SortAs::Value, .right = true});
        InsertColumn({.title = u"Y"_s, .width = 90, .sortAs = SortAs::Value, .right = true});
    }
    if (options.columns >= Columns::Height)
        InsertColumn({.title = u"H"_s, .width = 60, .sortAs = SortAs::Value, .right = true});
    // Few columns would leave half of the list empty.
    horizontalHeader()->setStretchLastSection(options.columns <= Columns::Name);
}

void ObjectList::SetRows(std::vector<Row> rows, bool selected)
{
    // Rows without a handle stand for a bare place and are kept.
    std::erase_if(rows, [&](const Row& row) { return row.object && !database_.GetLiveObject(row.object); });
    // The new rows must be stored before the size is announced, since GetDisplayInfo indexes data_
    // by row number.
    data_ = std::move(rows);
    UpdateVirtualSize(static_cast<int>(data_.size()), selected);
}

void ObjectList::SetObjects(const std::vector<OBJHANDLE>& objects, bool selected)
{
    std::vector<Row> rows;
    rows.reserve(objects.size());
    for (const OBJHANDLE object : objects)
        rows.push_back({object});
    SetRows(std::move(rows), selected);
}

std::vector<OBJHANDLE> ObjectList::GetSelectedObjects() const
{
    std::vector<OBJHANDLE> objects;
    for (const int dataRow : GetSelected()) {
        const OBJHANDLE object = data_[static_cast<std::size_t>(dataRow)].object;
        if (database_.GetLiveObject(object))
            objects.push_back(object);
    }
    return objects;
}

ListCell ObjectList::GetDisplayInfo(int dataRow, int column)
{
    const Row& row = data_[static_cast<std::size_t>(dataRow)];
    const MapObject* object = database_.GetLiveObject(row.object);
    if (column == X || column == Y) {
        // A row without a handle shows its own place, a live object its present position, and an
        // object that has gone the default point.
        const CQvPoint2 place = !row.object ? row.place : object ? object->position : CQvPoint2();
        return {Metres(column == X ? place.x : place.y)};
    }
    // The remaining columns describe an object; the coordinates came first because a bare place
    // has them as well.
    if (!object)
        return {};
    if (column == Code)
        return {CodeText(*object), options_.icons ? icons_.Get(*object) : QIcon()};
    if (column == Name)
        return {FormatObjectName(database_, *object)};
    // The height is kept as text. An empty one stays blank instead of being read as a number.
    const std::string_view height = object->ValueOf(SystemField::Height);
    return {height.empty() ? std::string() : Metres(qv::LeadingReal(height))};
}

// Plain vertex points are no objects of their own to the user.
std::string ObjectList::CodeText(const MapObject& object) const
{
    if (object.IsVertexPoint())
        return {};
    return options_.codeDescriptions ? object.code->name + " - " + object.code->description : object.code->name;
}

std::string ObjectList::Metres(double value) const
{
    // An unset value gives an empty cell. With two coordinateDecimals, 5.5 is shown as 5.50.
    return qv::IsSet(value) ? qv::FormatFixed(value, database_.GetSettings().coordinateDecimals) : std::string();
}
