// Selection queries: a small language, a little like SQL, in which users save what they look for.
//
//     SELECT * FROM "Budynki" WHERE _number LIKE '1%' AND KIND = '01' ORDER BY _number,KIND DESC
//
// AND and OR group from the right and bind alike: P AND Q OR R means P AND (Q OR R).
#pragma once

#include "core/database/objecttypes.h"
#include "core/register/codes.h"
#include "qvcommon/base/result.h"

#include <string>
#include <string_view>
#include <vector>

class CGCodeRegister;

// The numbers are those of the dialogs.
enum class QueryOperator : std::uint8_t
{
    Equal = 0,
    Less = 1,
    LessOrEqual = 2,
    Greater = 3,
    GreaterOrEqual = 4,
    NotEqual = 5,
    Like = 6,
};

// What stands between a condition and the next one.
enum class QueryConnector : std::uint8_t
{
    And = 0,
    Or = 1,
    None = 2,
};

struct QUERYCONDSTC
{
    const FIELDDEFSTC* field = nullptr;
    QueryOperator comparison = QueryOperator::Equal;
    std::string value;                     // of real numbers in the base unit, as objects hold them
    NILREASON nilReason = NILREASON::None; // asked for in place of a value
    QueryConnector connector = QueryConnector::None;
};

struct QUERYSTC
{
    const CATEGORYSTC* category = nullptr;
    const TABLESTC* table = nullptr; // with a category, the table of all groups
    std::vector<QUERYCONDSTC> conditions;
    std::vector<const FIELDDEFSTC*> sortFields;
    bool descending = false;
};

// Groups that hold the vertex point know no category of their own, but their category knows them.
bool BelongsTo(const CODESTC& code, const CATEGORYSTC& category);

// Reads a query; RunSelectQuery runs it.
qv::Result<QUERYSTC> ExecuteSelect(const CGCodeRegister& codeRegister, std::string_view text);
// Writes it back, in a form that reads the same.
std::string QueryGetSelectText(const QUERYSTC& query);
// The conditions in words, one a line.
std::string QueryGetFilterText(const QUERYSTC& query, bool oneLine = false);
