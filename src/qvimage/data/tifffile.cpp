/*
 * Lets libtiff work on bytes in memory instead of a file on disk. Its callbacks get a Stream,
 * which is either a fixed view for reading or a string of the caller that grows while it is
 * written. The Stream lies on the heap, so its address, which the library holds, stays the same
 * when a TiffFile is moved. A written string is complete only after Close or the destructor.
 */
#include "qvimage/data/tifffile.h"

#include "qvimage/data/rasterimage.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <tiffio.h>
#include <utility>
#include <xtiffio.h>

namespace qv {

namespace {

// No single part of a file that makes sense is larger.
constexpr tmsize_t largestPart = tmsize_t(1) << 31;

} // namespace

// Content decides the kind: when it is set, all reading and writing goes to that string and bytes
// is not used. The string belongs to the caller and must outlive the open file.
struct TiffFile::Stream
{
    std::string_view bytes;
    std::string* content = nullptr; // of a file that is written
    std::size_t position = 0;
    std::string problem;

    std::string_view All() const { return content ? std::string_view(*content) : bytes; }

    static Stream& Of(thandle_t handle) { return *static_cast<Stream*>(handle); }

    static tmsize_t Read(thandle_t handle, void* target, tmsize_t size)
    {
        Stream& self = Of(handle);
        const std::string_view all = self.All();
        // The position may lie beyond the end after a seek, and substr would throw there, so it is
        // held at the end. At position 90 of 100 bytes, a request for 64 gives 10.
        const std::string_view part = all.substr(std::min(self.position, all.size()), static_cast<std::size_t>(size));
        std::memcpy(target, part.data(), part.size());
        self.position += part.size();
        return static_cast<tmsize_t>(part.size());
    }
    static tmsize_t Write(thandle_t handle, void* source, tmsize_t size)
    {
        Stream& self = Of(handle);
        if (!self.content)
            return 0;
        const std::size_t end = self.position + static_cast<std::size_t>(size);
        // Writing beyond the end fills the gap with zeros: 4 bytes at position 20 of an 8 byte
        // string make it 24 long. Writing inside the string never shortens it.
        if (end > self.content->size())
            self.content->resize(end);
        std::memcpy(self.content->data() + self.position, source, static_cast<std::size_t>(size));
        self.position = end;
        return size;
    }
    static toff_t Seek(thandle_t handle, toff_t offset, int from)
    {
        Stream& self = Of(handle);
        // A negative offset arrives as a huge unsigned number, and the sum wraps round to the
        // right place.
        const toff_t start = from == SEEK_SET ? 0 : from == SEEK_CUR ? self.position : self.All().size();
        self.position = static_cast<std::size_t>(start + offset);
        return self.position;
    }
    static int Close(thandle_t) { return 0; }
    static toff_t Size(thandle_t handle) { return Of(handle).All().size(); }
    // A mapped file is read straight from the view of the caller. Returning 0 makes the library
    // use Read and Seek instead.
    static int Map(thandle_t handle, void** base, toff_t* size)
    {
        const Stream& self = Of(handle);
        if (self.content) // it moves while it grows
            return 0;
        *base = const_cast<char*>(self.bytes.data());
        *size = self.bytes.size();
        return 1;
    }
    static void Unmap(thandle_t, void*, toff_t) {}

    static int Complain(TIFF*, void* user, const char*, const char* format, va_list values)
    {
        std::string& problem = static_cast<Stream*>(user)->problem;
        char text[256];
        // Later complaints are often results of the first, so only that one is kept, cut to 255
        // characters.
        if (problem.empty() && std::vsnprintf(text, sizeof text, format, values) > 0)
            problem = text;
        // A result of 1 tells the library that the message is dealt with, so its global handler
        // does not print it as well.
        return 1;
    }
    static int Ignore(TIFF*, void*, const char*, const char*, va_list) { return 1; }
};

TiffFile::TiffFile(std::unique_ptr<Stream> stream, const char* mode) : stream_(std::move(stream))
{
    // Makes the GeoTIFF tags known to the library. This must happen before the file is opened, or
    // its directories are read without them.
    XTIFFInitialize();
    const std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(TIFFOpenOptionsAlloc(),
                                                                               TIFFOpenOptionsFree);
    // A damaged size in the file then ends in an error of the library instead of a huge
    // allocation.
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), largestPart);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), Stream::Complain, stream_.get());
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), Stream::Ignore, stream_.get());
    // On failure this is null and IsOpen tells so; the reason is then in Problem. The options can
    // go afterwards, since the library copies what it needs from them.
    tiff_ = TIFFClientOpenExt("", mode, stream_.get(), Stream::Read, Stream::Write, Stream::Seek, Stream::Close,
                              Stream::Size, Stream::Map, Stream::Unmap, options.get());
}

// The source gives up its handle, so that its destructor does not close the file a second time.
TiffFile::TiffFile(TiffFile&& other) noexcept
    : stream_(std::move(other.stream_)), tiff_(std::exchange(other.tiff_, nullptr))
{
}

TiffFile::~TiffFile()
{
    if (tiff_)
        TIFFClose(tiff_);
}

TiffFile TiffFile::Read(std::string_view bytes)
{
    auto stream = std::make_unique<Stream>();
    stream->bytes = bytes;
    return {std::move(stream), "r"};
}

TiffFile TiffFile::Create(std::string& content)
{
    auto stream = std::make_unique<Stream>();
    stream->content = &content;
    return {std::move(stream), "w"};
}

TiffFile TiffFile::Change(std::string& content)
{
    auto stream = std::make_unique<Stream>();
    stream->content = &content;
    return {std::move(stream), "r+"};
}

bool TiffFile::Close()
{
    // The handle is cleared, so neither a second call nor the destructor closes it again. The
    // problem is looked at afterwards because closing still writes and may complain.
    if (tiff_)
        TIFFClose(std::exchange(tiff_, nullptr));
    return stream_->problem.empty();
}

const std::string& TiffFile::Problem() const
{
    return stream_->problem;
}

// The library writes through the pointer in the type of the tag, so this is only for tags whose
// value it hands out in 32 bits.
std::uint32_t TiffFile::Number(std::uint32_t tag, std::uint32_t missing) const
{
    std::uint32_t value = 0;
    return TIFFGetField(tiff_, tag, &value) ? value : missing;
}

std::uint16_t TiffFile::Word(std::uint32_t tag, std::uint16_t missing) const
{
    std::uint16_t value = 0;
    // The library's own default comes before `missing`, which counts only for tags that have none.
    return TIFFGetFieldDefaulted(tiff_, tag, &value) ? value : missing;
}

std::pair<double, double> TiffFile::Resolution() const
{
    const int unit = Word(TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    float x = 0;
    float y = 0;
    constexpr double finest = 1e7;
    // The comparison is negated as a whole so that a value that is not a number is refused too.
    if (unit == RESUNIT_NONE || !TIFFGetField(tiff_, TIFFTAG_XRESOLUTION, &x) ||
        !TIFFGetField(tiff_, TIFFTAG_YRESOLUTION, &y) || !(x > 0 && y > 0 && x < finest && y < finest))
        return {0, 0};
    // 300 dots per inch are 300 / 0.0254, about 11811 per metre.
    const double perMetre = unit == RESUNIT_CENTIMETER ? 100 : 1 / MetresInInch;
    return {x * perMetre, y * perMetre};
}

} // namespace qv
