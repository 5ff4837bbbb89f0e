// What a data file holds and the code set does not know. It stays with its objects; the user is told of it.
#pragma once

#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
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

// What the centre has of that: its own objects tell, as it sent them.
class UnknownAtCentre
{
public:
    UnknownAtCentre() = default;
    explicit UnknownAtCentre(const CGDatabase& database);

    bool HasField(const CODESTC& code, const FIELDDEFSTC& field) const;
    bool HasRelation(const RELATIONSTC& relation) const { return relations_.contains(&relation); }

private:
    std::set<std::pair<const CODESTC*, std::string_view>> fields_; // by their stem, which the register keeps
    std::set<const RELATIONSTC*> relations_;
};

// Behind the message of an unknown code: the same file may read well with another set.
std::string NameCodeSet(const CGCodeRegister& codeRegister);

} // namespace qv
