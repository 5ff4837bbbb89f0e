// Carries a job into another coordinate system, or gives points their coordinates in it beside their own.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/progress.h"
#include "qvcommon/base/result.h"
#include "qvcommon/ucs/hausbrandtfile.h"
#include "qvcommon/ucs/pointblocks.h"

#include <map>
#include <span>
#include <string>

namespace qv {

struct JobTransformation
{
    PointTransformation places; // none: only heights change
    // Points of the map that were given both places go exactly there, by their place before, and what else stands
    // there.
    struct Tie
    {
        OBJHANDLE point;
        CQvPoint2 target;
    };
    std::map<std::pair<double, double>, Tie> ties = {};
    double heightShift = 0;
};

struct SystemChange
{
    CQvUcs target;
    bool takesAuxiliary = true;    // coordinates that a point already has in the target system hold
    bool replacesAuxiliary = true; // else the old coordinates are kept only where a point has no auxiliary ones
};

// The system of the centre that a bound job would leave, or stay away from, with `target`; empty: none.
std::string OtherSystemOfCentre(const JobData& job, std::string_view target);

// Everything of the objects goes along, their original versions too. Any point that cannot be transformed, or any
// object that may not be edited, stops it before anything has changed, and so does `progress`.
CQvError ChangeJobSystem(CGDatabase& database, const JobTransformation& transformation, const SystemChange& change,
                         const ProgressFunction& progress = {});

struct PointsOutside
{
    std::size_t count = 0, of = 0;
    std::string reason; // of the first one
};
// Points that would leave the area of the target system, or the working area of the office in it.
PointsOutside FindPointsOutside(const CGDatabase& database, std::span<const OBJHANDLE> points,
                                const JobTransformation& transformation, const CQvUcs& target);

struct Distortion
{
    double scale = 1; // of the direction that changes most
    bool isMirrored = false;
};
// Two tie points leave no residuals, whatever is wrong with them; the size of things around `place` tells.
Distortion FindDistortion(const PointTransformation& places, const CQvPoint2& place);

struct AuxiliaryOffsets
{
    std::size_t count = 0, of = 0;
    double farthest = 0; // metres
    OBJHANDLE point;     // that one
};
// Points whose auxiliary coordinates in the target system lie elsewhere than the computed ones: a point that was moved
// since keeps its former place there, and so do all of them when a wrong tie point has been mended.
AuxiliaryOffsets FindAuxiliaryOffsets(const CGDatabase& database, const JobTransformation& transformation,
                                      const CQvUcs& target);

// The points' own coordinates stay. Without `replaces`, a point that has auxiliary coordinates keeps them. Warns of
// points whose codes have no fields for them, and gives the number of those that got them.
Result<std::size_t> SetAuxiliaryCoordinates(CGDatabase& database, std::span<const OBJHANDLE> points,
                                            const JobTransformation& transformation, std::string_view system,
                                            bool replaces, const ProgressFunction& progress = {});

} // namespace qv
