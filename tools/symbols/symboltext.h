// The readable form of symbols, from which the binary symbol files are made:
//
//     ; a comment
//     scale 1000 0.9                 symbols are that much smaller at 1:1000
//     symbol HYDRANT                 stands upright at its point
//     symbol PLOT turned             lies along a line that is drawn from left to right
//     symbol PUNKT common            belongs to the file without a scale
//     colour 255 0 0                 red, green, blue; or "object", or "paper" for what hides things beneath
//     width 0.18                     or "object"
//     line 0,0 1,0 1,1               places are right,up in millimetres of paper
//     circle 0,0 0.5                 centre and radius
//     arc 0,0 0.5 0 180              from one angle to another, in degrees from the right, turning left
//     area 0,0 1,0 1,1 / 0.2,0.2 ... contours of a filled area
//     disc 0,0 0.5                   a filled circle; a second radius leaves a hole
#pragma once

#include "core/register/symbol.h"
#include "qvcommon/base/result.h"

#include <map>
#include <string_view>
#include <vector>

struct SymbolText
{
    std::vector<def_symbol> common; // in millimetres of paper
    std::vector<def_symbol> scaled;
    std::map<int, double> factors; // by the denominator of the scale; others have the factor 1
};

// `text` is in code page 1250. A mistake names its line.
qv::Result<SymbolText> ParseSymbolText(std::string_view text);

// The symbols for a scale, in metres of ground.
std::vector<def_symbol> ScaleSymbols(const std::vector<def_symbol>& symbols, double groundPerMillimetre);
