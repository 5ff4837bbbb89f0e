// Makes jobs that look like real ones: a village for new users to look around in, and whole counties to measure with.
#pragma once

#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"

#include <memory>

// The demonstration code set, bound to the centre of the made-up county.
std::unique_ptr<CGCodeRegister> LoadDemoRegister(const std::filesystem::path& registerFile);

// Fills an empty database. Villages are added until they hold so many objects, not counting plain vertex points;
// the first village is always the same one.
CQvError MakeCounty(CGDatabase& database, std::size_t objectCount = 1);
