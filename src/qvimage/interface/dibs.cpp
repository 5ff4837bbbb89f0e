/*
 * Converts between the library's pictures and blocks of header, colours and rows. Loading gives
 * the caller a block of his own, which has to go back to IMGFreeDIB. Saving and copying to the
 * clipboard join header and rows into one block again and let ReadDib make a picture of it. Single
 * pixels are reached through a temporary IMGLockedBits record over the rows.
 */
#include "qvimage/interface/dibs.h"

#include "qvimage/codecs/qtimage.h"
#include "qvimage/imagetext.h"
#include "qvimage/interface/handles.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPixmap>
#include <QScreen>

#include <algorithm>
#include <utility>

namespace {

std::size_t HeadSize(const qv::DibHeader& dib)
{
    // A colour count of 0 means the full table up to 8 bits: 256 colours of 4 bytes, so 1024
    // bytes, at depth 8, but none at depth 24.
    const std::size_t most = dib.depth <= 8 ? std::size_t(1) << dib.depth : 0;
    return sizeof dib + 4 * (dib.colours > 0 ? dib.colours : most);
}

qv::Result<qv::RasterImage> PictureOf(const qv::DibHeader& dib, const std::uint8_t* rows)
{
    // The colours must follow the header directly, and rowsSize must be the number of bytes at
    // `rows`, since both are copied by these sizes.
    std::string block(reinterpret_cast<const char*>(&dib), HeadSize(dib));
    block.append(reinterpret_cast<const char*>(rows), dib.rowsSize);
    auto image = qv::ReadDib(block);
    // Whoever knows nothing of transparent pixels leaves their highest bytes at 0.
    for (std::size_t i = 3; dib.depth == 32 && i < dib.rowsSize && !image.value.HasAlpha(); i += 4)
        image.value.SetHasAlpha(rows[i] != 0);
    return image;
}

IMGLockedBits BitsOf(const qv::DibHeader& dib, std::uint8_t* rows)
{
    // 3000 bytes in 100 rows give 30 a row. A height of 0 is not divided by, and no row lies
    // within it anyway.
    const int stride = dib.height > 0 ? static_cast<int>(dib.rowsSize / static_cast<std::uint32_t>(dib.height)) : 0;
    return {dib.width, dib.height, stride, dib.depth, rows};
}

bool HasScreen()
{
    // The cast gives null both without an application and for one without windows, so the screen
    // is asked for only when there can be one.
    return qobject_cast<QGuiApplication*>(QCoreApplication::instance()) && QGuiApplication::primaryScreen();
}

} // namespace

CQvError IMGLoad2DIB(qv::DibHeader*& dib, std::size_t& rowsOffset, const std::filesystem::path& path, bool onlyIndexed)
{
    // Cleared first, so that every failure below leaves a null block and an offset of 0.
    IMGFreeDIB(dib);
    rowsOffset = 0;
    auto image = IMGLoadImage(path, qv::Transparency::Kept);
    if (image.IsError())
        return image.error;
    if (onlyIndexed && image.value.Depth() != 1 && image.value.Depth() != 8)
        return qv::ImageError(qv::imagetext::NotSupported);
    // The picture goes before its block is copied: three of a scanned map would take gigabytes.
    const std::string block = qv::WriteDib(std::exchange(image.value, {}));
    auto* bytes = new std::uint8_t[block.size()];
    std::ranges::copy(block, bytes);
    dib = reinterpret_cast<qv::DibHeader*>(bytes);
    rowsOffset = HeadSize(*dib);
    return image.error;
}

CQvError IMGSaveDIB(const std::filesystem::path& path, IMGFileType type, const qv::DibHeader* dib,
                    const std::uint8_t* rows)
{
    if (!dib || !rows)
        return qv::ImageError(qv::imagetext::CannotSave, path);
    const auto image = PictureOf(*dib, rows);
    return image.IsError() ? qv::ImageError(qv::imagetext::CannotSave, path, image.error.GetMessage())
                           : IMGSaveImage(path, type, image.value);
}

void IMGFreeDIB(qv::DibHeader*& dib)
{
    // The block was allocated as an array of bytes and must be released as one. The pointer
    // becomes null, so a second call does nothing.
    delete[] reinterpret_cast<std::uint8_t*>(std::exchange(dib, nullptr));
}

std::uint64_t IMGGetPixelOfDIB(const qv::DibHeader* dib, std::uint8_t* rows, int row, int column)
{
    // Stays 0 when the pixel is refused, and fills the upper bytes that 24 and 48 bits leave
    // alone.
    std::uint64_t value = 0;
    if (dib) {
        const IMGLockedBits bits = BitsOf(*dib, rows);
        IMGGetPixelOfImage(&bits, row, column, value);
    }
    return value;
}

std::uint64_t IMGSetPixelOfDIB(const qv::DibHeader* dib, std::uint8_t* rows, int row, int column,
                               const std::uint64_t* value)
{
    // Read before the write below. With a null `value` the call only reads.
    const std::uint64_t former = IMGGetPixelOfDIB(dib, rows, row, column);
    if (dib && value) {
        const IMGLockedBits bits = BitsOf(*dib, rows);
        IMGSetPixelOfImage(&bits, row, column, *value);
    }
    return former;
}

bool IMGCopyDIBToClipboard(const qv::DibHeader* dib)
{
    if (!dib || !HasScreen())
        return false;
    // Here the rows must stand right behind the colours, unlike in IMGSaveDIB.
    const auto image = PictureOf(*dib, reinterpret_cast<const std::uint8_t*>(dib) + HeadSize(*dib));
    if (!image.IsError())
        QGuiApplication::clipboard()->setImage(qv::ToQImage(image.value));
    return !image.IsError();
}

int IMGCopyWndToClipboard(std::uintptr_t window)
{
    if (HasScreen())
        QGuiApplication::clipboard()->setPixmap(QGuiApplication::primaryScreen()->grabWindow(window));
    return 0;
}
