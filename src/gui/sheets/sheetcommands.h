// Commands about map sheets and the map as a whole.
#pragma once

namespace qv {

class Workplace;

void RegisterSheetCommands(Workplace& place);

} // namespace qv
