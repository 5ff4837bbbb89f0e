#include "core/database/groupoccurrences.h"

#include "qvcommon/text/polish.h"

#include <algorithm>
#include <map>
#include <set>

void CompactGroupOccurrences(MapObject& object)
{
    const auto isRepeated = [](const auto& entry) { return entry.occurrence > 0; };
    if (std::ranges::none_of(object.Parts().attributes, isRepeated) &&
        std::ranges::none_of(object.Parts().nilReasons, isRepeated))
        return;
    ObjectParts& parts = object.EditParts();
    std::map<std::string_view, std::set<std::uint32_t>, qv::LessPolish> used;
    const auto forEachEntry = [&](auto visit) {
        for (ATTRVALSTC& entry : parts.attributes)
            visit(entry.field->group, entry.occurrence);
        for (NILREASONSTC& entry : parts.nilReasons)
            if (entry.field)
                visit(entry.field->group, entry.occurrence);
    };
    forEachEntry([&](std::string_view group, std::uint32_t occurrence) { used[group].insert(occurrence); });
    forEachEntry([&](std::string_view group, std::uint32_t& occurrence) {
        const std::set<std::uint32_t>& numbers = used[group];
        occurrence =
            group.empty() ? 0 : static_cast<std::uint32_t>(std::distance(numbers.begin(), numbers.find(occurrence)));
    });
}

void DropContradictedNilReasons(MapObject& object)
{
    const auto isContradicted = [&object](const NILREASONSTC& reason) {
        return reason.field && FindEntry(object.Parts().attributes, reason.field->name, reason.occurrence);
    };
    if (std::ranges::any_of(object.Parts().nilReasons, isContradicted))
        std::erase_if(object.EditParts().nilReasons, isContradicted);
}
