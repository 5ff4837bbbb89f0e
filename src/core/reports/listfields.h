// What a list of objects may have as columns.
#pragma once

#include "core/database/gdatabase.h"

#include <span>
#include <string>
#include <vector>

struct CReportFld
{
    enum class Kind : std::uint8_t
    {
        Object = 0,
        Vertex = 1 // of the points of lines and areas
    };

    std::string path; // as the user chooses it
    std::string key;  // of the field; "_Lp.", "_Bok" and "_Typ" are the list's own
    std::string group;
    std::string label;
    Kind kind = Kind::Object;
    FieldType type = FieldType::Text;
    int unit = 0;
    int decimals = 0;
    bool isSummed = false;
    bool hasLegend = false; // values from a list are explained below the table
};

namespace qv {

// Every field that one of the objects can have, once, in the order of the register; then those of vertices.
std::vector<CReportFld> CollectReportFields(const CGDatabase& database, std::span<const OBJHANDLE> objects);

} // namespace qv
