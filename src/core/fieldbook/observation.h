// One observation of a total station's field book. Values stay the texts that the recorder wrote or the user typed,
// in metres and grads; an empty text is a missing value.
#pragma once

#include "core/database/objecttypes.h"
#include "qvcommon/base/qvpoint.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The numbers of all kinds are part of the interface.
enum class RegisterKind : std::uint8_t
{
    Empty = 0, // the place of a station that the recorder has yet to write
    Measured = 1,
    Station = 2,
    Reference = 3 // a known point that a station is oriented on
};

enum class RegisterDistance : std::uint8_t
{
    None = 0,
    Horizontal = 1,
    Slope = 2
};

enum class RegisterVertical : std::uint8_t
{
    None = 0,
    HeightDifference = 1,
    Zenith = 2,
    Elevation = 3 // the angle above the horizon
};

// What the height of a point is stored as.
enum class RegisterHeight : std::uint8_t
{
    None = 0,
    H = 1,
    Upper = 2, // "RZG"
    Lower = 3, // "RZD"
    HAndUpper = 4
};

struct REGISTERDATA_STC
{
    static constexpr std::size_t CodeLength = 16;
    static constexpr std::size_t NumberLength = 24;

    RegisterKind kind = RegisterKind::Empty;
    RegisterDistance distKind = RegisterDistance::None;
    RegisterVertical vertKind = RegisterVertical::None;
    RegisterHeight heightSource = RegisterHeight::None;
    // x, y and h come from the observations; with a known point, from another record of the list.
    bool computed = false;
    bool recorded = false;   // the instrument computed x, y and h; they hold as long as nothing better is known
    bool onlyHeight = false; // the point of the map has its place from another sighting
    std::string code;
    std::string number;
    std::string dist;
    std::string direction;
    std::string vert;
    std::string x;
    std::string y;
    std::string h; // "*": cannot be computed
    std::string targetHeight;
    std::string instrHeight;
    OBJHANDLE object;                 // the point of the map that it became, whatever was computed since
    std::optional<CQvPoint2> leftOut; // the place in which the surveyor wanted no second point
    std::string mpv;                  // accuracy of a station, deviation of a reference point
    std::string mp;

    friend bool operator==(const REGISTERDATA_STC&, const REGISTERDATA_STC&) = default;
};

namespace qv {

using Observations = std::vector<REGISTERDATA_STC>;

// Nothing for an empty text, or one that is no number.
std::optional<double> NumberIn(std::string_view text);

inline bool HasCoordinates(const REGISTERDATA_STC& record)
{
    return NumberIn(record.x) && NumberIn(record.y);
}

// Whether both name the same point, in any case of letters.
bool IsSamePoint(const REGISTERDATA_STC& a, const REGISTERDATA_STC& b);

// The same text for every record that names the same point.
std::string PointKey(std::string_view code, std::string_view number);

} // namespace qv
