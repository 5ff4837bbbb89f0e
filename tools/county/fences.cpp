// Fences around the homesteads. Neighbours share one, and towards the street there is a gate.
#include "village.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {

using Points = std::vector<JobBuilder::PointIndex>;

// One builder has to serve the whole village, since it remembers which pieces neighbours have
// fenced.
class FenceBuilder
{
public:
    explicit FenceBuilder(Village& village) : village_(village) {}

    void Enclose(const Parcel& parcel);

private:
    void AddFence(const Points& side, const char* kind);
    void AddFrontFence(const Points& front, const char* kind);

    Village& village_;
    // Pieces between two neighbouring corners, smaller index first, so that a piece is recognised
    // from both sides: 12 to 7 is kept as 7 to 12.
    std::set<std::pair<JobBuilder::PointIndex, JobBuilder::PointIndex>> fenced_;
};

// Leaves out what a neighbour has fenced already.
void FenceBuilder::AddFence(const Points& side, const char* kind)
{
    Points run;
    const auto finish = [&] {
        if (run.size() > 1)
            village_.job.AddLine(kind, run);
        run.clear();
    };
    for (std::size_t i = 0; i + 1 < side.size(); ++i) {
        if (!fenced_.insert(std::minmax(side[i], side[i + 1])).second) {
            finish();
            continue;
        }
        if (run.empty())
            run.push_back(side[i]);
        run.push_back(side[i + 1]);
    }
    finish();
}

// Puts the gate into the longest piece of the front and splits the fence there into three lines
// that share the two posts. For corners A, B, C with B to C longest, they are A-B-post, post-post
// and post-C.
void FenceBuilder::AddFrontFence(const Points& front, const char* kind)
{
    JobBuilder& job = village_.job;
    const auto lengthFrom = [&](std::size_t i) {
        const CQvPoint2 &a = job.PlaceOf(front[i]), &b = job.PlaceOf(front[i + 1]);
        return std::hypot(b.x - a.x, b.y - a.y);
    };
    std::size_t longest = 0;
    for (std::size_t i = 1; i + 1 < front.size(); ++i)
        if (lengthFrom(i) > lengthFrom(longest))
            longest = i;
    constexpr double gateWidth = 4;
    const double length = lengthFrom(longest);
    // The gate begins at most a fifth of the way in, so a piece of 5 m or more holds its 4 m: 0.2
    // * 5 + 4 = 5.
    const double start = village_.random.Between(0.08, 0.2) * length;
    const auto postAt = [&](double distance) {
        const CQvPoint2 a = job.PlaceOf(front[longest]), b = job.PlaceOf(front[longest + 1]);
        const double share = distance / length;
        return job.AddCorner({a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share});
    };
    const JobBuilder::PointIndex posts[] = {postAt(start), postAt(start + gateWidth)};
    Points left(front.begin(), front.begin() + static_cast<std::ptrdiff_t>(longest) + 1);
    left.push_back(posts[0]);
    Points right = {posts[1]};
    right.insert(right.end(), front.begin() + static_cast<std::ptrdiff_t>(longest) + 1, front.end());
    job.AddLine(kind, left);
    job.AddLine("BOLFUR", posts);
    job.AddLine(kind, right);
}

void FenceBuilder::Enclose(const Parcel& parcel)
{
    const std::array<Spot, 4> corners = CornersFrom(parcel.front, parcel.Homestead());
    const auto side = [&](std::size_t from) {
        return village_.boundaries.Side(corners[from], corners[(from + 1) % corners.size()]);
    };
    const bool isSolid = village_.random.Chance(0.45);
    const char* kind = isSolid ? "BOLOGT" : "BOLOGN";
    // The second draw is made for houses only, so changing the use of a parcel also shifts later
    // draws.
    const bool hasHedge = parcel.use == Use::House && village_.random.Chance(0.12);
    AddFrontFence(side(0), hasHedge ? "BOLZYW" : "BOLOGT");
    // The front, side 0, has its own fence with the gate. On a shared side the parcel that comes
    // first in the village decides the kind.
    for (std::size_t i = 1; i < corners.size(); ++i)
        AddFence(side(i), kind);
}

} // namespace

void DrawFences(Village& village)
{
    FenceBuilder fences(village);
    for (const Parcel& parcel : village.parcels)
        if (parcel.IsSettled() && parcel.use != Use::Park)
            fences.Enclose(parcel);
}
