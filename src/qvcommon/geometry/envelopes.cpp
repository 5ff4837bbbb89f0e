/*
 * Copies the contours of a structure into lists of their own, keeping their order and dropping
 * those with fewer than four vertices.
 */
#include "qvcommon/geometry/envelopes.h"

#include "qvcommon/geometry/contours.h"

std::vector<QvPoints3> GMStructure2Envelopes(std::span<const CQvPoint3> structure)
{
    constexpr std::size_t fewestVertices = 4;
    std::vector<QvPoints3> envelopes;
    for (const std::span<const CQvPoint3> contour : qv::ContoursOf(structure))
        if (contour.size() >= fewestVertices)
            envelopes.emplace_back(contour.begin(), contour.end());
    return envelopes;
}
