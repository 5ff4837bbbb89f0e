// The own drawing primitives of an object in a job file: elements of their kinds, one behind the other.
#pragma once

#include "core/database/ownprimitives.h"
#include "core/exchange/pqf/jobstream.h"

namespace qv {

// Reads to the end of the bytes; the reader turns invalid when an element does not fit.
CPrimObjContainer ReadOwnPrimitives(JobReader& stream);
void WriteOwnPrimitives(JobWriter& stream, const CPrimObjContainer& primitives);
void AddNames(NameTable& names, const CPrimObjContainer& primitives);

} // namespace qv
