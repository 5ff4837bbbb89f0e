#include "qvcommon/text/naturalorder.h"

#include "qvcommon/text/numbershape.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

constexpr int partCount = 3;

// Removes the next part from the text, the last one with all separators that it may hold. Written out, because
// sorting a long list spends its time here.
std::string_view TakePart(std::string_view& text, int index)
{
    const auto isSeparator = [](char c) { return c == '/' || c == '.' || c == ',' || c == ';'; };
    std::size_t end = 0;
    while (end < text.size() && (index + 1 == partCount || !isSeparator(text[end])))
        ++end;
    const std::string_view part = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return part;
}

// The digits at the beginning without leading zeros: the longer run is the larger number, however long it is.
std::string_view LeadingNumber(std::string_view part)
{
    std::size_t begin = 0;
    while (begin < part.size() && part[begin] == '0')
        ++begin;
    std::size_t end = begin;
    while (end < part.size() && qv::IsDigit(part[end]))
        ++end;
    return part.substr(begin, end - begin);
}

bool BeginsWithDigit(std::string_view part)
{
    return !part.empty() && qv::IsDigit(part.front());
}

std::weak_ordering CompareParts(std::string_view a, std::string_view b)
{
    if (a == b)
        return std::weak_ordering::equivalent;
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
    for (int i = 0; i < partCount; ++i)
        if (const auto order = CompareParts(TakePart(a, i), TakePart(b, i)); order != 0)
            return order;
    return std::weak_ordering::equivalent;
}
