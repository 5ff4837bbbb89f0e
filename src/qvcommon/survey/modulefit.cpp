/*
 * Finds the shift and turn that bring each member into one common frame, by least squares over
 * points that are known or that several members have. The constructor collects these sights and
 * moves known places to a middle origin. `Run` then solves a linear problem for a first guess,
 * refines it in rounds with sizes fixed, and writes into the members only at the end. The stages
 * pass their results on in `poses_` and `ties_`; a stage that cannot determine an unknown names a
 * member that has it, so that the caller can go on without that one.
 */
#include "qvcommon/survey/modulefit.h"

#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/normalequations.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace qv {

namespace {

// Of a pose that is refined: shifts and turn. Turns have a unit that gives their coefficients the size of the others.
constexpr std::size_t unknownsOfPose = 3;
// With an arm of 100 m, one unit of turn moves the point by 1 m, so its coefficient equals that of
// a shift.
constexpr double turnUnit = 0.01;

using Term = NormalEquations::Term;

// How far a point may lie off at some distance from its station.
double WeightAt(double distance)
{
    // The weight is 20 at the station and 1 / (0.05 + 0.014) = 15.6 at 100 m.
    constexpr double centring = 0.05;
    constexpr double perMetre = 1.4e-4; // 90 cc
    return 1 / (centring + perMetre * distance);
}

double LengthOf(const CQvPoint2& vector)
{
    return std::hypot(vector.x, vector.y);
}

} // namespace

// Positions are copied into the sights, so the span need not outlive this call. The modules must,
// as `Finish` writes to them.
ModuleFit::ModuleFit(std::vector<Module*> members, std::span<const CQvPoint2> positions)
    : members_(std::move(members)), poses_(members_.size())
{
    FindSights(positions);
}

void ModuleFit::FindSights(std::span<const CQvPoint2> positions)
{
    // The second sight of an unset point makes it a tie, and further ones find the tie already
    // there. A point seen once gets no sight, as it holds nothing together.
    std::unordered_map<std::size_t, std::ptrdiff_t> ties; // -1 for a point seen once
    for (const Module* member : members_)
        for (const ModulePoint& point : member->points)
            if (!positions[point.point].IsNull())
                continue;
            else if (const auto [tie, isNew] = ties.emplace(point.point, -1); !isNew && tie->second < 0) {
                tie->second = std::ssize(ties_);
                ties_.push_back({0, 0});
            }
    double known = 0;
    for (std::size_t member = 0; member < members_.size(); ++member)
        for (std::size_t index = 0; index < members_[member]->points.size(); ++index) {
            const std::size_t point = members_[member]->points[index].point;
            const CQvPoint2& place = positions[point];
            if (!place.IsNull()) {
                ++known;
                // A running mean, in which a known point counts once for each member that has it.
                origin_ = {origin_.x + (place.x - origin_.x) / known, origin_.y + (place.y - origin_.y) / known};
                sights_.push_back({member, index, -1, place});
            } else if (ties[point] >= 0) {
                sights_.push_back({member, index, ties[point], {}});
            }
        }
    // The origin is final only after the last sight, so known places are moved in a pass of their
    // own.
    for (Sight& sight : sights_)
        if (sight.tie < 0)
            sight.place = Difference(origin_, sight.place);
}

// Known points and ties are both relative to `origin_`.
CQvPoint2 ModuleFit::PlaceOf(const Sight& sight) const
{
    return sight.tie < 0 ? sight.place : ties_[static_cast<std::size_t>(sight.tie)];
}

// Unknowns of members come first, each of them with the same number; then x and y of the ties.
std::size_t ModuleFit::MemberOfUnknown(std::size_t unknown, std::size_t unknownsOfMember) const
{
    // With 3 members of 4 unknowns each, unknown 7 belongs to member 1, and 15 is the y of tie 1.
    // A tie is charged to the first member that sights it.
    const std::size_t firstTie = members_.size() * unknownsOfMember;
    if (unknown < firstTie)
        return unknown / unknownsOfMember;
    const auto tie = static_cast<std::ptrdiff_t>((unknown - firstTie) / 2);
    return std::ranges::find(sights_, tie, &Sight::tie)->member;
}

// While modules may change their size, the equations are linear and need no first guess.
std::optional<std::size_t> ModuleFit::FindStart()
{
    // Shifts in x and y, then a and b, which take a local {x, y} to {(1 + a)x - by, (1 + a)y +
    // bx}. A turn with a change of size is linear in these two.
    constexpr std::size_t perMember = 4;
    constexpr double shiftUnit = 100; // metres, so that shifts and turns have coefficients of one size
    // The length of an open ray is not measured, so its sight gets only a hundredth of the weight.
    constexpr double openLength = 0.01;
    constexpr double almostLoose = 0.01;
    const std::size_t firstTie = members_.size() * perMember;
    NormalEquations equations(firstTie + 2 * ties_.size());
    // Runs twice over the same terms: first to announce them, then to add them with their
    // misclosures.
    const auto visit = [&](auto use) {
        for (const Sight& sight : sights_) {
            const ModulePoint& point = PointOf(sight);
            const std::size_t first = sight.member * perMember;
            const double weight = WeightAt(LengthOf(point.local)) * (point.isLengthKnown ? 1 : openLength);
            const CQvPoint2 local{weight * point.local.x, weight * point.local.y};
            const CQvPoint2 place = PlaceOf(sight);
            // The fourth term is left out for a known point, whose place enters through the
            // misclosure instead.
            Term inX[] = {{first, weight * shiftUnit}, {first + 2, local.x}, {first + 3, -local.y}, {}};
            Term inY[] = {{first + 1, weight * shiftUnit}, {first + 2, local.y}, {first + 3, local.x}, {}};
            std::size_t count = 3;
            if (sight.tie >= 0) {
                inX[3] = {firstTie + 2 * static_cast<std::size_t>(sight.tie), -weight * shiftUnit};
                inY[3] = {inX[3].unknown + 1, inX[3].coefficient};
                count = 4;
            }
            use(NormalEquations::Terms(inX, count), local.x - weight * place.x);
            use(NormalEquations::Terms(inY, count), local.y - weight * place.y);
        }
    };
    visit([&](NormalEquations::Terms terms, double) { equations.Expect(terms); });
    equations.BeginRound();
    visit([&](NormalEquations::Terms terms, double misclosure) { equations.Add(terms, misclosure); });
    for (std::size_t i = 0; i < firstTie + 2 * ties_.size(); ++i)
        equations.Hold(i, almostLoose);
    // Holding b this hard leaves an oriented member unturned, and its azimuth stays 0 below.
    for (std::size_t i = 0; i < members_.size(); ++i)
        if (members_[i]->isOriented)
            equations.Hold(i * perMember + 3, 1e12);
    if (const auto open = equations.Solve())
        return MemberOfUnknown(*open, perMember);

    const std::span<const double> solved = equations.Corrections();
    for (std::size_t i = 0; i < members_.size(); ++i) {
        const std::span<const double> pose = solved.subspan(i * perMember, perMember);
        poses_[i].station = {pose[0] * shiftUnit, pose[1] * shiftUnit};
        // The size is dropped and only the angle kept: a = -1 and b = 1 give a quarter turn.
        if (!members_[i]->isOriented)
            poses_[i].azimuth = std::atan2(pose[3], 1 + pose[2]);
    }
    // Assigned and not added: the ties were {0, 0} when the equations were formed, so the
    // corrections are the places themselves.
    for (std::size_t i = 0; i < ties_.size(); ++i)
        ties_[i] = {solved[firstTie + 2 * i] * shiftUnit, solved[firstTie + 2 * i + 1] * shiftUnit};
    return {};
}

// A sight without a length only says that its point lies in that direction.
template <typename Use>
void ModuleFit::ForEachEquation(Use use) const
{
    const std::size_t firstTie = members_.size() * unknownsOfPose;
    for (const Sight& sight : sights_) {
        const ModulePoint& point = PointOf(sight);
        const Pose& pose = poses_[sight.member];
        // The misclosure is `arm` less `toPlace`. A small turn moves the arm along {-arm.y,
        // arm.x}, hence the coefficients of the turn.
        const CQvPoint2 arm = GMRotatePoint({0, 0}, pose.azimuth, point.local);
        const CQvPoint2 toPlace = Difference(pose.station, PlaceOf(sight));
        const std::size_t first = sight.member * unknownsOfPose;
        // A known point has tie -1. The 0 merely keeps the index valid, since `tieTerms` leaves
        // those terms out.
        const std::size_t tie = firstTie + 2 * static_cast<std::size_t>(std::max<std::ptrdiff_t>(0, sight.tie));
        const std::size_t tieTerms = sight.tie < 0 ? 0 : 1;
        if (point.isLengthKnown) {
            const double weight = WeightAt(LengthOf(arm));
            const Term inX[] = {{first, weight}, {first + 2, -arm.y * weight * turnUnit}, {tie, -weight}};
            const Term inY[] = {{first + 1, weight}, {first + 2, arm.x * weight * turnUnit}, {tie + 1, -weight}};
            use(NormalEquations::Terms(inX, 2 + tieTerms), weight * (arm.x - toPlace.x));
            use(NormalEquations::Terms(inY, 2 + tieTerms), weight * (arm.y - toPlace.y));
        } else {
            // The length of the arm means nothing here, but it must not be zero, as the ray is
            // divided by it.
            const double length = LengthOf(arm);
            const CQvPoint2 ray{arm.x / length, arm.y / length};
            const double weight = WeightAt(LengthOf(toPlace));
            // Only the offset across the ray counts: with ray {1, 0} and `toPlace` {50, 0.2} the
            // misclosure is -0.2 times the weight.
            const CQvPoint2 across{-ray.y * weight, ray.x * weight};
            const Term terms[] = {{first, across.x},
                                  {first + 1, across.y},
                                  {first + 2, Dot(ray, toPlace) * weight * turnUnit},
                                  {tie, -across.x},
                                  {tie + 1, -across.y}};
            use(NormalEquations::Terms(terms, 3 + 2 * tieTerms), -Dot(across, toPlace));
        }
    }
}

void ModuleFit::Correct(std::span<const double> corrections)
{
    // The order of the unknowns must match that in `ForEachEquation`, and turns get their unit
    // back.
    for (std::size_t i = 0; i < members_.size(); ++i) {
        const std::span<const double> change = corrections.subspan(i * unknownsOfPose, unknownsOfPose);
        poses_[i].station = {poses_[i].station.x + change[0], poses_[i].station.y + change[1]};
        poses_[i].azimuth += change[2] * turnUnit;
    }
    const std::span<const double> ofTies = corrections.subspan(members_.size() * unknownsOfPose);
    for (std::size_t i = 0; i < ties_.size(); ++i)
        ties_[i] = {ties_[i].x + ofTies[2 * i], ties_[i].y + ofTies[2 * i + 1]};
}

// From there with fixed sizes.
std::optional<std::size_t> ModuleFit::Refine()
{
    // This applies to scaled unknowns, so it means 0.01 m for shifts and ties but 0.0001 rad for
    // turns.
    constexpr double settled = 0.01;
    constexpr int mostRounds = 50;
    NormalEquations equations(members_.size() * unknownsOfPose + 2 * ties_.size());
    // Each equation keeps its unknowns in all rounds, so they are announced once; the coefficients
    // follow the poses and are added anew each time.
    ForEachEquation([&](NormalEquations::Terms terms, double) { equations.Expect(terms); });
    for (int round = 0; round < mostRounds; ++round) {
        equations.BeginRound();
        ForEachEquation([&](NormalEquations::Terms terms, double misclosure) { equations.Add(terms, misclosure); });
        for (std::size_t i = 0; i < members_.size(); ++i)
            if (members_[i]->isOriented)
                equations.Hold(i * unknownsOfPose + 2, 1e12);
        if (const auto open = equations.Solve())
            return MemberOfUnknown(*open, unknownsOfPose);
        const std::span<const double> corrections = equations.Corrections();
        Correct(corrections);
        if (std::ranges::all_of(corrections, [](double change) { return std::abs(change) < settled; }))
            return {};
    }
    // A fit that has not settled counts as loose, too. Naming the first member gives the caller a
    // smaller group to try.
    return 0;
}

void ModuleFit::Finish()
{
    // All points are moved, even those without a sight, and the loop after this one needs them in
    // the common frame.
    for (std::size_t i = 0; i < members_.size(); ++i)
        for (ModulePoint& point : members_[i]->points) {
            const CQvPoint2 arm = GMRotatePoint({0, 0}, poses_[i].azimuth, point.local);
            point.local = {origin_.x + poses_[i].station.x + arm.x, origin_.y + poses_[i].station.y + arm.y};
        }
    for (const Sight& sight : sights_) {
        ModulePoint& point = members_[sight.member]->points[sight.index];
        if (point.isLengthKnown)
            continue;
        // The ray ends where it comes nearest to its point.
        const CQvPoint2 station{origin_.x + poses_[sight.member].station.x, origin_.y + poses_[sight.member].station.y};
        const CQvPoint2 arm = Difference(station, point.local);
        const CQvPoint2 toPlace = Difference(poses_[sight.member].station, PlaceOf(sight));
        // The projection onto the ray: arm {1, 0} and `toPlace` {30, 0.1} give 30, so the point
        // ends on its own ray and not at the tie.
        const double stretch = Dot(arm, toPlace) / Dot(arm, arm);
        point.local = {station.x + arm.x * stretch, station.y + arm.y * stretch};
        point.isLengthKnown = true;
    }
}

std::optional<std::size_t> ModuleFit::Run()
{
    // Either failure returns before `Finish`, the one step that writes to the members.
    if (const auto loose = FindStart())
        return loose;
    if (const auto loose = Refine())
        return loose;
    Finish();
    return {};
}

} // namespace qv
