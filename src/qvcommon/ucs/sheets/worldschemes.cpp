// Sheets of the international map of the world and its parts, bounded by parallels and meridians. Their sections are
// the sheets of 1:10000, in arc-seconds.
#include "qvcommon/ucs/sheets/schemes.h"

namespace qv::sheets {

namespace {

using enum CQvBaseScale::QvScales;

// N-34-139-A-c-1
constexpr Form Forms[] = {{Scale1000000, ""},         {Scale500000, "-D"},      {Scale200000, "-XXXVI"},
                          {Scale100000, "-144"},      {Scale50000, "-144-D"},   {Scale25000, "-144-D-d"},
                          {Scale10000, "-144-D-d-4"}, {Scale5000, "-144-(256)"}};

constexpr double MillionSheet = 96;

constexpr Scheme NorthernHemisphere(std::string (*prefix)(const CQvUcs&))
{
    return {
        .block = {.top = 22 * MillionSheet, .left = -30 * MillionSheet, .cell = MillionSheet, .size = {22, 60}},
        .names = LetterAndNumber{"ABCDEFGHIJKLMNOPQRSTUV"},
        .forms = Forms,
        .prefix = prefix,
        .precision = Precision::Full,
        .checksNumbers = true,
    };
}
constexpr Scheme International[] = {NorthernHemisphere([](const CQvUcs&) { return std::string(); })};
// Libyan names say which hemisphere is meant.
constexpr Scheme Libyan[] = {NorthernHemisphere([](const CQvUcs&) { return std::string("N"); })};

// The letters of the UTM grid begin at 80 degrees south.
constexpr Scheme Utm[] = {{
    .block = {.top = 20 * MillionSheet,
              .left = -30 * MillionSheet,
              .cell = MillionSheet,
              .size = {20, 60},
              .firstNorth = -80 * 3600},
    .names = LetterAndNumber{"CDEFGHJKLMNPQRSTUVWX"},
    .forms = Forms,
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
        return International;
    case MapEmblemType::LibyanUtm:
        return Libyan;
    case MapEmblemType::Utm:
        return Utm;
    default:
        return {};
    }
}

} // namespace qv::sheets
