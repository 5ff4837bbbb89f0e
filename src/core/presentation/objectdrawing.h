// Makes the display list of an object: everything that the map, paper, hit tests and exports show of it.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/mapoptions.h"
#include "core/presentation/objectpresentation.h"
#include "core/presentation/symbolcopies.h"

namespace qv {

// `symbols` may be shared by the lists that one thread makes.
DisplayList DrawObject(const CGDatabase& database, const MapObject& object, const ObjectPresentation& presentation,
                       const MapOptions& options, const TextMeasure& measure,
                       const std::shared_ptr<SymbolCopies>& symbols);

// The lines and areas alone, from BuildOutlinePresentation.
DisplayList DrawOutlines(const CGDatabase& database, const MapObject& object, const ObjectPresentation& presentation,
                         const MapOptions& options, const TextMeasure& measure,
                         const std::shared_ptr<SymbolCopies>& symbols);

// What some elements of the job's own drawing cover, those on hidden layers left out.
CQvRect ExtentOfElements(const CGDatabase& database, std::span<const JobDrawing::Element> elements,
                         const TextMeasure& measure);

} // namespace qv
