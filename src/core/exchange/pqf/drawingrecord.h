// The drawing of the job in a job file: block definitions, line patterns, layers and free elements.
#pragma once

#include "core/database/jobdrawing.h"
#include "core/exchange/pqf/jobstream.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/qverror.h"

namespace qv {

// Each reads `count` records into the drawing; the stream turns invalid when they are damaged.
void ReadBlockDefs(JobReader& stream, std::size_t count, JobDrawing& drawing);
void ReadLinePatterns(JobReader& stream, std::size_t count, JobDrawing& drawing);
void ReadLayers(JobReader& stream, std::size_t count, JobDrawing& drawing);
// Blocks are looked up in the symbols of the register first. Gives the number of elements left out because they lie
// nowhere.
std::size_t ReadElements(JobReader& stream, std::size_t count, int version, const CGCodeRegister& codeRegister,
                         JobDrawing& drawing);

void WriteBlockDefs(JobWriter& stream, const JobDrawing& drawing);
void WriteLinePatterns(JobWriter& stream, const JobDrawing& drawing);
void WriteLayers(JobWriter& stream, const JobDrawing& drawing);
// False when nothing was written: readers take an empty element for damage.
bool WriteElement(JobWriter& stream, const JobDrawing::Element& element);

void AddNames(NameTable& names, const JobDrawing::Element& element);

} // namespace qv
