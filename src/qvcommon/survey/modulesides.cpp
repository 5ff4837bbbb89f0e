/*
 * Finds open lengths in passes until one brings nothing new. A pass first goes through the
 * modules: a known station takes lengths from coordinates and notes its open directions by target,
 * an unknown one is resected. Then directions to the same target are intersected, and last,
 * triangles between stations are solved from lengths alone. What one step finds, in positions or
 * in lengths, is used by the next. Pointers and numbers into the modules are held during a pass,
 * so none may be added or removed.
 */
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/modules.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

namespace qv {

namespace {

// Directions that cross at a flatter angle tell no distance.
constexpr double leastSine = 0.25;
// A length of nothing cannot be stretched.
constexpr double shortest = 0.01;

// The station from the angles to three known points, seen as turns of the same frame. Nothing near the circle through
// the three, on which every place sees them alike.
std::optional<CQvPoint2> Resect(const CQvPoint2 (&known)[3], const double (&azimuths)[3])
{
    constexpr double nearTheCircle = 400; // square metres
    // Only differences of the azimuths count, so the unknown turn of the frame drops out.
    const double a = azimuths[1] - azimuths[0];
    const double b = azimuths[2] - azimuths[0];
    const CQvPoint2 to2 = Difference(known[0], known[1]);
    const CQvPoint2 to3 = Difference(known[0], known[2]);
    const double t = std::cos(a) * to2.x + std::sin(a) * to2.y;
    const double u = std::cos(b) * to3.x + std::sin(b) * to3.y;
    const double p = std::sin(a) * to2.x - std::cos(a) * to2.y;
    const double q = std::sin(b) * to3.x - std::cos(b) * to3.y;
    // Each of the other two points gives an equation for the turn of the frame and the distance to
    // known[0]. Eliminating the distance leaves v and w, and (v, -w) is the direction to known[0]
    // up to its sign.
    const double v = std::sin(b) * t - std::sin(a) * u;
    const double w = std::sin(b) * p - std::sin(a) * q;
    const double size = v * v + w * w;
    if (size < nearTheCircle)
        return {};
    // Carries the sign that the direction leaves open, so the step from known[0] leads to the
    // station either way.
    const double k = (u * p - t * q) / size;
    return CQvPoint2{known[0].x - v * k, known[0].y + w * k};
}

// From 0 to pi, whichever side b lies on, as the angles of a triangle need it.
double AngleBetween(const CQvPoint2& a, const CQvPoint2& b)
{
    return std::abs(std::atan2(Cross(a, b), Dot(a, b)));
}

// One pass over all modules with open lengths.
class SideCompletion
{
public:
    explicit SideCompletion(ModuleNetwork& network)
        : network_(network), modulesOf_(network.positions.size(), network.modules), targets_(network.positions.size())
    {
    }

    // Whether anything was found.
    bool Run()
    {
        for (std::size_t i = 0; i < network_.modules.size(); ++i) {
            Module& module = network_.modules[i];
            if (module.HasAllLengths())
                continue;
            if (network_.IsKnown(module.points[0].point))
                UseKnownStation(i);
            else
                FindStation(module);
        }
        for (std::vector<Direction>& directions : targets_)
            for (std::size_t i = 0; i < directions.size(); ++i)
                if (!directions[i].isDone)
                    Intersect(directions, i);
        for (std::size_t i = 0; i < network_.modules.size(); ++i)
            for (std::size_t k = 1; k < network_.modules[i].points.size(); ++k)
                if (!network_.modules[i].points[k].isLengthKnown)
                    UseTriangles(i, k);
        return hasFound_;
    }

private:
    // A sight from a known station with its azimuth in the frame of the network. The module and
    // index lead back to the point whose length is open.
    struct Direction
    {
        std::size_t module;
        std::size_t index;
        CQvPoint2 station;
        double azimuth;
        bool isDone = false;
    };

    // Moves the point along its direction: (30, 40) with a length of 100 becomes (60, 80). The
    // lower limit avoids a division by zero for a point that lies on the station.
    void SetLength(ModulePoint& point, double length)
    {
        const double present = std::max(shortest, std::hypot(point.local.x, point.local.y));
        point.local = {point.local.x * length / present, point.local.y * length / present};
        point.isLengthKnown = true;
        hasFound_ = true;
    }

    // The station must be known.
    void TakeLengthsFrom(Module& module)
    {
        const CQvPoint2 station = network_.positions[module.points[0].point];
        for (ModulePoint& point : module.points)
            if (!point.isLengthKnown && network_.IsKnown(point.point))
                SetLength(point, GMVectLen(station, network_.positions[point.point]));
    }

    void UseKnownStation(std::size_t index)
    {
        Module& module = network_.modules[index];
        const CQvPoint2 station = network_.positions[module.points[0].point];
        TakeLengthsFrom(module);
        const auto isReference = [&](const ModulePoint& point) {
            return &point != &module.points[0] && network_.IsKnown(point.point);
        };
        // The last known target gives the orientation. Without one, the directions of a module
        // that is not oriented cannot be compared with those of other stations.
        const auto reference = std::find_if(module.points.rbegin(), module.points.rend(), isReference);
        if (reference == module.points.rend() && !module.isOriented)
            return;
        // A reference seen at 0.5 in the module and lying at 2.0 in the network gives a turn of
        // 1.5, which is added to every open direction.
        const double turn = module.isOriented
                                ? 0
                                : GMVectAngle(station, network_.positions[reference->point]) - LocalAzimuth(*reference);
        for (std::size_t i = 1; i < module.points.size(); ++i)
            if (!module.points[i].isLengthKnown)
                targets_[module.points[i].point].push_back({index, i, station, LocalAzimuth(module.points[i]) + turn});
    }

    // Takes the first three known targets. Their local azimuths hold even where the lengths are
    // only provisional.
    void FindStation(Module& module)
    {
        CQvPoint2 known[3];
        double azimuths[3];
        std::size_t count = 0;
        for (std::size_t i = 1; i < module.points.size() && count < 3; ++i)
            if (network_.IsKnown(module.points[i].point)) {
                known[count] = network_.positions[module.points[i].point];
                azimuths[count++] = LocalAzimuth(module.points[i]);
            }
        if (count < 3)
            return;
        if (const auto station = Resect(known, azimuths)) {
            network_.positions[module.points[0].point] = *station;
            TakeLengthsFrom(module);
            // Counts as found even if no length was open towards a known point, as the new
            // position can help other modules in the next pass.
            hasFound_ = true;
        }
    }

    // With the first direction from another station that crosses this one well and ahead of both.
    void Intersect(std::vector<Direction>& directions, std::size_t index)
    {
        Direction& a = directions[index];
        for (Direction& b : directions) {
            const double sine = std::sin(a.azimuth - b.azimuth);
            // The comparison of stations also leaves out the direction itself.
            if (b.station == a.station || std::abs(sine) < leastSine)
                continue;
            const CQvPoint2 base = Difference(a.station, b.station);
            // Both are distances along the rays, negative where the crossing lies behind the
            // station. From (0, 0) at 45 degrees and (100, 0) at 135 degrees, the sine is -1 and
            // both come to 70.7, at (50, 50).
            const double fromA = (std::cos(b.azimuth) * base.y - std::sin(b.azimuth) * base.x) / sine;
            const double fromB = (std::cos(a.azimuth) * base.y - std::sin(a.azimuth) * base.x) / sine;
            if (fromA < 0 || fromB < 0)
                continue;
            ModulePoint& target = network_.modules[a.module].points[a.index];
            // A position that is already there is kept, and both lengths are then taken to it
            // rather than to the crossing.
            if (!network_.IsKnown(target.point))
                network_.positions[target.point] = GMPolar(a.station, a.azimuth, fromA);
            Close(a);
            Close(b);
            return;
        }
    }

    void Close(Direction& direction)
    {
        direction.isDone = true;
        ModulePoint& point = network_.modules[direction.module].points[direction.index];
        if (!point.isLengthKnown)
            SetLength(point, GMVectLen(direction.station, network_.positions[point.point]));
    }

    ModulePoint* Find(std::size_t module, std::size_t point)
    {
        for (const ModulesOfPoints::Place& place : modulesOf_.Of(point))
            if (place.module == module)
                return &network_.modules[module].points[place.index];
        return nullptr;
    }

    // Two stations that see each other and a common point form a triangle.
    void UseTriangles(std::size_t module, std::size_t index)
    {
        ModulePoint& point = network_.modules[module].points[index];
        const std::size_t station = network_.modules[module].points[0].point;
        for (const ModulesOfPoints::Place& place : modulesOf_.Of(point.point)) {
            const std::size_t otherStation = network_.modules[place.module].points[0].point;
            // The other module must see the point as a target, from a different station.
            if (place.module == module || place.index == 0 || otherStation == station)
                continue;
            // Without a sight back to this station, the other module has no angle or side to
            // offer.
            ModulePoint* back = Find(place.module, station);
            if (back && SolveTriangle(point, network_.modules[place.module].points[place.index], *back,
                                      Find(module, otherStation)))
                return;
        }
    }

    // `point` and `other` are the common point as both stations see it; `back` and `forth` the stations as they see
    // each other.
    bool SolveTriangle(ModulePoint& point, ModulePoint& other, ModulePoint& back, ModulePoint* forth)
    {
        // Two sides known in the other module fix the triangle in its frame, so no sight from here
        // to the other station is needed.
        if (other.isLengthKnown && back.isLengthKnown) {
            SetLength(point, GMVectLen(other.local, back.local));
            return true;
        }
        if (!forth || !(other.isLengthKnown || back.isLengthKnown || forth->isLengthKnown))
            return false;
        const double atStation = AngleBetween(forth->local, point.local);
        const double atOther = AngleBetween(other.local, back.local);
        const double sine = std::sin(atStation + atOther);
        // With both views of the base open, the length from the other station to the point is the
        // known one. By the law of sines, `side` is the diameter of the circle through the three.
        // With 30 degrees here, 90 there and a length of 50, it is 100, which gives a base of 86.6
        // and a length of 100 to the point.
        if (!back.isLengthKnown && !forth->isLengthKnown) {
            if (std::sin(atStation) < leastSine)
                return false;
            const double side = std::hypot(other.local.x, other.local.y) / std::sin(atStation);
            SetLength(back, side * std::abs(sine));
            SetLength(*forth, side * std::abs(sine));
            SetLength(point, side * std::sin(atOther));
            return true;
        }
        // This also passes a known base on to the view that lacks it, even if the triangle then
        // gives nothing.
        const double base = BaseOf(back, *forth);
        // The three lie almost in line, where the sines fail but lengths can be added. With a base
        // of 100 and a side of 40, the point is 140 away if it lies beyond the other station, and
        // 60 if it lies towards this one.
        if (std::abs(sine) < leastSine) {
            if (!other.isLengthKnown)
                return false;
            const double side = std::hypot(other.local.x, other.local.y);
            SetLength(point, std::abs(std::cos(atOther) < 0 ? base + side : base - side));
            return true;
        }
        SetLength(point, base * std::sin(atOther) / std::abs(sine));
        if (!other.isLengthKnown)
            SetLength(other, base * std::sin(atStation) / std::abs(sine));
        return true;
    }

    // At least one of the two must be known. If both are and differ by more than 2, their mean is
    // used, so 100 and 106 give 103; otherwise the length from this station counts. Known lengths
    // are not changed.
    double BaseOf(ModulePoint& back, ModulePoint& forth)
    {
        constexpr double same = 2;
        const double fromOther = std::hypot(back.local.x, back.local.y);
        const double fromStation = std::hypot(forth.local.x, forth.local.y);
        if (!back.isLengthKnown) {
            SetLength(back, fromStation);
            return fromStation;
        }
        if (!forth.isLengthKnown) {
            SetLength(forth, fromOther);
            return fromOther;
        }
        return std::abs(fromStation - fromOther) > same ? (fromStation + fromOther) / 2 : fromStation;
    }

    ModuleNetwork& network_;
    ModulesOfPoints modulesOf_;
    std::vector<std::vector<Direction>> targets_; // from known stations, by the point that they aim at
    bool hasFound_ = false;
};

} // namespace

void CompleteModuleSides(ModuleNetwork& network)
{
    // Each pass starts with a new object, so directions are gathered again from stations that
    // became known in the one before.
    while (SideCompletion(network).Run()) {
    }
}

} // namespace qv
