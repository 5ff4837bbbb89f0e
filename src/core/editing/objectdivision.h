// Dividing a line or an area: the points of the dividing line are tried one after another, and every complete line cuts
// one part in two. The job hears of nothing before the parts are stored.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/result.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

namespace qv {

class ObjectDivision
{
public:
    using PointMaker = std::function<OBJHANDLE(const CQvPoint2& position)>;

    ObjectDivision(const CGDatabase& database, OBJHANDLE divided);
    // Whether this command can divide the object at all.
    static CQvError CheckObject(const MapObject& object);

    // Tries the next point of the dividing line. An error tells why it does not fit; the line stays as it was.
    CQvError AddPoint(const CQvPoint2& position, OBJHANDLE point = {});
    // The line leads from boundary to boundary of one part. A line object is cut by a single point.
    bool IsLineComplete() const { return cutContour_.has_value(); }
    void DropLine();
    // Cuts the part in two, and a new line can begin. After an error nothing has changed.
    CQvError Cut();

    OBJHANDLE GetDivided() const { return whole_.handle; }
    // Something else has changed the object since the division began.
    bool IsOutdated() const;
    // The same lines, drawn on the object as it is now. Nothing when they do not fit it any more.
    std::optional<ObjectDivision> DrawnAgain() const;
    QvPoints2 GetLine() const;
    std::vector<QvPoints2> GetContours() const;
    // The vertices of each part, on points that `makePoint` gives where there are none yet. Nothing when it fails.
    std::optional<std::vector<std::vector<VERTSTC>>> MakeParts(const PointMaker& makePoint) const;

private:
    struct Vertex
    {
        CQvPoint2 place;
        std::int32_t point = -1; // in the point table; none yet
        VertexFlags flags;
    };
    struct Drawn
    {
        CQvPoint2 place;
        OBJHANDLE point;
        bool isCut = false; // with the line that ends here
    };
    struct Contour
    {
        std::vector<Vertex> vertices; // of an area with the first one again at the end
        int part = 0;
    };
    struct Side
    {
        Vertex from, to;
        CQvPoint2 foot; // the place on it
    };
    struct Cutter;

    static bool Coincide(const Vertex& a, const Vertex& b);
    static std::optional<std::size_t> IndexOf(const Contour& contour, const Vertex& vertex);
    static QvPoints3 ToPoints(const Contour& contour);

    bool IsArea() const { return kind_ == ObjectKind::Area; }
    static bool TakeVertexThere(const std::vector<Contour>& contours, Vertex& vertex);
    static bool IsOnArc(const Contour& contour, std::size_t end);
    std::optional<Side> FindSideAt(const std::vector<Contour>& contours, const CQvPoint2& place) const;
    bool SnapToBoundary(std::vector<Contour>& contours, Vertex& vertex) const;
    CQvError CheckLine(const std::vector<Contour>& contours, const std::vector<Vertex>& line) const;
    bool CrossesContour(const std::vector<Contour>& contours, const std::vector<Vertex>& line) const;
    bool IsArcAt(const std::vector<Contour>& contours, const CQvPoint2& place) const;
    bool AreNeighbours(const std::vector<Contour>& contours, const Vertex& a, const Vertex& b) const;
    bool ReturnsToContour(const std::vector<Contour>& contours, const std::vector<Vertex>& line) const;
    std::optional<std::size_t> FindCutContour(const std::vector<Contour>& contours,
                                              const std::vector<Vertex>& line) const;
    Cutter CutAlong(const Contour& contour, std::vector<Vertex> line) const;
    bool LeavesNothing(const Contour& contour, const std::vector<Vertex>& line) const;
    CQvError PlaceInnerContours(std::vector<Contour>& contours, int formerPart, Contour& a, Contour& b) const;

    const CGDatabase& database_;
    MapObject whole_; // as it was
    ObjectKind kind_;
    QvPoints3 outline_; // with arcs as chords
    std::vector<Contour> contours_;
    std::vector<Contour> contoursBefore_; // the line was begun
    std::vector<Vertex> line_;
    std::optional<std::size_t> cutContour_;
    std::vector<Drawn> drawn_;
    int nextPart_ = 1;
};

// A part as a new object: the values of `source` but those that belong to one object only.
MapObject MakeDividedPart(CGDatabase& database, const MapObject& source, std::vector<VERTSTC> vertices);
// All parts come in one step, and with `removes` the divided object goes; or nothing changes.
CQvError StoreDivision(CGDatabase& database, OBJHANDLE divided, bool removes, std::vector<MapObject> parts);

} // namespace qv
