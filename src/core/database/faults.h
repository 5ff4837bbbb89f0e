// The numbers of the faults of objects. Reports name them, so they stay as they are.
#pragma once

#include "qvcommon/base/qverror.h"

namespace qv {

// Of an operation on an object that was erased meanwhile.
CQvError ErasedObject(std::source_location where = std::source_location::current());

} // namespace qv

namespace qv::faults {

inline constexpr int ObjectIsGone = 200; // or may not be changed as it is
inline constexpr int PointIsGone = 201;
inline constexpr int PartnerIsGone = 202;
inline constexpr int RelationNotAllowed = 203;
inline constexpr int WrongPosition = 204;
inline constexpr int WrongSecondPosition = 227;
inline constexpr int WrongValue = 232;
inline constexpr int MissingValue = 233;
inline constexpr int RightMissing = 234;
inline constexpr int WrongNumberOfRelations = 235;

} // namespace qv::faults
