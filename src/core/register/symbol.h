// Pictures and dash patterns that the presentation of codes names.
#pragma once

#include "qvcommon/base/colour.h"
#include "qvcommon/base/qvpoint.h"

#include <cstdint>
#include <string>
#include <vector>

namespace qv {

// Hides what lies beneath: the colour of the paper.
inline constexpr Colour MaskingColour{0xFFFFFFFE};

} // namespace qv

// One stroke of a symbol; places in symbols are in metres of ground, x up and y right like the map.
struct def_symbolline
{
    qv::Colour colour;
    double width = 0; // millimetres of paper; -1: that of the object, below that: pixels
    QvPoints2 points;
};

struct def_symbolsolid
{
    qv::Colour colour;
    std::vector<QvPoints2> contours; // filled by the odd-even rule
};

struct def_symboltext
{
    std::string text;
    std::string font;
    qv::Colour colour;
    CQvPoint2 position;
    double height = 0;
    double angle = 0;
    std::uint8_t alignment = 0;
    std::uint8_t style = 0;
};

struct def_symbol
{
    std::string name;
    double size = 0; // the larger side of the extent
    CQvPoint2 lowest;
    CQvPoint2 highest;
    std::vector<def_symbolline> lines;
    std::vector<def_symbolsolid> solids;
    std::vector<def_symboltext> texts;
};

struct LINEPATTERNDEFSTC
{
    std::string name;           // upper case
    std::vector<double> dashes; // metres of ground in the current scale: dash, gap, dash, gap ...
};
