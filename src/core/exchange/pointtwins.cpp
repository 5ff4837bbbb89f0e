/*
 * Looks for a stored point that repeats a given one in code, active state, exact position and
 * values. Where up to 16 points stand, Find compares them one by one. A more crowded place gets a
 * Crowd in crowds_, which lists its points by the hash of each value. From then on Find asks only
 * that list, so a point stored or changed there has to be passed to Note.
 */
#include "core/exchange/pointtwins.h"

#include <algorithm>

namespace {

// Two values may share a hash. That costs a needless comparison, no wrong answer, since
// SaysTheSame decides.
std::size_t HashOfValue(const ATTRVALSTC& entry)
{
    const std::hash<std::string_view> hash;
    return qv::HashOf(hash(entry.field->name), hash(entry.value.View()), entry.occurrence);
}

} // namespace

// One-sided: `other` may have values that `point` lacks, but not the other way round.
bool qv::PointTwins::SaysTheSame(const MapObject& other, const MapObject& point) const
{
    return other.IsLive() && other.code == point.code && other.active == point.active &&
           other.position == point.position &&
           std::ranges::all_of(point.Parts().attributes, [&other](const ATTRVALSTC& entry) {
               const auto known = FindEntry(other.Parts().attributes, entry.field->name, entry.occurrence);
               return known && known->value.View() == entry.value.View();
           });
}

std::vector<OBJHANDLE> qv::PointTwins::PointsAt(const CQvPoint2& position) const
{
    std::vector<OBJHANDLE> points;
    job_.ForEachPointNear(position, 0, [&points](const MapObject& point) { points.push_back(point.handle); });
    std::ranges::sort(points);
    points.erase(std::ranges::unique(points).begin(), points.end());
    return points;
}

const MapObject* qv::PointTwins::FindAmong(const std::vector<OBJHANDLE>& handles, const MapObject& point) const
{
    const auto found = std::ranges::find_if(handles, [&](OBJHANDLE handle) {
        const MapObject* other = job_.GetLiveObject(handle);
        return other && SaysTheSame(*other, point);
    });
    return found == handles.end() ? nullptr : job_.GetLiveObject(*found);
}

void qv::PointTwins::Add(Crowd& crowd, const MapObject& point)
{
    crowd.all.push_back(point.handle);
    // A point noted again is listed again, and stays under values it had before. FindAmong reads
    // the object anew, so such entries do no harm.
    for (const ATTRVALSTC& entry : point.Parts().attributes)
        crowd.byValue[HashOfValue(entry)].push_back(point.handle);
}

void qv::PointTwins::Note(const MapObject& point)
{
    if (const auto crowd = crowds_.find({point.position}); crowd != crowds_.end())
        Add(crowd->second, point);
}

const MapObject* qv::PointTwins::Find(const MapObject& point)
{
    constexpr std::size_t fewPoints = 16;
    auto crowd = crowds_.find({point.position});
    if (crowd == crowds_.end()) {
        const std::vector<OBJHANDLE> there = PointsAt(point.position);
        if (there.size() <= fewPoints)
            return FindAmong(there, point);
        crowd = crowds_.try_emplace({point.position}).first;
        for (const OBJHANDLE handle : there)
            Add(crowd->second, *job_.GetLiveObject(handle));
    }
    // Whoever says the same is among those with its rarest value.
    const std::vector<OBJHANDLE>* fewest = &crowd->second.all;
    // With 5000 points under one value and 2 under another, only the 2 are compared.
    for (const ATTRVALSTC& entry : point.Parts().attributes) {
        const auto same = crowd->second.byValue.find(HashOfValue(entry));
        if (same == crowd->second.byValue.end())
            return nullptr;
        if (same->second.size() < fewest->size())
            fewest = &same->second;
    }
    return FindAmong(*fewest, point);
}
