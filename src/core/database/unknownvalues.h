// Values of fields that the code set lacks: centres get new fields each year, and offices the new set on different
// days. Such values stay with their object, out of sight, under the names that exchange files give them: a value, its
// description and the reason for having none are lines of their own there, and only the set could tell what belongs
// together.
#pragma once

#include "core/database/mapobject.h"
#include "core/register/coderegister.h"

#include <functional>
#include <string_view>
#include <vector>

namespace qv {

// Attributes with a description or a reason for having no value, as exchange files name their parts.
inline constexpr std::string_view ValueEnding = ".n", DescriptionEnding = ".d", NilEnding = ".v";

// What the program's own files hold of a text.
inline constexpr std::size_t LongestUnknownValue = 4000;

struct UnknownName
{
    explicit UnknownName(std::string_view name);

    std::string_view stem, ending; // without one of those endings the stem is all
};

std::vector<ATTRVALSTC> UnknownValues(const MapObject& object);
bool HaveSameUnknownValues(const MapObject& a, const MapObject& b);
// `object` with those of another version of it in place of its own. Another code has no place for them.
MapObject WithUnknownValuesOf(MapObject object, const MapObject& version);
// Two versions of what was `common`: each field as the side has it that changed it, for the surveyor may have done so
// with another code set. Where both did, or nobody knows what both began with, `first` counts.
MapObject WithJoinedUnknownValues(MapObject object, const MapObject* common, const MapObject& first,
                                  const MapObject& second);

// Values that wait under such names become those of their fields where the set knows these.
void SettleUnknownValues(const CGCodeRegister& codes, const CODESTC& code, ObjectParts& parts,
                         const std::function<PooledText(std::string_view)>& keepText);

} // namespace qv
