/*
 * Decides from the flags of an object whether it appears on the map and whether one change colour
 * replaces its own colours; inactive objects and originals appear only through such a colour.
 */
#include "core/presentation/mapoptions.h"

namespace qv {

std::optional<Colour> GetChangeColor(const MapObject& object, const MapOptions& options)
{
    const auto when = [&](bool isColoured, Colour colour) {
        return options.colourChanges && isColoured ? std::optional(colour) : std::nullopt;
    };
    const bool isEntered = object.flags.Has(ObjectFlag::Entered);
    const bool isChanged = object.flags.HasAny(AnyChange);
    // Tested before `active`, so an inactive original gets the colour of originals, not that of
    // removed objects.
    if (object.flags.Has(ObjectFlag::Original))
        return when(options.colourOriginal, options.original);
    // An inactive object that was neither entered nor changed gets no colour, which makes IsShown
    // hide it.
    if (!object.active)
        return when(options.colourRemoved && (isEntered || isChanged), options.removed);
    return isEntered ? when(options.colourEntered, options.entered)
                     : when(options.colourChanged && isChanged, options.changed);
}

bool IsShown(const MapObject& object, const MapOptions& options)
{
    if (!object.code || object.IsVertexPoint() || object.Kind() == ObjectKind::Info || !object.code->settings.visible ||
        object.flags.Has(ObjectFlag::Erased))
        return false;
    const bool isPresent = object.active && !object.flags.Has(ObjectFlag::Original);
    return isPresent || GetChangeColor(object, options).has_value();
}

} // namespace qv
