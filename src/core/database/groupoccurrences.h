// Some fields form groups that an object may repeat; the fields of one repetition share an occurrence number.
#pragma once

#include "core/database/mapobject.h"

// Renumbers the repetitions of each group without gaps, in their order.
void CompactGroupOccurrences(MapObject& object);
// A value and a reason for having none exclude each other: the value stays.
void DropContradictedNilReasons(MapObject& object);
