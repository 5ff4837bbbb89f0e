/*
 * Turns single scales into denominators and texts, and a text back into a scale. All of it rests
 * on GetScaleDenom, whose search in CQvBaseScale::All gives 0 for ScaleNone and for combined bits.
 */
#include "qvcommon/base/qvscale.h"

#include <algorithm>

namespace {

constexpr std::array denominators = {250,    500,    1'000,   2'000,   5'000,   10'000,
                                     25'000, 50'000, 100'000, 200'000, 500'000, 1'000'000};
// The two arrays are matched by position. This compares only their lengths, so a new scale needs
// the same place in both.
static_assert(denominators.size() == CQvBaseScale::All.size());

} // namespace

int CQvScale::GetScaleDenom(CQvBaseScale::QvScales scale)
{
    const auto found = std::ranges::find(CQvBaseScale::All, scale);
    return found == CQvBaseScale::All.end() ? 0
                                            : denominators[static_cast<std::size_t>(found - CQvBaseScale::All.begin())];
}

std::string CQvScale::GetScaleDenomStr(CQvBaseScale::QvScales scale)
{
    const int denominator = GetScaleDenom(scale);
    return denominator ? std::to_string(denominator) : std::string();
}

std::string CQvScale::GetScaleStr(CQvBaseScale::QvScales scale)
{
    std::string text = GetScaleDenomStr(scale);
    if (text.empty())
        return text;
    // Works from the right: "1000000" becomes "1000 000", then "1 000 000", and the loop ends with
    // at = 1.
    for (std::size_t at = text.size(); at > 3;)
        text.insert(at -= 3, 1, ' ');
    return "1:" + text;
}

CQvBaseScale::QvScales CQvScale::GetScaleEnum(std::string_view text)
{
    const auto found = std::ranges::find_if(
        CQvBaseScale::All, [&](CQvBaseScale::QvScales scale) { return text == "1:" + GetScaleDenomStr(scale); });
    return found == CQvBaseScale::All.end() ? CQvBaseScale::ScaleNone : *found;
}
