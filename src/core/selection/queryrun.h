// Runs selection queries over the objects of a job.
#pragma once

#include "core/database/gdatabase.h"
#include "core/selection/query.h"

#include <string_view>
#include <vector>

struct QueryScope
{
    bool visibleCodesOnly = false;
    std::string_view modifiedSince = {}; // a date; objects without one are left out then
    ObjectFlags flags = {};              // at least one of these; none: any object
    bool withRemoved = false;
};

// The objects that match, by the sort fields of the query, else in table order.
std::vector<OBJHANDLE> RunSelectQuery(const CGDatabase& database, const QUERYSTC& query, const QueryScope& scope = {});
bool ObjectMatchesQuery(const CGDatabase& database, const QUERYSTC& query, const MapObject& object,
                        std::string_view modifiedSince = {});
