#include "qvcommon/text/naturalorder.h"

#include "qvcommon/text/numberform.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::string_view separators = "/.,;";

std::array<std::string_view, 3> Parts(std::string_view text)
{
    std::array<std::string_view, 3> parts;
    for (std::size_t i = 0; i < 2; ++i) {
        const std::size_t end = std::min(text.find_first_of(separators), text.size());
        parts[i] = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    parts[2] = text;
    return parts;
}

// The digits at the beginning without leading zeros: the longer run is the larger number, however long it is.
std::string_view LeadingNumber(std::string_view part)
{
    part = part.substr(0, static_cast<std::size_t>(std::ranges::find_if_not(part, qv::IsDigit) - part.begin()));
    return part.substr(std::min(part.find_first_not_of('0'), part.size()));
}

bool BeginsWithDigit(std::string_view part)
{
    return !part.empty() && qv::IsDigit(part.front());
}

std::weak_ordering CompareParts(std::string_view a, std::string_view b)
{
    if (BeginsWithDigit(a) && BeginsWithDigit(b)) {
        const std::string_view numberA = LeadingNumber(a), numberB = LeadingNumber(b);
        if (const auto order = numberA.size() <=> numberB.size(); order != 0)
            return order;
        if (const auto order = numberA <=> numberB; order != 0)
            return order;
    }
    return qv::Collate(a, b);
}

} // namespace

std::weak_ordering CmpNumber(std::string_view a, std::string_view b)
{
    const auto partsA = Parts(a), partsB = Parts(b);
    for (std::size_t i = 0; i < partsA.size(); ++i)
        if (const auto order = CompareParts(partsA[i], partsB[i]); order != 0)
            return order;
    return std::weak_ordering::equivalent;
}

std::string qv::NumberSortKey(std::string_view text)
{
    std::string key;
    key.reserve(2 * text.size() + 12);
    for (const std::string_view part : Parts(text)) {
        if (BeginsWithDigit(part)) {
            // A digit keeps numbers in their place among the other characters; then the length decides.
            const std::string_view number = LeadingNumber(part);
            key += '0';
            key.append(number.size() / 255, '\xFF');
            key += static_cast<char>(number.size() % 255);
            key += number;
        }
        for (const char character : part)
            key += static_cast<char>(SortWeight(character));
        key += '\0';
        // Capitals come behind small letters where nothing else differs.
        std::size_t marks = key.size();
        for (const char character : part)
            key += ToLower(character) == character ? '\1' : '\2';
        key.resize(std::max(key.find_last_of('\2') + 1, marks));
        key += '\0';
    }
    return key;
}
