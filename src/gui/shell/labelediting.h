// What every command that moves, turns, copies or removes labels asks first.
#pragma once

class CTesseraDoc;

namespace qv {

// Labels of points cannot be edited while the map shows their names instead. False: the command ends.
bool ConfirmLabelEditing(CTesseraDoc& document);

} // namespace qv
