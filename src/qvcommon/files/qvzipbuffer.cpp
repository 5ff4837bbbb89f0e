#include "qvcommon/files/qvzipbuffer.h"

#include "qvcommon/base/parallel.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <memory>
#include <new>
#include <vector>
#include <zlib.h>

namespace {

CQvError ZlibError(int status, const char* message)
{
    std::string text = "Błąd biblioteki ZLib ("_pl + std::to_string(status) + ").";
    return CQvError(text.append(message ? message : ""));
}

Bytef* Bytes(std::string_view data)
{
    return reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
}

// A scanned map takes one processor a quarter of a minute, so that all of them share it: each deflates parts that end
// with a whole byte, and the parts one after the other are a stream like any other.
constexpr std::size_t partSize = std::size_t(1) << 20;
constexpr std::size_t windowSize = std::size_t(1) << 15;
constexpr std::string_view streamHead = "\x78\x9C";

struct Part
{
    std::string packed;
    uLong checksum = 0;
    int status = Z_OK;
};

Part PackPart(std::string_view data, std::size_t begin, std::size_t end)
{
    Part part;
    z_stream stream{};
    constexpr int withoutHead = -MAX_WBITS;
    constexpr int usualMemory = 8;
    part.status =
        deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, withoutHead, usualMemory, Z_DEFAULT_STRATEGY);
    if (part.status != Z_OK)
        return part;
    // What stands before the part may be repeated in it.
    const std::string_view before = data.substr(0, begin).substr(begin - std::min(begin, windowSize));
    if (!before.empty())
        deflateSetDictionary(&stream, Bytes(before), static_cast<uInt>(before.size()));
    const std::string_view own = data.substr(begin, end - begin);
    const bool isLast = end == data.size();
    constexpr std::size_t endMark = 16;
    part.packed.resize(deflateBound(&stream, static_cast<uLong>(own.size())) + endMark);
    stream.next_in = Bytes(own);
    stream.avail_in = static_cast<uInt>(own.size());
    stream.next_out = Bytes(part.packed);
    stream.avail_out = static_cast<uInt>(part.packed.size());
    const int status = deflate(&stream, isLast ? Z_FINISH : Z_SYNC_FLUSH);
    part.status = status == (isLast ? Z_STREAM_END : Z_OK) && stream.avail_in == 0 ? Z_OK : Z_BUF_ERROR;
    part.packed.erase(part.packed.size() - stream.avail_out);
    part.packed.shrink_to_fit();
    part.checksum = adler32(adler32(0, nullptr, 0), Bytes(own), static_cast<uInt>(own.size()));
    deflateEnd(&stream);
    return part;
}

} // namespace

CQvError CQvZipBuffer::Compress(std::string_view data)
{
    result_.clear();
    if (data.empty())
        return {};
    std::vector<Part> parts((data.size() - 1) / partSize + 1);
    qv::ForBlocks(data.size(), partSize, [&](std::size_t begin, std::size_t end) {
        Part& part = parts[begin / partSize];
        try {
            part = PackPart(data, begin, end);
        } catch (const std::bad_alloc&) { // must not leave a thread
            part.status = Z_MEM_ERROR;
        }
    });
    result_ = streamHead;
    uLong checksum = adler32(0, nullptr, 0);
    for (std::size_t i = 0; i < parts.size(); ++i) {
        if (parts[i].status != Z_OK) {
            result_.clear();
            return ZlibError(parts[i].status, nullptr).SetErrFileAndLine();
        }
        result_ += parts[i].packed;
        parts[i].packed = {};
        const std::size_t size = std::min(partSize, data.size() - i * partSize);
        checksum = adler32_combine(checksum, parts[i].checksum, static_cast<z_off_t>(size));
    }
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
        return ZlibError(status, stream.msg).SetErrFileAndLine();
    const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, inflateEnd);

    std::vector<char> block(std::size_t(1) << 16);
    int status = Z_OK;
    while (status == Z_OK) {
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
        if (result_.size() > sizeLimit)
            return CQvError(qv::CommonText(3216)).SetErrFileAndLine();
    }
    // A stream that was cut short is a failure too: part of the data must not pass for the whole.
    return status == Z_STREAM_END ? CQvError() : ZlibError(status, stream.msg).SetErrFileAndLine();
}
