/*
 * Finds unknown points from the lengths and directions of modules, without fitting the network as
 * a whole. Each observation that reaches a known point becomes a circle or a ray; crossings of
 * these are the candidates, and one is accepted only when no rival comes close. A placed point
 * counts as known at once, so passes are repeated until one finds nothing. Separately, the two
 * possible stations of a module with one length and one bare direction are computed, so that a
 * caller can choose.
 */
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/fieldmethods.h"
#include "qvcommon/survey/modules.h"
#include "qvcommon/survey/similarity.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace qv {

namespace {

// Where one observation lets a point lie: on a circle about a known point, or on a ray from it.
struct Locus
{
    CQvPoint2 centre;
    std::optional<double> radius;
    CQvPoint2 direction{0, 0}; // of a ray

    // In front of the centre a ray is missed by the distance across it, behind it by the distance
    // to the centre: with direction {1, 0} from the origin, {5, 2} is off by 2 and {-3, 4} by 5.
    // The direction must have length 1.
    double Misfit(const CQvPoint2& place) const
    {
        const CQvPoint2 arm = Difference(centre, place);
        if (radius)
            return std::abs(std::hypot(arm.x, arm.y) - *radius);
        return Dot(direction, arm) > 0 ? std::abs(Cross(direction, arm)) : std::hypot(arm.x, arm.y);
    }
};

// `circle` must have a radius; `other` may be of either kind.
QvPoints2 CommonPoints(const Locus& circle, const Locus& other)
{
    QvPoints2 places;
    if (other.radius) {
        for (const QvSide side : {QvSide::Left, QvSide::Right})
            if (const auto place = QvIncisionMethod(circle.centre, other.centre, *circle.radius, *other.radius, side))
                places.push_back(*place);
        return places;
    }
    const CQvPoint2 toCentre = Difference(other.centre, circle.centre);
    const double along = Dot(other.direction, toCentre);
    const double across = Cross(other.direction, toCentre);
    // Half the chord that the circle cuts from the line of the ray. With radius 5 and a centre 6
    // along and 3 across it is 4, and the crossings lie at 2 and 10.
    const double half = std::sqrt(std::max(0.0, *circle.radius * *circle.radius - across * across));
    // Crossings behind the start of the ray are dropped, so a ray that starts inside the circle
    // gives one place.
    for (const double distance : {along - half, along + half})
        if (distance > 0 && std::abs(across) < *circle.radius)
            places.push_back(
                {other.centre.x + distance * other.direction.x, other.centre.y + distance * other.direction.y});
    return places;
}

// The place that fits all observations, when no other one comes near to fitting them.
std::optional<CQvPoint2> OnlyPlace(const std::vector<Locus>& loci)
{
    constexpr double fits = 1;
    constexpr double clearlyOff = 3;
    // Rays are not crossed with each other, so without a circle there is no answer.
    const auto circle = std::ranges::find_if(loci, [](const Locus& locus) { return locus.radius.has_value(); });
    if (circle == loci.end())
        return {};
    for (const Locus& other : loci) {
        if (&other == &*circle)
            continue;
        std::optional<CQvPoint2> found;
        std::size_t possible = 0;
        for (const CQvPoint2& place : CommonPoints(*circle, other)) {
            const double misfit =
                std::ranges::max(loci, {}, [&](const Locus& locus) { return locus.Misfit(place); }).Misfit(place);
            possible += misfit < clearlyOff;
            if (misfit < fits)
                found = place;
        }
        // With misfits of 0.4 and 7 the first place is returned; with 0.4 and 2.5 both are
        // possible, and the next locus is tried.
        if (found && possible == 1)
            return found;
    }
    return {};
}

// The index from points to modules is built once for all passes, so the modules must not change in
// between.
class DistancePlacement
{
public:
    explicit DistancePlacement(ModuleNetwork& network)
        : network_(network), modulesOf_(network.positions.size(), network.modules)
    {
    }

    bool Run()
    {
        bool hasFound = false;
        for (std::size_t point = 0; point < network_.positions.size(); ++point)
            if (!network_.IsKnown(point))
                if (const auto place = OnlyPlace(LociOf(point))) {
                    // Later points of the same pass already build on this place.
                    network_.positions[point] = *place;
                    hasFound = true;
                }
        return hasFound;
    }

private:
    // An unknown station gets circles about its known targets, an unknown target one about its
    // known station. A bare direction serves only from a known station.
    std::vector<Locus> LociOf(std::size_t point) const
    {
        std::vector<Locus> loci;
        const auto addCircle = [&](const ModulePoint& station, const ModulePoint& target, std::size_t other) {
            if (target.isLengthKnown && network_.IsKnown(other))
                loci.push_back({network_.positions[other], GMVectLen(station.local, target.local)});
        };
        for (const auto& [index, place] : modulesOf_.Of(point)) {
            const Module& module = network_.modules[index];
            const ModulePoint& station = module.points[0];
            if (place == 0)
                for (std::size_t i = 1; i < module.points.size(); ++i)
                    addCircle(station, module.points[i], module.points[i].point);
            else if (module.points[place].isLengthKnown)
                addCircle(station, module.points[place], station.point);
            else if (const auto ray = RayTo(module, place))
                loci.push_back(*ray);
        }
        return loci;
    }

    // Local angles are read from {0, 0}, so the station has to lie there.
    std::optional<Locus> RayTo(const Module& module, std::size_t place) const
    {
        if (!network_.IsKnown(module.points[0].point))
            return {};
        const CQvPoint2 station = network_.positions[module.points[0].point];
        const auto isKnown = [&](const ModulePoint& point) { return network_.IsKnown(point.point); };
        const auto reference = std::find_if(module.points.begin() + 1, module.points.end(), isKnown);
        if (reference == module.points.end() && !module.isOriented)
            return {};
        // With local angles of 0.3 to the point and 0.1 to the reference, which lies at 1.2 in the
        // network, the ray leaves at 0.3 + 1.2 - 0.1 = 1.4. Full turns do not matter to cosine and
        // sine.
        double azimuth = GMVectAngle({0, 0}, module.points[place].local);
        if (!module.isOriented)
            azimuth +=
                GMVectAngle(station, network_.positions[reference->point]) - GMVectAngle({0, 0}, reference->local);
        return Locus{station, {}, {std::cos(azimuth), std::sin(azimuth)}};
    }

    ModuleNetwork& network_;
    ModulesOfPoints modulesOf_;
};

// The station of a module that is laid onto two known points.
CQvPoint2 StationOn(const PointPair& first, const PointPair& second)
{
    const PointPair pairs[] = {first, second};
    return FitPoints(pairs, Scale::Kept).value_or(Similarity()).shift;
}

} // namespace

// An empty result covers a module without this ambiguity as well as one that fits nowhere.
std::optional<QvTwoPlaces> FindTwoPlaces(const ModuleNetwork& network, const Module& module)
{
    constexpr double shortestSight = 1.5; // no instrument is set up nearer to its target
    std::vector<const ModulePoint*> known;
    for (const ModulePoint& point : module.points)
        if (network.IsKnown(point.point))
            known.push_back(&point);
    if (module.isOriented || known.size() != 2 || network.IsKnown(module.points[0].point) ||
        known[0]->isLengthKnown == known[1]->isLengthKnown)
        return {};
    const auto [measured, sighted] =
        known[0]->isLengthKnown ? std::pair(known[0], known[1]) : std::pair(known[1], known[0]);
    const CQvPoint2 ray = GMPolar({0, 0}, LocalAzimuth(*sighted), 1);
    const CQvPoint2 &near = network.positions[measured->point], &far = network.positions[sighted->point];
    // The sighted point lies on the ray where its distance from the measured one is `apart`. With
    // 6 along, 3 across and 5 apart, `half` is 4 and the length is 2 or 10.
    const double along = Dot(ray, measured->local), across = Cross(ray, measured->local);
    const double apart = GMVectLen(near, far);
    if (apart <= std::abs(across))
        return {};
    const double half = std::sqrt(apart * apart - across * across);
    // When the shorter length is impossible, only one place is left: 6 apart in that example gives
    // 6 - 5.2 = 0.8. A tiny `half` makes both places the same.
    if (along - half < shortestSight || half < SamePlace)
        return {};
    const auto place = [&](double length) {
        return StationOn({measured->local, near}, {{ray.x * length, ray.y * length}, far});
    };
    return QvTwoPlaces{module.points[0].point, {place(along - half), place(along + half)}};
}

// The loop ends because placed points are not tried again.
void PlaceByDistances(ModuleNetwork& network)
{
    DistancePlacement placement(network);
    while (placement.Run()) {
    }
}

} // namespace qv
