/*
 * Turns one page of a TIFF file into a RasterImage. The header is read and checked first, and only
 * then is memory taken for the pixels. Indexed pictures and plain 8 bit colours are copied as they
 * are stored, by rows or by tiles; whatever else the library can convert becomes 24 bit colours.
 * The methods share the header values and the span of rows that Read sets, so nothing else may run
 * before it. The bytes must stay alive until the page is read.
 */
#include "qvcommon/text/codepage.h"
#include "qvimage/data/tifffile.h"
#include "qvimage/data/tiffimage.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <tiffio.h>

namespace qv {

namespace {

// Serves for one page: Read moves the finished picture out of the object.
class TiffReader
{
public:
    TiffReader(std::string_view bytes, int page) : size_(bytes.size()), file_(TiffFile::Read(bytes)), page_(page) {}

    Result<RasterImage> Read();

private:
    bool IsIndexed() const;
    bool HasPlainColours() const;
    bool IsTiled() const { return TIFFIsTiled(file_.Get()) != 0; }
    // Whether so few bytes can stand for such a picture.
    bool CanHold(std::uint64_t unpacked) const;
    std::vector<Colour> ReadPalette() const;

    bool ReadStored(int samples);
    bool ReadTiles(int samples);
    // Lets the library turn whatever the file holds into colours.
    bool ReadColours();

    void TakeRow(int y, int x, const std::uint8_t* source, int width, int samples);
    CQvError Failure() const { return CQvError("Uszkodzony plik TIFF."_pl, file_.Problem()).SetErrFileAndLine(); }

    std::size_t size_;
    TiffFile file_;
    int page_;
    int width_ = 0;
    int height_ = 0;
    int bits_ = 0;
    int samples_ = 0;
    int photometric_ = 0;
    int packing_ = 0;
    RasterImage image_;
    // Points into the pixels of image_, taken once while nobody shares them. A new picture in
    // image_ needs a new span.
    std::span<std::uint8_t> rows_;
};

bool TiffReader::IsIndexed() const
{
    // Leaves white-is-zero, black-is-zero and palette pictures, whose pixels can be taken as
    // indices. Grey of 16 bits, for example, fails here and goes through ReadColours.
    return samples_ == 1 && (bits_ == 1 || bits_ == 4 || bits_ == 8) && photometric_ <= PHOTOMETRIC_PALETTE &&
           photometric_ != PHOTOMETRIC_RGB;
}

bool TiffReader::HasPlainColours() const
{
    // JPEG files in YCbCr count as plain because the library can convert them to RGB while it
    // unpacks; Read asks for that.
    return samples_ == 3 && bits_ == 8 && file_.Word(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_CONTIG &&
           (photometric_ == PHOTOMETRIC_RGB || (photometric_ == PHOTOMETRIC_YCBCR && packing_ == COMPRESSION_JPEG));
}

// Keeps a tiny or damaged file from claiming a huge picture, by a bound that depends on the
// packing.
bool TiffReader::CanHold(std::uint64_t unpacked) const
{
    switch (packing_) {
    case COMPRESSION_NONE:
        return unpacked <= size_;
    case COMPRESSION_CCITTRLE:
    case COMPRESSION_CCITTRLEW:
    case COMPRESSION_CCITTFAX3:
    case COMPRESSION_CCITTFAX4:
        return static_cast<std::uint64_t>(height_) <= 8 * std::uint64_t(size_); // a row takes a bit
    default:
        // Takes 4096 to 1 as the strongest packing: 100,000,000 unpacked bytes need a file of at
        // least 24,414.
        return unpacked / 4096 <= size_;
    }
}

Result<RasterImage> TiffReader::Read()
{
    // Page 0 is already the current one after opening, so only later pages need a jump.
    if (!file_.IsOpen() || (page_ > 0 && !TIFFSetDirectory(file_.Get(), static_cast<tdir_t>(page_))))
        return Failure();
    const std::uint32_t width = file_.Number(TIFFTAG_IMAGEWIDTH);
    const std::uint32_t height = file_.Number(TIFFTAG_IMAGELENGTH);
    bits_ = file_.Word(TIFFTAG_BITSPERSAMPLE, 1);
    samples_ = file_.Word(TIFFTAG_SAMPLESPERPIXEL, 1);
    packing_ = file_.Word(TIFFTAG_COMPRESSION, COMPRESSION_NONE);
    photometric_ = file_.Word(TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    const int depth = IsIndexed() ? bits_ : 24;
    // Must come before the casts to int, as the file may hold any 32 bit number. A missing size is
    // read as 0 and refused here too.
    if (!RasterImage::Fits(width, height, depth))
        return Failure();
    width_ = static_cast<int>(width);
    height_ = static_cast<int>(height);
    char reason[1024] = {};
    // The codec is tested first for all pictures. Only those that need the conversion are asked
    // about it, and `reason` stays empty for the others.
    if (!TIFFIsCODECConfigured(static_cast<std::uint16_t>(packing_)) ||
        (!IsIndexed() && !HasPlainColours() && !TIFFRGBAImageOK(file_.Get(), reason)))
        return CQvError("Nieobsługiwany rodzaj pliku TIFF."_pl, reason).SetErrFileAndLine();
    // The fill at the end of rows is left out, so the estimate is rather too low: 10 by 10 pixels
    // of one bit count as 12 bytes, though their rows take 20.
    if (!CanHold(std::uint64_t(width) * height / 8 * static_cast<std::uint64_t>(bits_ * samples_)))
        return Failure();
    image_ = RasterImage(width_, height_, depth);
    rows_ = image_.EditRows();
    const auto [resolutionX, resolutionY] = file_.Resolution();
    image_.SetResolution(resolutionX, resolutionY);
    image_.SetPhotometric(photometric_);
    if (IsIndexed())
        image_.SetPalette(ReadPalette());
    // Has to be set before ReadStored, because it changes both the samples and the length of the
    // lines that the library returns.
    if (HasPlainColours() && packing_ == COMPRESSION_JPEG)
        TIFFSetField(file_.Get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    const bool isRead = IsIndexed() || HasPlainColours() ? ReadStored(samples_) : ReadColours();
    return isRead ? Result(std::move(image_)) : Failure();
}

std::vector<Colour> TiffReader::ReadPalette() const
{
    const std::size_t count = std::size_t(1) << bits_;
    std::vector<Colour> palette = image_.Palette(); // grey
    std::uint16_t* parts[3] = {};
    // Here 0 means white, so the grey ramp is turned round: with four bits, index 0 gets 255 and
    // index 15 gets 0.
    if (photometric_ == PHOTOMETRIC_MINISWHITE)
        std::ranges::reverse(palette);
    // A palette picture without a colour map keeps the grey ramp. The arrays belong to the library
    // and must not be freed.
    if (photometric_ != PHOTOMETRIC_PALETTE ||
        !TIFFGetField(file_.Get(), TIFFTAG_COLORMAP, &parts[0], &parts[1], &parts[2]))
        return palette;
    // Some programs write 8 bits where the format has 16.
    const bool isNarrow = std::ranges::all_of(parts, [&](const std::uint16_t* part) {
        return std::all_of(part, part + count, [](int v) { return v < 256; });
    });
    // A full 16 bit value such as 65280 becomes 255, while a narrow 200 stays 200. A map of zeros
    // counts as narrow, which changes nothing.
    const int shift = isNarrow ? 0 : 8;
    for (std::size_t i = 0; i < count; ++i)
        palette[i] = Colour::FromRgb(static_cast<std::uint8_t>(parts[0][i] >> shift),
                                     static_cast<std::uint8_t>(parts[1][i] >> shift),
                                     static_cast<std::uint8_t>(parts[2][i] >> shift));
    return palette;
}

// Copies one stored row or a part of it to column x. The source must hold `width` whole pixels,
// which both callers check by the sizes that the library reports.
void TiffReader::TakeRow(int y, int x, const std::uint8_t* source, int width, int samples)
{
    std::uint8_t* row = rows_.data() + static_cast<std::size_t>(y) * image_.RowSize();
    if (samples == 1) {
        // Bits are not shifted, so x must begin on a byte: 24 pixels of one bit go to byte 3. The
        // length is rounded up, 13 pixels taking 2 bytes, and the surplus bits come along.
        std::memcpy(row + static_cast<std::size_t>(x) * bits_ / 8, source,
                    (static_cast<std::size_t>(width) * bits_ + 7) / 8);
        return;
    }
    std::uint8_t* target = row + 3 * static_cast<std::size_t>(x);
    for (int i = 0; i < width; ++i, target += 3, source += 3) {
        // The file stores red, green, blue, and the picture wants blue first.
        target[0] = source[2];
        target[1] = source[1];
        target[2] = source[0];
    }
}

bool TiffReader::ReadStored(int samples)
{
    if (IsTiled())
        return ReadTiles(samples);
    const std::size_t needed = (static_cast<std::size_t>(width_) * static_cast<std::size_t>(bits_ * samples) + 7) / 8;
    std::vector<std::uint8_t> line(static_cast<std::size_t>(std::max<tmsize_t>(TIFFScanlineSize(file_.Get()), 0)));
    // TakeRow reads `needed` bytes from the line, so a shorter one would be read beyond its end.
    // An error of the library counts as length 0 and ends here.
    if (line.size() < needed)
        return false;
    // The rows are asked for from the top down, as packed strips can only be unpacked in order.
    for (int y = 0; y < height_; ++y) {
        if (TIFFReadScanline(file_.Get(), line.data(), static_cast<std::uint32_t>(y)) != 1)
            return false;
        TakeRow(y, 0, line.data(), width_, samples);
    }
    return true;
}

bool TiffReader::ReadTiles(int samples)
{
    // The cap keeps the products and the steps of the loops below within an int.
    const int tileWidth = static_cast<int>(std::min<std::uint32_t>(file_.Number(TIFFTAG_TILEWIDTH), 1 << 20));
    const int tileHeight = static_cast<int>(std::min<std::uint32_t>(file_.Number(TIFFTAG_TILELENGTH), 1 << 20));
    const auto rowSize = static_cast<std::size_t>(std::max<tmsize_t>(TIFFTileRowSize(file_.Get()), 0));
    const auto tileSize = static_cast<std::size_t>(std::max<tmsize_t>(TIFFTileSize(file_.Get()), 0));
    // The order matters: the test of rowSize makes sure that it is not 0 before tileSize is
    // divided by it. The tile width must fill whole bytes so that TakeRow can place each tile
    // without shifting bits.
    if (tileWidth <= 0 || tileHeight <= 0 || tileWidth * bits_ % 8 != 0 ||
        rowSize < (static_cast<std::size_t>(tileWidth) * static_cast<std::size_t>(bits_ * samples) + 7) / 8 ||
        tileSize / rowSize < static_cast<std::size_t>(tileHeight) || tileSize > RasterImage::MostBytes)
        return false;
    std::vector<std::uint8_t> tile(tileSize);
    for (int top = 0; top < height_; top += tileHeight)
        for (int left = 0; left < width_; left += tileWidth) {
            if (TIFFReadTile(file_.Get(), tile.data(), static_cast<std::uint32_t>(left),
                             static_cast<std::uint32_t>(top), 0, 0) < 0)
                return false;
            // Tiles at the right and lower edges are stored whole, but only the part inside the
            // picture is copied. With 1000 columns and tiles of 256, the last one begins at 768
            // and gives 232.
            for (int y = top; y < std::min(top + tileHeight, height_); ++y)
                TakeRow(y, left, tile.data() + static_cast<std::size_t>(y - top) * rowSize,
                        std::min(tileWidth, width_ - left), samples);
        }
    return true;
}

bool TiffReader::ReadColours()
{
    char reason[1024] = {};
    TIFFRGBAImage source;
    if (!TIFFRGBAImageBegin(&source, file_.Get(), 1, reason))
        return false;
    // The place of a raster belongs to its stored rows, so that the picture must not be turned.
    source.req_orientation = source.orientation;
    // Working in bands as high as a strip or tile unpacks each of them once and keeps only one
    // band in memory. A missing height becomes 1, and one larger than the picture becomes the
    // height of the picture.
    const std::uint32_t part = IsTiled() ? file_.Number(TIFFTAG_TILELENGTH) : file_.Number(TIFFTAG_ROWSPERSTRIP);
    const int band = static_cast<int>(std::clamp<std::uint32_t>(part, 1, static_cast<std::uint32_t>(height_)));
    std::vector<std::uint32_t> colours(static_cast<std::size_t>(band) * static_cast<std::size_t>(width_));
    bool isRead = true;
    for (int top = 0; top < height_ && isRead; top += band) {
        // The last band may be shorter: 1000 rows in bands of 300 leave 100.
        const int rows = std::min(band, height_ - top);
        source.row_offset = top;
        isRead = TIFFRGBAImageGet(&source, colours.data(), static_cast<std::uint32_t>(width_),
                                  static_cast<std::uint32_t>(rows)) != 0;
        for (int y = 0; y < rows && isRead; ++y) {
            std::uint8_t* target = rows_.data() + static_cast<std::size_t>(top + y) * image_.RowSize();
            const std::uint32_t* colour =
                colours.data() + static_cast<std::size_t>(y) * static_cast<std::size_t>(width_);
            for (int x = 0; x < width_; ++x, ++colour, target += 3) {
                // What is transparent shows the paper.
                const std::uint32_t paper = 255 - TIFFGetA(*colour);
                // The library gives colours already multiplied by their opacity, so adding the
                // missing part as white is enough. Opacity 0 gives 0 + 255, and full opacity adds
                // nothing.
                target[0] = static_cast<std::uint8_t>(TIFFGetB(*colour) + paper);
                target[1] = static_cast<std::uint8_t>(TIFFGetG(*colour) + paper);
                target[2] = static_cast<std::uint8_t>(TIFFGetR(*colour) + paper);
            }
        }
    }
    // The loops end by a flag instead of a return so that this is reached after a failure too.
    TIFFRGBAImageEnd(&source);
    return isRead;
}

} // namespace

bool IsTiff(std::string_view bytes)
{
    using namespace std::string_view_literals;
    // The literals need their suffix: as plain C strings they would end at the zero byte, and "MM"
    // alone would match. The signs with a plus are those of BigTIFF.
    return bytes.starts_with("II*\0"sv) || bytes.starts_with("MM\0*"sv) || bytes.starts_with("II+\0"sv) ||
           bytes.starts_with("MM\0+"sv);
}

int CountTiffPages(std::string_view bytes)
{
    // Bytes that cannot be opened count as 0 pages, without an error message.
    const TiffFile file = TiffFile::Read(bytes);
    return file.IsOpen() ? static_cast<int>(TIFFNumberOfDirectories(file.Get())) : 0;
}

Result<RasterImage> ReadTiff(std::string_view bytes, int page)
{
    return TiffReader(bytes, page).Read();
}

} // namespace qv
