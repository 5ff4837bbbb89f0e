/*
 * Looks up an outdated code in a fixed table and gives the code that replaces it, together with
 * what the change does to the outline. The table is built at compile time and never altered, so
 * the pointers handed out stay valid for the whole run and several threads may search it at once.
 */
#include "core/exchange/sorta/oldcodes.h"

#include <algorithm>
#include <array>

namespace {

using enum qv::OutlineChange;

constexpr std::array<qv::CodeSuccessor, 28> successors = {{
    {"GSLDSO", "GSSDSO", MoveToPrimary}, {"GSLTSU", "GSSTSU", MoveToPrimary}, {"GSLTTA", "GSSTTA", MoveToPrimary},
    {"GSLIMO", "GSSIMO", MoveToPrimary}, {"GSSKSH", "GSSSCH", MoveToPrimary}, {"GESBSH", "GESSCH", MoveToPrimary},
    {"GESIPN", "GESIPD", MoveToPrimary}, {"GSLZSN", "GSSZSN", None},          {"GSLZSU", "GSSZSU", None},
    {"GSLZNP", "GSSZNP", None},          {"GSLZGB", "GSSZGB", None},          {"GSLZWP", "GSSZWP", None},
    {"GSLZWK", "GSSZWK", None},          {"GSLPML", "GSSPML", DropEdges},     {"GSLPDR", "GSSPDR", DropEdges},
    {"GPLDSO", "GPSDSO", MoveToPrimary}, {"GPLTSU", "GPSTSU", MoveToPrimary}, {"GPLTTA", "GPSTTA", MoveToPrimary},
    {"GPLIMO", "GPSIMO", MoveToPrimary}, {"GPSKSH", "GPSSCH", MoveToPrimary}, {"GPLZSN", "GPSZSN", None},
    {"GPLZSU", "GPSZSU", None},          {"GPLZNP", "GPSZNP", None},          {"GPLZGB", "GPSZGB", None},
    {"GPLZWP", "GPSZWP", None},          {"GPLZWK", "GPSZWK", None},          {"GPLPML", "GPSPML", DropEdges},
    {"GPLPDR", "GPSPDR", DropEdges},
}};

} // namespace

const qv::CodeSuccessor* qv::FindSuccessor(std::string_view oldCode)
{
    // Whole codes are compared, case included: "GSLPML" gives "GSSPML" with DropEdges. No new code
    // stands in the table as an old one, so a single lookup reaches the end.
    const auto found = std::ranges::find(successors, oldCode, &CodeSuccessor::oldCode);
    return found == successors.end() ? nullptr : &*found;
}
