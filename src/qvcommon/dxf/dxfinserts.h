// Where the parts of a block come to lie.
#pragma once

#include "qvcommon/dxf/dxfdefinitions.h"

namespace qv {

// In a symbol the right of the drawing is up.
CQvPoint2 ToSymbol(const CQvPoint2& point);

// From the axes of a symbol to those of the map.
CQvPoint2 PlaceDxfVector(const CQvPoint2& vector, const CQvDxfBlockInsertEntity& insert);

} // namespace qv

// A text of a block where an insert puts it.
CQvDxfTextEntity PlaceDxfText(const CQvDxfBlock::Text& text, const CQvDxfBlockInsertEntity& insert);
