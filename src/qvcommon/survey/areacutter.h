// Cuts an area with its holes in two along a straight line.
#pragma once

#include "qvcommon/geometry/envelopes.h"
#include "qvcommon/geometry/vectors.h"

#include <cstddef>
#include <span>
#include <utility>
#include <vector>

namespace qv {

struct CuttingLine
{
    CQvPoint2 point;
    CQvPoint2 direction; // of length 1

    // Metres; positive to the right of the direction.
    double Side(const CQvPoint2& other) const { return Cross(direction, Difference(point, other)); }
    double Along(const CQvPoint2& other) const { return Dot(direction, Difference(point, other)); }
};

// A line can cross an area several times. It cuts along one of its chords only, from boundary to boundary, so that
// there are always two parts.
class AreaCutter
{
public:
    // Take coordinates near the origin. `kept`: see GMDivideArea.
    explicit AreaCutter(std::span<const CQvPoint3> area, QvPoints2 kept = {});

    // Contours that lie in no other one.
    std::size_t CountOuterContours() const;
    // Closed, its arcs turned into points.
    const QvPoints3& OuterContour() const { return contours_.front().vertices; }
    double Area() const;

    struct Part
    {
        double area = 0;
        double chordAt = 0; // the middle of its chord along the line
        bool isRight = false;
    };
    // The parts in which the point lies, one for each chord, two when it lies on the line.
    std::vector<Part> PartsWith(const CQvPoint2& point, const CuttingLine& line) const;

    // The right part and the left one. Arcs stay arcs, and contours that touch the cut share their vertices with it.
    // Empty without a chord there.
    std::pair<QvPoints3, QvPoints3> Cut(const CuttingLine& line, double chordAt) const;

private:
    // The area lies to the right of every contour.
    struct Contour
    {
        QvPoints3 vertices; // closed, arcs turned into points
        CQvRect box;
        int depth = 0;   // number of contours around it
        double area = 0; // negative for holes
    };
    // Where a contour passes from one side of the line to the other.
    struct Crossing
    {
        std::size_t contour;
        std::size_t edge;
        bool goesRight;
        double along;
        CQvPoint2 point;
    };
    // Crossings in the order of their contours, and their order along the line: there the area begins at the even ones
    // and ends at the odd ones.
    struct Crossings
    {
        std::vector<Crossing> list;
        std::vector<std::size_t> order;

        std::size_t NextOnContour(std::size_t index) const;
    };
    struct Node;
    class Builder;

    void FindDepths();
    // `sides`: of the contour's vertices against the line.
    std::vector<bool> RightVertices(std::size_t contour, const std::vector<double>& sides, double tolerance) const;
    void AddCrossings(std::size_t contour, const CuttingLine& line, double tolerance,
                      std::vector<Crossing>& list) const;
    static Crossings InOrder(std::vector<Crossing> list, double tolerance);
    Crossings OuterCrossings(const CuttingLine& line, double tolerance) const;
    // Of all contours, between two crossings of the outer one that bound a chord.
    Crossings ChordCrossings(const CuttingLine& line, const Crossing& begin, const Crossing& end,
                             double tolerance) const;
    QvPoints3 OuterPiece(const Crossing& from, const Crossing& to) const;
    double PieceArea(const Crossing& from, const Crossing& to, const CQvPoint2& origin) const;
    double RightArea(const CuttingLine& line, const Crossings& crossings, const QvPoints3& rightPiece) const;
    bool LiesIn(const QvPoints3& piece, const Contour& contour) const;

    std::vector<Contour> contours_; // the first one is an outer one
    QvPoints2 kept_;
    bool isTurned_ = false; // the given outer contour ran the other way
};

} // namespace qv
