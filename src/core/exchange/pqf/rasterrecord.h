// The rasters of a job file: a record for each, followed by its packed picture.
#pragma once

#include "core/rasters/rasterstc.h"
#include "qvcommon/base/result.h"
#include "qvcommon/files/bytereader.h"

#include <string>
#include <vector>

namespace qv {

// Those in front of a damaged record are given with the error.
Result<std::vector<RASTERSTC>> ReadRasters(ByteReader& bytes, std::size_t count);
// What zlib says against a packed picture, 0 when it unpacks to the size that its record tells.
int FindPackingFault(const RasterPicture& picture);
// So it calls a picture that unpacks to another size.
inline constexpr int PictureOfOtherSize = -5;
// Fails when a path or a picture is too large for its field.
Result<std::string> PackRasters(const std::vector<RASTERSTC>& rasters);

} // namespace qv
