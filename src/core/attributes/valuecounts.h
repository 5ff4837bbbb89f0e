// Which values live objects have in a field, and how many of them. A field is counted when it is first asked for and
// kept current from then on, so that a list of known values costs little in a large job.
#pragma once

#include "core/database/gdatabase.h"

#include <array>
#include <list>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct FieldFilter
{
    std::string_view field;
    std::string_view value;
};

class ValueCounts
{
public:
    // One for each database: ask for it with CGDatabase::GetDerived.
    explicit ValueCounts(const CGDatabase& database);
    ValueCounts(const ValueCounts&) = delete;
    ValueCounts& operator=(const ValueCounts&) = delete;

    // What objects with all the values of the filters have in the field; a text may come several times. Without tables
    // the objects of all count. What happens in an open transaction counts at its end.
    std::vector<std::string_view> Find(std::string_view field, std::span<const TABLESTC* const> tables,
                                       std::span<const FieldFilter> filters);

private:
    // What an object has: the first text in each filter, then all texts in the field. They stand in the pool of the
    // database.
    struct Row
    {
        std::vector<std::string_view> texts;
        const TABLESTC* table = nullptr;

        friend auto operator<=>(const Row&, const Row&) = default;
    };
    using Counts = std::map<Row, std::size_t>;
    struct Column
    {
        std::string field;
        std::vector<std::string> filters;
        Counts counts;
        std::array<std::vector<Counts::value_type*>, 5> rows; // of each object, by kind and index
    };

    Column& GetColumn(std::string_view field, std::span<const FieldFilter> filters);
    void CountObject(Column& column, OBJHANDLE handle) const;
    void Update(const ChangeNotice& notice);

    const CGDatabase& database_;
    std::list<Column> columns_;
};
