/*
 * Turns the six numbers of a text file beside a raster into its place on the ground, and back.
 * Loading takes the first such file found and moves the reference from the centre of the first
 * pixel to the left and bottom edges of the picture. TextOf does the reverse for saving, so the
 * two must change together. A raster without such a file is no error, but a turned one is refused.
 */
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"
#include "qvimage/data/georeference.h"
#include "qvimage/data/georeferencefile.h"

#include <array>
#include <cmath>

namespace fs = std::filesystem;

namespace {

constexpr std::size_t longestWorldFile = 1 << 20;

struct WorldFile
{
    enum Line
    {
        PixelWidth,
        RotationY,
        RotationX,
        PixelHeight, // negative in a file whose rows run downwards
        X,           // of the centre of the first pixel
        Y,
        Count
    };
    std::array<double, Count> numbers{};

    // By how many pixels the rotation moves the corner opposite to the first pixel.
    double Displacement(const qv::RasterSize& size) const
    {
        // The shift over the whole height, divided by the pixel size: 0.001 by 1000 rows at pixels
        // of 0.5 is 2 pixels.
        const double x = std::abs(numbers[RotationX] * size.rows / numbers[PixelWidth]);
        const double y = std::abs(numbers[RotationY] * size.columns / numbers[PixelHeight]);
        return std::max(x, y);
    }
};

// Several groups of six lines may follow one another; the last one holds.
std::optional<WorldFile> Parse(std::string_view text)
{
    std::optional<WorldFile> result;
    qv::LineReader lines(text);
    std::string_view line;
    while (lines.Next(line)) {
        if (qv::Trim(line).empty())
            continue;
        WorldFile group;
        std::size_t count = 0;
        // The first line is already in hand, and the count is tested before another is fetched, so
        // a seventh line starts a new group. Of eight lines, the last two make no whole group and
        // the first six hold.
        do
            group.numbers[count++] = qv::LeadingReal(line);
        while (count < WorldFile::Count && lines.Next(line));
        if (count == WorldFile::Count)
            result = group;
    }
    return result;
}

std::string TextOf(int rows, const IMGGeoreference& place)
{
    const auto number = [](double value) { return qv::FormatGeneral(value); };
    // With left 100, bottom 500, ten rows and pixels of 2, the first pixel has its centre at 101,
    // 519.
    return number(place.pixelWidth) + "\n0.0\n0.0\n" + number(-place.pixelHeight) + "\n" +
           number(place.left + place.pixelWidth / 2) + "\n" + number(place.bottom + (rows - 0.5) * place.pixelHeight);
}

} // namespace

qv::Result<std::optional<IMGGeoreference>> IMGLoadTFWParameterFile(const fs::path& raster, const qv::RasterSize& size)
{
    const std::vector<fs::path> files = qv::FindWorldFiles(raster);
    if (files.empty())
        return std::optional<IMGGeoreference>();
    const fs::path& file = files.front();
    std::string text;
    if (const CQvError error = qv::ReadWholeFile(file, text, longestWorldFile); error.IsError())
        return error;
    const auto world = Parse(text);
    if (!world)
        return qv::UnusableGeoreference(file, "Plik jest niekompletny."_pl);
    const auto& numbers = world->numbers;
    const double height = std::abs(numbers[WorldFile::PixelHeight]);
    // Pixels from the bottom edge up to the centre of the first row: 9.5 of ten when rows run
    // down, 0.5 when they run up. So 519 leads back to 500.
    const double rowsAbove = numbers[WorldFile::PixelHeight] < 0 ? size.rows - 0.5 : 0.5;
    const IMGGeoreference place{numbers[WorldFile::X] - numbers[WorldFile::PixelWidth] / 2,
                                numbers[WorldFile::Y] - height * rowsAbove, numbers[WorldFile::PixelWidth], height};
    // Must come before Displacement, which divides by the pixel sizes.
    if (!place.IsValid())
        return qv::UnusableGeoreference(file, "Plik zawiera błędne liczby."_pl);
    // The negated comparison also refuses a result that is not a number.
    if (!(world->Displacement(size) < 0.5))
        return qv::UnusableGeoreference(file, "Raster jest obrócony. Należy go wpasować według punktów łącznych."_pl);
    return std::optional(place);
}

CQvError IMGUpdateTFWParameterFile(const fs::path& raster, int rows, const IMGGeoreference& place)
{
    for (const fs::path& file : qv::FindWorldFiles(raster))
        if (CQvError error = qv::WriteTextFile(file, TextOf(rows, place)); error.IsError())
            return error.SetErrFileAndLine();
    return {};
}

CQvError IMGSaveTFWParameterFile(const fs::path& raster, int rows, const IMGGeoreference& place)
{
    for (const std::string& name : {std::string(".tfw"), qv::WorldFileExtension(raster)})
        if (CQvError error = qv::WriteTextFile(qv::FindBeside(raster, name.c_str()), TextOf(rows, place));
            error.IsError())
            return error.SetErrFileAndLine();
    // Loading takes the first file found, so the others beside the raster must get the same
    // numbers.
    return IMGUpdateTFWParameterFile(raster, rows, place);
}
