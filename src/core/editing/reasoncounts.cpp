#include "core/editing/reasoncounts.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace {

// Without what stands between quotes, and without numbers.
std::string ReasonOf(std::string_view message)
{
    std::string reason;
    bool isQuoted = false;
    for (const char letter : message) {
        if (letter == '\'')
            isQuoted = !isQuoted;
        else if (!isQuoted && (letter < '0' || letter > '9'))
            reason += letter;
    }
    return reason;
}

} // namespace

void qv::ReasonCounts::Add(std::string_view message)
{
    const std::string reason = ReasonOf(message);
    auto known = std::ranges::find(entries_, reason, &Entry::reason);
    if (known == entries_.end())
        known = entries_.insert(known, {reason, std::string(message)});
    ++known->count;
}

qv::Reasons qv::ReasonCounts::List() const
{
    Reasons reasons;
    for (const Entry& entry : entries_)
        reasons.emplace_back((entry.count > 1 && entry.reason != entry.example ? "np. " : "") + entry.example,
                             entry.count);
    std::ranges::stable_sort(reasons, std::greater(), &Reasons::value_type::second);
    return reasons;
}

std::string qv::ReasonLines(const Reasons& reasons)
{
    constexpr std::size_t mostLines = 5; // a taller box would hide its button below the screen
    std::string lines;
    std::size_t others = 0;
    for (std::size_t i = 0; i < reasons.size(); ++i) {
        std::string text = reasons[i].first;
        std::ranges::replace(text, '\n', ' ');
        if (i < mostLines)
            lines += Format("\n%i – %s"_pl, reasons[i].second, text);
        else
            others += reasons[i].second;
    }
    return others > 0 ? lines + Format("\n%i – z innych przyczyn"_pl, others) : lines;
}
