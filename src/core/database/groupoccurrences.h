// Some fields form groups that an object may repeat; the fields of one repetition share an occurrence number.
#pragma once

#include "core/database/mapobject.h"

#include <map>
#include <string>
#include <string_view>

// The groups that the values of an object belong to. A field that the code set lacks goes with the group that the
// object repeats as often: nothing else tells what a flat loses when another one goes.
class GroupsOfValues
{
public:
    explicit GroupsOfValues(const PartsView& parts);

    std::string_view operator()(const FIELDDEFSTC& field) const;

private:
    std::map<const FIELDDEFSTC*, std::string_view> ofUnknown_;
};

// Renumbers the repetitions of each group without gaps, in their order.
void CompactGroupOccurrences(MapObject& object);
// A value and a reason for having none exclude each other: the value stays.
void DropContradictedNilReasons(MapObject& object);
