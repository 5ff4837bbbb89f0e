/*
 * Hands out pictures as plain pointers that the caller owns: loading and cloning allocate them,
 * IMGFreeImage deletes them. Pixels are reached through a record from IMGLockBits that points at
 * the picture's rows, so the picture must outlive the use of the record. Writing takes effect at
 * once, and unlocking only deletes the record.
 */
#include "qvimage/interface/handles.h"

#include "qvimage/data/copypixels.h"

#include <algorithm>
#include <cstring>
#include <utility>

using qv::RasterImage;

namespace {

// Guards both pixel functions: they compute addresses without any further test, and only for the
// depths listed here.
bool HasPixel(const IMGLockedBits* bits, int row, int column)
{
    constexpr int depths[] = {1, 2, 4, 8, 16, 24, 32, 48, 64};
    return bits && bits->rows && row >= 0 && row < bits->height && column >= 0 && column < bits->width &&
           std::ranges::count(depths, bits->depth) > 0;
}

} // namespace

bool IMGLoadImage(IMGHandle& image, const std::filesystem::path& path)
{
    // The handle is null from here until a load succeeds, so at the end it tells success by
    // itself.
    IMGFreeImage(image);
    auto loaded = IMGLoadImage(path, qv::Transparency::Kept);
    if (!loaded.IsError())
        image = new RasterImage(std::move(loaded.value));
    return image;
}

CQvError IMGSaveImage(const std::filesystem::path& path, IMGFileType type, IMGHandle image)
{
    // No picture means nothing is written, yet the result is an empty error.
    return image ? IMGSaveImage(path, type, *image) : CQvError();
}

void IMGFreeImage(IMGHandle& image)
{
    delete std::exchange(image, nullptr);
}

IMGHandle IMGClone(IMGHandle image)
{
    return image ? IMGCloneR(image, 0, 0, image->Width(), image->Height()) : nullptr;
}

IMGHandle IMGCloneR(IMGHandle image, int x, int y, int width, int height)
{
    // Compares with what is left after `begin`, because begin + size could overflow: from 10 in a
    // width of 100, any size above 90 is refused.
    const auto isInside = [](int begin, int size, int all) { return begin >= 0 && size > 0 && size <= all - begin; };
    if (!image || !isInside(x, width, image->Width()) || !isInside(y, height, image->Height()))
        return nullptr;
    return new RasterImage(qv::IMGCloneR(*image, x, y, width, height));
}

bool IMGCompareImageData(IMGHandle one, IMGHandle other)
{
    if (!one || !other)
        return false;
    // The palette is replaced in a copy, so `other` keeps its own.
    RasterImage recoloured = *other;
    recoloured.SetPalette(one->Palette());
    return one->HasSamePixels(recoloured);
}

int IMGGetWidth(IMGHandle image)
{
    return image ? image->Width() : 0;
}

int IMGGetHeight(IMGHandle image)
{
    return image ? image->Height() : 0;
}

int IMGGetBitsPerPixel(IMGHandle image)
{
    return image ? image->Depth() : 0;
}

bool IMGIsMonochrome(IMGHandle image)
{
    return IMGGetBitsPerPixel(image) == 1;
}

double IMGGetHResolution(IMGHandle image)
{
    // The picture holds dots per metre: 11811 of them come to about 300 per inch.
    return image ? image->ResolutionX() * qv::MetresInInch : 0;
}

double IMGGetVResolution(IMGHandle image)
{
    return image ? image->ResolutionY() * qv::MetresInInch : 0;
}

void IMGSetResolution(IMGHandle image, double horizontal, double vertical)
{
    if (image)
        image->SetResolution(horizontal / qv::MetresInInch, vertical / qv::MetresInInch);
}

bool IMGGetPhotometricInterpPropertyTag(IMGHandle image, bool& isBlackZero)
{
    // In TIFF the value 1 means that 0 is black. When nothing is known, `isBlackZero` keeps what
    // the caller put there.
    const auto meaning = image ? image->Photometric() : std::nullopt;
    if (meaning)
        isBlackZero = *meaning == 1;
    return meaning.has_value();
}

bool IMGLockBits(IMGHandle image, IMGLockedBits*& bits)
{
    // The old record goes even when there is no picture; `bits` is then null and the result false.
    delete std::exchange(bits, nullptr);
    if (image)
        bits = new IMGLockedBits{image->Width(), image->Height(), static_cast<int>(image->RowSize()), image->Depth(),
                                 image->EditRows().data()};
    return bits;
}

bool IMGUnlockBits(IMGHandle image, IMGLockedBits*& bits)
{
    if (!image || !bits)
        return false;
    delete std::exchange(bits, nullptr);
    return true;
}

bool IMGGetPixelOfImage(const IMGLockedBits* bits, int row, int column, std::uint64_t& value)
{
    if (!HasPixel(bits, row, column))
        return false;
    const auto depth = static_cast<std::size_t>(bits->depth);
    const std::size_t bit = static_cast<std::size_t>(column) * depth;
    // Widened before the multiplication, as row times stride can exceed an int in a large picture.
    const std::uint8_t* at = bits->rows + static_cast<std::ptrdiff_t>(row) * bits->stride + bit / 8;
    // With 24 and 48 bits the bytes above the lowest 3 or 6 keep the caller's content, so he
    // should start from 0.
    if (depth != 24 && depth != 48)
        value = 0;
    // Smaller pixels are shifted to the top of the byte, and what follows them comes along: with 4
    // bits, 0xA7 gives 0xA7 for column 0 and 0x70 for column 1.
    if (depth >= 8)
        std::memcpy(&value, at, depth / 8);
    else
        value = static_cast<std::uint8_t>(*at << bit % 8) >> (depth == 1 ? 7 : 0);
    return true;
}

void IMGSetPixelOfImage(const IMGLockedBits* bits, int row, int column, std::uint64_t value)
{
    if (!HasPixel(bits, row, column))
        return;
    const auto depth = static_cast<std::size_t>(bits->depth);
    const std::size_t bit = static_cast<std::size_t>(column) * depth;
    std::uint8_t* at = bits->rows + static_cast<std::ptrdiff_t>(row) * bits->stride + bit / 8;
    if (depth >= 8) {
        std::memcpy(at, &value, depth / 8);
        return;
    }
    // Covers just the bits of this pixel: for 4 bits in column 1, 0xF0 moves to 0x0F. The
    // neighbours in the byte stay, and stray low bits of the value drop out.
    const int mask = (0xFF00 >> depth & 0xFF) >> bit % 8;
    // With 1 bit, every value but 0 sets the pixel.
    const int moved = (depth == 1 ? (value ? 0xFF : 0) : static_cast<std::uint8_t>(value)) >> bit % 8;
    *at = static_cast<std::uint8_t>((*at & ~mask) | (moved & mask));
}
