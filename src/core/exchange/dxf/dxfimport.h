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
    std::size_t fills = 0;                      // are left out, since they would hide the map
    std::size_t misplaced = 0;                  // lie where no map can show them
    std::size_t faulty = 0;                     // could not be read, or name a block that the drawing lacks
    std::size_t shortened = 0;                  // texts of which the map shows the beginning
    std::map<std::string, std::size_t> leftOut; // kinds of elements that the map has no form for, dimensions say
    CQvRect extent;                             // without single elements far away
};

// What was read before an error or a stop by the user stays, and the report comes with the error. The user is asked
// about each element that cannot be used until he wants to see no more of them.
Result<DxfImportReport> ImportDxf(CGDatabase& database, const std::filesystem::path& path, OperationHost& host);

} // namespace qv
