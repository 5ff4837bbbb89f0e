// Where a picture lies, by the most trusted of the files that tell it.
#pragma once

#include "qvimage/data/georeference.h"

namespace qv {

struct FoundPlace
{
    IMGGeoreference place;
    TafParameters turned = {}; // how it must be turned; as it is unless drawing parameters gave the place
};

// Nothing when no such file tells it, or none that can be used.
std::optional<FoundPlace> ReadPlace(const std::filesystem::path& picture, const RasterSize& size,
                                    GeoreferenceFile kind);
std::optional<FoundPlace> FindPlace(const std::filesystem::path& picture, const RasterSize& size);

} // namespace qv
