// The reference library, for comparisons only.
#pragma once

#include "qvcommon/geometry/contours.h"

#include <geos_c.h>
#include <memory>

namespace geos {

using Geometry = std::unique_ptr<GEOSGeometry, decltype(&GEOSGeom_destroy)>;

inline Geometry Own(GEOSGeometry* geometry)
{
    // A null geometry from a failed GEOS call gives an empty pointer, and the deleter is then not
    // called.
    return {geometry, GEOSGeom_destroy};
}

// Only x and y are copied, heights are dropped. The caller must hand the sequence to a geometry
// constructor, which takes it over.
inline GEOSCoordSequence* Coordinates(qv::Vertices line)
{
    GEOSCoordSequence* sequence = GEOSCoordSeq_create(static_cast<unsigned>(line.size()), 2);
    for (unsigned i = 0; i < line.size(); ++i)
        GEOSCoordSeq_setXY(sequence, i, line[i].x, line[i].y);
    return sequence;
}

inline Geometry Line(qv::Vertices line)
{
    return Own(GEOSGeom_createLineString(Coordinates(line)));
}

inline Geometry Point(const CQvPoint2& point)
{
    return Own(GEOSGeom_createPointFromXY(point.x, point.y));
}

// An area of one outer contour with its holes, every contour closed.
inline Geometry Area(qv::Vertices area)
{
    std::vector<GEOSGeometry*> rings;
    for (const qv::Vertices contour : qv::ContoursOf(area))
        rings.push_back(GEOSGeom_createLinearRing(Coordinates(contour)));
    // GEOS takes over the rings but not the array, so the vector holds raw pointers. The first
    // contour becomes the shell, so the area needs at least one.
    return Own(GEOSGeom_createPolygon(rings[0], rings.data() + 1, static_cast<unsigned>(rings.size() - 1)));
}

} // namespace geos
