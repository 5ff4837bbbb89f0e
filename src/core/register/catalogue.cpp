/*
 * Puts a catalogue in order once it has been read, and derives a table of all groups from it.
 * CompleteCatalogue sorts the fields first, because the marking of groups compares neighbours, and
 * last gives points the numbers of the codes that name them as vertices. MakeAllGroupsTable leaves
 * the catalogue as it is: it gathers copies of fields into a new table, makes them general enough
 * for objects of different tables, and appends two fields of its own.
 */
#include "core/register/catalogue.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>

namespace {

// Objects of several tables meet in one list, so lengths and areas need a common unit.
int CommonUnit(int unit)
{
    // Unit 2 becomes 4 and unit 12 becomes 11, and MakeGeneralField then drops their decimals; a
    // unit such as 7 stays and keeps them.
    if (unit >= 1 && unit <= 4)
        return 4;
    return unit >= 10 && unit <= 12 ? 11 : unit;
}

FIELDDEFSTC MakeGeneralField(const FIELDDEFSTC& source)
{
    FIELDDEFSTC field = source;
    field.unit = CommonUnit(source.unit);
    if (field.unit == 4 || field.unit == 11)
        field.decimals = 0;
    field.kind = 0;
    return field;
}

FIELDDEFSTC MakeAddedField(std::string_view name, FieldType type, int order, std::string_view label)
{
    FIELDDEFSTC field;
    field.name = name;
    field.type = type;
    field.order = order;
    field.label = label;
    field.flags = FieldFlag::OfTable | FieldFlag::NotEditable;
    return field;
}

// `step` from the order of a named field, 0 when there is none.
int OrderBeside(const std::vector<FIELDDEFSTC>& fields, std::string_view name, int step)
{
    const auto found = std::ranges::find(fields, name, &FIELDDEFSTC::name);
    return found == fields.end() ? 0 : found->order + step;
}

template <typename FieldRange>
void MarkGroupEnds(FieldRange&& fields)
{
    // A filtered range cannot be indexed, so pointers are gathered to look one field ahead.
    // Through them groupPosition is set in the fields themselves.
    std::vector<FIELDDEFSTC*> list;
    for (FIELDDEFSTC& field : fields)
        list.push_back(&field);
    for (std::size_t i = 0; i < list.size(); ++i) {
        const std::string& group = list[i]->group;
        if (group.empty() || !list[i]->flags.HasAny(FieldFlag::Required | FieldFlag::RequiredWithWarning))
            continue;
        if (i + 1 == list.size() || list[i + 1]->group != group)
            list[i]->groupPosition = 4;
        while (i + 1 < list.size() && list[i + 1]->group == group)
            ++i;
    }
}

void CompleteVertexCodes(qv::Catalogue& catalogue)
{
    std::unordered_multimap<int, CODESTC*> points;
    for (const auto& code : catalogue.codes)
        if (code->type == CodeType::Point)
            points.emplace(code->number, code.get());
    for (const auto& code : catalogue.codes) {
        if (code->type == CodeType::Point)
            continue;
        // A copy is sorted, so the code keeps its own list. With {7, 5, 7} on code 200 the copy
        // becomes {5, 7}, and every point numbered 5 or 7 gets 200 once from it. Numbers are
        // appended, so a second run over the same catalogue would add them again.
        std::vector<int> numbers = code->vertexCodes;
        std::ranges::sort(numbers);
        const auto repeated = std::ranges::unique(numbers);
        numbers.erase(repeated.begin(), repeated.end());
        for (const int number : numbers)
            for (auto [point, end] = points.equal_range(number); point != end; ++point)
                point->second->vertexCodes.push_back(code->number);
    }
}

} // namespace

std::unique_ptr<TABLESTC> qv::MakeAllGroupsTable(const Catalogue& catalogue)
{
    auto all = std::make_unique<TABLESTC>();
    all->name = all->description = "<Wszystkie grupy>";
    // The keys refer to names in the catalogue, which stay put during the call. The values are
    // indices, since all->fields may move as it grows.
    std::unordered_map<std::string_view, std::size_t> known;
    for (const auto& table : catalogue.tables) {
        if (table->codeTypes.Has(CodeType::Vertex))
            continue;
        all->codeTypes |= table->codeTypes;
        for (const FIELDDEFSTC& field : table->fields) {
            if (!field.name.starts_with('_'))
                continue;
            // The first table that has a field settles its definition. Later ones add nothing,
            // except that the code field collects the values of each table.
            const auto [entry, isNew] = known.try_emplace(field.name, all->fields.size());
            if (isNew)
                all->fields.push_back(MakeGeneralField(field));
            else if (field.name == SystemField::Code)
                all->fields[entry->second].values.insert(all->fields[entry->second].values.end(), field.values.begin(),
                                                         field.values.end());
        }
    }
    // Added fields go to the end of the list, and only their order number tells the place: one
    // before the status here, one after the number for the name, or 0 where that neighbour is
    // missing.
    FIELDDEFSTC kind = MakeAddedField(SystemField::ObjectType, FieldType::List,
                                      OrderBeside(all->fields, SystemField::Status, -1), "Typ obiektu");
    kind.values = {{"1", {}, "Punkt", {}},
                   {"2", {}, "Linia", {}},
                   {"4", {}, "Obszar", {}},
                   {"8", {}, "Info", {}},
                   {"16", {}, "Tekst", {}}};
    FIELDDEFSTC name =
        MakeAddedField(SystemField::Name, FieldType::Text, OrderBeside(all->fields, SystemField::Number, 1), "Nazwa");
    all->fields.push_back(std::move(kind));
    all->fields.push_back(std::move(name));
    return all;
}

void qv::CompleteCatalogue(Catalogue& catalogue)
{
    for (const auto& table : catalogue.tables) {
        // Stable, so fields of equal order stay as they stood.
        std::ranges::stable_sort(table->fields, {}, &FIELDDEFSTC::order);
        MarkGroupEnds(table->fields |
                      std::views::filter([](const FIELDDEFSTC& f) { return f.flags.Has(FieldFlag::OfTable); }));
    }
    for (const auto& code : catalogue.codes) {
        std::ranges::stable_sort(code->fields, {}, &FIELDDEFSTC::order);
        MarkGroupEnds(code->fields);
    }
    CompleteVertexCodes(catalogue);
}
