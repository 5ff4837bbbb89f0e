#include "qvcommon/text/codepage.h"
#include "qvimage/codecs/imagefiles.h"

#include <gif_lib.h>
#include <memory>

namespace qv {

namespace {

constexpr int largestSide = 0xFFFF;

int Append(GifFileType* file, const GifByteType* bytes, int count)
{
    static_cast<std::string*>(file->UserData)
        ->append(reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(count));
    return count;
}

using GifColours = std::unique_ptr<ColorMapObject, void (*)(ColorMapObject*)>;

GifColours ColoursOf(const RasterImage& image)
{
    GifColours colours(GifMakeMapObject(static_cast<int>(image.Palette().size()), nullptr), GifFreeMapObject);
    for (std::size_t i = 0; colours && i < image.Palette().size(); ++i) {
        const Colour colour = image.Palette()[i];
        colours->Colors[i] = {colour.Red(), colour.Green(), colour.Blue()};
    }
    return colours;
}

bool WriteRows(GifFileType* file, const RasterImage& image)
{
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

} // namespace

Result<std::string> EncodeGif(const RasterImage& image)
{
    if (!image.HasPalette() || image.Width() > largestSide || image.Height() > largestSide)
        return CQvError("Format GIF mieści najwyżej 256 kolorów i 65535 x 65535 punktów."_pl).SetErrFileAndLine();
    std::string content;
    int error = 0;
    GifFileType* file = EGifOpen(&content, Append, &error);
    const GifColours colours = ColoursOf(image);
    const bool isWritten =
        file && colours &&
        EGifPutScreenDesc(file, image.Width(), image.Height(), image.Depth(), 0, colours.get()) == GIF_OK &&
        EGifPutImageDesc(file, 0, 0, image.Width(), image.Height(), false, nullptr) == GIF_OK && WriteRows(file, image);
    const bool isClosed = file && EGifCloseFile(file, &error) == GIF_OK;
    if (!isWritten || !isClosed)
        return CQvError("Nie można utworzyć pliku GIF."_pl).SetErrFileAndLine();
    return content;
}

} // namespace qv
