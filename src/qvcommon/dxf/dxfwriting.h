// Writes drawing elements as the file has them.
#pragma once

#include "qvcommon/dxf/dxfentities.h"
#include "qvcommon/dxf/dxfoutput.h"

#include <compare>
#include <cstdint>

namespace qv {

// Nothing is written for what cannot be seen: lines of one point, fills without area.
void WriteDxfEntity(DxfOutput& out, const CQvDxfEntity& entity);

// By level; at the same level surfaces lie below lines, symbols, fills and texts.
struct DxfDrawingOrder
{
    std::int16_t level = 0;
    std::uint8_t kind = 0;

    friend auto operator<=>(const DxfDrawingOrder&, const DxfDrawingOrder&) = default;
};
DxfDrawingOrder DrawingOrderOf(const CQvDxfEntity& entity);

} // namespace qv
