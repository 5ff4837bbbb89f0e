/*
 * Converts between scale bits, denominators and sheet names, with one table behind both forms of a
 * name. InForm decides by the register version whether the ending stays, for the lookup by bit and
 * for the normalizing functions alike.
 */
#include "core/database/scalenames.h"

#include "qvcommon/base/qvscale.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::string_view oldEnding = "-K1";
constexpr int firstWithoutEnding = 4;
// The place is the exponent of the scale bit: NMW250 has 1, NMW500 has 2, NMW1000 has 4. Each name
// must end in oldEnding, for InForm cuts by length without looking.
constexpr std::array<std::string_view, 6> names = {"NMW250-K1",  "NMW500-K1",  "NMW1000-K1",
                                                   "NMW2000-K1", "NMW5000-K1", "NMW10000-K1"};

std::string_view InForm(std::string_view name, int registerVersion)
{
    return registerVersion < firstWithoutEnding ? name : name.substr(0, name.size() - oldEnding.size());
}

} // namespace

std::string_view SheetScaleName(int mapScale, int registerVersion)
{
    for (std::size_t i = 0; i < names.size(); ++i)
        if (mapScale == 1 << i)
            return InForm(names[i], registerVersion);
    return {};
}

int ScaleBitFromText(std::string_view denominator)
{
    const CQvBaseScale::QvScales scale = CQvScale::GetScaleEnum("1:" + std::string(denominator));
    return scale <= CQvBaseScale::Scale10000 ? static_cast<int>(scale) : 0;
}

std::string NormalizeScaleName(std::string_view name, int registerVersion)
{
    const auto known = std::ranges::find_if(
        names, [&](std::string_view sheet) { return name == sheet || name == InForm(sheet, firstWithoutEnding); });
    return std::string(known == names.end() ? name : InForm(*known, registerVersion));
}

std::string NormalizeFileOption(std::string_view line, int registerVersion)
{
    // Without a "=" after the first character, npos + 1 wraps to 0 and the line stays as it is. In
    // "Skala=NMW500" the value starts at 6.
    const std::size_t value = line.find('=', 1) + 1;
    return value == 0 ? std::string(line)
                      : std::string(line.substr(0, value)) + NormalizeScaleName(line.substr(value), registerVersion);
}
