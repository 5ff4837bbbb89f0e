// The catalogue of a code register while it is read and afterwards: codes, their tables and categories, relations.
#pragma once

#include "core/register/codes.h"
#include "qvcommon/text/polish.h"

#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

namespace qv {

inline constexpr int UnknownVersion = 255;

struct Catalogue
{
    int version = UnknownVersion;
    std::string systemText = "PLANORIS V";
    std::vector<std::unique_ptr<CATEGORYSTC>> categories;
    std::vector<std::unique_ptr<TABLESTC>> tables; // those of one category together
    std::vector<std::unique_ptr<CODESTC>> codes;
    std::vector<std::unique_ptr<RELATIONSTC>> relations;
    std::unordered_set<std::string, HashNoCase, SameNoCase> skippedCodes;
    const CODESTC* vertexPointCode = nullptr;
};

// The table of all groups: it holds no codes, but every field that objects of any table may carry.
std::unique_ptr<TABLESTC> MakeAllGroupsTable(const Catalogue& catalogue);

// What follows from the whole catalogue only: the order of fields, the ends of repeatable groups and the codes
// that a point may serve as a vertex.
void CompleteCatalogue(Catalogue& catalogue);

} // namespace qv
