/*
 * Reads and writes the .pqg description beside a raster: four lines of names, then four corners
 * with the northing first. A load takes the text, splits off the lines it needs and checks that
 * there are enough before it indexes them; the pixel size then follows from two opposite corners
 * and the size of the raster. A save takes the names from a given header or from the file already
 * there, and computes the corners anew. A missing file is no error for the loads, but it is one
 * for a save without a header.
 */
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"
#include "qvimage/data/georeference.h"
#include "qvimage/data/georeferencefile.h"

#include <algorithm>
#include <array>
#include <map>

namespace fs = std::filesystem;

namespace {

// Passed as the limit to the read, as a description is a few short lines.
constexpr std::size_t longestDescription = 1 << 20;
constexpr std::size_t headerLines = 4;
constexpr std::size_t cornerLines = 4;

// The lengths that other programs reserve for the names.
constexpr std::size_t longestFileName = 255;
constexpr std::size_t longestSystemName = 32;
constexpr std::size_t longestName = 64;

// Indices into the lines, which begin after the names: LowerLeft is 4, LowerRight 7. A save must
// write the corners in this order.
enum Corner
{
    LowerLeft = headerLines,
    UpperLeft,
    UpperRight,
    LowerRight
};

// Stops after eight lines and ignores what follows. The views point into `text`, which must
// outlive them.
std::vector<std::string_view> LinesOf(std::string_view text)
{
    std::vector<std::string_view> lines;
    qv::LineReader reader(text);
    std::string_view line;
    while (lines.size() < headerLines + cornerLines && reader.Next(line))
        lines.push_back(line);
    return lines;
}

// Northing first.
std::optional<CQvPoint2> ParseCorner(std::string_view line)
{
    // Without the trimming, a leading blank would end the first number before it began, and a
    // trailing one would make a lone number look like a pair.
    line = qv::Trim(line);
    const std::size_t end = line.find_first_of(" \t");
    if (end == std::string_view::npos)
        return {};
    const auto x = qv::ParseReal(line.substr(0, end));
    const auto y = qv::ParseReal(line.substr(end));
    // x holds the northing and y the easting, the other way round than in IMGGeoreference.
    return x && y ? std::optional(CQvPoint2{*x, *y}) : std::nullopt;
}

// Called with the northing as x, too. Two decimals keep centimetres.
std::string FormatCorner(double x, double y)
{
    return qv::FormatFixed(x, 2) + "\t" + qv::FormatFixed(y, 2);
}

// Needs at least four lines, which the callers check. Longer names are cut, not refused.
qv::PqgHeader HeaderOf(const std::vector<std::string_view>& lines)
{
    return {std::string(lines[0].substr(0, longestFileName)), std::string(lines[1].substr(0, longestSystemName)),
            std::string(lines[2].substr(0, longestName)), std::string(lines[3].substr(0, longestName))};
}

// Empty without a file.
qv::Result<std::string> ReadText(const fs::path& file)
{
    // What is not a regular file gives an empty text, so the callers treat an empty file like a
    // missing one.
    std::error_code ignored;
    std::string text;
    if (fs::is_regular_file(file, ignored))
        if (CQvError error = qv::ReadWholeFile(file, text, longestDescription); error.IsError())
            return error.SetErrFileAndLine();
    return text;
}

CQvError TooShort(const fs::path& file)
{
    return qv::UnusableGeoreference(file, "Plik jest niekompletny."_pl);
}

} // namespace

// In the systems of three degree zones the zone is three times the number in the name: 15 gives S5
// and 24 gives S8. A zone that the table does not list gives an empty name, and both kinds of UTM
// share theirs.
std::string_view qv::PqgSystemName(const CQvUcs& ucs)
{
    using enum MapEmblemType;
    struct SystemName
    {
        MapEmblemType kind;
        int zone; // 0: any
        const char* name;
    };
    static constexpr SystemName names[] = {
        {Local, 0, "LOKALNY"},
        {Poznan, 0, "POZNAŃ"_pl},
        {Opm, 0, "OPM"},
        {ZielonaGora, 0, "ZIELONA_GÓRA"_pl},
        {Radom, 0, "RADOM"},
        {Warszawa, 0, "WARSZAWA"},
        {Szczecin, 0, "SZCZECIN"},
        {Lodz, 0, "ŁÓDŹ"_pl},
        {System2000, 15, "PUWG2000S5"},
        {System2000, 18, "PUWG2000S6"},
        {System2000, 21, "PUWG2000S7"},
        {System2000, 24, "PUWG2000S8"},
        {System1992, 0, "PUWG1992"},
        {System1942By3, 15, "PUWG1942S5"},
        {System1942By3, 18, "PUWG1942S6"},
        {System1942By3, 21, "PUWG1942S7"},
        {System1942By3, 24, "PUWG1942S8"},
        {Utm, 9, "UTM_9"},
        {Utm, 15, "UTM_15"},
        {Utm, 21, "UTM_21"},
        {Utm, 27, "UTM_27"},
        {LibyanUtm, 9, "UTM_9"},
        {LibyanUtm, 15, "UTM_15"},
        {LibyanUtm, 21, "UTM_21"},
        {LibyanUtm, 27, "UTM_27"},
        {System1965Zone1, 0, "PUWG1965S1"},
        {System1965Zone2, 0, "PUWG1965S2"},
        {System1965Zone3, 0, "PUWG1965S3"},
        {System1965Zone4, 0, "PUWG1965S4"},
        {System1965Zone5, 0, "PUWG1965S5"},
        {Pyrzyce, 0, "PYRZYCE"},
        {Opole, 0, "OPOLE"},
    };
    const auto* found = std::ranges::find_if(names, [&](const SystemName& name) {
        return name.kind == ucs.GetMapEmblemType() && (name.zone == 0 || name.zone == ucs.GetZone());
    });
    // The view stays valid, as it points to a literal.
    return found == std::end(names) ? "" : found->name;
}

qv::Result<std::optional<qv::PqgHeader>> IMGLoadPQGHeader(const fs::path& raster)
{
    const fs::path file = qv::FindBeside(raster, ".pqg");
    const auto text = ReadText(file);
    if (text.IsError())
        return text.error;
    if (text.value.empty())
        return std::optional<qv::PqgHeader>();
    const auto lines = LinesOf(text.value);
    // Only the names are needed here, so a file without corners still gives its header.
    if (lines.size() < headerLines)
        return TooShort(file);
    return std::optional(HeaderOf(lines));
}

qv::Result<std::optional<qv::PqgDescription>> IMGLoadPQGParameterFile(const fs::path& raster,
                                                                      const qv::RasterSize& size)
{
    const fs::path file = qv::FindBeside(raster, ".pqg");
    const auto text = ReadText(file);
    if (text.IsError())
        return text.error;
    if (text.value.empty())
        return std::optional<qv::PqgDescription>();
    const auto lines = LinesOf(text.value);
    // The last corner is not needed, but without a line end the number before it may lack digits.
    if (lines.size() < LowerRight || (lines.size() == LowerRight && !text.value.ends_with('\n')))
        return TooShort(file);
    const auto lowerLeft = ParseCorner(lines[LowerLeft]);
    const auto upperRight = ParseCorner(lines[UpperRight]);
    if (!lowerLeft || !upperRight)
        return qv::UnusableGeoreference(file, "Plik zawiera błędne liczby."_pl);
    // Corners "1000 2000" and "1200 2400" with 100 rows and 200 columns give left 2000, bottom
    // 1000, width 400 / 200 = 2 and height 200 / 100 = 2. Exchanged corners give negative pixels
    // and a size of 0 gives no finite ones; IsValid() refuses both.
    const qv::PqgDescription description{HeaderOf(lines),
                                         {lowerLeft->y, lowerLeft->x, (upperRight->y - lowerLeft->y) / size.columns,
                                          (upperRight->x - lowerLeft->x) / size.rows}};
    if (!description.place.IsValid())
        return qv::UnusableGeoreference(file, "Plik zawiera błędne liczby."_pl);
    return std::optional(description);
}

CQvError IMGSavePQGParameterFile(const fs::path& raster, const CQvUcs& ucs, const qv::RasterSize& size,
                                 const IMGGeoreference& place, const std::optional<qv::PqgHeader>& header)
{
    std::string text;
    if (header) {
        // The system name inside the header is not used: the second line comes from `ucs`.
        const std::string fileName = header->fileName.empty() ? header->rasterName + ".tif" : header->fileName;
        for (const std::string_view line :
             {std::string_view(fileName), qv::PqgSystemName(ucs), std::string_view(header->rasterName),
              std::string_view(header->description)})
            text.append(line) += '\n';
    } else {
        const fs::path file = qv::FindBeside(raster, ".pqg");
        const auto old = ReadText(file);
        if (old.IsError())
            return old.error;
        const auto lines = LinesOf(old.value);
        // A missing file has no lines, so it ends here too and none is created.
        if (lines.size() < headerLines)
            return TooShort(file);
        for (std::size_t i = 0; i < headerLines; ++i)
            text.append(lines[i]) += '\n';
    }
    // The corners are the outer edges of the picture, not pixel centres, which is what the
    // division by rows and columns in the load expects.
    const double top = place.bottom + size.rows * place.pixelHeight;
    const double right = place.left + size.columns * place.pixelWidth;
    // No line end follows the last corner; the load accepts this because it does not use that
    // line.
    text += FormatCorner(place.bottom, place.left) + "\n" + FormatCorner(top, place.left) + "\n" +
            FormatCorner(top, right) + "\n" + FormatCorner(place.bottom, right);
    // Looked up again so that an existing file is replaced under the letter case it has.
    return qv::WriteTextFile(qv::FindBeside(raster, ".pqg"), text).SetErrFileAndLine();
}
