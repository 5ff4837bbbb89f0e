// Display lists as text, one line for each item.
#pragma once

#include "core/presentation/displaylist.h"

#include <string>

std::string TextOf(const qv::DisplayList& list);
