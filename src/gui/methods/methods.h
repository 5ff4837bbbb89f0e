// Commands that compute points from measurements, or measurements from points.
#pragma once

namespace qv {

class Workplace;

void RegisterMethods(Workplace& place);

} // namespace qv
