// What commands draw into the job besides its objects: marks of the selection, frames of map sheets, construction
// lines. Each lies on a layer by which it is found again.
#pragma once

#include "core/database/gdatabase.h"

#include <optional>
#include <span>
#include <string_view>

class CTesseraDoc;

namespace qv {

class Workplace;

// No handle for what cannot be seen: a line of one point, an empty text, a place that is not set.
PRIMHANDLE AddToDrawing(CTesseraDoc& document, std::string_view layer, JobDrawing::Element element);
std::vector<PRIMHANDLE> AddToDrawing(CTesseraDoc& document, std::string_view layer,
                                     std::vector<JobDrawing::Element> elements);
void RemoveFromDrawing(CTesseraDoc& document, std::span<const PRIMHANDLE> elements);
void RemoveLayerFromDrawing(CTesseraDoc& document, std::string_view layer);

// The outline of a line or area, a cross on a point; nothing for an object without a place.
std::optional<JobDrawing::Element> MarkOf(const CGDatabase& database, const MapObject& object, Colour colour);

// The same line of writing, turned so that nobody reads it upside down.
double UprightAngle(double angle);

void RegisterDrawingCommands(qv::Workplace& place);

} // namespace qv
