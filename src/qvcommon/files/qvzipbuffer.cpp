/*
 * Packs bytes into a zlib stream and back, leaving the outcome in result_. Both ways clear it
 * first, so the input must not point into the same object's result. Compress puts header and
 * checksum around the output of qv::Deflate itself, while Decompress leaves both to inflate.
 */
#include "qvcommon/files/qvzipbuffer.h"

#include "qvcommon/files/deflate.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <memory>
#include <vector>
#include <zlib.h>

CQvError CQvZipBuffer::Compress(std::string_view data)
{
    result_.clear();
    // Empty input stays empty, without header or checksum; Decompress mirrors this.
    if (data.empty())
        return {};
    auto [stream, error] = qv::Deflate(data);
    if (error.IsError())
        return error;
    constexpr std::string_view head = "\x78\x9C";
    result_ = std::move(stream.insert(0, head));
    const uLong checksum = adler32_z(adler32(0, nullptr, 0), reinterpret_cast<const Bytef*>(data.data()), data.size());
    // Highest byte first, as zlib expects: "abc" has 0x024D0127, appended as 02 4D 01 27.
    for (int shift = 24; shift >= 0; shift -= 8)
        result_ += static_cast<char>(checksum >> shift & 0xFF);
    return {};
}

CQvError CQvZipBuffer::Decompress(std::string_view data, std::size_t sizeLimit)
{
    result_.clear();
    if (data.empty())
        return {};
    z_stream stream{};
    if (const int status = inflateInit(&stream); status != Z_OK)
        return qv::ZlibError(status, stream.msg).SetErrFileAndLine();
    const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, inflateEnd);

    std::vector<char> block(std::size_t(1) << 16);
    int status = Z_OK;
    while (status == Z_OK) {
        // With data used up, count is 0; once inflate can make no progress it returns Z_BUF_ERROR,
        // which ends the loop.
        if (stream.avail_in == 0) {
            // zlib counts in 32 bits.
            constexpr std::size_t most = std::size_t(1) << 30;
            const std::size_t count = std::min(data.size(), most);
            stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
            stream.avail_in = static_cast<uInt>(count);
            data.remove_prefix(count);
        }
        stream.next_out = reinterpret_cast<Bytef*>(block.data());
        stream.avail_out = static_cast<uInt>(block.size());
        status = inflate(&stream, Z_NO_FLUSH);
        result_.append(block.data(), block.size() - stream.avail_out);
        // Tested after appending, so result_ exceeds the limit by at most one block, 65536 bytes.
        if (result_.size() > sizeLimit)
            return CQvError(qv::CommonText(3216)).SetErrFileAndLine();
    }
    // A stream that was cut short is a failure too: part of the data must not pass for the whole.
    return status == Z_STREAM_END ? CQvError() : qv::ZlibError(status, stream.msg).SetErrFileAndLine();
}
