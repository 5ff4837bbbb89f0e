// Finds what an object has in common with others though it should be its own.
#pragma once

#include "core/database/gdatabase.h"

#include <functional>

enum class Duplicate : std::uint8_t
{
    Number = 0x1,
    PreviousNumber = 0x2,
    Position = 0x4,
    Shape = 0x8,
    Identifier = 0x10 // of a parcel
};
QV_FLAG_OPERATORS(Duplicate)

struct FoundDuplicates
{
    qv::Flags<Duplicate> kinds;
    CQvError error; // says all of them
};
// The object may be an edited copy; it is not compared with its own record, nor with those that do not count. A number
// is taken only within its precinct. What the object had in common with others `before` is not found again.
FoundDuplicates CheckObjectDuplicates(const CGDatabase& database, const MapObject& object,
                                      const std::function<bool(OBJHANDLE other)>& counts = {},
                                      const MapObject* before = nullptr);

// An error when an active point, other than a plain vertex point, lies there already.
CQvError CheckPointExists(const CGDatabase& database, const CQvPoint2& position);
