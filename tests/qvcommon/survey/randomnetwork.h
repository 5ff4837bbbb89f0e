// A measured network whose true coordinates are known: points about 100 m apart, each sighting its neighbours.
#pragma once

#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/network.h"

#include <cmath>
#include <random>
#include <string>

// Builds a grid of points whose true places are known and derives from them noisy distances and
// angles between neighbours. The constructor fills truth first, then the points, then the
// observations, since the observations are computed from truth by index. One seeded generator
// supplies both the shifts and the noise, so a change in the order of the draws changes the values
// that follow. Forget can then clear the points that are not fixed, while truth stays as the
// measure of a result.
struct RandomNetwork
{
    QvNetwork network; // all points at their true places, every 50th fixed
    QvPoints2 truth;

    // `noise`: standard deviation of the observations in units of their mean errors.
    RandomNetwork(std::size_t rows, std::size_t columns, double noise, unsigned seed = 1) : random_(seed), noise_(noise)
    {
        // Two neighbours in a row or column keep at least 100 - 25 - 25 = 50 m between them along
        // it, so no observed distance comes near zero.
        std::uniform_real_distribution<double> shift(-25, 25);
        for (std::size_t row = 0; row < rows; ++row)
            for (std::size_t column = 0; column < columns; ++column)
                truth.push_back({100.0 * static_cast<double>(row) + shift(random_),
                                 100.0 * static_cast<double>(column) + shift(random_)});
        // Names count from 1, observations use indices from 0. Point 0 is fixed in any grid that
        // has points; a second fixed point needs at least 51 points.
        for (std::size_t i = 0; i < truth.size(); ++i)
            network.points.push_back({std::to_string(i + 1), truth[i], i % 50 == 0});
        for (std::size_t row = 0; row < rows; ++row)
            for (std::size_t column = 0; column < columns; ++column)
                Observe(row * columns + column, column + 1 < columns, row + 1 < rows, columns);
    }

    // New points lose their places.
    void Forget()
    {
        for (QvNetworkPoint& point : network.points)
            if (!point.isFixed)
                point.position.SetNull();
    }

private:
    // With noise_ at 0 the observations agree with truth.
    double Noise(double meanError) { return noise_ * meanError * normal_(random_); }

    void Distance(std::size_t from, std::size_t to)
    {
        network.distances.push_back({from, to, GMVectLen(truth[from], truth[to]) + Noise(0.005), 0.005});
    }

    void Angle(std::size_t left, std::size_t centre, std::size_t right)
    {
        // The difference of two azimuths may be negative and the noise may carry it past either
        // end of the circle, so normalising comes last.
        const double angle = qv::AzimuthInCc(qv::Difference(truth[centre], truth[right])) -
                             qv::AzimuthInCc(qv::Difference(truth[centre], truth[left]));
        network.angles.push_back({left, centre, right, qv::NormalizedCc(angle + Noise(20)), 20});
    }

    void Observe(std::size_t i, bool hasEast, bool hasNorth, std::size_t columns)
    {
        if (hasEast)
            Distance(i, i + 1);
        if (hasNorth)
            Distance(i, i + columns);
        // The last row and column still get their distances, but the angles need all four corners
        // of a square.
        if (!hasEast || !hasNorth)
            return;
        // With 10 columns and i = 0 the three angles are 10-0-1, 10-0-11 and 11-1-0.
        Angle(i + columns, i, i + 1);
        Angle(i + columns, i, i + columns + 1);
        Angle(i + columns + 1, i + 1, i);
    }

    std::mt19937 random_;
    std::normal_distribution<double> normal_;
    double noise_;
};
