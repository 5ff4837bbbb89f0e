// What a data file holds and the code set has no place for. Saved with this set, the job would lose it for good.
#pragma once

#include "core/register/coderegister.h"
#include "qvcommon/base/qverror.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

// The field or relation, and the number of its values.
using LostValues = std::map<std::string, std::size_t>;

std::string LostField(std::string_view field, const CODESTC& code);
std::string LostRelation(std::string_view relation);
std::vector<CQvError> ErrorsOf(const LostValues& lost);

// Behind the message of an unknown code or field: the same file may read well with another set.
std::string NameCodeSet(const CGCodeRegister& codeRegister);

} // namespace qv
