/*
 * Keeps a sorted map from the texts of objects to the number of objects that have them, one for
 * each field and list of filter fields asked for. Find has GetColumn build the map at the first
 * question; from then on the listener set in the constructor hands notices to Update, which
 * recounts the objects named there. Both ways end in CountObject, which takes back what an object
 * counted for before and adds what it counts for now.
 */
#include "core/attributes/valuecounts.h"

#include "core/register/coderegister.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

ValueCounts::ValueCounts(const CGDatabase& database) : database_(database)
{
    database.AddListener([this](const ChangeNotice& notice) { Update(notice); });
}

std::vector<std::string_view> ValueCounts::Find(std::string_view field, std::span<const TABLESTC* const> tables,
                                                std::span<const FieldFilter> filters)
{
    const Counts& counts = GetColumn(field, filters).counts;
    Row wanted;
    std::ranges::transform(filters, std::back_inserter(wanted.texts), &FieldFilter::value);
    std::vector<std::string_view> found;
    // Texts are compared before the table and a prefix sorts first, so matching rows stand
    // together. With the filter value A, the rows {A, 1}, {A, 2}, {B, 1} give 1 and 2, and B ends
    // the loop.
    for (auto entry = counts.lower_bound(wanted); entry != counts.end(); ++entry) {
        const Row& row = entry->first;
        const auto [ownTexts, unmet] = std::ranges::mismatch(row.texts, wanted.texts);
        if (unmet != wanted.texts.end())
            break;
        if (tables.empty() || std::ranges::find(tables, row.table) != tables.end())
            found.insert(found.end(), ownTexts, row.texts.end());
    }
    return found;
}

ValueCounts::Column& ValueCounts::GetColumn(std::string_view field, std::span<const FieldFilter> filters)
{
    const auto known = std::ranges::find_if(columns_, [&](const Column& column) {
        // Filter values play no part here: one column serves them all, as long as the filter
        // fields come in the same order.
        return column.field == field && std::ranges::equal(column.filters, filters, {}, {}, &FieldFilter::field);
    });
    if (known != columns_.end())
        return *known;
    Column& column = columns_.emplace_back(std::string(field));
    for (const FieldFilter& filter : filters)
        column.filters.emplace_back(filter.field);
    for (const auto& code : database_.GetRegister().GetCodes())
        if (database_.GetRegister().GetCodeFieldDef(field, code.get()))
            for (const OBJHANDLE handle : database_.GetObjectsOfCode(*code))
                CountObject(column, handle);
    return column;
}

void ValueCounts::CountObject(Column& column, OBJHANDLE handle) const
{
    std::vector<Counts::value_type*>& rows = column.rows[static_cast<std::size_t>(handle.Kind())];
    if (handle.Index() >= rows.size())
        rows.resize(handle.Index() + 1);
    Counts::value_type*& counted = rows[handle.Index()];
    // Map entries keep their address while others come and go, so the pointer still leads to the
    // old row. Taking it back first lets an object be counted again any number of times.
    if (counted && --counted->second == 0)
        column.counts.erase(column.counts.find(counted->first));
    counted = nullptr;

    const MapObject& object = *database_.GetObjectByHandle(handle);
    if (!object.IsLive() || !object.active || object.Parts().attributes.empty())
        return;
    Row row{{}, object.code->table};
    for (const std::string& filter : column.filters)
        row.texts.push_back(object.ValueOf(filter));
    for (const ATTRVALSTC& entry : object.Parts().attributes)
        if (entry.field->name.size() == column.field.size() && qv::EqualNoCase(entry.field->name, column.field))
            row.texts.push_back(entry.value);
    // Without a text in the field the object counts for nothing, and its pointer stays null.
    if (row.texts.size() == column.filters.size())
        return;
    counted = &*column.counts.try_emplace(std::move(row)).first;
    ++counted->second;
}

void ValueCounts::Update(const ChangeNotice& notice)
{
    if (notice.everything)
        columns_.clear();
    for (Column& column : columns_)
        for (const std::vector<OBJHANDLE>* list : {&notice.added, &notice.changed, &notice.removed})
            for (const OBJHANDLE handle : *list)
                CountObject(column, handle);
}
