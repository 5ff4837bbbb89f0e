// Sheets of the international map of the world and its parts, bounded by parallels and meridians. Their sections are
// the sheets of 1:10000, in arc-seconds.
#include "qvcommon/ucs/sheets/schemes.h"

namespace qv::sheets {

namespace {

using enum CQvBaseScale::QvScales;

// N-34-139-A-c-1
constexpr Form forms[] = {{Scale1000000, ""},         {Scale500000, "-D"},      {Scale200000, "-XXXVI"},
                          {Scale100000, "-144"},      {Scale50000, "-144-D"},   {Scale25000, "-144-D-d"},
                          {Scale10000, "-144-D-d-4"}, {Scale5000, "-144-(256)"}};

constexpr double millionSheet = 96;

constexpr Scheme NorthernHemisphere(std::string (*prefix)(const CQvUcs&))
{
    return {
        .block = {.top = 22 * millionSheet, .left = -30 * millionSheet, .cell = millionSheet, .size = {22, 60}},
        .names = LetterAndNumber{"ABCDEFGHIJKLMNOPQRSTUV"},
        .forms = forms,
        .prefix = prefix,
        .precision = Precision::Full,
        .checksNumbers = true,
    };
}
constexpr Scheme international[] = {NorthernHemisphere([](const CQvUcs&) { return std::string(); })};
// Libyan names say which hemisphere is meant.
constexpr Scheme libyan[] = {NorthernHemisphere([](const CQvUcs&) { return std::string("N"); })};

// The letters of the UTM grid begin at 80 degrees south.
constexpr Scheme utm[] = {{
    .block = {.top = 20 * millionSheet,
              .left = -30 * millionSheet,
              .cell = millionSheet,
              .size = {20, 60},
              .firstNorth = -80 * 3600},
    .names = LetterAndNumber{"CDEFGHJKLMNPQRSTUVWX"},
    .forms = forms,
    .precision = Precision::Full,
    .checksNumbers = true,
}};

} // namespace

std::span<const Scheme> WorldSchemes(MapEmblemType kind)
{
    switch (kind) {
    case MapEmblemType::System1992:
    case MapEmblemType::System1942By3:
    case MapEmblemType::System1942By6:
    case MapEmblemType::Topographic:
        return international;
    case MapEmblemType::LibyanUtm:
        return libyan;
    case MapEmblemType::Utm:
        return utm;
    default:
        return {};
    }
}

} // namespace qv::sheets
