// What the user is asked before objects go into a file.
#pragma once

#include "core/exchange/jobfiles.h"

#include <optional>
#include <span>
#include <string>

namespace qv {

// Analyses the objects, or all of the job. Cancelled when the user would rather mend them first.
CQvError AskAboutFaults(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection,
                        OperationHost& host);
// Whether there is a relation of which both ends are written.
bool HasObjectRelations(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection);
// Asks before they go into a file of a format that holds none.
CQvError AskAboutRelations(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection,
                           OperationHost& host);

// What of a job a file has no place for.
struct FileLosses
{
    std::size_t drawing = 0; // elements, but for marks
    std::size_t rasters = 0;
    std::size_t edgeLengths = 0; // areas that show theirs

    bool IsAny() const { return drawing + rasters + edgeLengths > 0; }
    // Whoever knows of these learns nothing from the others.
    bool Cover(const FileLosses& others) const
    {
        return others.drawing <= drawing && others.rasters <= rasters && (edgeLengths > 0 || others.edgeLengths == 0);
    }
};
FileLosses FindLosses(const CGDatabase& database, const std::filesystem::path& file);
CQvError AskAboutLosses(const FileLosses& losses, const std::filesystem::path& file, OperationHost& host);

} // namespace qv
