#include "core/presentation/drawkeys.h"

#include "core/presentation/symbols.h"
#include "core/register/presentation.h"

namespace qv {

namespace {

// Changed objects in their colours lie above all others.
constexpr std::int32_t aboveAll = 0x100000;
// Areas that hide the ground lie below everything.
constexpr std::int32_t belowAll = -0x100000;
// Points without a symbol are found most easily on top.
constexpr std::int32_t withoutSymbol = 32767;

std::int32_t OrderOf(const CGDatabase& database, const MapObject& object)
{
    const CodePresentation& presentation = object.code->presentation;
    if (object.Kind() == ObjectKind::Area && object.code->flags.Has(CodeFlag::Blanking))
        return belowAll;
    if (object.Kind() != ObjectKind::Point)
        return presentation.drawingOrder;
    const std::vector<OBJSYMBSTC> symbols = BuildCodePresentation(database, object);
    return symbols.empty() || !symbols.front().drawn ? withoutSymbol
                                                     : presentation.drawingOrder + symbols.front().primitive->parameter;
}

DrawKind KindOf(const MapObject& object)
{
    static constexpr DrawKind kinds[3][3] = {
        {DrawKind::OriginalPoint, DrawKind::OriginalLine, DrawKind::OriginalArea},
        {DrawKind::RemovedPoint, DrawKind::RemovedLine, DrawKind::RemovedArea},
        {DrawKind::Point, DrawKind::Line, DrawKind::Area},
    };
    const int state = object.flags.Has(ObjectFlag::Original) ? 0 : object.active ? 2 : 1;
    return kinds[state][object.Kind() == ObjectKind::Point ? 0 : object.Kind() == ObjectKind::Line ? 1 : 2];
}

} // namespace

DrawKey KeyOf(const CGDatabase& database, const MapObject& object, const MapOptions& options)
{
    const std::int32_t above = GetChangeColor(object, options) ? aboveAll : 0;
    return {OrderOf(database, object) + above, KindOf(object), object.handle};
}

// A changed area is coloured above everything, but hides only what it always hid.
DrawKey BlankingKey(const CGDatabase& database, const MapObject& area)
{
    return {OrderOf(database, area) - 1, DrawKind::Blanking, area.handle};
}

} // namespace qv
