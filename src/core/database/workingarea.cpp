/*
 * Looks up the border within which an office's jobs may lie, in a table built into the program;
 * office number and coordinate system name must both match.
 */
#include "core/database/workingarea.h"

#include "qvcommon/text/polish.h"

#include <algorithm>

namespace qv {

namespace {

struct WorkingArea
{
    int officeIndex;
    std::string_view systemName;
    std::span<const CQvPoint3> border;
};

// The last vertex repeats the first and so closes the ring; only the first carries OuterContour.
constexpr CQvPoint3 Office63[] = {
    {5674372, 6417342, VertexFlag::OuterContour},
    {5666622, 6414783},
    {5661894, 6419831},
    {5656384, 6426906},
    {5654997, 6434798},
    {5656028, 6438211},
    {5663814, 6444716},
    {5667866, 6442441},
    {5673590, 6443508},
    {5673092, 6434478},
    {5677358, 6428576},
    {5676896, 6421822},
    {5674372, 6417342},
};

// Offices whose border nobody has given yet are not here: their jobs may lie anywhere in the system.
constexpr WorkingArea WorkingAreas[] = {
    {63, "2000_18", Office63},
};

} // namespace

std::span<const CQvPoint3> GetWorkingArea(int officeIndex, std::string_view systemName)
{
    const auto* found = std::ranges::find_if(WorkingAreas, [&](const WorkingArea& area) {
        return area.officeIndex == officeIndex && EqualNoCase(area.systemName, systemName);
    });
    // The span points into constant data of the program, so it stays valid however long it is
    // kept.
    return found == std::end(WorkingAreas) ? std::span<const CQvPoint3>() : found->border;
}

} // namespace qv
