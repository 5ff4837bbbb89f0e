// What an update from the centre would do to the open job, so that the surveyor can say no before it begins.
#pragma once

#include "core/database/gdatabase.h"

#include <filesystem>
#include <optional>
#include <string>

namespace qv {

struct UpdateSummary
{
    std::string date; // of the centre's state
    std::size_t added = 0;
    std::size_t changed = 0;
    std::size_t deleted = 0;
    std::vector<std::string> deletedWork = {}; // names of those among them that the surveyor has changed
};

// Nothing when the file is no update, or none that can be read: its import tells why.
std::optional<UpdateSummary> SummarizeUpdate(const CGDatabase& database, const std::filesystem::path& file);

} // namespace qv
