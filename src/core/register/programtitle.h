// The program as its windows and its files name it.
#pragma once

#include <compare>
#include <string>
#include <string_view>

namespace qv {

inline constexpr std::string_view ProgramName = "PLANORIS 7 Orvex";

struct ProgramVersion
{
    int major = 0;
    int minor = 0;
    int build = 0;

    friend auto operator<=>(const ProgramVersion&, const ProgramVersion&) = default;
    std::string Text() const;
};
inline constexpr ProgramVersion InstalledVersion{19, 3, 0};

// With the documentation centre that the job is made for.
std::string ProgramTitle(int officeIndex);

} // namespace qv
