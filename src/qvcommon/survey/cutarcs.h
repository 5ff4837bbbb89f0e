// Gives the pieces of a cut contour their arcs back. While an area is cut its arcs are chains of points.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cstddef>
#include <span>
#include <vector>

namespace qv {

class CutArcs
{
public:
    static constexpr int NoArc = -1;

    // A closed contour as GMArcPoly2Poly makes it. Points of it that are `kept` stay in the pieces.
    explicit CutArcs(const QvPoints3& contour, std::span<const CQvPoint2> kept = {});

    int ArcOfEdge(std::size_t edge) const { return arcOfEdge_[edge]; }
    // Where a line that crosses an edge at `point` meets the arc itself: a part of an arc through a point beside it
    // would have another radius.
    CQvPoint2 PlaceOnArc(std::size_t edge, const CQvPoint2& point, const CQvPoint2& direction) const;

    // A piece of the contour: each point with the arc of the edge that follows it.
    struct Piece
    {
        QvPoints3 points;
        std::vector<int> arcs;

        // A cut through a vertex gives that vertex once.
        void Add(const CQvPoint3& point, int arc);
    };
    // Every arc, or what the cut left of one, as three points.
    QvPoints3 WithArcs(const Piece& piece) const;
    QvPoints3 WholeContour() const;

private:
    struct Arc
    {
        CQvPoint2 start;
        CQvPoint2 middle;
        CQvPoint2 end;
        bool isMiddleKept = false;
    };

    CQvPoint3 MiddleOf(const Piece& piece, std::size_t first, std::size_t last) const;
    void AddArc(const Piece& piece, std::size_t first, std::size_t last, QvPoints3& result) const;
    static bool IsFlat(const Arc& arc, const CQvPoint2& from, const CQvPoint2& to);

    const QvPoints3& contour_;
    std::vector<Arc> arcs_;
    std::vector<int> arcOfEdge_;
};

} // namespace qv
