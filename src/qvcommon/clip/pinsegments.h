// Joins the islands of an area to its outline, so that one ring describes the whole area.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cstddef>
#include <span>
#include <vector>

enum class GMIslandOrder
{
    Reversed = 0,
    Kept = 1,
};

struct GMPinnedOutline
{
    QvPoints3 outline;
    std::vector<std::size_t> unjoined; // islands that no free segment reaches
};

// Every island is joined by the shortest segment that crosses nothing; the ring runs along it there and back.
GMPinnedOutline GMConnStructuresByPinSeg(std::span<const CQvPoint3> outline, std::span<const QvPoints3> islands,
                                         GMIslandOrder order);
