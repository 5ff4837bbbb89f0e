// The rasters of a job file: a record for each, followed by its packed picture.
#pragma once

#include "core/database/jobdata.h"
#include "qvcommon/base/result.h"
#include "qvcommon/files/bytereader.h"

#include <string>
#include <vector>

namespace qv {

Result<std::vector<RASTERSTC>> ReadRasters(ByteReader bytes, std::size_t count);
// Fails when a path or a picture is too large for its field.
Result<std::string> PackRasters(const std::vector<RASTERSTC>& rasters);

} // namespace qv
