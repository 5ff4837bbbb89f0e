// How data get into the open job. An update from the centre changes many objects at once, also those that nobody
// looks at: the surveyor hears how many before it begins.
#pragma once

#include "gui/shell/workplace.h"

#include <filesystem>

namespace qv {

// Cancelled when the surveyor does not want the update, or gives it up; the map is then as it was, and he knows it.
CQvError ImportIntoJob(Workplace& place, const std::filesystem::path& file);

// The same for changes that just came from the centre. `occasion` begins the question.
CQvError ImportChanges(Workplace& place, const std::filesystem::path& file, const QString& occasion);

} // namespace qv
