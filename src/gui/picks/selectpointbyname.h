// Turns the typed name of a point into the point. Where several bear it, the user says which one is meant:
//
//     const auto point = co_await qv::SelectPointByName(place, *this, "105-24");
#pragma once

#include "gui/picks/mapsteps.h"
#include "gui/shell/workplace.h"

#include <optional>
#include <string_view>

namespace qv {

// Only active points, and only of one code when `code` names it. The caller's window waits meanwhile. Nothing: there
// is no such point, or the user gave up.
MapQuestion<std::optional<OBJHANDLE>> SelectPointByName(Workplace& place, QWidget& caller, std::string_view name,
                                                        std::string_view code = {});

} // namespace qv
