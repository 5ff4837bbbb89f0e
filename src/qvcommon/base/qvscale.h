// Map scales as single bits, so that a set of them fits in one number, and their texts.
#pragma once

#include "qvcommon/base/flags.h"

#include <array>
#include <string>
#include <string_view>

struct CQvBaseScale
{
    enum QvScales : unsigned
    {
        ScaleNone = 0,
        Scale250 = 1,
        Scale500 = 2,
        Scale1000 = 4,
        Scale2000 = 8,
        Scale5000 = 16,
        Scale10000 = 32,
        Scale25000 = 64,
        Scale50000 = 128,
        Scale100000 = 256,
        Scale200000 = 512,
        Scale500000 = 1024,
        Scale1000000 = 2048,
    };
    // All scales, the largest first.
    static constexpr std::array All = {Scale250,   Scale500,   Scale1000,   Scale2000,   Scale5000,   Scale10000,
                                       Scale25000, Scale50000, Scale100000, Scale200000, Scale500000, Scale1000000};
};
QV_FLAG_OPERATORS(CQvBaseScale::QvScales)
using QvScaleSet = qv::Flags<CQvBaseScale::QvScales>;

// A value that is no single scale has the denominator 0 and empty texts.
struct CQvScale
{
    static int GetScaleDenom(CQvBaseScale::QvScales scale);
    static std::string GetScaleStr(CQvBaseScale::QvScales scale);      // "1:1 000"
    static std::string GetScaleDenomStr(CQvBaseScale::QvScales scale); // "1000"
    // Reads "1:1000", without a blank between the thousands.
    static CQvBaseScale::QvScales GetScaleEnum(std::string_view text);
};
