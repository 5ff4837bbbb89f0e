// The command that opens the management of rasters.
#pragma once

namespace qv {

class Workplace;

void RegisterRasters(Workplace& place);

} // namespace qv
