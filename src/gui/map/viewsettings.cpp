/*
 * Loads the map view's settings from the settings store, writes back the entries that were
 * changed, and copies the colouring of changes into the map options. Load starts from the defaults
 * of the structure and replaces them only with what the store holds in a usable form. SaveChanges
 * compares with an earlier copy, so a caller has to keep the settings as they were before the
 * editing.
 */
#include "gui/map/viewsettings.h"

#include "qvcommon/files/settings.h"
#include "qvcommon/text/qttext.h"

#include <array>
#include <cstring>

namespace qv {

namespace {

constexpr std::string_view section = "Settings";
constexpr std::string_view backgroundName = "BkColor";
constexpr std::string_view fontName = "ViewFont";
constexpr std::string_view pickSquareName = "SelRectSize";
constexpr std::string_view changeColourName = "ChngColorParam";

// Flags, then the colours of entered, changed, removed and original objects. The oldest settings end before the last.
using ChangeColours = std::array<std::uint32_t, 5>;
constexpr std::size_t oldSize = 4 * sizeof(std::uint32_t);

// The order is the stored format: Load reads the values back by index, so both have to change
// together.
ChangeColours ColoursOf(const ViewSettings& settings)
{
    return {settings.changeColouring.ToBits(), settings.entered.value, settings.changed.value, settings.removed.value,
            settings.original.value};
}

} // namespace

ViewSettings ViewSettings::Load(const Settings& store)
{
    ViewSettings settings;
    // Only the low 24 bits make a colour: a stored 0x12FFFFFF is read as 0xFFFFFF.
    settings.background.value =
        static_cast<std::uint32_t>(store.GetNumber(section, backgroundName).value_or(settings.background.value)) &
        0xFFFFFF;
    settings.largePickSquare = store.GetNumber(section, pickSquareName).value_or(0) != 0;
    // A text that QFont cannot read leaves the default font, since it is parsed into a font of its
    // own first.
    if (const auto text = store.GetText(section, fontName))
        if (QFont font; font.fromString(ToQt(*text)))
            settings.font = font;
    const auto bytes = store.GetBytes(section, changeColourName);
    // A block of 20 or 16 bytes is taken. With another length all five values keep their defaults.
    if (bytes && (bytes->size() == sizeof(ChangeColours) || bytes->size() == oldSize)) {
        // A block of 16 bytes overwrites the first four values only, so the colour of original
        // objects stays at its default from here.
        ChangeColours values{0, 0, 0, 0, settings.original.value};
        std::memcpy(values.data(), bytes->data(), bytes->size());
        settings.changeColouring = Flags<ChangeColouring>::FromBits(values[0]);
        settings.entered = {values[1]};
        settings.changed = {values[2]};
        settings.removed = {values[3]};
        settings.original = {values[4]};
    }
    return settings;
}

void ViewSettings::SaveChanges(const ViewSettings& before, Settings& store) const
{
    if (background != before.background)
        store.SetNumber(section, backgroundName, background.value);
    if (largePickSquare != before.largePickSquare)
        store.SetNumber(section, pickSquareName, largePickSquare);
    if (font != before.font)
        store.SetText(section, fontName, FromQt(font.toString()));
    // Flags and colours share one entry, so a change of one of them writes all five.
    if (const ChangeColours colours = ColoursOf(*this); colours != ColoursOf(before))
        store.SetBytes(section, changeColourName, std::as_bytes(std::span(colours)));
}

void ViewSettings::ColourChangesIn(MapOptions& options) const
{
    options.colourChanges = changeColouring.Has(ChangeColouring::On);
    options.colourEntered = changeColouring.Has(ChangeColouring::Entered);
    options.colourChanged = changeColouring.Has(ChangeColouring::Changed);
    options.colourRemoved = changeColouring.Has(ChangeColouring::Removed);
    options.colourOriginal = changeColouring.Has(ChangeColouring::Original);
    options.entered = entered;
    options.changed = changed;
    options.removed = removed;
    options.original = original;
}

} // namespace qv
