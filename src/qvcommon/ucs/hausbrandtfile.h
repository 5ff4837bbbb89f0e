// Reads the parameter files of Hausbrandt's correction. One kind holds ready corrections; the other one holds common
// points in two systems, so that reading it takes the transformation in use.
#pragma once

#include "qvcommon/base/result.h"
#include "qvcommon/ucs/qvhausbrandt.h"

#include <functional>
#include <string_view>

namespace qv {

using PointTransformation = std::function<Result<CQvPoint2>(const CQvPoint2&)>;

// The transformation that the corrections are for.
struct HausbrandtUse
{
    std::string_view source;
    std::string_view target;
    bool targetIsLocal = false;
    PointTransformation transform; // from source to target
    // Makes the transformation between two other systems, for files made for another target. May be empty: such
    // files are refused then.
    std::function<Result<PointTransformation>(std::string_view from, std::string_view to)> between;
};

// `fileName` is the text of a parameter list; a relative one is looked for in the data folder.
Result<CQvHausbrandt> LoadHausbrandtFile(std::string_view fileName, const HausbrandtUse& use);
// `fileName` only serves the messages.
Result<CQvHausbrandt> ParseHausbrandtFile(std::string_view bytes, std::string_view fileName, const HausbrandtUse& use);

// A real of ten bytes: 64 bits of significand, 15 of exponent, the sign.
double ExtendedToDouble(std::uint64_t significand, std::uint16_t signAndExponent);

} // namespace qv
