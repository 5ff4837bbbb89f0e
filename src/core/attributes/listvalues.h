// Finds the allowed value that a text means.
#pragma once

#include "core/register/codes.h"

#include <string>
#include <string_view>

// The text may be the value, its description, or both as lists show them ("01 - Budynek"), in any case of letters;
// null when the field allows no such value.
const FIELDVALUESTC* FindListValue(const FIELDDEFSTC& field, std::string_view text);
// As lists show it.
std::string ListValueText(std::string_view value, std::string_view description);
