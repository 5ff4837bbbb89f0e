// Random areas with holes, the same for every run of one seed.
#pragma once

#include "qvcommon/clip/polygonclip.h"

#include <cmath>
#include <numbers>
#include <random>

// Draws come from one generator in call order, so an added or moved draw changes what follows it
// for the same seed.
class RandomAreas
{
public:
    explicit RandomAreas(unsigned seed) : random_(seed) {}

    // Lies from `from` up to, but not including, `to`; the 32 bits asked for are one number of the
    // generator.
    double Between(double from, double to) { return from + (to - from) * std::generate_canonical<double, 32>(random_); }
    // Both ends are possible: Whole(3, 60) picks one of 58 numbers. `to` must not be below `from`.
    int Whole(int from, int to) { return from + static_cast<int>(random_() % static_cast<unsigned>(to - from + 1)); }

    // A winding contour around the centre; its radius lies between half of `radius` and `radius`.
    QvPoints2 Contour(const CQvPoint2& centre, double radius, int count)
    {
        constexpr int Waves = 5;
        double heights[Waves];
        double phases[Waves];
        for (int i = 0; i < Waves; ++i) {
            // The five heights together stay under 0.22, however they fall.
            heights[i] = Between(0, 0.22 / Waves);
            phases[i] = Between(0, 2 * std::numbers::pi);
        }
        QvPoints2 contour;
        for (int i = 0; i < count; ++i) {
            // Vertex i stays in the first 0.8 of its own slot, so the angles rise and the contour
            // does not cross itself.
            const double angle = 2 * std::numbers::pi * (i + Between(0, 0.8)) / count;
            // Denser vertices shake less, or the sides would turn into needles: 0.125 either way
            // up to 12 vertices, 0.025 at 60.
            double share = 0.75 + Between(-0.5, 0.5) * std::min(0.25, 3.0 / count);
            for (int wave = 0; wave < Waves; ++wave)
                share += heights[wave] * std::sin((3 * wave + 2) * angle + phases[wave]);
            contour.push_back(
                {centre.x + share * radius * std::cos(angle), centre.y + share * radius * std::sin(angle)});
        }
        return contour;
    }

    // An area of `count` vertices, some of them in holes.
    PO_POLYGON Area(const CQvPoint2& centre, double radius, int count)
    {
        const int holes = Whole(0, std::min(4, count / 12));
        // Holes share a third of the vertices: 60 with 4 holes gives 5 to a hole and leaves 40
        // outside.
        const int inHole = holes == 0 ? 0 : std::max(3, count / 3 / holes);
        PO_POLYGON polygon{{Contour(centre, radius, count - holes * inHole), false}};
        for (int i = 0; i < holes; ++i) {
            const double angle = 2 * std::numbers::pi * i / holes;
            const CQvPoint2 middle{centre.x + 0.25 * radius * std::cos(angle),
                                   centre.y + 0.25 * radius * std::sin(angle)};
            polygon.push_back({Contour(middle, 0.14 * radius, inHole), true});
        }
        return polygon;
    }

private:
    std::mt19937 random_;
};
