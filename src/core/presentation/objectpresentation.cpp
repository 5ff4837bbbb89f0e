/*
 * Derives what an object shows from its code, its placements and the current scale.
 * BuildPresentation starts from the outline presentation and adds labels, the full set of symbols
 * and the name, so a change to the outline shows in both. A placement counts only if it carries
 * the name of the database's present scale.
 */
#include "core/presentation/objectpresentation.h"

#include "core/attributes/objectdescformat.h"
#include "core/presentation/labels.h"
#include "core/presentation/ownform.h"
#include "core/presentation/symbols.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace qv {

namespace {

Colour ColourOf(const CGDatabase& database, const MapObject& object)
{
    const CODESTC& code = *object.code;
    if (code.colourFormat.IsEmpty())
        return code.settings.colour;
    // Compared as long long, because 4294967295 cut to 32 signed bits would look like -1, which
    // selects the code's own colour.
    const long long number = LeadingInteger(FormatObject(database, object, code.colourFormat).value);
    return number == -1 ? code.settings.colour : Colour{static_cast<std::uint32_t>(number)};
}

const SYMBPLACESTC* FindPlacement(const CGDatabase& database, const MapObject& object, SYMBPLACESTC::Kind kind)
{
    const PartList<SYMBPLACESTC> placements = object.Parts().symbolPlacements;
    const auto found = std::ranges::find_if(placements, [&](const SYMBPLACESTC& placement) {
        return placement.kind == kind && placement.scaleName == database.GetScaleName();
    });
    return found == placements.end() ? nullptr : &*found;
}

// The placement's flag and the code's display setting both say that the area is transparent.
bool IsTransparent(const CGDatabase& database, const MapObject& object)
{
    constexpr std::uint8_t displayValue = 2;
    // A placement decides alone, even against the code: flags of 1 give 1 & 2 = 0, so the area is
    // opaque although display may be odd.
    if (const SYMBPLACESTC* placement = FindPlacement(database, object, SYMBPLACESTC::Kind::DisplayFlag))
        return (placement->flags & displayValue) != 0;
    return (object.code->presentation.display & 1) != 0;
}

bool FillsArea(const CODEPRIMITIVESTC& primitive)
{
    // Tests for equality, so a primitive that is placed in another way as well does not count as a
    // fill.
    return primitive.placement == SymbolPlacements(SymbolPlacement::Fill);
}

} // namespace

std::string BuildObjectName(const CGDatabase& database, const MapObject& object)
{
    return FormatObjectName(database, object);
}

ObjectPresentation BuildPresentation(const CGDatabase& database, const MapObject& object)
{
    if (!object.code)
        return {};
    ObjectPresentation presentation;
    if (object.Kind() != ObjectKind::Info) {
        presentation = BuildOutlinePresentation(database, object);
        presentation.labels = BuildDescriptions(database, object);
        // Replaces the symbols from the outline, which were fills only.
        presentation.symbols = BuildCodePresentation(database, object);
    }
    presentation.name = BuildObjectName(database, object);
    return presentation;
}

// The object must have a code, which ColourOf reads at once.
ObjectPresentation BuildOutlinePresentation(const CGDatabase& database, const MapObject& object)
{
    ObjectPresentation presentation;
    presentation.colour = ColourOf(database, object);
    if (std::ranges::any_of(object.code->presentation.primitives, FillsArea)) {
        presentation.symbols = BuildCodePresentation(database, object);
        std::erase_if(presentation.symbols, [](const OBJSYMBSTC& symbol) { return !FillsArea(*symbol.primitive); });
    }
    presentation.ownForm = BuildPrimitivePresentation(database, object, presentation.colour);
    // The presence of the placement is enough; its flags are not read.
    presentation.onlyOwnForm = FindPlacement(database, object, SYMBPLACESTC::Kind::OwnPrimitives) != nullptr;
    presentation.blanksInterior = !IsTransparent(database, object);
    return presentation;
}

} // namespace qv
