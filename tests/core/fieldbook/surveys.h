// One small survey as every recorder writes it: station S1 (5000, 6000, 100) with the instrument at 1.50 m, R1
// (5000, 6100) read at 10 grads, and point 101 at 60 grads, 50 m away and level.
#pragma once

#include <initializer_list>
#include <ostream>
#include <string>
#include <utility>
#include <vector>

// An entry ties the text of one recorder to the number of its format. The name tells the samples
// apart in test output.
struct Survey
{
    std::string name;
    int format;
    std::string text;
};

// GoogleTest finds this overload by argument-dependent lookup, so it must stay in the namespace of
// Survey. Without it a failed test would print the bytes of the object.
inline void PrintTo(const Survey& survey, std::ostream* out)
{
    *out << survey.name;
}

// A line of fixed columns, counted from 1.
inline std::string FixedLine(std::size_t length, std::initializer_list<std::pair<std::size_t, const char*>> fields)
{
    // Blanks keep the unset columns in place. A field for column 17 goes to index 16; column 0
    // would wrap round and make replace throw std::out_of_range.
    std::string line(length, ' ');
    for (const auto& [column, text] : fields)
        line.replace(column - 1, std::string(text).size(), text);
    // The line end comes after the last column, so a line of 118 columns has 120 characters.
    return line + "\r\n";
}

inline std::string M5Line(const char* type, const char* number, const char* code,
                          std::initializer_list<std::pair<std::size_t, const char*>> values)
{
    // Later fields overwrite earlier ones: a number of more than 13 characters would run from
    // column 22 into column 35 and lose its tail to the code.
    std::string line = FixedLine(118, {{1, "For M5|Adr "},
                                       {17, "|"},
                                       {49, "|"},
                                       {72, "|"},
                                       {95, "|"},
                                       {118, "|"},
                                       {18, type},
                                       {22, number},
                                       {35, code}});
    // The bars at 49, 72, 95 and 118 leave three blocks of 22 columns. A block has its label in
    // its first column and its figure from the fourth on, as 50 and 53.
    for (const auto& [column, text] : values)
        line.replace(column - 1, std::string(text).size(), text);
    return line;
}

inline std::vector<Survey> Surveys()
{
    // The GSI words hold whole numbers: 05000000 is 5000.000 m in millimetres, and 01000000 is 10
    // grads in units of 0.00001. The other samples write decimal points.
    return {
        {"LeicaGsi", 8,
         "41....+000000OS 87..10+00001500 88..10+00001500 \n"
         "110001+000000S1 84..10+05000000 85..10+06000000 86..10+00100000 \n"
         "110002+000000R1 21.102+01000000 81..10+05000000 82..10+06100000 \n"
         "41....+00000BUD \n"
         "110003+00000101 21.102+06000000 22.102+10000000 31..10+00050000 \n"},
        // The coordinates of the reference point come first, and have no heights.
        {"LeicaGsiInPieces", 8,
         "41....+000000OS \n"
         "110001+000000S1 84..10+05000000 85..10+06000000 86..10+00100000 \n"
         "110002+000000R1 81..10+05000000 82..10+06100000 \n"
         "87..10+00001500 88..10+00001500 \n"
         "110002+000000R1 21.102+01000000 \n"
         "110003+00000101 21.102+06000000 22.102+10000000 31..10+00050000 \n"},
        {"TopconGts700", 10,
         "UNITS M,G\nSTN S1,1.500,\nXYZ 5000.000,6000.000,100.000\nBKB R1,,10.0000\nXYZ 5000.000,6100.000,100.000\n"
         "SS 101,1.500,bud\nSD 60.0000,100.0000,50.000\n"},
        {"Geodimeter", 16,
         "23=3311\n2=S1\n37=5000.000\n38=6000.000\n39=100.000\n3=1.500\n62=R1\n37=5000.000\n38=6100.000\n21=10.0000\n"
         "5=101\n6=1.500\n7=60.0000\n8=100.0000\n9=50.000\n"},
        {"Nikon400", 15,
         "1,4,MG,R1,OS,5000.000,6100.000,100.000\n2,0,MG,S1,OS,1.500,R1,10.0000\n3,1,MG,S1,OS,5000.000,6000.000,100."
         "000\n"
         "4,2,MG,101,bud,50.000,60.0000,100.0000,1.500\n"},
        {"ZeissM5", 1,
         M5Line("TI", "", "", {{50, "th"}, {53, "1.500"}, {73, "ih"}, {76, "1.500"}}) +
             M5Line("PI1", "S1", "##OS",
                    {{50, "X"}, {53, "5000.000"}, {73, "Y"}, {76, "6000.000"}, {96, "Z"}, {99, "100.000"}}) +
             M5Line("PI1", "R1", "#OS", {{50, "X"}, {53, "5000.000"}, {73, "Y"}, {76, "6100.000"}}) +
             M5Line("PI1", "R1", "#OS", {{73, "Hz"}, {76, "10.0000"}}) +
             M5Line("PI1", "101", "bud",
                    {{50, "SD"}, {53, "50.000"}, {73, "Hz"}, {76, "60.0000"}, {96, "V1"}, {99, "100.0000"}})},
    };
}
