// What an imported file may change in the open job, apart from objects.
#pragma once

#include "core/database/jobdata.h"

namespace qv {

// Only what the job lacks: whoever imports a colleague's file goes on where he was, and loses none of the places and
// streets that he got from the centre. The place is one thing, since a sheet of another village would be wrong.
JobData JobAfterImport(JobData own, const JobData& ofFile);

} // namespace qv
