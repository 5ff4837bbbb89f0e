// The picture of a raster in a job: packed as files hold it, unpacked as it is drawn and changed, or both. It never
// changes, so that jobs, their earlier states and the map share it, and a job is saved without packing its maps again.
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/rasterimage.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

namespace qv {

class RasterPicture
{
public:
    // As a file holds it: a bitmap with header and palette, deflated.
    RasterPicture(std::string packed, std::uint32_t unpackedSize);
    explicit RasterPicture(RasterImage image) : image_(std::move(image)) {}

    // Unpacks at the first call. Fails for what is damaged or too large, without taking memory for it.
    Result<RasterImage> GetImage() const;
    // Packs at the first call. Throws when there is no memory for that.
    const std::string& GetPacked() const;
    std::uint32_t GetUnpackedSize() const;

private:
    // Two locks, since the map goes on drawing a picture that is being packed. Only one form is made later: the one
    // that was given never changes.
    mutable std::mutex packing_, unpacking_;
    mutable std::string packed_;
    mutable RasterImage image_;
    std::uint32_t unpackedSize_ = 0;
};

// Whether so many packed bytes can unpack to that size, which must fit into a file.
bool IsSizeLikely(std::size_t packed, std::uint32_t unpacked);

} // namespace qv
