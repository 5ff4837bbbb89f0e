// Divides an area by a straight line so that the part with a given point gets a requested area.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/result.h"

#include <optional>
#include <span>

// The dividing line stays parallel to the segment start-end and is shifted; without an end it turns about the start.
struct QvDivisionGuide
{
    CQvPoint2 start;
    std::optional<CQvPoint2> end;
};

struct QvAreaDivision
{
    QvPoints3 newPart; // holds the given point
    QvPoints3 rest;

    bool IsFound() const { return !newPart.empty() && !rest.empty(); }
};

// Exact to a thousandth of a square metre. Arcs stay arcs; the parts carry no heights. Not found when no such line
// exists; an error for an area of several separate pieces. Of the vertices that only give an arc its form, those that
// are `kept` stay in the parts.
qv::Result<QvAreaDivision> GMDivideArea(std::span<const CQvPoint3> outline, const QvDivisionGuide& guide, double area,
                                        const CQvPoint2& inNewPart, std::span<const CQvPoint2> kept = {});
