// After a street was renamed or divided its addresses still name the old one, and nothing else tells.
#pragma once

#include "gui/shell/workplace.h"

class QWidget;

namespace qv {

// Tells how many of these there are, and shows them in the list of objects, where one change is done to all.
void OfferToRename(Workplace& place, const std::vector<OBJHANDLE>& addresses, QWidget* parent);

} // namespace qv
