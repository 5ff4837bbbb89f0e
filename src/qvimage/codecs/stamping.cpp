/*
 * Draws a text in a box onto pictures and turns picture files into PNG. IMGStampImgFile reads the
 * whole source, ReadFrames splits it into frames, DrawStamp paints on each one, and WriteFrames
 * encodes them in the format that the written file's name asks for. A GifFile carries the frames
 * between these steps, for TIFF pages and single pictures too. Writing comes last, so an error in
 * an earlier step leaves the files on disk as they were. ReportImages passes its calls on to the
 * free functions.
 */
#include "qvimage/codecs/stamping.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/qttext.h"
#include "qvimage/codecs/gif.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/metafile.h"
#include "qvimage/data/copypixels.h"
#include "qvimage/data/geotiff.h"
#include "qvimage/data/palettes.h"
#include "qvimage/data/tiffimage.h"
#include "qvimage/imagetext.h"

#include <QFontMetrics>
#include <QImage>
#include <QPainter>

#include <algorithm>
#include <cmath>

namespace fs = std::filesystem;

namespace qv {

namespace {

// Pixels per metre, like the resolutions of a picture; it stands in when a picture has none.
constexpr double usualResolution = 96 / MetresInInch;
constexpr double pointsInInch = 72;

// The font height is in points and becomes pixels through the vertical resolution, so a stamp
// keeps its printed size. A height of 12 at 300 pixels per inch gives 12 * 300 / 72 = 50 pixels.
QFont FontOf(const CQvImgStamp& stamp, const RasterImage& image)
{
    const double resolution = image.ResolutionY() > 0 ? image.ResolutionY() : usualResolution;
    QFont font(ToQt(stamp.fontName));
    // Qt ignores a pixel size below 1, so a tiny height or a coarse resolution must not round down
    // to 0.
    font.setPixelSize(
        std::max(1, static_cast<int>(std::lround(stamp.fontHeight * resolution * MetresInInch / pointsInInch))));
    return font;
}

// Letters are whole pixels: a stamp on a map of two colours has no other.
QImage DrawText(const QString& text, const QFont& font, const QSize& size)
{
    QImage drawn(size, QImage::Format_Grayscale8);
    drawn.fill(Qt::white);
    QPainter painter(&drawn);
    painter.setFont(font);
    painter.drawText(drawn.rect(), Qt::TextWordWrap, text);
    return drawn;
}

// The first letter sets the column, R or C, else left; a B at the end sets the bottom, else the
// top. A box 40 wide in a picture 100 wide starts at column 60, 30 or 0. The box must fit into the
// picture, or the corner becomes negative.
QPoint PlaceOf(const QSize& box, const RasterImage& image, std::string_view justification)
{
    const int free = image.Width() - box.width();
    const bool isRight = justification.starts_with('R');
    const bool isCentred = justification.starts_with('C');
    return {isRight     ? free
            : isCentred ? free / 2
                        : 0,
            justification.ends_with('B') ? image.Height() - box.height() : 0};
}

// All pages of a TIFF file and all frames of a GIF file; the others hold one picture.
Result<GifFile> ReadFrames(std::string_view content)
{
    // Both GIF signatures, GIF87a and GIF89a, begin with these four characters.
    if (content.starts_with("GIF8"))
        return ReadGif(content);
    GifFile file;
    // At least one page is tried, so success means at least one frame, which WriteFrames relies on
    // when it takes the front one.
    const int pages = IsTiff(content) ? std::max(CountTiffPages(content), 1) : 1;
    for (int page = 0; page < pages; ++page) {
        auto image = IsTiff(content) ? ReadTiff(content, page) : DecodeImage(content);
        if (image.IsError())
            return image.error;
        file.frames.push_back({std::move(image.value)});
    }
    return file;
}

Result<std::string> WriteFrames(const GifFile& file, const fs::path& written)
{
    const IMGFileType type = IMGGetFileType(written);
    if (type == IMGFileType::Gif)
        return EncodeGif(file);
    // These formats take the first frame alone; further pages or frames of the source are dropped.
    // An unknown extension gets PNG data.
    if (type != IMGFileType::Tiff)
        return EncodeImage(type == IMGFileType::None ? IMGFileType::Png : type, file.frames.front().image);
    std::vector<TiffPage> pages;
    // CCITT group 4 can only code one bit per pixel, so deeper pages get LZW, which loses nothing
    // either.
    for (const GifFrame& frame : file.frames)
        pages.push_back({frame.image, frame.image.Depth() == 1 ? TiffPacking::Ccitt4 : TiffPacking::Lzw});
    return WriteTiff(pages);
}

Result<std::string> StampImage(std::string_view content, const fs::path& written, const CQvImgStamp& stamp)
{
    auto file = ReadFrames(content);
    if (file.IsError())
        return file.error;
    for (GifFrame& frame : file.value.frames)
        DrawStamp(frame.image, stamp);
    return WriteFrames(file.value, written);
}

} // namespace

void DrawStamp(RasterImage& image, const CQvImgStamp& stamp)
{
    const QFont font = FontOf(stamp, image);
    const QString text = ToQt(stamp.text);
    const QRect whole(0, 0, image.Width(), image.Height());
    // The text wraps at the picture's width. What still sticks out is cut off by the intersection,
    // which keeps the pixel loop below inside the picture.
    const QSize size = QFontMetrics(font).boundingRect(whole, Qt::TextWordWrap, text).intersected(whole).size();
    if (size.isEmpty())
        return;
    const QImage drawn = DrawText(text, font, size);
    const QPoint corner = PlaceOf(size, image, stamp.justification);
    const std::uint32_t paper = PaperOf(image);
    const std::uint32_t ink = InkOf(image);
    constexpr int middleGrey = 128;
    // Paper is written as well as ink, so the box hides what was under it.
    for (int y = 0; y < size.height(); ++y) {
        const auto row = image.EditRow(corner.y() + y);
        const uchar* line = drawn.constScanLine(y);
        for (int x = 0; x < size.width(); ++x)
            SetPixel(row, image.Depth(), corner.x() + x, line[x] < middleGrey ? ink : paper);
    }
}

bool ReportImages::IsServed(const fs::path& source)
{
    return IMGIsImageServed(source);
}

CQvError ReportImages::Stamp(const fs::path& source, const fs::path& target, const CQvImgStamp& stamp)
{
    return IMGStampImgFile(source, target, stamp);
}

CQvError ReportImages::ConvertToPng(const fs::path& source, const fs::path& target)
{
    return IMGConvImgFile2PNG(source, target);
}

} // namespace qv

CQvError IMGStampImgFile(const fs::path& source, const fs::path& target, const CQvImgStamp& stamp)
{
    using namespace qv;
    const fs::path& written = target.empty() ? source : target;
    const auto failure = [&](const CQvError& reason) {
        return ImageError(imagetext::CannotStamp, source, reason.GetMessage());
    };
    std::string content;
    if (const CQvError error = ReadWholeFile(source, content); error.IsError())
        return failure(error);
    auto stamped = StampImage(content, written, stamp);
    if (stamped.IsError())
        return failure(stamped.error);
    // The encoder gets only the pages, so a place on the map has to be put back into the new data.
    // Stamping keeps the size of the picture, so the old row count still fits.
    if (IsTiff(content) && IsTiffName(written))
        if (const auto old = ReadGeoTiff(content, source); old.value.place)
            if (const CQvError error = PlaceTiff(stamped.value, old.value.size.rows, *old.value.place); error.IsError())
                return failure(error);
    if (const CQvError error = WriteWholeFile(written, stamped.value); error.IsError())
        return failure(error);
    return {};
}

CQvError IMGConvImgFile2PNG(const fs::path& source, const fs::path& target)
{
    // Metafiles go by their extension, in capitals or not, because they need a loader of their
    // own.
    const bool isMetafile = qv::PathToQt(source.extension()).toLower() == QLatin1StringView(".wmf");
    const auto image = isMetafile ? qv::LoadMetafile(source) : IMGLoadImage(source);
    return image.IsError() ? image.error : IMGSaveImage(target, IMGFileType::Png, image.value);
}
