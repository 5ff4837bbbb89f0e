// Rigid figures out of which the approximate coordinates of a network are put together: a station and the points that
// it sights, in a frame of their own. The stages place them on known points, complete their sides and join them.
#pragma once

#include "qvcommon/survey/approximatecoordinates.h"

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace qv {

struct ModulePoint
{
    std::size_t point = 0;
    CQvPoint2 local;
    bool isLengthKnown = true; // its distance from the station; otherwise only the direction is measured
};

// From the station, in the frame of the module.
double LocalAzimuth(const ModulePoint& point);

struct Module
{
    std::vector<ModulePoint> points; // the first one is the station, at (0, 0) until modules are merged
    bool isOriented = false;         // its axes run north and east

    bool HasAllLengths() const;
};

struct ModuleNetwork
{
    QvPoints2 positions; // of all points, as far as known
    std::vector<Module> modules;
    std::vector<QvNetworkDeviation> deviations;
    std::vector<QvTwoPlaces> undecided = {};

    bool IsKnown(std::size_t point) const { return !positions[point].IsNull(); }
};

// Two places of one point further apart than this are no rounding or measuring errors.
inline constexpr double GrossError = 10;

// The modules of all observations. A distance that is a side of an angle makes none of its own.
std::vector<Module> ModulesOf(const QvNetwork& network);

// Which modules hold a point.
class ModulesOfPoints
{
public:
    ModulesOfPoints(std::size_t pointCount, const std::vector<Module>& modules);
    struct Place
    {
        std::size_t module;
        std::size_t index;
    };
    std::span<const Place> Of(std::size_t point) const
    {
        return std::span(places_).subspan(starts_[point], starts_[point + 1] - starts_[point]);
    }

private:
    std::vector<std::size_t> starts_;
    std::vector<Place> places_;
};

// Makes one module of all angles at a station that hang together through common targets.
void JoinStations(ModuleNetwork& network);
// Gives coordinates to the points of every module of known shape that holds enough known points, and drops it.
void PlaceModules(ModuleNetwork& network);
// Places points by distances from known points, together with directions, where they leave no choice between two
// places.
void PlaceByDistances(ModuleNetwork& network);
// Of a station that sees two known points and measured the length to one of them: a length that is longer than these
// are apart fits in two places.
std::optional<QvTwoPlaces> FindTwoPlaces(const ModuleNetwork& network, const Module& module);
// Finds lengths that were not measured: from coordinates, by resection, intersection and triangles.
void CompleteModuleSides(ModuleNetwork& network);
// Joins modules of known shape that share two points.
void MergeModules(ModuleNetwork& network);
// Fits what is left onto the known points in one adjustment.
void AdjustModularNetwork(ModuleNetwork& network, const QvNetwork& names,
                          const std::function<void(std::string_view)>& report);

} // namespace qv
