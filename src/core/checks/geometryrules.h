// Checks the place of a point, or the shape of a line or area.
#pragma once

#include "core/checks/objectanalysis.h"

AnalysisFinding CheckObjectGeometry(const CGDatabase& database, const MapObject& object,
                                    const MapObject* editedPoint = nullptr, std::span<const OBJHANDLE> replaced = {});
