// Sheets of the state systems 2000 and 1965 and of the Libyan zones of 2 degrees.
#include "qvcommon/ucs/qvucs.h"
#include "qvcommon/ucs/sheets/schemes.h"

#include <array>

namespace qv::sheets {

namespace {

using enum CQvBaseScale::QvScales;

// 6.173.22.03.4.3.4
constexpr Form forms2000[] = {{Scale10000, ""},      {Scale5000, ".4"},      {Scale2000, ".025"},
                              {Scale1000, ".025.4"}, {Scale500, ".025.4.4"}, {Scale250, ".025.4.4.4"}};

// The 1000 rows of 10 sections make up the 10000 of top, so the lower edge of the block lies
// firstNorth from the origin. Change these values together. A zone of 18 gives the prefix 6.
constexpr Scheme system2000 = {
    .block = {.top = 10000, .left = -210, .cell = 10, .size = {1000, 99}, .firstNorth = 4920000},
    .names = NumberPair{{".", 3, 999, -1}, {".", 2, 0, 1}},
    .forms = forms2000,
    .prefix = [](const CQvUcs& ucs) { return std::to_string(ucs.GetZone() / 3); },
};

// 143.123.154.24
constexpr Form forms1965[] = {{Scale100000, ""},        {Scale50000, ".4"},        {Scale25000, ".44"},
                              {Scale10000, ".444"},     {Scale5000, ".444.4"},     {Scale2000, ".444.025"},
                              {Scale1000, ".444.0254"}, {Scale500, ".444.0254.4"}, {Scale250, ".444.0254.44"}};

// Rows and columns of the zones, in the order of their kinds.
constexpr BlockSize zoneSizes1965[] = {{10, 8}, {9, 7}, {8, 7}, {10, 6}, {6, 3}};

// A cell has 80 sections along each side, and the pattern .444.0254 cuts it into 2 * 2 * 2 * 5 * 2
// = 80 parts, which makes a sheet of 1:1000 one section. A point on a horizontal line belongs to
// the sheet south of it.
constexpr Scheme Zone1965(const BlockSize& size)
{
    return {
        .block = {.cell = 80, .size = size},
        .names = NumberPair{{"", 1, 0, 1}, {"", 1, 0, 1}},
        .forms = forms1965,
        .prefix = [](const CQvUcs& ucs) { return std::to_string(ucs.GetUcsZone()); },
        .northOfLine = -1,
        .checksNumbers = true,
    };
}

constexpr Form serialForms[] = {{Scale10000, ""}};

// All sheets of 1:10000 in one count, row by row.
constexpr Scheme SerialNumbers1965(const BlockSize& size)
{
    // Each side of a cell of 80 sections holds 8 sheets of 10. The first zone thus has 80 rows of
    // 64 sheets, and the number grows by 64 from one row to the next.
    const int perRow = size.columns * 8;
    return {
        .block = {.cell = 10, .size = {size.rows * 8, perRow}},
        .names = RunningNumber{.rowStep = perRow},
        .forms = serialForms,
        .northOfLine = -1,
        .checksNumbers = true,
    };
}

// One constant table for each maker, which lives as long as the program, so spans into it stay
// valid.
template <Scheme (*Make)(const BlockSize&)>
constexpr std::array zones1965 = {Make(zoneSizes1965[0]), Make(zoneSizes1965[1]), Make(zoneSizes1965[2]),
                                  Make(zoneSizes1965[3]), Make(zoneSizes1965[4])};

template <Scheme (*Make)(const BlockSize&)>
std::span<const Scheme> Zone1965Schemes(MapEmblemType kind)
{
    // The kind serves as an index, so the enumerators of the five zones must follow one another in
    // the order of zoneSizes1965. Other kinds give an empty span, by which SchemesOf knows to ask
    // the next family.
    const int zone = static_cast<int>(kind) - static_cast<int>(MapEmblemType::System1965Zone1);
    if (zone < 0 || zone >= std::ssize(zones1965<Make>))
        return {};
    return std::span(zones1965<Make>).subspan(static_cast<std::size_t>(zone), 1);
}

// 8D-55-8-50
constexpr Form eldForms[] = {{Scale50000, ""}, {Scale10000, "-25"}, {Scale1000, "-25-100"}};

// The 8 columns of 50 sections reach from -200 to 200 around the origin and need one letter each.
// A zone of 15 gives the prefix (15 + 1) / 2 = 8.
constexpr Scheme eld = {
    .block = {.top = 20000, .left = -200, .cell = 50, .size = {400, 8}, .firstNorth = 2000000},
    .names = LetterAndNumber{"ABCDEFGH", LetterAndNumber::ColumnLetter},
    .forms = eldForms,
    .prefix = [](const CQvUcs& ucs) { return std::to_string((ucs.GetZone() + 1) / 2); },
    .precision = Precision::RoundToTenthMillimetre,
};

} // namespace

std::span<const Scheme> StateSchemes(MapEmblemType kind)
{
    switch (kind) {
    case MapEmblemType::System2000:
        return {&system2000, 1};
    case MapEmblemType::LibyanEld:
        return {&eld, 1};
    default:
        return Zone1965Schemes<Zone1965>(kind);
    }
}

std::span<const Scheme> CadastralSchemes(MapEmblemType kind)
{
    return Zone1965Schemes<SerialNumbers1965>(kind);
}

} // namespace qv::sheets
