// Sheets of the city systems. Each city numbered the sheets that it needed in its own way.
#include "qvcommon/ucs/sheets/schemes.h"

namespace qv::sheets {

namespace {

using enum CQvBaseScale::QvScales;

// N2E2-56-a-3; a dash left at the end does no harm.
constexpr Form poznanForms[] = {{Scale10000, ""},    {Scale10000, "-"},    {Scale5000, "-D"},     {Scale2000, "-XXV"},
                                {Scale1000, "-100"}, {Scale500, "-100-d"}, {Scale250, "-100-d-4"}};
// Half of 4000 rows of 10 gives the top of 20000, and half of 2500 columns the left edge of
// -12500. That puts the origin in the middle, from where Quadrants counts, so size, top and left
// must change together.
constexpr Scheme poznan[] = {{
    .block = {.top = 20000, .left = -12500, .cell = 10, .size = {4000, 2500}},
    .names = Quadrants{},
    .forms = poznanForms,
}};

// 20-40(06d-2)
constexpr Form opmForms[] = {
    {Scale10000, ""}, {Scale5000, "(D)"}, {Scale2000, "(025)"}, {Scale1000, "(025d)"}, {Scale500, "(025d-4)"}};
// The names have room for two digits of kilometres.
constexpr Scheme opm[] = {{
    .block = {.top = 200, .cell = 10, .size = {20, 13}},
    .names = NumberPair{{"", 2, 95, -5}, {"-", 2, 0, 8}},
    .forms = opmForms,
}};

// 4-06-c-2
constexpr std::string_view zielonaGoraSheets[] = {"1", "2", "3", "4", "5", "6"};
// In 4-06-c-2 the table gives the 4, and the rest follows the last form: 06 stands for 025, c for
// d and 2 for 4.
constexpr Form zielonaGoraForms[] = {
    {Scale10000, ""}, {Scale5000, "D"}, {Scale2000, "-025"}, {Scale1000, "-025-d"}, {Scale500, "-025-d-4"}};
// The table is read row by row, so its six names must match 3 rows of 2 columns: sheet 4 is row 1,
// column 1. A top of 30 is 3 rows of 10.
constexpr Scheme zielonaGora[] = {{
    .block = {.top = 30, .cell = 10, .size = {3, 2}},
    .names = NameTable{zielonaGoraSheets},
    .forms = zielonaGoraForms,
}};

// NW-4-15-b-3
constexpr std::string_view radomSheets[] = {"NW-8", "NW-6", "NO-6", "NO-8", //
                                            "NW-7", "NW-5", "NO-5", "NO-7", //
                                            "NW-4", "NW-2", "NO-2", "NO-4", //
                                            "NW-3", "NW-1", "NO-1", "NO-3", //
                                            "SW-3", "SW-1", "SO-1", "SO-3", //
                                            "SW-4", "SW-2", "SO-2", "SO-4", //
                                            "SW-7", "SW-5", "SO-5", "SO-7", //
                                            "SW-8", "SW-6", "SO-6", "SO-8"};
// The names in the table contain a dash themselves. NW-4-15-b-3 is therefore split behind NW-4,
// and the form takes over at -15.
constexpr Form radomForms[] = {
    {Scale10000, ""}, {Scale5000, ".4"}, {Scale2000, "-25"}, {Scale1000, "-25-d"}, {Scale500, "-25-d-4"}};
// The origin lies behind 4 rows and 2 columns, so the first four rows of the table are the
// northern ones and its first two columns the western ones. The four sheets numbered 1 meet at the
// origin.
constexpr Scheme radom[] = {{
    .block = {.top = 40, .left = -20, .cell = 10, .size = {8, 4}},
    .names = NameTable{radomSheets},
    .forms = radomForms,
}};

// 13N3-4W3-4: at every scale the 25 sheets of a square of units. Names have room for two digits of units.
constexpr Form warszawaForms[] = {
    {Scale500, "25"}, {Scale1000, "25"}, {Scale2000, "25"}, {Scale5000, "25"}, {Scale10000, "25"}};
// The scheme keeps a pointer to the form, so the form must outlive it; an element of the constant
// array above does, a temporary would not.
constexpr Scheme WarszawaScheme(const Form& form, int units)
{
    // Rounding down keeps the last unit at two digits: 4 units give 24 cells up to 96, as a 25th
    // would reach 100. The side is then 10, the top 240, and the block has 48 rows and columns.
    const int cells = 99 / units;
    const double side = 2.5 * units;
    return {
        .block = {.top = cells * side, .left = -cells * side, .cell = side, .size = {2 * cells, 2 * cells}},
        .names = Quadrants{units, 'O'},
        .forms = {&form, 1},
        .sheetFirst = true,
        .checksNumbers = true,
    };
}
// The units grow with the scale, 1 for 1:500 up to 20 for 1:10000, and go with the forms by
// position, so both lists must keep the same order. In 13N3-4W3-4 the pairs of numbers belong to
// the scheme with 2 units.
constexpr Scheme warszawa[] = {WarszawaScheme(warszawaForms[0], 1), WarszawaScheme(warszawaForms[1], 2),
                               WarszawaScheme(warszawaForms[2], 4), WarszawaScheme(warszawaForms[3], 10),
                               WarszawaScheme(warszawaForms[4], 20)};

// 8-02 B-99
constexpr std::string_view szczecinSheets[] = {"12-03", "12-02", "12-01", "12-1", //
                                               "11-03", "11-02", "11-01", "11-1", //
                                               "10-03", "10-02", "10-01", "10-1", //
                                               "9-03",  "9-02",  "9-01",  "9-1",  //
                                               "8-03",  "8-02",  "8-01",  "8-1",  //
                                               "7-03",  "7-02",  "7-01",  "7-1",  //
                                               "6-03",  "6-02",  "6-01",  "6-1",  //
                                               "5-03",  "5-02",  "5-01",  "5-1"};
// The 1:500 form builds on the letter of the 1:5000 sheet, not on the Roman number: in 8-02 B-99
// the table gives 8-02, and B and 99 stand for D and 100.
constexpr Form szczecinForms[] = {
    {Scale10000, ""}, {Scale5000, " D"}, {Scale2000, " XXV"}, {Scale1000, " XXVd"}, {Scale500, " D-100"}};
// The left edge of -30 puts three columns west of the origin, those ending in 03, 02 and 01, and
// one column east of it.
constexpr Scheme szczecin[] = {{
    .block = {.top = 80, .left = -30, .cell = 10, .size = {8, 4}},
    .names = NameTable{szczecinSheets},
    .forms = szczecinForms,
}};

// 56(08-a-1-c). The last of the 100 sheets has no name.
constexpr Form lodzForms[] = {{Scale10000, "099"},       {Scale5000, "099(4)"},      {Scale2000, "099(025)"},
                              {Scale1000, "099(025-d)"}, {Scale500, "099(025-d-4)"}, {Scale250, "099(025-d-4-d)"}};
// One cell of 100 reaches from -50 to 50 both ways. It has no name, so a sheet name begins at once
// with the number from the form.
constexpr Scheme lodz[] = {{
    .block = {.top = 50, .left = -50, .cell = 100},
    .names = Unnamed{},
    .forms = lodzForms,
    .checksNumbers = true,
}};

// 2072-13.D-2
constexpr Form olsztynForms[] = {
    {Scale10000, ""}, {Scale5000, "-D"}, {Scale2000, "-025"}, {Scale1000, "-025.D"}, {Scale500, "-025.D-4"}};
// The two numbers touch, and only their fixed width of two digits tells them apart. 2072 is 20 and
// 72: (20 - 35) / -5 is row 3, (72 - 56) / 8 is column 2.
constexpr Scheme olsztyn[] = {{
    .block = {.top = 60, .cell = 10, .size = {6, 5}},
    .names = NumberPair{{"", 2, 35, -5}, {"", 2, 56, 8}},
    .forms = olsztynForms,
}};

// IV-65-a
constexpr std::string_view opoleSheets[] = {"I",   "II",    "V",   //
                                            "III", "IV",    "VI",  //
                                            "",    "VIII",  "VII", //
                                            "",    "XXIII", ""};
constexpr Form opoleForms[] = {
    {Scale10000, ""}, {Scale5000, "-D"}, {Scale2000, "-XXV"}, {Scale1000, "-100"}, {Scale500, "-100-d"}};
// The three empty names keep the other cells in their places and stand for cells without a sheet.
// V begins VI, VII and VIII, so reading depends on the longest match in NameTable.
constexpr Scheme opole[] = {{
    .block = {.cell = 10, .size = {4, 3}},
    .names = NameTable{opoleSheets},
    .forms = opoleForms,
}};

// -45-32-(17-a-1): kilometres, all of them negative.
constexpr Form sgrowForms[] = {
    {Scale10000, ""}, {Scale5000, "-(D)"}, {Scale2000, "-(25)"}, {Scale1000, "-(25-d)"}, {Scale500, "-(25-d-4)"}};
// The dash is part of both numbers, so a name starts with one. The digits grow by 5 per row and
// fall by 8 per column: -45-32 is row 4, column 2.
constexpr Scheme sgrow[] = {{
    .block = {.top = 80, .cell = 10, .size = {8, 5}},
    .names = NumberPair{{"-", 2, 25, 5}, {"-", 2, 48, -8}},
    .forms = sgrowForms,
    .precision = Precision::RoundToMetre,
}};

// II-XXb, II-D-29
constexpr std::string_view rauenbergSheets[] = {"I", "II"};
// The 1:1000 form goes on from the Roman number, as in II-XXb, and the 1:500 form from the letter,
// as in II-D-29.
constexpr Form rauenbergForms[] = {
    {Scale10000, ""}, {Scale5000, "-D"}, {Scale2000, "-XXV"}, {Scale1000, "-XXVd"}, {Scale500, "-D-0100"}};
constexpr Scheme rauenberg[] = {{
    .block = {.cell = 10, .size = {2, 1}},
    .names = NameTable{rauenbergSheets},
    .forms = rauenbergForms,
    .northOfLine = -1,
}};

// 22d: the numbers follow no rule.
constexpr std::string_view ostrowSheets[] = {
    "",    "",    "",    "",    "",    "",    "117", "120", "122", "124", "",    "",    "",    "",    //
    "",    "",    "",    "",    "",    "115", "118", "121", "123", "125", "126", "",    "",    "",    //
    "",    "",    "",    "",    "113", "114", "1",   "2",   "3",   "4",   "5",   "6",   "7",   "",    //
    "",    "",    "",    "",    "112", "8",   "9",   "10",  "11",  "12",  "13",  "14",  "15",  "129", //
    "",    "",    "",    "",    "111", "16",  "17",  "18",  "19",  "20",  "21",  "22",  "130", "131", //
    "101", "106", "",    "110", "23",  "24",  "25",  "26",  "27",  "28",  "29",  "30",  "132", "133", //
    "102", "105", "107", "109", "31",  "32",  "33",  "34",  "35",  "36",  "37",  "38",  "134", "135", //
    "103", "104", "108", "39",  "40",  "41",  "42",  "43",  "44",  "45",  "46",  "47",  "136", "137", //
    "",    "",    "",    "48",  "49",  "50",  "51",  "52",  "53",  "54",  "55",  "56",  "138", "139", //
    "",    "",    "",    "57",  "58",  "59",  "60",  "61",  "62",  "63",  "64",  "65",  "140", "141", //
    "",    "",    "",    "",    "66",  "67",  "68",  "69",  "70",  "71",  "72",  "142", "143", "144", //
    "",    "",    "",    "",    "73",  "74",  "75",  "76",  "77",  "78",  "79",  "",    "",    "",    //
    "",    "",    "",    "",    "80",  "81",  "82",  "83",  "84",  "85",  "86",  "",    "",    "",    //
    "",    "",    "",    "",    "",    "87",  "88",  "89",  "90",  "91",  "",    "",    "",    "",    //
    "",    "",    "",    "",    "",    "92",  "93",  "94",  "95",  "",    "",    "",    "",    "",    //
    "",    "",    "",    "",    "",    "96",  "97",  "98",  "",    "",    "",    "",    "",    ""};
constexpr std::string_view ostrowLargeSheets[] = {"A", "B", "C", "D"};
// A 1:1000 sheet is called by its number in the table alone, and a letter behind it makes it
// 1:500: 22d is a part of the sheet in row 4, column 11.
constexpr Form ostrowForms[] = {{Scale1000, ""}, {Scale500, "d"}};
constexpr Form ostrowLargeForms[] = {{Scale10000, ""}};
// The small sheets are not derived from the large ones, so there are two schemes with tables of
// their own. The large block would cover 20 by 20 with its 2 by 2 cells of 10; `used` repeats the
// 16 by 14 of the small one and has to follow it.
constexpr Scheme ostrow[] = {{
                                 .block = {.cell = 1, .size = {16, 14}},
                                 .names = NameTable{ostrowSheets},
                                 .forms = ostrowForms,
                             },
                             {
                                 .block = {.cell = 10, .size = {2, 2}},
                                 .names = NameTable{ostrowLargeSheets},
                                 .forms = ostrowLargeForms,
                                 .used = BlockSize{16, 14},
                             }};

// 15-24-13b4
constexpr Form bielskoForms[] = {
    {Scale10000, ""}, {Scale5000, "-D"}, {Scale2000, "-025"}, {Scale1000, "-025d"}, {Scale500, "-025d4"}};
// 15-24-13b4 is row 2, column 0, as rows fall from 25 by 5 and columns rise from 24 by 8; -13b4 is
// left for the form.
constexpr Scheme bielsko[] = {{
    .block = {.top = 30, .cell = 10, .size = {3, 3}},
    .names = NumberPair{{"", 2, 25, -5}, {"-", 2, 24, 8}},
    .forms = bielskoForms,
}};

// 1124C44: everything counts from the lower right.
constexpr Form krakowForms[] = {{Scale2000, ""}, {Scale1000, "A"}, {Scale500, "A1"}, {Scale250, "A11"}};
// The upper left cell has the highest number, 1584. Rows are 50 apart but have just 20 columns, so
// row 0 ends at 1565 and row 1 starts at 1534; a number between them is read as a column outside
// the block. The last cell is 1584 - 18 * 50 - 19 = 665, which is why three digits must be
// accepted. 1124 is 460 below the first: row 9, column 10.
constexpr Scheme krakow[] = {{
    .block = {.cell = 2, .size = {19, 20}},
    .names = RunningNumber{.first = 1584, .rowStep = -50, .columnStep = -1, .leastDigits = 3},
    .forms = krakowForms,
    .precision = Precision::Full,
    .eastOfLine = -1,
}};

} // namespace

// The spans refer to the constant tables above, so they stay valid for the whole run and nobody
// has to free them.
std::span<const Scheme> CitySchemes(MapEmblemType kind)
{
    switch (kind) {
    // Two kinds share these sheets, as do the two below, so a change to either scheme affects both
    // of its kinds.
    case MapEmblemType::Local:
    case MapEmblemType::Poznan:
        return poznan;
    case MapEmblemType::Opm:
    case MapEmblemType::Pyrzyce:
        return opm;
    case MapEmblemType::ZielonaGora:
        return zielonaGora;
    case MapEmblemType::Radom:
        return radom;
    case MapEmblemType::Warszawa:
        return warszawa;
    case MapEmblemType::Szczecin:
        return szczecin;
    case MapEmblemType::Lodz:
        return lodz;
    case MapEmblemType::Olsztyn:
        return olsztyn;
    case MapEmblemType::Opole:
        return opole;
    case MapEmblemType::Sgrow:
        return sgrow;
    case MapEmblemType::Rauenberg:
        return rauenberg;
    case MapEmblemType::OstrowWlkp:
        return ostrow;
    case MapEmblemType::BielskoBiala:
        return bielsko;
    case MapEmblemType::Krakow:
        return krakow;
    // A kind without city sheets gives an empty span, so a caller must not take the first scheme
    // unchecked.
    default:
        return {};
    }
}

} // namespace qv::sheets
