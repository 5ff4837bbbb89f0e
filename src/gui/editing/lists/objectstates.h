// Commands that change what the program knows of the changes of chosen objects: removed ones come back, and the stage
// that the documentation centre sent back gets or loses objects.
#pragma once

namespace qv {

class Workplace;

void RegisterObjectStates(qv::Workplace& place);

} // namespace qv
