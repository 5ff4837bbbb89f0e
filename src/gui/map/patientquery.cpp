/*
 * Repeats the steps of a MapSource until there is an answer or Busy says to stop, trying once
 * before a Busy is made so that a quick answer needs none.
 */
#include "gui/map/patientquery.h"

#include "qvcontrols/kit/busy.h"

namespace qv {

bool MakeReadyWithPatience(const MapSource& map)
{
    if (map.MakeReady())
        return true;
    Busy busy;
    while (busy.KeepGoing())
        if (map.MakeReady())
            return true;
    return false;
}

std::vector<DrawnObject> QueryWithPatience(const MapSource& map, const CQvRect& window)
{
    std::optional<std::vector<DrawnObject>> found = map.QueryStep(window);
    if (found)
        return std::move(*found);
    Busy busy;
    while (!found && busy.KeepGoing())
        found = map.QueryStep(window);
    return found ? std::move(*found) : std::vector<DrawnObject>();
}

std::optional<MapPicture> QueryPictureStep(const MapSource& map, const CQvRect& window, bool isOverview)
{
    auto objects = isOverview ? std::vector<DrawnObject>() : map.QueryStep(window);
    // The side that isn't wanted gets an empty value, not an empty optional, so the test below
    // waits for the other one alone.
    auto overview = isOverview ? map.QueryOverviewStep(window) : Overview();
    if (!objects || !overview)
        return {};
    return MapPicture{std::move(*objects), map.QueryDrawing(window), {}, std::move(*overview)};
}

} // namespace qv
