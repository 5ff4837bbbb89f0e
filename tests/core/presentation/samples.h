// One object for each way in which the demonstration codes draw. Shapes are written as PresentationTest reads them.
#pragma once

#include "qvcommon/text/codepage.h"

#include <string>
#include <utility>
#include <vector>

// One object to draw: the name of its code, its vertices as text and the field values to set. Rows
// without values may leave the last member out.
struct Sample
{
    std::string code;
    std::string shape; // behind a bar the primary vertices
    std::vector<std::pair<std::string, std::string>> values = {};
};

// Closed contours repeat their first vertex at the end. In the second GESBUD the outer contour
// runs from 0,0 back to 0,0 with an arc starting at 0,12, and a hole from 2,2 back to 2,2 follows
// it. BOLJEZ is open and marks its edges instead: 0,0 to 0,60 is the first edge, 5,60 to 5,0 the
// second. In BOSSKA two visible vertices stand before the bar and a closed contour of six behind
// it.
inline const std::vector<Sample> Samples = {
    {"GEPPGD", "5,5", {{"_number", "1024"}}},
    {"GESDZI", "0,0+ 0,30 30,30 30,0 0,0", {{"_number", "12/3"}}},
    {"GESOBR", "0,0+ 0,30 30,30 30,0 0,0"},
    {"GESKLU", "0,0+ 0,30 30,30 30,0 0,0", {{"SPU.n", "Ł"_pl}, {"KLU.n", "IV"}}},
    {"GESBUD", "0,0+ 0,12 8,12 8,0 0,0", {{"RFB", "m"}, {"LKN", "2"}}},
    {"GESBUD", "0,0+ 0,12( 4,16 8,12 8,0 0,0 2,2- 2,6 6,6 6,2 2,2", {{"RFB", "i"}, {"LKN", "1"}}},
    {"GESWER", "0,0+a 0,6a 3,6 3,0 0,0"},
    {"GESSCH", "0,0+a 0,6a 4,6 4,0 0,0"},
    {"GELULI", "0,0 20,40", {{"ULI.n", "Lipowa"}}},
    {"GUPKST", "5,5", {{"RZG", "186.55"}, {"RZD", "184.2"}}},
    {"GUPWHN", "5,5"},
    {"GULWOP", "0,0 0,30 15,30", {{"SSN", "0.11"}}},
    {"GULKOP", "0,0 0,30 15,30", {{"SSN", "1.2"}}},
    {"OSPSZC", "5,5", {{"_number", "2041"}, {"_H", "186.4"}}},
    {"BOLJEZ", "0,0a 0,60a 5,60b 5,0b"},
    {"BOSPRK", "0,0+a 0,12a 6,12b 6,0b 0,0"},
    {"BOSPRT", "0,0+a 0,12a 6,12b 6,0b 0,0"},
    {"BOSMOS", "0,0+ 0,12 6,12 6,0 0,0"},
    {"BOLOGT", "0,0 0,20 12,20"},
    {"BOLMUR", "0,0 0,10 6,10"},
    {"BOSZBI", "0,0+ 0,12 6,12 6,0 0,0"},
    {"BOSNAS", "0,0+a 2,15a 0,30a -6,30 -8,15 -6,0 0,0"},
    {"BOSSKA", "0,0 0,30 | 0,0+ 0,30 -5,30 -7,15 -5,0 0,0"},
    {"BOSSKU", "0,0 0,30 | 0,0+ 0,30 -5,30 -5,0 0,0"},
    {"BOLWAR", "0,0 3,10 0,20 5,30", {{"_H", "185"}}},
    {"BOSWOD", "0,0+ 0,30 20,30 20,0 0,0", {{"_number", "Staw"}}},
    {"BOLROW", "0,0 0,50"},
    {"BOSTRA", "0,0+ 0,20 15,20 15,0 0,0"},
    {"BOLZYW", "0,0 0,8"},
    {"BOPDRL", "5,5"},
    {"BOTNAZ", "5,5", {{"_number", "boisko"}}},
    {"BPLOGT", "0,0 0,20"},
};
