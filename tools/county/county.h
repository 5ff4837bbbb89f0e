// Makes jobs that look like real ones: a village for new users to look around in, and whole counties to measure with.
#pragma once

#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"

#include <memory>

// The demonstration code set, bound to the centre of the made-up county.
std::unique_ptr<CGCodeRegister> LoadDemoRegister(const std::filesystem::path& registerFile);

// Both fill an empty database: with the village of the demonstration job, or with villages and all the fields between
// them until there are so many objects, not counting plain vertex points.
CQvError MakeDemoJob(CGDatabase& database);
CQvError MakeCounty(CGDatabase& database, std::size_t objectCount);
