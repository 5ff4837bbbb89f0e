/*
 * Streams a picture into PNG chunks as its rows arrive. Open must succeed first: it starts the
 * compressor and writes the head. AddRow then feeds rows to Pack, which writes an IDAT chunk
 * whenever compressed bytes come out, and Commit ends the stream and the file. One zlib stream
 * runs through all rows, so chunk borders need not match row borders.
 */
#include "qvimage/codecs/pngwriter.h"

#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <zlib.h>

namespace {

// Highest byte first, as PNG wants it on any machine: 300 becomes 00 00 01 2C.
void AppendNumber(std::string& bytes, std::uint32_t number)
{
    for (const int shift : {24, 16, 8, 0})
        bytes += static_cast<char>(number >> shift & 0xFF);
}

// The length counts the content alone, while the checksum covers the name and the content but not
// the length.
std::string Chunk(std::string_view name, std::string_view content)
{
    std::string summed(name);
    summed += content;
    std::string chunk;
    AppendNumber(chunk, static_cast<std::uint32_t>(content.size()));
    chunk += summed;
    AppendNumber(chunk, static_cast<std::uint32_t>(
                            crc32(0, reinterpret_cast<const Bytef*>(summed.data()), static_cast<uInt>(summed.size()))));
    return chunk;
}

} // namespace

struct qv::PngWriter::State
{
    State(std::filesystem::path path, int width, int height, int dotsInMetre)
        : file(std::move(path)), width(width), height(height), dotsInMetre(dotsInMetre)
    {
    }
    ~State()
    {
        // The packer may be ended only when deflateInit succeeded, which Open records in
        // isPacking.
        if (isPacking)
            deflateEnd(&packer);
    }

    void WriteHead();
    void Pack(std::span<const std::uint8_t> bytes, int flush);

    SafeFile file;
    int width, height, dotsInMetre;
    z_stream packer = {};
    bool isPacking = false;
    std::array<char, 1 << 16> packed = {};
};

void qv::PngWriter::State::WriteHead()
{
    constexpr std::string_view signature = "\x89PNG\r\n\x1A\n";
    constexpr char bitsOfColour = 8, redGreenBlue = 2, inMetres = 1;
    std::string size;
    AppendNumber(size, static_cast<std::uint32_t>(width));
    AppendNumber(size, static_cast<std::uint32_t>(height));
    // The three zeros stand for deflate, the standard set of row filters and no interlacing.
    size += {bitsOfColour, redGreenBlue, 0, 0, 0};
    std::string resolution;
    AppendNumber(resolution, static_cast<std::uint32_t>(dotsInMetre));
    AppendNumber(resolution, static_cast<std::uint32_t>(dotsInMetre));
    resolution += inMetres;
    file.Write(std::string(signature) + Chunk("IHDR", size) + Chunk("pHYs", resolution));
}

void qv::PngWriter::State::Pack(std::span<const std::uint8_t> bytes, int flush)
{
    packer.next_in = const_cast<Bytef*>(bytes.data());
    packer.avail_in = static_cast<uInt>(bytes.size());
    // A full buffer may mean that more output waits, so deflate is called again until it leaves
    // room. Small inputs often yield nothing yet, and then no empty chunk is written.
    do {
        packer.next_out = reinterpret_cast<Bytef*>(packed.data());
        packer.avail_out = static_cast<uInt>(packed.size());
        deflate(&packer, flush);
        if (const std::size_t size = packed.size() - packer.avail_out; size > 0)
            file.Write(Chunk("IDAT", {packed.data(), size}));
    } while (packer.avail_out == 0);
}

qv::PngWriter::PngWriter(std::filesystem::path file, int width, int height, int dotsInMetre)
    : state_(std::make_unique<State>(std::move(file), width, height, dotsInMetre))
{
}

qv::PngWriter::~PngWriter() = default;

CQvError qv::PngWriter::Open()
{
    if (CQvError error = state_->file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    state_->isPacking = deflateInit(&state_->packer, Z_DEFAULT_COMPRESSION) == Z_OK;
    if (!state_->isPacking)
        return CQvError("Za mało pamięci, by zapisać obraz."_pl).SetErrFileAndLine();
    state_->WriteHead();
    return {};
}

void qv::PngWriter::AddRow(std::span<const std::uint8_t> colours)
{
    // PNG expects a filter number before each row, and 0 means unfiltered.
    constexpr std::uint8_t asItIs = 0; // drawings have long runs of one colour, which need no preparation
    state_->Pack({&asItIs, 1}, Z_NO_FLUSH);
    state_->Pack(colours, Z_NO_FLUSH);
}

CQvError qv::PngWriter::Commit()
{
    // Z_FINISH without input drives out what zlib still holds; IEND may only follow after that.
    state_->Pack({}, Z_FINISH);
    state_->file.Write(Chunk("IEND", {}));
    return state_->file.Commit().SetErrFileAndLine();
}
