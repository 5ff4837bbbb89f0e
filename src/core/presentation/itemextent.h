// What display items cover on the map.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/objectpresentation.h"

#include <span>

namespace qv {

Extent ExtentOfItem(const DisplayItem& item, const TextMeasure& measure);
Extent ExtentOfList(const DisplayList& list, const TextMeasure& measure);

} // namespace qv
