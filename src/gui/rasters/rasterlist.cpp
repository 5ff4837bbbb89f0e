/*
 * Changes the job's rasters through a copy of the job, and turns an extent into an outline.
 */
#include "gui/rasters/rasterlist.h"

void qv::ChangeRasters(CGDatabase& database, const std::function<void(std::vector<RASTERSTC>&)>& change)
{
    JobData job = database.GetJob();
    change(job.rasters);
    database.SetJob(std::move(job));
}

QvPoints3 qv::OutlineOf(const CQvRect& extent)
{
    // The first corner comes again at the end to close the line.
    return {{extent.minX, extent.minY},
            {extent.maxX, extent.minY},
            {extent.maxX, extent.maxY},
            {extent.minX, extent.maxY},
            {extent.minX, extent.minY}};
}
