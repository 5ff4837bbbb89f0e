// Shares of ownership as texts: "3/8", "75%", "0.125", "1/2 z 1/3".
#pragma once

#include "qvcommon/text/longint.h"

#include <optional>
#include <string_view>

struct CQvUlamek
{
    CLongInt<128> numerator = 1;
    CLongInt<128> denominator = 1;

    // Numbers with a decimal point or a percent sign, in brackets if wanted. "/" divides, and "Z" (of) or brackets side
    // by side multiply, from left to right. A plain fraction is not reduced; an empty text is the whole. Nothing for
    // any other text, a denominator of zero, or numbers that do not fit.
    static std::optional<CQvUlamek> ParseUlamek(std::string_view text);

    // Reduces to lowest terms. A denominator beyond the limit then becomes the limit, and the numerator the nearest
    // to it; 0 stands for no limit.
    CQvUlamek SkrocUlamek(long long limit = 0) const;
};
