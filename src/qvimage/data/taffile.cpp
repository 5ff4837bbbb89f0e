/*
 * Reads the placing of a raster from the .taf file beside it, and writes a new placing back into
 * the same section. Reading turns the scales into one unit and replaces missing keys by defaults.
 * Updating loads the section, replaces its own keys and puts the section back, always with an
 * orientation and a unit that reading takes without any conversion.
 */
#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvimage/data/georeference.h"
#include "qvimage/data/georeferencefile.h"

#include <array>
#include <utility>

namespace fs = std::filesystem;

namespace {

constexpr const char* sectionName = "RasterDrawingParams";

// The numbers of TIFF: mirrored or not, and quarter turns clockwise.
constexpr std::array<std::pair<bool, int>, 9> orientations = {
    {{false, 0}, {false, 0}, {true, 2}, {false, 2}, {true, 0}, {true, 3}, {false, 3}, {true, 1}, {false, 1}}};

// Units not listed leave the scale as it is, among them the 7 that the update writes and the 0
// that stands in for a missing key.
double UnitFactor(long long units)
{
    switch (units) {
    case 5:
        return 1000;
    case 6:
        return 100;
    case 8:
        return 0.001;
    default:
        return 1;
    }
}

} // namespace

qv::Result<std::optional<qv::TafParameters>> IMGLoadTAFParameterFile(const fs::path& raster)
{
    // A raster without such a file is no error: the caller gets an empty optional.
    if (!HasGeoreferenceFile(raster, qv::GeoreferenceFile::Taf))
        return std::optional<qv::TafParameters>();
    CQvIniFileSection section(sectionName, qv::FindBeside(raster, ".taf"));
    if (CQvError error = section.Load(); error.IsError())
        return error.SetErrFileAndLine();
    // Keeps a missing key apart from one with an empty value; the two helpers below use their
    // default only for the missing one.
    const auto text = [&](const char* key) -> std::optional<std::string> {
        const int line = section.FindLine(key);
        return line < 0 ? std::nullopt : std::optional(section.GetValue(line));
    };
    const auto real = [&](const char* key, double missing) {
        const auto value = text(key);
        return value ? qv::LeadingReal(*value) : missing;
    };
    const auto integer = [&](const char* key, long long missing) {
        const auto value = text(key);
        return value ? qv::LeadingInteger(*value) : missing;
    };
    qv::TafParameters taf;
    taf.colour = static_cast<int>(integer("Color", taf.colour));
    const long long orientation = integer("Orientation", 1);
    // The number is an index into the table: 3 gives no mirroring and two quarter turns. Entry 0
    // is never reached, and numbers outside the table leave the defaults of taf.
    if (orientation > 0 && orientation < std::ssize(orientations))
        std::tie(taf.isMirrored, taf.quarterTurns) = orientations[static_cast<std::size_t>(orientation)];
    // The axes change names here: Y of the file becomes x and X becomes y. The update swaps them
    // back, so both places must be changed together.
    taf.insertion = {real("YInsertionPoint", qv::NotSet), real("XInsertionPoint", qv::NotSet)};
    const double factor = UnitFactor(integer("Units", 0));
    // The factor also applies to a missing scale: with units 5, a scale of 2.5 becomes 2500 and no
    // scale at all becomes 1000.
    taf.scaleX = real("XScale", 1) * factor;
    taf.scaleY = real("YScale", 1) * factor;
    taf.resolutionX = real("XResolution", qv::NotSet);
    taf.resolutionY = real("YResolution", qv::NotSet);
    return std::optional(taf);
}

CQvError IMGUpdateTAFParameterFile(const fs::path& raster, const qv::TafPlace& place, const qv::RasterSize& size)
{
    CQvIniFileSection section(sectionName, qv::FindBeside(raster, ".taf"));
    // Loading comes first because the old lines are looked up in the section; when it fails,
    // nothing is written.
    if (CQvError error = section.Load(); error.IsError())
        return error.SetErrFileAndLine();
    const auto number = [](double value) { return qv::FormatGeneral(value); };
    // One scale serves both directions, and units of 7 have the factor 1, so that it is read back
    // unchanged.
    const std::pair<const char*, std::string> values[] = {
        {"Orientation", "1"},
        {"Units", "7"},
        {"XInsertionPoint", number(place.insertion.y)},
        {"YInsertionPoint", number(place.insertion.x)},
        {"XResolution", number(place.resolutionX)},
        {"YResolution", number(place.resolutionY)},
        {"XScale", number(place.scale)},
        {"YScale", number(place.scale)},
        {"Length", std::to_string(size.rows)},
        {"Width", std::to_string(size.columns)},
    };
    for (const auto& [key, value] : values) {
        if (const int old = section.FindLine(key); old >= 0)
            section.DeleteLine(old);
        section.AddLine(key, value);
    }
    return section.Insert().SetErrFileAndLine();
}
