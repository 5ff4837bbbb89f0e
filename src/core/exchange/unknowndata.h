// What a data file holds and the code set does not know. It stays with its objects; the user is told of it.
#pragma once

#include "core/database/mapobject.h"
#include "core/register/coderegister.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

// The field or relation, and the number of its values.
using UnknownCounts = std::map<std::string, std::size_t>;

// A value with its description counts as one.
void CountUnknown(UnknownCounts& counts, const MapObject& object);
void CountUnknownRelation(UnknownCounts& counts, std::string_view relation);
void AddCounts(UnknownCounts& counts, const UnknownCounts& further);
// A line for each.
std::vector<std::string> DescribeUnknown(const UnknownCounts& counts);

// Behind the message of an unknown code: the same file may read well with another set.
std::string NameCodeSet(const CGCodeRegister& codeRegister);

} // namespace qv
