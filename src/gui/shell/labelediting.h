// What is asked first while the map shows the names of points instead of their labels: by every command that moves,
// turns, copies or removes labels, and by whatever hands the map on.
#pragma once

class CTesseraDoc;

namespace qv {

// Labels of points cannot be edited while the map shows their names instead. False: the command ends.
bool ConfirmLabelEditing(CTesseraDoc& document);
// A sketch needs the names, but whoever gets an extract misses heights and house numbers. False: the user stopped.
bool ConfirmPointNames(CTesseraDoc& document);

} // namespace qv
