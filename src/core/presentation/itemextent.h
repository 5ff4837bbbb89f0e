// What display items cover on the map.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/objectpresentation.h"

#include <span>

namespace qv {

CQvRect ExtentOfItem(const DisplayItem& item, const TextMeasure& measure);
CQvRect ExtentOfList(const DisplayList& list, const TextMeasure& measure);

} // namespace qv
