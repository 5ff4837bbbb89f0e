// When the documentation centre takes the changes of a job, and the message when it does not.
#pragma once

#include "core/database/jobdata.h"
#include "qvcommon/base/qverror.h"

namespace qv {

// Between two submissions lie twelve hours.
CQvError CheckTimeOfExport(const JobData& job, int officeIndex, const CQvDateTime& now);
std::string UnknownJobMessage(std::string_view jobIdentifier, int officeIndex);
// By the state that the centre reported last.
CQvError CheckStateForExport(const JobData& job, int officeIndex);

} // namespace qv
