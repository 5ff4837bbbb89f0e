/*
 * Turns rasters into records with a tag, version, length and fixed fields, each followed by its
 * packed picture, and back. Reading accepts versions 2 and 3, writing makes version 3 only.
 * ReadRasters leaves the pictures packed and does not test them; FindPackingFault does that on its
 * own by unpacking one without keeping the result.
 */
#include "core/exchange/pqf/rasterrecord.h"

#include "core/exchange/fileerrors.h"
#include "core/rasters/rasterpicture.h"
#include "qvcommon/files/recordstream.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <zlib.h>

namespace {

constexpr std::string_view rasterMagic = "PQR";
constexpr int currentVersion = 3;
// Start 7, path 260, five doubles, two single bytes and three numbers of 4 bytes: 7 + 260 + 40 + 2
// + 12 = 321.
constexpr int recordLength = 321;
constexpr std::size_t rasterStartSize = 7; // magic, version, length

constexpr std::size_t PathWidth(int version)
{
    return version == currentVersion ? 260 : 128;
}

struct PackedSizes
{
    std::uint32_t unpacked = 0;
    std::uint32_t packed = 0;
};

template <typename Stream, typename Raster, typename Sizes>
void TransferRaster(Stream& stream, Raster& raster, Sizes& sizes, int version)
{
    stream.Text(raster.name, PathWidth(version));
    for (auto* number : {&raster.x0, &raster.y0, &raster.pixelSizeX, &raster.pixelSizeY, &raster.scale})
        stream.template Number<double>(*number);
    stream.template Number<std::uint8_t>(raster.shown);
    stream.template Number<std::uint8_t>(raster.fitted);
    stream.template Number<std::int32_t>(sizes.unpacked);
    stream.template Number<std::int32_t>(sizes.packed);
    stream.template Number<std::int32_t>(raster.transparentColor);
}

} // namespace

qv::Result<std::vector<RASTERSTC>> qv::ReadRasters(ByteReader& bytes, std::size_t count)
{
    std::vector<RASTERSTC> rasters;
    for (std::size_t i = 0; i < count; ++i) {
        const std::string_view tag = bytes.ReadText(rasterMagic.size());
        const int version = bytes.Read<std::uint16_t>();
        const int length = bytes.Read<std::int16_t>();
        // The length is tested before the start is subtracted: 5 - 7 would wrap to a huge unsigned
        // size. The rasters read so far go back with the error.
        if (tag != rasterMagic || version < 2 || version > currentVersion || length < static_cast<int>(rasterStartSize))
            return {std::move(rasters), DamagedFile("Błędny plik lub nieprawidłowa wersja!"_pl)};
        RecordReader record(bytes.ReadBlock(static_cast<std::size_t>(length) - rasterStartSize));
        RASTERSTC raster;
        PackedSizes sizes;
        TransferRaster(record, raster, sizes, version);
        const std::string_view packed = bytes.ReadText(sizes.packed);
        // One test covers both readers: fields that the block was too short for, and a picture cut
        // off by the end of the bytes.
        if (!record.IsValid() || !bytes.IsValid())
            return {std::move(rasters), DamagedFile()};
        if (sizes.unpacked != 0)
            raster.picture = std::make_shared<RasterPicture>(std::string(packed), sizes.unpacked);
        rasters.push_back(std::move(raster));
    }
    return rasters;
}

int qv::FindPackingFault(const RasterPicture& picture)
{
    std::string_view packed = picture.GetPacked();
    std::uint64_t expected = picture.GetUnpackedSize();
    if (!IsSizeLikely(packed.size(), picture.GetUnpackedSize()))
        return PictureOfOtherSize;
    constexpr std::size_t mostInput = std::size_t(1) << 30; // zlib counts in 32 bits
    // Zeroed members make zlib use its own allocator and begin without input.
    z_stream stream{};
    int state = inflateInit(&stream);
    if (state != Z_OK)
        return state;
    std::vector<Bytef> unpacked(std::size_t(1) << 16);
    while (state == Z_OK) {
        // When the input runs out before the end of the stream, inflate can do nothing more and
        // returns Z_BUF_ERROR, which ends the loop.
        if (stream.avail_in == 0) {
            const std::size_t size = std::min(packed.size(), mostInput);
            stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
            stream.avail_in = static_cast<uInt>(size);
            packed.remove_prefix(size);
        }
        stream.next_out = unpacked.data();
        stream.avail_out = static_cast<uInt>(unpacked.size());
        state = inflate(&stream, Z_NO_FLUSH);
        const std::size_t grown = unpacked.size() - stream.avail_out;
        if (grown > expected) { // a small file can unpack for minutes
            state = PictureOfOtherSize;
            break;
        }
        // Holds what is still to come: of 100000 bytes, 34464 remain after the first full buffer.
        // The test above keeps it from wrapping below zero.
        expected -= grown;
    }
    inflateEnd(&stream);
    // A stream that ended while bytes were still expected is too short, which counts as another
    // size too.
    return state != Z_STREAM_END ? state : expected == 0 ? 0 : PictureOfOtherSize;
}

qv::Result<std::string> qv::PackRasters(const std::vector<RASTERSTC>& rasters)
{
    std::string packed;
    for (const RASTERSTC& raster : rasters) {
        const std::string& picture = raster.picture->GetPacked();
        const PackedSizes sizes{raster.picture->GetUnpackedSize(), static_cast<std::uint32_t>(picture.size())};
        RecordWriter record;
        record.Raw(rasterMagic);
        record.Number<std::uint16_t>(currentVersion);
        record.Number<std::int16_t>(recordLength);
        TransferRaster(record, raster, sizes, currentVersion);
        // The cast above drops the high bits for a picture of 4 GiB or more, which the comparison
        // of sizes notices.
        if (!record.IsValid() || picture.size() != sizes.packed)
            return CQvError("Raster nie mieści się w formacie PQF: "_pl + raster.name, {}, ErrorDamaged)
                .SetErrFileAndLine();
        packed += record.Take();
        packed += picture;
    }
    return packed;
}
