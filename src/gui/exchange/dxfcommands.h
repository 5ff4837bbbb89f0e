// Drawings in DXF: chosen objects go into one, and others are laid on the map.
#pragma once

namespace qv {

class Workplace;

void RegisterDxfCommands(Workplace& place);

} // namespace qv
