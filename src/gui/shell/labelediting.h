// What every command that moves, turns, copies or removes labels asks first while the map shows the names of points
// instead.
#pragma once

class CTesseraDoc;

namespace qv {

// Labels of points cannot be edited while the map shows their names instead. False: the command ends.
bool ConfirmLabelEditing(CTesseraDoc& document);

} // namespace qv
