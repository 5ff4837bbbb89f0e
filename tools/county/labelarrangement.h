// Moves labels of a finished job aside where they would cover each other, and hides those that find no room, as a
// surveyor does before a map goes out.
#pragma once

#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"

// For the map scales from 1:250 to 1:2000. The database stands on the register, which ends in the scale of the job.
void ArrangeLabels(CGDatabase& database, CGCodeRegister& codes);
