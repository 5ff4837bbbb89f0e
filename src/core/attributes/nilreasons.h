// The words for a missing value: labels for the user, keywords for exchange files and queries.
#pragma once

#include "core/database/objecttypes.h"

#include <array>
#include <string>
#include <string_view>

// What the user may choose, in the order in which it is offered.
inline constexpr std::array ChoosableNilReasons = {NILREASON::Inapplicable, NILREASON::Missing, NILREASON::Template,
                                                   NILREASON::Unknown, NILREASON::Withheld};

// In angle brackets unless `bare`.
std::string NilReasonLabel(NILREASON reason, bool bare = false);
std::string NilReasonKeyword(NILREASON reason, bool bare = false);
// Reads a label or keyword in angle brackets, or only a bare keyword. None for any other text.
NILREASON NilReasonFromText(std::string_view text, bool bare = false);
