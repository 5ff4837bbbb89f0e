// Chosen objects as a drawing that shows what the map shows. Each code has a layer of its own, and another one, ending
// in "_O", for its labels.
#pragma once

#include "core/database/gdatabase.h"
#include "core/presentation/mapoptions.h"
#include "core/presentation/objectpresentation.h"

#include <filesystem>
#include <map>
#include <span>
#include <string>
#include <vector>

namespace qv {

class OperationHost;

struct DxfExportOptions
{
    bool usesRegulationNames = false; // for layers, where the register knows them
    bool transparentObjects = false;  // what lies below objects and symbols is seen
    bool transparentLabels = false;
    MapOptions map;
    std::map<OBJHANDLE, std::vector<OBJDESCSTC>> arrangedLabels; // for the map only, in place of the objects' own
    std::string font = "Arial";                                  // of labels
    bool isItalic = false;
};

// With the objects goes the frame of the map sheet that the job shows.
CQvError ExportDxf(const CGDatabase& database, std::span<const OBJHANDLE> objects, const std::filesystem::path& path,
                   const DxfExportOptions& options, const TextMeasure& measure, OperationHost& host);

} // namespace qv
