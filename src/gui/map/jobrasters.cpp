#include "gui/map/jobrasters.h"

#include "core/database/place.h"
#include "gui/map/tesseraview.h"
#include "qvcommon/files/bytereader.h"
#include "qvcommon/files/errorlog.h"
#include "qvcommon/files/qvzipbuffer.h"
#include "qvcommon/text/codepage.h"

#include <QtConcurrentRun>

#include <algorithm>
#include <cstring>
#include <new>
#include <tuple>

namespace qv {

namespace {

constexpr std::uint32_t headerSize = 40;
// Drawn with four bytes each, more would not fit into the memory of an office computer.
constexpr std::uint64_t mostPixels = std::uint64_t(1) << 29;

struct BitmapHeader
{
    std::int32_t width = 0;
    std::int32_t height = 0;
    int bits = 0;
    std::uint32_t colours = 0;

    bool HasPalette() const { return bits <= 8; }
    std::uint64_t RowSize() const { return (static_cast<std::uint64_t>(width) * bits + 31) / 32 * 4; }
};

QImage::Format FormatOf(int bits)
{
    switch (bits) {
    case 1:
        return QImage::Format_Mono;
    case 4:
    case 8:
        return QImage::Format_Indexed8;
    case 16:
        return QImage::Format_RGB555;
    case 24:
        return QImage::Format_BGR888;
    case 32:
        return QImage::Format_RGB32;
    default:
        return QImage::Format_Invalid;
    }
}

std::optional<BitmapHeader> ReadHeader(ByteReader& bytes)
{
    BitmapHeader header;
    const auto size = bytes.Read<std::uint32_t>();
    header.width = bytes.Read<std::int32_t>();
    header.height = bytes.Read<std::int32_t>();
    bytes.Skip(sizeof(std::uint16_t)); // planes
    header.bits = bytes.Read<std::uint16_t>();
    const auto compression = bytes.Read<std::uint32_t>();
    bytes.Skip(3 * sizeof(std::uint32_t)); // size and resolution, which the placement knows better
    header.colours = bytes.Read<std::uint32_t>();
    bytes.Skip(sizeof(std::uint32_t));
    if (!bytes.IsValid() || size != headerSize || compression != 0 || header.width <= 0 || header.height <= 0 ||
        FormatOf(header.bits) == QImage::Format_Invalid ||
        static_cast<std::uint64_t>(header.width) * static_cast<std::uint64_t>(header.height) > mostPixels)
        return {};
    if (header.colours == 0 && header.HasPalette())
        header.colours = 1u << header.bits;
    return header;
}

// As long as the depth allows, so that every pixel finds a colour.
QList<QRgb> ReadPalette(ByteReader& bytes, const BitmapHeader& header)
{
    ByteReader entries = bytes.ReadBlock(std::uint64_t(header.colours) * sizeof(QRgb));
    QList<QRgb> palette;
    if (header.HasPalette())
        for (int i = 0; i < 1 << header.bits; ++i)
            palette.push_back(entries.Read<std::uint32_t>() | 0xFF000000);
    return palette;
}

void CopyRow(std::span<const std::byte> row, uchar* line, const BitmapHeader& header)
{
    if (header.bits != 4) {
        std::memcpy(line, row.data(), row.size());
        return;
    }
    for (int x = 0; x < header.width; ++x) {
        const auto pair = std::to_integer<uchar>(row[static_cast<std::size_t>(x / 2)]);
        line[x] = x % 2 == 0 ? pair >> 4 : pair & 0xF;
    }
}

// A null picture when the bytes do not hold a whole one.
QImage ReadBitmap(ByteReader bytes)
{
    const std::optional<BitmapHeader> header = ReadHeader(bytes);
    if (!header)
        return {};
    const QList<QRgb> palette = ReadPalette(bytes, *header);
    if (!bytes.IsValid() || !bytes.CanHold(static_cast<std::uint64_t>(header->height), header->RowSize()))
        return {};
    QImage image(header->width, header->height, FormatOf(header->bits));
    if (image.isNull())
        return {};
    image.setColorTable(palette);
    for (int y = header->height - 1; y >= 0; --y) // the lowest row comes first
        CopyRow(bytes.ReadBytes(header->RowSize()), image.scanLine(y), *header);
    return image;
}

std::shared_ptr<const MapRaster> Unpack(const RASTERSTC& raster)
{
    const auto [bottomX, leftY, pixelHeight, pixelWidth, scale] = raster.placement;
    const bool isPlaced =
        IsOnEarth({bottomX, leftY}) && IsOnEarth({pixelHeight, pixelWidth}) && pixelHeight > 0 && pixelWidth > 0;
    if (!isPlaced || !raster.packed)
        return nullptr;
    CQvZipBuffer unpacked;
    if (unpacked.Decompress(*raster.packed, std::min<std::size_t>(raster.unpackedSize, CQvZipBuffer::SizeLimit))
            .IsError())
        return nullptr;
    const QImage image = ReadBitmap(ByteReader(unpacked.GetResultBuff()));
    if (image.isNull())
        return nullptr;
    const auto transparent =
        raster.setting3 < 0 ? std::nullopt : std::optional(Colour{static_cast<std::uint32_t>(raster.setting3)});
    return std::make_shared<MapRaster>(image, MapRaster::Placement{bottomX, leftY, pixelHeight, pixelWidth},
                                       transparent);
}

// A picture too large for the memory must not take the unsaved work with it.
std::shared_ptr<const MapRaster> UnpackIfItFits(const RASTERSTC& raster)
{
    try {
        return Unpack(raster);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

bool IsVisible(const RASTERSTC& raster)
{
    return raster.setting1 != 0;
}

bool LookAlike(const RASTERSTC& one, const RASTERSTC& other)
{
    const auto look = [](const RASTERSTC& raster) {
        return std::tie(raster.packed, raster.placement, raster.setting1, raster.setting3);
    };
    return look(one) == look(other);
}

} // namespace

Result<MapRasters> UnpackRasters(const std::vector<RASTERSTC>& rasters)
{
    MapRasters unpacked;
    CQvError leftOut;
    for (const RASTERSTC& raster : rasters) {
        if (!IsVisible(raster))
            continue;
        if (auto shown = UnpackIfItFits(raster))
            unpacked.push_back(std::move(shown));
        else
            leftOut.Merge(CQvError::Warning("Nie można pokazać rastra: "_pl + raster.path));
    }
    return {std::move(unpacked), std::move(leftOut)};
}

JobRasters::JobRasters(CTesseraView& view) : view_(view)
{
    QObject::connect(&unpacking_, &QFutureWatcherBase::finished, &unpacking_, [this] { Unpacked(); });
}

void JobRasters::Show(const std::vector<RASTERSTC>& rasters)
{
    if (std::ranges::equal(rasters, shown_, LookAlike))
        return;
    shown_ = rasters;
    if (std::ranges::any_of(rasters, IsVisible)) {
        unpacking_.setFuture(QtConcurrent::run([rasters] { return UnpackRasters(rasters); }));
        return;
    }
    unpacking_.setFuture({}); // what is still being unpacked comes too late
    view_.SetRasters({});
}

void JobRasters::Unpacked()
{
    if (unpacking_.isCanceled())
        return;
    const auto [rasters, leftOut] = unpacking_.result();
    if (leftOut.IsWarning())
        // The map is complete without the log.
        [[maybe_unused]]
        const CQvError ignored = WriteToErrorLogFile(leftOut);
    view_.SetRasters(rasters);
}

} // namespace qv
