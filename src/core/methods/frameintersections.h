// Where lines and areas cross the frames of map sheets.
#pragma once

#include "core/database/gdatabase.h"
#include "core/database/spatialgrid.h"
#include "qvcommon/ucs/qvucs.h"

#include <array>
#include <span>
#include <string>
#include <vector>

namespace qv {

struct SheetOutline
{
    std::string name;
    std::array<CQvPoint2, 4> corners; // clockwise from the upper left one
};

// Fails when the system has no such sheet.
Result<SheetOutline> GetSheetOutline(const CQvUcs& ucs, const std::string& name);

// The frames that objects may cross. A county has thousands of them, and most objects lie on one.
class SheetFrames
{
public:
    // Frames and objects meet when they come as close to each other as `tolerance`. The sheets stay the caller's.
    SheetFrames(std::span<const SheetOutline> sheets, double tolerance);

    double Tolerance() const { return tolerance_; }
    // In the order in which they were given.
    std::vector<const SheetOutline*> FindNear(const CQvRect& window) const;

private:
    CQvRect ExtentOf(std::size_t sheet) const;

    std::span<const SheetOutline> sheets_;
    double tolerance_;
    SpatialGrid grid_;
};

struct FrameCrossing
{
    CQvPoint2 place;
    const MapObject* vertex = nullptr; // the object's own point there
    const SheetOutline* sheet = nullptr;
    // To the nearer end of that side of the frame, on the ground.
    std::size_t corner = 0;
    double alongX = 0;
    double alongY = 0;
};

// In the order of the object's segments. A vertex on the frame counts once.
std::vector<FrameCrossing> FindFrameCrossings(const CGDatabase& database, const MapObject& object,
                                              const SheetFrames& frames);
// For a single object.
std::vector<FrameCrossing> FindFrameCrossings(const CGDatabase& database, const MapObject& object,
                                              const std::vector<SheetOutline>& sheets, double tolerance);

} // namespace qv
