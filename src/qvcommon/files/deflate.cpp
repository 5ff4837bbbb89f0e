/*
 * Compresses data into one raw deflate stream by packing parts of 1 MiB side by side and joining
 * them in order. Each part tries three ways on a sample of its own data and takes the one that
 * pays. It also gets the 32 KiB before it as a dictionary, so cutting costs little compression.
 * The parts share no state; a failure is kept in the part and reported when they are joined.
 */
#include "qvcommon/files/deflate.h"

#include "qvcommon/base/parallel.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <new>
#include <vector>
#include <zlib.h>

namespace {

Bytef* Bytes(std::string_view data)
{
    return reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
}

// Each part ends with a whole byte, so that the parts one after the other are a stream like any other.
constexpr std::size_t partSize = std::size_t(1) << 20;
// The farthest that deflate can refer back; more text before a part would be of no use.
constexpr std::size_t windowSize = std::size_t(1) << 15;

struct Part
{
    std::string packed;
    int status = Z_OK;
};

struct Way
{
    int level;
    int strategy = Z_DEFAULT_STRATEGY;
};
constexpr Way thorough{Z_DEFAULT_COMPRESSION}, quick{Z_BEST_SPEED}, withoutSearch{Z_BEST_SPEED, Z_HUFFMAN_ONLY};

// What stands `before` may be repeated in the data.
Part Pack(std::string_view data, Way way, std::string_view before = {}, bool isLast = true)
{
    Part part;
    z_stream stream{};
    // A negative window size tells zlib to write neither head nor checksum.
    constexpr int withoutHead = -MAX_WBITS;
    constexpr int usualMemory = 8;
    part.status = deflateInit2(&stream, way.level, Z_DEFLATED, withoutHead, usualMemory, way.strategy);
    if (part.status != Z_OK)
        return part;
    // Whoever unpacks needs no dictionary: he has just unpacked these bytes.
    if (!before.empty())
        deflateSetDictionary(&stream, Bytes(before), static_cast<uInt>(before.size()));
    // Room for the empty block that a sync flush adds behind the data.
    constexpr std::size_t endMark = 16;
    part.packed.resize(deflateBound(&stream, static_cast<uLong>(data.size())) + endMark);
    stream.next_in = Bytes(data);
    stream.avail_in = static_cast<uInt>(data.size());
    stream.next_out = Bytes(part.packed);
    stream.avail_out = static_cast<uInt>(part.packed.size());
    // Only the last part may close the stream; the others are flushed to a whole byte and leave it
    // open.
    const int status = deflate(&stream, isLast ? Z_FINISH : Z_SYNC_FLUSH);
    part.status = status == (isLast ? Z_STREAM_END : Z_OK) && stream.avail_in == 0 ? Z_OK : Z_BUF_ERROR;
    part.packed.erase(part.packed.size() - stream.avail_out);
    part.packed.shrink_to_fit();
    deflateEnd(&stream);
    return part;
}

// Identifiers and noise repeat nothing. A search for it takes twice the time, a thorough one eight times.
Way WayFor(std::string_view data)
{
    // Taken from the middle, as the start of a file is often a head unlike the rest.
    const std::string_view sample = data.substr(data.size() / 2, windowSize);
    const std::size_t quickSize = Pack(sample, quick).packed.size();
    if (Pack(sample, withoutSearch).packed.size() <= quickSize)
        return withoutSearch;
    // The thorough way must save more than 5%: against 10000 quick bytes, 9400 are enough and 9600
    // are not.
    return Pack(sample, thorough).packed.size() < 0.95 * static_cast<double>(quickSize) ? thorough : quick;
}

Part PackPart(std::string_view data, std::size_t begin, std::size_t end)
{
    const std::string_view own = data.substr(begin, end - begin);
    // For a part that begins at 1048576 these are the bytes from 1015808 on; for the first part,
    // none.
    const std::string_view before = data.substr(0, begin).substr(begin - std::min(begin, windowSize));
    return Pack(own, WayFor(own), before, end == data.size());
}

} // namespace

CQvError qv::ZlibError(int status, const char* message)
{
    std::string text = "Błąd biblioteki ZLib ("_pl + std::to_string(status) + ").";
    return CQvError(text.append(message ? message : ""));
}

qv::Result<std::string> qv::Deflate(std::string_view data)
{
    // Rounded up, so 1048577 bytes make two parts. Empty data still needs one, since an empty
    // stream has an end mark, too.
    std::vector<Part> parts(std::max<std::size_t>(1, (data.size() + partSize - 1) / partSize));
    if (data.empty())
        parts.front() = PackPart(data, 0, 0);
    ForBlocks(data.size(), partSize, [&](std::size_t begin, std::size_t end) {
        // Each block writes to its own element, so no lock is needed.
        Part& part = parts[begin / partSize];
        try {
            part = PackPart(data, begin, end);
        } catch (const std::bad_alloc&) { // must not leave a thread
            part.status = Z_MEM_ERROR;
        }
    });
    std::size_t size = 0;
    for (const Part& part : parts)
        size += part.packed.size();
    std::string stream;
    stream.reserve(size);
    for (Part& part : parts) {
        if (part.status != Z_OK)
            return ZlibError(part.status).SetErrFileAndLine();
        stream += part.packed;
        part.packed = {};
    }
    return stream;
}
