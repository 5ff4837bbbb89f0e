/*
 * Holds a raster picture deflated, unpacked or both, and makes the lacking form when it is first
 * asked for, each under its own lock. Packed bytes pass a test of their size before they are
 * unpacked and another one afterwards, while a picture made from an image is packed through
 * WriteDib.
 */
#include "core/rasters/rasterpicture.h"

#include "qvcommon/files/qvzipbuffer.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/data/packeddib.h"

#include <new>
#include <stdexcept>

namespace qv {

namespace {

// No deflated stream grows more.
constexpr std::uint64_t mostGrowth = 1032;

Result<RasterImage> Unpack(std::string_view packed, std::uint32_t size)
{
    CQvZipBuffer unpacked;
    if (!IsSizeLikely(packed.size(), size) || unpacked.Decompress(packed, size).IsError() ||
        unpacked.GetResultSize() != size)
        return CQvError("Uszkodzony obraz rastra."_pl).SetErrFileAndLine();
    return ReadDib(unpacked.GetResultBuff());
}

} // namespace

bool IsSizeLikely(std::size_t packed, std::uint32_t unpacked)
{
    // The quotient is rounded down: 100 packed bytes may stand for up to 104231 bytes, as 104231 /
    // 1032 gives 100. Zero and sizes from 2^31 on are refused.
    return unpacked > 0 && unpacked < std::uint32_t(1) << 31 && unpacked / mostGrowth <= packed;
}

RasterPicture::RasterPicture(std::string packed, std::uint32_t unpackedSize)
    : packed_(std::move(packed)), unpackedSize_(unpackedSize)
{
}

Result<RasterImage> RasterPicture::GetImage() const
{
    // Held while unpacking, so a second caller waits and then finds image_ filled.
    const std::lock_guard unpacking(unpacking_);
    if (!image_.IsNull())
        return image_;
    try {
        auto image = Unpack(packed_, unpackedSize_);
        image_ = image.value;
        return image;
    } catch (const std::bad_alloc&) { // the unsaved work must not go with it
        return CQvError("Brak pamięci na obraz rastra."_pl).SetErrFileAndLine();
    }
}

const std::string& RasterPicture::GetPacked() const
{
    const std::lock_guard packing(packing_);
    if (packed_.empty()) {
        CQvZipBuffer packed;
        // Deflating into memory fails only for want of it.
        if (packed.Compress(WriteDib(image_)).IsError())
            throw std::bad_alloc();
        packed_ = packed.GetResultBuff();
    }
    return packed_;
}

std::uint32_t RasterPicture::GetUnpackedSize() const
{
    return unpackedSize_ ? unpackedSize_ : static_cast<std::uint32_t>(DibSize(image_));
}

} // namespace qv
