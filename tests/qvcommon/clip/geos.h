// A second opinion on polygon operations from another library.
#pragma once

#include "qvcommon/clip/polygonclip.h"

#include <cstdarg>
#include <cstdio>
#include <geos_c.h>
#include <memory>

// Wraps the C interface of GEOS, whose state is global here. One object must live for as long as
// the static functions or a Geometry are in use, because destroying a geometry also needs the
// library. Copying is ruled out, since each copy would shut the library down again.
class Geos
{
public:
    using Geometry = std::unique_ptr<GEOSGeometry, void (*)(GEOSGeometry*)>;

    Geos() { initGEOS(Complain, Complain); }
    ~Geos() { finishGEOS(); }
    Geos(const Geos&) = delete;
    Geos& operator=(const Geos&) = delete;

    // A failed GEOS call returns null. The resulting empty Geometry never calls its deleter, and
    // Area and Length recognise it.
    static Geometry Own(GEOSGeometry* geometry) { return {geometry, GEOSGeom_destroy}; }

    // A place is inside when an odd number of contours surround it.
    static Geometry FromPolygon(const PO_POLYGON& polygon)
    {
        // Each contour is combined by symmetric difference: a square of 100 with a contour of 4
        // inside becomes 96, and an island within that adds again. The isHole marks are not
        // consulted.
        Geometry area = Own(GEOSGeom_createEmptyPolygon());
        for (const PO_VERTEX_LIST& contour : polygon) {
            // The ring takes over the sequence and the polygon takes over the ring, so one owner
            // at the end frees all three.
            const Geometry inside =
                Own(GEOSGeom_createPolygon(GEOSGeom_createLinearRing(ClosedSequence(contour.vertices)), nullptr, 0));
            area = Own(GEOSSymDifference(area.get(), inside.get()));
        }
        return area;
    }

    static Geometry FromLine(const QvPoints2& vertices)
    {
        return Own(GEOSGeom_createLineString(Sequence(vertices, vertices.size())));
    }

    // Everything within `width`, with arcs in steps of 5 degrees.
    static Geometry Zone(const Geometry& geometry, double width)
    {
        constexpr int StepsInQuarter = 18;
        return Own(GEOSBuffer(geometry.get(), width, StepsInQuarter));
    }

    static PO_POLYGON ToPolygon(const GEOSGeometry* geometry)
    {
        PO_POLYGON polygon;
        // A single polygon counts as one geometry and is its own part 0, so the loop serves it and
        // collections alike. The parts belong to `geometry` and must not be freed here.
        for (int i = 0; i < GEOSGetNumGeometries(geometry); ++i) {
            const GEOSGeometry* part = GEOSGetGeometryN(geometry, i);
            // Points and lines have no area to hand on, and an empty polygon has no closing point
            // for Vertices to drop.
            if (GEOSGeomTypeId(part) != GEOS_POLYGON || GEOSisEmpty(part))
                continue;
            polygon.push_back({Vertices(GEOSGetExteriorRing(part)), false});
            for (int hole = 0; hole < GEOSGetNumInteriorRings(part); ++hole)
                polygon.push_back({Vertices(GEOSGetInteriorRingN(part, hole)), true});
        }
        return polygon;
    }

    // Without the points and lines in which areas may also meet.
    static Geometry Clip(QvPoOp operation, const GEOSGeometry* subject, const GEOSGeometry* clip)
    {
        // The order must follow the numbers of QvPoOp, because the operation is used as the index.
        GEOSGeometry* (*const operations[])(const GEOSGeometry*, const GEOSGeometry*) = {
            GEOSDifference, GEOSIntersection, GEOSSymDifference, GEOSUnion};
        Geometry result = Own(operations[static_cast<int>(operation)](subject, clip));
        // The move is written out because an operand of `?:` is not moved from by itself, and a
        // unique_ptr cannot be copied.
        return GEOSGeomTypeId(result.get()) == GEOS_GEOMETRYCOLLECTION ? FromPolygon(ToPolygon(result.get()))
                                                                       : std::move(result);
    }

    // Each of the two ways gives up on some areas that are nearly equal.
    static double DifferingArea(const Geometry& a, const Geometry& b)
    {
        constexpr double Grid = 1e-6;
        // Snapping to a grid of 1e-6 comes first; when that yields null, the plain operation is
        // tried.
        const Geometry onGrid = Own(GEOSSymDifferencePrec(a.get(), b.get(), Grid));
        return onGrid ? Area(onGrid) : Area(Own(GEOSSymDifference(a.get(), b.get())));
    }

    static double Area(const Geometry& geometry)
    {
        // -1 marks a missing geometry or a failed call, as no real area is negative.
        double area = 0;
        return geometry && GEOSArea(geometry.get(), &area) ? area : -1;
    }

    static double Length(const Geometry& geometry)
    {
        double length = 0;
        return geometry && GEOSLength(geometry.get(), &length) ? length : -1;
    }

private:
    static void Complain(const char* format, ...)
    {
        std::va_list values;
        va_start(values, format);
        std::vfprintf(stderr, format, values);
        va_end(values);
        std::fputc('\n', stderr);
    }

    static GEOSCoordSequence* ClosedSequence(const QvPoints2& vertices)
    {
        // A ring must end where it began. With four vertices the fifth index wraps round, 4 % 4 =
        // 0, and repeats the first. There must be at least one vertex, or the remainder would
        // divide by zero.
        return Sequence(vertices, vertices.size() + 1);
    }

    static GEOSCoordSequence* Sequence(const QvPoints2& vertices, std::size_t count)
    {
        // The sequence goes to the caller, who passes it on to the ring or line built from it.
        GEOSCoordSequence* sequence = GEOSCoordSeq_create(static_cast<unsigned>(count), 2);
        for (unsigned i = 0; i < count; ++i)
            GEOSCoordSeq_setXY(sequence, i, vertices[i % vertices.size()].x, vertices[i % vertices.size()].y);
        return sequence;
    }

    static QvPoints2 Vertices(const GEOSGeometry* ring)
    {
        const GEOSCoordSequence* sequence = GEOSGeom_getCoordSeq(ring);
        unsigned count = 0;
        GEOSCoordSeq_getSize(sequence, &count);
        // Leaves out the closing point, the counterpart of ClosedSequence. The count is unsigned,
        // so a ring without points would wrap to a huge size.
        QvPoints2 vertices(count - 1);
        for (unsigned i = 0; i + 1 < count; ++i)
            GEOSCoordSeq_getXY(sequence, i, &vertices[i].x, &vertices[i].y);
        return vertices;
    }
};
