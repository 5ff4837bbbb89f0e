/*
 * Reads GIF files through Qt and writes them through giflib. ReadGif collects frames until Qt
 * delivers no more. EncodeGif checks the limits of the format, then lets giflib write into a
 * string by way of Append: first the screen, then the block for looping if wanted, then for each
 * frame its delay, description and rows. The order matters, because giflib writes as it is called.
 */
#include "qvimage/codecs/gif.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvimage/codecs/qtimage.h"

#include <QBuffer>
#include <QImageReader>

#include <algorithm>
#include <gif_lib.h>
#include <memory>

namespace qv {

namespace {

// The format stores sides in 16 bits.
constexpr int largestSide = 0xFFFF;
constexpr int delayUnit = 10; // milliseconds

// Called by giflib for output. UserData is the string given to EGifOpen, and returning the full
// count reports success.
int Append(GifFileType* file, const GifByteType* bytes, int count)
{
    static_cast<std::string*>(file->UserData)
        ->append(reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(count));
    return count;
}

using GifColours = std::unique_ptr<ColorMapObject, void (*)(ColorMapObject*)>;

GifColours ColoursOf(const RasterImage& image)
{
    // Null when memory runs out or the number of colours is not a power of two; the loop then does
    // nothing and WriteFrame fails.
    GifColours colours(GifMakeMapObject(static_cast<int>(image.Palette().size()), nullptr), GifFreeMapObject);
    for (std::size_t i = 0; colours && i < image.Palette().size(); ++i) {
        const Colour colour = image.Palette()[i];
        colours->Colors[i] = {colour.Red(), colour.Green(), colour.Blue()};
    }
    return colours;
}

bool WriteRows(GifFileType* file, const RasterImage& image)
{
    // giflib takes one byte for a pixel whatever the depth, so packed rows are spread out here
    // first.
    std::vector<GifPixelType> line(static_cast<std::size_t>(image.Width()));
    for (int y = 0; y < image.Height(); ++y) {
        const auto row = image.Row(y);
        for (int x = 0; x < image.Width(); ++x)
            line[static_cast<std::size_t>(x)] = static_cast<GifPixelType>(GetPixel(row, image.Depth(), x));
        if (EGifPutLine(file, line.data(), image.Width()) != GIF_OK)
            return false;
    }
    return true;
}

bool WriteRepetitions(GifFileType* file, int repetitions)
{
    constexpr std::string_view name = "NETSCAPE2.0";
    // In this block 0 means without end, so negative numbers become 0. The count is stored low
    // byte first: 300 gives 1, 44, 1.
    const int count = std::max(repetitions, 0);
    const GifByteType bytes[] = {1, static_cast<GifByteType>(count), static_cast<GifByteType>(count >> 8)};
    return EGifPutExtensionLeader(file, APPLICATION_EXT_FUNC_CODE) == GIF_OK &&
           EGifPutExtensionBlock(file, static_cast<int>(name.size()), name.data()) == GIF_OK &&
           EGifPutExtensionBlock(file, std::size(bytes), bytes) == GIF_OK && EGifPutExtensionTrailer(file) == GIF_OK;
}

bool WriteFrame(GifFileType* file, const GifFrame& frame)
{
    const RasterImage& image = frame.image;
    // The format counts hundredths of a second, so 125 milliseconds become 12 units.
    const GraphicsControlBlock control{DISPOSAL_UNSPECIFIED, false, frame.delay / delayUnit, NO_TRANSPARENT_COLOR};
    GifByteType bytes[4];
    const GifColours colours = ColoursOf(image);
    // The chain stops at the first failure. The control block must precede the picture it belongs
    // to.
    return colours && EGifGCBToExtension(&control, bytes) == std::size(bytes) &&
           EGifPutExtension(file, GRAPHICS_EXT_FUNC_CODE, std::size(bytes), bytes) == GIF_OK &&
           EGifPutImageDesc(file, 0, 0, image.Width(), image.Height(), false, colours.get()) == GIF_OK &&
           WriteRows(file, image);
}

bool WriteFrames(GifFileType* file, const GifFile& content)
{
    const RasterImage& first = content.frames.front().image;
    // Must come before the screen description, which writes the signature: control blocks belong
    // to the 89a version.
    EGifSetGifVersion(file, true);
    // The first frame sets the size of the screen. There is no common palette, since WriteFrame
    // gives each frame its own.
    return EGifPutScreenDesc(file, first.Width(), first.Height(), first.Depth(), 0, nullptr) == GIF_OK &&
           (content.repetitions == 0 || WriteRepetitions(file, content.repetitions)) &&
           std::ranges::all_of(content.frames, [&](const GifFrame& frame) { return WriteFrame(file, frame); });
}

} // namespace

Result<GifFile> ReadGif(std::string_view bytes)
{
    QByteArray data = QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
    QBuffer buffer(&data);
    QImageReader reader(&buffer);
    GifFile file;
    for (QImage frame = reader.read(); !frame.isNull(); frame = reader.read()) {
        // Frames with palettes of their own may show more colours together than one palette holds.
        const QImage indexed = Indexed(frame);
        // No colours here means that the frame is still without a palette; the conversion then
        // reduces it to 256 colours.
        const bool isIndexed = indexed.colorCount() > 0;
        file.frames.push_back({FromQImage(isIndexed ? indexed : indexed.convertToFormat(QImage::Format_Indexed8)),
                               reader.nextImageDelay()});
    }
    file.repetitions = reader.loopCount();
    // A failure after the first frame is not reported: the frames read so far are returned.
    if (file.frames.empty())
        return CQvError("Nieznany format lub uszkodzony plik."_pl, FromQt(reader.errorString())).SetErrFileAndLine();
    return file;
}

Result<std::string> EncodeGif(const GifFile& file)
{
    const auto fits = [](const GifFrame& frame) {
        const RasterImage& image = frame.image;
        return image.HasPalette() && image.Width() <= largestSide && image.Height() <= largestSide;
    };
    if (!std::ranges::all_of(file.frames, fits))
        return CQvError("Format GIF mieści najwyżej 256 kolorów i 65535 x 65535 punktów."_pl).SetErrFileAndLine();
    std::string content;
    int error = 0;
    GifFileType* open = EGifOpen(&content, Append, &error);
    const bool isWritten = open && WriteFrames(open, file);
    // Closed even after a failed write, so that giflib frees its memory. Closing also writes the
    // end mark, so its result counts too.
    const bool isClosed = open && EGifCloseFile(open, &error) == GIF_OK;
    if (!isWritten || !isClosed)
        return CQvError("Nie można utworzyć pliku GIF."_pl).SetErrFileAndLine();
    return content;
}

} // namespace qv
