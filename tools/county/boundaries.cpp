/*
 * Keeps the corners of blocks on a grid of whole numbers and turns them into points of the job, so
 * that neighbours share the points of their common boundary. Each corner is entered under both
 * lines that cross in it; sides are then read off these lines, with every corner that lies between
 * their ends. All corners should therefore be added before the first outline is drawn: one that
 * comes later is missing from outlines already made.
 */
#include "boundaries.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace {

// Keeps the places ascending and without duplicates, as the binary searches below need them.
void Insert(std::vector<int>& places, int place)
{
    const auto next = std::ranges::lower_bound(places, place);
    if (next == places.end() || *next != place)
        places.insert(next, place);
}

// Stones stand where somebody once put them, not on a straight line.
double Strayed(const Spot& spot, int salt)
{
    constexpr double reach = 0.3;
    // The seed depends only on spot and salt, not on the order of drawing; the two salts let a
    // point stray differently in each direction.
    Random random(static_cast<std::uint64_t>(spot.along) * 1000003 + static_cast<std::uint64_t>(spot.across) * 31 +
                  static_cast<std::uint64_t>(salt));
    return random.Between(-reach, reach);
}

} // namespace

void Boundaries::AddCorner(const Spot& spot)
{
    Insert(alongLines_[spot.along], spot.across);
    Insert(acrossLines_[spot.across], spot.along);
}

void Boundaries::AddCorners(const Block& block)
{
    for (const Spot& spot : {Spot{block.west, block.south}, Spot{block.east, block.south},
                             Spot{block.east, block.north}, Spot{block.west, block.north}})
        AddCorner(spot);
}

// With a single corner at 1000, the place 1399 becomes 1000, but 1400 stays. The corner ahead is
// tried first.
int Boundaries::Snap(const Lines& lines, int line, int place)
{
    constexpr int near = 400;
    const auto found = lines.find(line);
    if (found == lines.end())
        return place;
    const auto next = std::ranges::lower_bound(found->second, place);
    if (next != found->second.end() && *next - place < near)
        return *next;
    if (next != found->second.begin() && place - *std::prev(next) < near)
        return *std::prev(next);
    return place;
}

// Both ends count; `from` must not exceed `to`, or the two iterators would be no valid range.
std::vector<int> Boundaries::CornersAlong(int across, int from, int to) const
{
    const auto line = acrossLines_.find(across);
    if (line == acrossLines_.end())
        return {};
    return {std::ranges::lower_bound(line->second, from), std::ranges::upper_bound(line->second, to)};
}

JobBuilder::PointIndex Boundaries::PointAt(const Spot& spot)
{
    // A spot gets its point at the first request, and later requests return the same one. The new
    // entry already counts in points_.size(), so numbers begin with 1.
    const auto [entry, isNew] = points_.try_emplace(spot, 0);
    if (isNew) {
        const CQvPoint2 place =
            land_.Place(spot.along / 100.0 + Strayed(spot, 1), spot.across / 100.0 + Strayed(spot, 2));
        const bool isStable = (spot.along + spot.across) % 3 != 0;
        const bool isOutermost = spot.along == precinct_.west || spot.along == precinct_.east ||
                                 spot.across == precinct_.south || spot.across == precinct_.north;
        entry->second = job_.AddPoint(
            isOutermost ? "GEPPGO" : "GEPPGD", place,
            {{"_number", std::to_string(points_.size())}, {"BLP", "1"}, {"SPD", "1"}, {"STB", isStable ? "3" : "1"}});
    }
    return entry->second;
}

// Both ends must lie on one line that has corners, since at() throws for an unknown one.
std::vector<JobBuilder::PointIndex> Boundaries::Side(const Spot& from, const Spot& to)
{
    const bool goesAlong = from.across == to.across;
    const std::vector<int>& places = goesAlong ? acrossLines_.at(from.across) : alongLines_.at(from.along);
    const int first = goesAlong ? from.along : from.across, last = goesAlong ? to.along : to.across;
    std::vector<JobBuilder::PointIndex> side;
    const auto begin = std::ranges::lower_bound(places, std::min(first, last));
    const auto end = std::ranges::upper_bound(places, std::max(first, last));
    for (auto place = begin; place != end; ++place)
        side.push_back(PointAt(goesAlong ? Spot{*place, from.across} : Spot{from.along, *place}));
    // The places ascend, so a side that runs backwards is turned round to begin at `from`.
    if (first > last)
        std::ranges::reverse(side);
    return side;
}

std::vector<JobBuilder::PointIndex> Boundaries::Outline(const Block& block)
{
    const Spot corners[] = {
        {block.west, block.south}, {block.east, block.south}, {block.east, block.north}, {block.west, block.north}};
    std::vector<JobBuilder::PointIndex> outline;
    for (std::size_t i = 0; i < std::size(corners); ++i) {
        const std::vector<JobBuilder::PointIndex> side = Side(corners[i], corners[(i + 1) % std::size(corners)]);
        // The last point of a side is the first of the next, so it is left out here. A block with
        // one extra corner on its south side gives 2 + 1 + 1 + 1 = 5 points.
        outline.insert(outline.end(), side.begin(), side.end() - 1);
    }
    return outline;
}
