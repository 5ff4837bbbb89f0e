// Lists of coordinate systems and of the map scales that go with them.
#pragma once

#include "qvcommon/ucs/qvucs.h"

class QComboBox;

namespace qv {

// The systems that jobs of the centre may use; none is chosen.
void FillUcsCombo(QComboBox& combo, int officeIndex);
// The scales that the system allows, each with its scale bit. Chooses the given one when it is among them.
void FillScaleCombo(QComboBox& combo, const CQvUcs& ucs, int scaleBit);
// The scales in which a map in the system may be shown: also the one it has now, which a job keeps
// when its system is changed for one without it.
void FillMapScaleCombo(QComboBox& combo, const CQvUcs& ucs, int scaleBit);

} // namespace qv
