// Texts of a drawing as the job keeps them: in short lines that can be read on the map.
#pragma once

#include "core/database/jobdrawing.h"
#include "qvcommon/dxf/dxfentities.h"

#include <vector>

namespace qv {

// Without colour and layer.
std::vector<CPrimText> TextsOfJob(const CQvDxfTextEntity& text);

} // namespace qv
