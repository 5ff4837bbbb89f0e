// Every family of windows, each of which registers its own commands.
#pragma once

namespace qv {

class Workplace;

void RegisterFamilies(Workplace& place);

} // namespace qv
