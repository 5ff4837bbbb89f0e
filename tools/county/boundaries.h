// The corners of parcels. Neighbours share them exactly, also where the corner of one lies on a side of the other.
#pragma once

#include "jobbuilder.h"
#include "land.h"

#include <map>
#include <unordered_map>
#include <vector>

// A corner on the plan, in centimetres, since corners are told apart by their place.
struct Spot
{
    int along = 0;
    int across = 0;

    friend constexpr bool operator==(const Spot&, const Spot&) = default;
};

struct Block
{
    int west = 0, east = 0, south = 0, north = 0;
};

class Boundaries
{
public:
    Boundaries(JobBuilder& job, const Land& land) : job_(job), land_(land) {}

    // Points on its edge belong to the boundary of the precinct.
    void SetPrecinct(const Block& block) { precinct_ = block; }

    // All corners must be known before the first outline is asked for.
    void AddCorner(const Spot& spot);
    void AddCorners(const Block& block);

    // A place on the line, taken from a corner that lies there already when one is near: nobody measures out parcels
    // that miss each other by a step.
    int SnapAlong(int along, int across) const { return Snap(acrossLines_, across, along); }
    int SnapAcross(int along, int across) const { return Snap(alongLines_, along, across); }

    // Where corners lie on a line along the village.
    std::vector<int> CornersAlong(int across, int from, int to) const;

    std::vector<JobBuilder::PointIndex> Outline(const Block& block);
    // Every corner on the straight way between two of them, both included.
    std::vector<JobBuilder::PointIndex> Side(const Spot& from, const Spot& to);
    JobBuilder::PointIndex PointAt(const Spot& spot);

private:
    using Lines = std::map<int, std::vector<int>>; // sorted places by the line that they lie on

    static int Snap(const Lines& lines, int line, int place);

    struct SpotHash
    {
        std::size_t operator()(const Spot& spot) const
        {
            return static_cast<std::size_t>(spot.along) * 0x9E3779B97F4A7C15 ^ static_cast<std::size_t>(spot.across);
        }
    };

    JobBuilder& job_;
    const Land& land_;
    Block precinct_;
    Lines alongLines_, acrossLines_;
    std::unordered_map<Spot, JobBuilder::PointIndex, SpotHash> points_;
};
