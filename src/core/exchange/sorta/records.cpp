/*
 * Converts two packed fields between file and memory: the key of a placement, which may carry a
 * number behind a dot, and the state of an object as bits. Both directions of the state use one
 * table, so a new row serves reading and writing alike.
 */
#include "core/exchange/sorta/records.h"

#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr std::size_t longestKey = 15; // as job files hold it

constexpr std::pair<std::uint32_t, ObjectFlag> fileFlags[] = {
    {0x001, ObjectFlag::Changed},
    {0x002, ObjectFlag::ChangedExported},
    {0x004, ObjectFlag::Accepted},
    {0x008, ObjectFlag::RelationChanged},
    {0x010, ObjectFlag::RelationChangedExported},
    {0x020, ObjectFlag::Entered},
    {0x040, ObjectFlag::Original},
    {0x080, ObjectFlag::Graphic},
    {0x100, ObjectFlag::GraphicExported},
};

} // namespace

qv::PlacementKey qv::SplitPlacementKey(std::string_view text)
{
    const std::size_t dot = text.rfind('.');
    // A key like "0.0" holds a dot between numbers itself.
    if (dot != std::string_view::npos && dot > 0 && !ParseInteger(text.substr(0, dot))) {
        const auto number = ParseInteger(text.substr(dot + 1));
        // "ABC.3" gives the key "ABC" and the number 3. "ABC.0" and "ABC.40000" are outside the
        // range and stay whole, with the number 0. The key is a view into the text and lives no
        // longer than it.
        if (number && *number > 0 && *number <= INT16_MAX)
            return {text.substr(0, std::min(dot, longestKey)), static_cast<std::int16_t>(*number)};
    }
    return {text.substr(0, longestKey), 0};
}

std::string qv::JoinPlacementKey(std::string_view key, int number)
{
    std::string joined(key);
    if (number != 0)
        joined += '.' + std::to_string(number);
    return joined;
}

ObjectFlags qv::FlagsFromSorta(std::uint32_t bits)
{
    ObjectFlags flags;
    // Bits without a row, such as 0x200, are dropped.
    for (const auto& [bit, flag] : fileFlags)
        flags.Set(flag, (bits & bit) != 0);
    return flags;
}

std::uint32_t qv::FlagsToSorta(ObjectFlags flags)
{
    std::uint32_t bits = 0;
    for (const auto& [bit, flag] : fileFlags)
        bits |= flags.Has(flag) ? bit : 0;
    return bits;
}
