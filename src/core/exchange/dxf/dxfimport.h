// Lays a drawing on the map: lines, texts, points and symbols on layers of their own. No map objects are made of it.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/dxf/dxflayers.h"

#include <filesystem>
#include <map>
#include <string>

namespace qv {

class OperationHost;

struct DxfImportReport
{
    std::size_t added = 0;
    std::size_t repeated = 0;  // of them: lie where the layer had one of the same size already
    std::size_t fills = 0;     // are left out, since they would hide the map
    std::size_t misplaced = 0; // lie where no map can show them
    std::size_t faulty = 0;    // could not be read, or name a block that the drawing lacks
    std::size_t shortened = 0; // texts of which the map shows the beginning
    std::size_t farOff = 0;    // are left out, since the map could not show them with the rest
    CQvPoint2 firstFarOff;
    std::map<std::string, std::size_t> leftOut; // kinds of elements that the map has no form for, dimensions say
    bool isCutShort = false;                    // after a faulty one the user did not want the rest
    CQvRect extent;
};

// Of a drawing that is damaged at its end, what stands before stays, and a warning tells of it. The user may keep what
// there is when an element cannot be used; a stopped import takes itself back.
Result<DxfImportReport> ImportDxf(CGDatabase& database, const std::filesystem::path& path, OperationHost& host);

} // namespace qv
