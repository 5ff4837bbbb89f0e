#include "core/exchange/pqf/rasterrecord.h"

#include "core/exchange/fileerrors.h"
#include "qvcommon/files/recordstream.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <zlib.h>

namespace {

constexpr std::string_view magic = "PQR";
constexpr int currentVersion = 3;
constexpr int recordLength = 321;
constexpr std::size_t startSize = 7; // magic, version, length

constexpr std::size_t PathWidth(int version)
{
    return version == currentVersion ? 260 : 128;
}

template <typename Stream, typename Raster, typename Size>
void TransferRaster(Stream& stream, Raster& raster, Size& packedSize, int version)
{
    stream.Text(raster.path, PathWidth(version));
    for (auto& number : raster.placement)
        stream.template Number<double>(number);
    stream.template Number<std::uint8_t>(raster.setting1);
    stream.template Number<std::uint8_t>(raster.setting2);
    stream.template Number<std::int32_t>(raster.unpackedSize);
    stream.template Number<std::int32_t>(packedSize);
    stream.template Number<std::int32_t>(raster.setting3);
}

} // namespace

qv::Result<std::vector<RASTERSTC>> qv::ReadRasters(ByteReader bytes, std::size_t count)
{
    std::vector<RASTERSTC> rasters;
    for (std::size_t i = 0; i < count; ++i) {
        const std::string_view tag = bytes.ReadText(magic.size());
        const int version = bytes.Read<std::uint16_t>();
        const int length = bytes.Read<std::int16_t>();
        if (tag != magic || version < 2 || version > currentVersion || length < static_cast<int>(startSize))
            return {std::move(rasters), DamagedFile("Błędny plik lub nieprawidłowa wersja!"_pl)};
        RecordReader record(bytes.ReadBlock(static_cast<std::size_t>(length) - startSize));
        RASTERSTC raster;
        std::uint32_t packedSize = 0;
        TransferRaster(record, raster, packedSize, version);
        const std::string_view packed = bytes.ReadText(packedSize);
        if (!record.IsValid() || !bytes.IsValid() || raster.unpackedSize == 0)
            return {std::move(rasters), DamagedFile()};
        raster.packed = std::make_shared<std::string>(packed);
        rasters.push_back(std::move(raster));
    }
    return rasters;
}

int qv::FindPackingFault(std::string_view packed)
{
    constexpr std::size_t mostInput = std::size_t(1) << 30; // zlib counts in 32 bits
    z_stream stream{};
    int state = inflateInit(&stream);
    if (state != Z_OK)
        return state;
    std::vector<Bytef> unpacked(std::size_t(1) << 16);
    while (state == Z_OK) {
        if (stream.avail_in == 0) {
            const std::size_t size = std::min(packed.size(), mostInput);
            stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
            stream.avail_in = static_cast<uInt>(size);
            packed.remove_prefix(size);
        }
        stream.next_out = unpacked.data();
        stream.avail_out = static_cast<uInt>(unpacked.size());
        state = inflate(&stream, Z_NO_FLUSH);
    }
    inflateEnd(&stream);
    return state == Z_STREAM_END ? 0 : state;
}

qv::Result<std::string> qv::PackRasters(const std::vector<RASTERSTC>& rasters)
{
    std::string packed;
    for (const RASTERSTC& raster : rasters) {
        RecordWriter record;
        record.Raw(magic);
        record.Number<std::uint16_t>(currentVersion);
        record.Number<std::int16_t>(recordLength);
        TransferRaster(record, raster, static_cast<const std::size_t&>(raster.packed->size()), currentVersion);
        if (!record.IsValid())
            return CQvError("Raster nie mieści się w formacie PQF: "_pl + raster.path, {}, ErrorDamaged)
                .SetErrFileAndLine();
        packed += record.Take();
        packed += *raster.packed;
    }
    return packed;
}
