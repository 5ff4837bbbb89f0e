/*
 * Reads the settings of a document from the store and writes back those that differ from an
 * earlier state. Both directions walk through the same visitor functions, which pair each stored
 * name with its member, so loading and saving cannot drift apart. Load begins with the defaults
 * and replaces what it finds in a usable form, then brings numbers into their ranges. SaveChanges
 * needs the settings as they were before the user's changes; a value equal to the old one is not
 * written.
 */
#include "gui/map/documentsettings.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/files/settings.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <map>

namespace {

constexpr std::string_view section = "Settings";

// One list of names serves loading and saving.
template <typename Settings, typename Visitor>
void VisitNumbers(Settings& settings, Visitor visit)
{
    // The names are keys of the store and must stay as they are spelled, or values saved earlier
    // would no longer be found. The template takes the settings as const for saving and as
    // changeable for loading.
    visit("CreateBakFile", settings.createBackup);
    visit("ShowLineWidth", settings.showLineWidths);
    visit("ShowXYPnts", settings.showPointCoordinates);
    visit("ShowInvisibleAreaEdges", settings.showInvisibleEdges);
    visit("ShowTransparentObjs", settings.showTransparentObjects);
    visit("ShowTranparentDesc", settings.showTransparentLabels);
    visit("ShowName4PntObjs", settings.showPointNames);
    visit("FullCoordPrecInExpFile", settings.fullPrecisionInExports);
    visit("HighImgQuality", settings.highImageQuality);
    visit("BaseMarkColor", settings.markColour.value);
    visit("AuxMarkColor", settings.auxiliaryMarkColour.value);
    visit("CoordXYNoDecDigit", settings.coordinateDecimals);
    visit("CoordHNoDecDigit", settings.heightDecimals);
    visit("AngleNoDecDigit", settings.angleDecimals);
    visit("AutoSaveInterval", settings.autoSaveMinutes);
}

template <typename Settings, typename Visitor>
void VisitReals(Settings& settings, Visitor visit)
{
    visit("NameHeight4PntObjs", settings.pointNameHeight);
    visit("CoordCheckPrec", settings.checkPrecision);
}

constexpr std::string_view erasedDigits = "NoDelLastDigits";
using ErasedDigits = std::array<std::int16_t, 2>; // of X and Y

} // namespace

DocumentSettings DocumentSettings::Load(const qv::Settings& store)
{
    DocumentSettings settings;
    VisitNumbers(settings, [&](std::string_view name, auto& value) {
        // A missing number leaves the default. The cast brings the stored number to the type of
        // the member, so for a bool any number but 0 means true.
        if (const auto stored = store.GetNumber(section, name))
            value = static_cast<std::remove_reference_t<decltype(value)>>(*stored);
    });
    VisitReals(settings, [&](std::string_view name, double& value) {
        const auto bytes = store.GetBytes(section, name);
        // Reals are stored as the raw bytes of a double. An entry of another length is ignored and
        // the default stays, since copying it would read too far or fill only a part.
        if (bytes && bytes->size() == sizeof(double))
            std::memcpy(&value, bytes->data(), sizeof(double));
    });
    // Both counts share one entry of 4 bytes, 2 for X and then 2 for Y; with another length
    // neither is taken.
    if (const auto bytes = store.GetBytes(section, erasedDigits); bytes && bytes->size() == sizeof(ErasedDigits)) {
        ErasedDigits digits{};
        std::memcpy(digits.data(), bytes->data(), sizeof digits);
        settings.erasedDigitsX = digits[0];
        settings.erasedDigitsY = digits[1];
    }
    // The store may hold any number, so the limits are applied after reading: 200 minutes become
    // 120, and -5 become 0.
    settings.autoSaveMinutes = std::clamp(settings.autoSaveMinutes, 0, 120);
    settings.coordinateDecimals = std::clamp(settings.coordinateDecimals, 0, 10);
    settings.heightDecimals = std::clamp(settings.heightDecimals, 0, 10);
    settings.angleDecimals = std::clamp(settings.angleDecimals, 0, 10);

    const std::string folder = store.GetText(section, "WorkPath").value_or("");
    // The text is UTF-8, as SaveChanges writes it. Going through u8string tells the path so; a
    // plain string would be read in the code page under Windows. An empty entry counts like a
    // missing one.
    settings.jobsFolder = folder.empty() ? qv::DataFolder() / "Roboty"
                                         : std::filesystem::path(std::u8string(folder.begin(), folder.end()));
    return settings;
}

void DocumentSettings::SaveChanges(const DocumentSettings& before, qv::Settings& store) const
{
    // The old values are gathered by name first, then compared with the new ones. Both visits use
    // the same names, so each look-up finds its entry.
    std::map<std::string_view, std::int64_t> numbers;
    VisitNumbers(before, [&](std::string_view name, const auto& value) { numbers[name] = value; });
    VisitNumbers(*this, [&](std::string_view name, const auto& value) {
        // Bools, colours and counts are all compared as 64-bit numbers, the form in which they are
        // stored.
        if (const std::int64_t number = value; number != numbers[name])
            store.SetNumber(section, name, number);
    });
    std::map<std::string_view, double> reals;
    VisitReals(before, [&](std::string_view name, const double& value) { reals[name] = value; });
    VisitReals(*this, [&](std::string_view name, const double& value) {
        // An exact comparison is right here: an untouched value is a copy with the same bits, and
        // even the smallest change should be kept.
        if (value != reals[name])
            store.SetBytes(section, name, std::as_bytes(std::span(&value, 1)));
    });
    // The two share an entry, so a change of one writes both.
    if (erasedDigitsX != before.erasedDigitsX || erasedDigitsY != before.erasedDigitsY) {
        const ErasedDigits digits{static_cast<std::int16_t>(erasedDigitsX), static_cast<std::int16_t>(erasedDigitsY)};
        store.SetBytes(section, erasedDigits, std::as_bytes(std::span(digits)));
    }
    // The default folder is not written as long as it is unchanged, so it goes on following
    // DataFolder.
    if (jobsFolder != before.jobsFolder) {
        // As UTF-8, since the code page may lack letters of a path.
        const std::u8string folder = jobsFolder.u8string();
        store.SetText(section, "WorkPath", std::string(folder.begin(), folder.end()));
    }
}
