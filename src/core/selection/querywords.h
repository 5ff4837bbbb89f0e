// The comparisons of queries as they are written, and in the words of the user.
#pragma once

#include "core/selection/query.h"

namespace qv {

struct QueryComparison
{
    QueryOperator comparison;
    std::string_view sign;
    std::string_view word;
};
inline constexpr QueryComparison QueryComparisons[] = {{QueryOperator::Equal, "=", "="},
                                                       {QueryOperator::Less, "<", "<"},
                                                       {QueryOperator::LessOrEqual, "<=", "<="},
                                                       {QueryOperator::Greater, ">", ">"},
                                                       {QueryOperator::GreaterOrEqual, ">=", ">="},
                                                       {QueryOperator::NotEqual, "<>", "<>"},
                                                       {QueryOperator::Like, "LIKE", "JAK"}};

} // namespace qv
