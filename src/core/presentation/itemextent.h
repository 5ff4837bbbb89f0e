// What display items cover on the map.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/objectpresentation.h"

#include <span>

namespace qv {

CQvRect ExtentOfItem(const DisplayItem& item, const TextMeasure& measure);
CQvRect ExtentOfList(const DisplayList& list, const TextMeasure& measure);
// Lines stand out from that by a part of this, millimetres of paper.
double WidestPenOf(std::span<const DisplayItem> items);
std::shared_ptr<const BodyIndex> MakeBodyIndex(std::span<const DisplayItem> body, const TextMeasure& measure);

} // namespace qv
