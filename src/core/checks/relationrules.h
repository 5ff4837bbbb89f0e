// Checks that the relations of an object lead to live objects of the right codes, and that there are as many as its
// code wants. A wrong number is only a warning.
#pragma once

#include "core/checks/objectanalysis.h"

AnalysisFinding CheckObjectRelations(const CGDatabase& database, const MapObject& object);
